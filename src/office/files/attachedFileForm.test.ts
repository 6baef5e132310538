/*
 * Runs the list and the form of attached files against a demo company that answers in the server's
 * place. One test follows a single stored file through row text, row name and form field, which
 * must agree on its name. The other saves a new file with further photos waiting, while chosen
 * calls fail, and then reads the stored names back from the same demo company.
 */
import { resultOf } from '@/core/webservice';
import { openWithSlowRates } from '@/framework/form/testing';
import type { ListModel } from '@/framework/list/listModel';
import { nameOfRow } from '@/framework/list/rowActions';
import { rowWithTexts } from '@/framework/list/types';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { AttachedFileForm } from './attachedFileForm';
import { AttachedFileList } from './attachedFileList';
import { FURTHER_PHOTOS } from './PhotoBar';

const photo = (name: string) => ({ name, type: 'image/jpeg', size: 3, base64: btoa(name) });

test('a received file shows its real ending in the list’s rows and questions, and in its form', async () => {
  const { callServer } = createDemoCompany();
  // U+202E makes the text after it display from right to left, so this name would look like
  // "faturaexe.pdf" though it ends in ".exe".
  const file = { dosyaadi: 'fatura\u202Efdp.exe', datatipi: 'text/plain', data: btoa('x') };
  const key = resultOf(callServer('sis_dosya_ekle', { kart: file }));
  const row = resultOf<any>(callServer('sis_dosya_getir', { key }));
  const body = AttachedFileList.def;
  expect(rowWithTexts(row, {}, body.row).dosyaadi).toBe('faturafdp.exe');
  expect(nameOfRow({ body } as unknown as ListModel, row)).toBe('faturafdp.exe');
  const { form } = await openWithSlowRates(
    AttachedFileForm.def,
    { mod: 'View', data: row },
    { server: callServer },
  );
  expect(form.values.dosyaadi).toBe('faturafdp.exe');
});

test('photos that were taken together are each stored once, also if answers are lost', async () => {
  const demo = createDemoCompany();
  demo.setLoggedInUser();
  const { _key: _key_list } = demo.findRow('scf_carikart', 'carikartkodu', '120.001');
  const names = (): string[] =>
    demo
      .fetchResult('sis_dosya_listele', {
        filters: [{ field: '_key_list', operator: '=', value: _key_list }],
      })
      .map(({ dosyaadi }: { dosyaadi: string }) => dosyaadi);
  const before = names();
  // The same `_key_list` filters `names`, so the new files show up there.
  const props = { mod: 'New', parameters: { _key_list, m_kayittipi: 'scf1100' } };
  const { open, form } = await openWithSlowRates(AttachedFileForm.def, props, { server: demo.callServer });
  const { name, type, base64 } = photo('1.jpg');
  for (const [field, value] of Object.entries({ dosyaadi: name, datatipi: type, data: base64 }))
    form.setAsUser(field, value);
  form.setAsUser(FURTHER_PHOTOS, [photo('2.jpg'), photo('3.jpg')]);

  // The first photo is stored, but the answer is lost; then the user adds a description.
  demo.addFault({ method: 'sis_dosya_ekle', kind: 'cut' });
  demo.addFault({ method: 'sis_sistem_zamani_getir', kind: 'silent' });
  await open.save();
  form.setAsUser('aciklama', 'Kira sözleşmesi');
  demo.addFault({ method: 'sis_dosya_ekle', kind: 'cut' });
  await open.save();
  // Comparing the whole rest finds a photo stored twice as well as a lost one. The slice relies on
  // new files being listed after those in `before`.
  expect(names().slice(before.length)).toEqual(['1.jpg', '2.jpg', '3.jpg']);
});
