import { recordAccess, recordFormOf } from '@/framework/list/openRecord';
import type { ListContext, Row } from '@/framework/list/types';
import { BankMovementList } from './bankMovementList';

test.each<[string, Row, string, boolean]>([
  ['a slip', { _key: 9223365439785130005n, turu: 'BNK', bilgi: '' }, 'Bcs1101', true],
  ['a locked slip', { _key: 9223365439785130005n, turu: 'BNK', kilitli: 't' }, 'Bcs1101', false],
  ['cheques', { _key: 9223365439785130005n, turu: 'CG', bilgi: 'Ç' }, 'Bcs2101', false],
  ['cash taken to the bank', { _key: 9223365439785130005n, turu: 'YAT', tip: 'KASAISLEM' }, 'Scf3101', true],
])('a movement opens its record: %s', (_, row, screen, changeable) => {
  const record = recordFormOf(BankMovementList.def, row, {} as ListContext)!;
  expect(record.screen).toBe(screen);
  expect(recordAccess(row, record, () => false).change).toBe(changeable);
});
