/*
 * Opens the account status form with canned replies and checks that its branch field offers names
 * from the shared `data`.
 */
import { data } from '@/core/data';
import { field, page } from '@/framework/form/template';
import { saveInTest } from '@/framework/form/testing';
import { AccountStatusForm } from './accountStatusForm';

test('the account’s branch is shown by its name, although the server sends no names of branches', async () => {
  data.subeler = [{ _key: 7, subeadi: 'Merkez', depolar: [] }];
  // The template's field brings no choices and the record holds only key 7, so the name must come
  // from `data.subeler`.
  const replies = {
    sis_dinamik_ekran_getir: [page('Hesap Durumu', [field('param._key_sis_sube', 'Şube', 'combo')])],
    scf_carikart_hesapdurumu_getir: { _key: 1, _key_sis_sube: 7 },
  };
  const { open } = await saveInTest(AccountStatusForm.def, { mod: 'View', data: { _key: 1 } }, { replies });
  expect(open.form!.observableField('_key_sis_sube').get().field.widgetinit).toEqual([[7, 'Merkez']]);
});
