import { act, render, screen } from '@testing-library/react-native';
import { Fields } from './Fields';
import { OpenForm } from './openForm';
import { field, page } from './template';
import { createTestServices } from './testing';
import type { FormDefinition } from './types';

const fields = [
  field('izin.tarih', 'Tarih', 'date', { mandatory: true }),
  field('izin.bitis', 'Bitiş', 'date'),
  field('izin.aciklama', 'Açıklama', 'text', { mandatory: true }),
];
const def: FormDefinition = { code: 'Izin1', title: 'İzin', template: [page('Genel', fields)], api: 'izin' };

test.each([
  ['a new record says so before the save', { mod: 'New' }, 1],
  ['a stored one is left alone', { mod: 'Modify', data: { _key: 5 } }, 0],
] as const)('a date that must be filled is empty: %s', async (_, props, marked) => {
  const app = createTestServices({ replies: { izin_getir: { _key: 5 } } });
  const open = new OpenForm(def, props, app, () => {});
  await open.load();
  await render(<Fields form={open.form!} names={fields.map(one => one.fieldname)} />);
  expect(screen.queryAllByText('Bu alanı doldurun.')).toHaveLength(marked);
  await act(async () => open.form!.setAsUser('tarih', '2026-03-02'));
  expect(screen.queryAllByText('Bu alanı doldurun.')).toHaveLength(0);
});
