import { fieldStatesForKind, prefixForCopy } from './ledgerAccountForm';

test.each([
  ['120', '120.'],
  ['12', '12'],
  ['120.01', '120.01'],
])('the next code after %s begins with %s', (code, prefix) => expect(prefixForCopy(code)).toBe(prefix));

test.each([
  ['4', '_key_sis_vergidairesi verginumarasi tckimlikno'],
  ['7', 'kdvyuzde kdvdurumu'],
  [9, '_key_muh_kdvhesapkarti birim'],
  ['1', ''],
])('an account of kind %s has %s of its own', (kind, free) => {
  const open = Object.entries(fieldStatesForKind(kind)).flatMap(([name, look]) =>
    look?.locked ? [] : [name],
  );
  expect(open.join(' ')).toBe(free);
});
