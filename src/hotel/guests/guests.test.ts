/*
 * Checks how key sets are read, what the registry's answers put into the guest's form, and the
 * warning about similar guests. The first two are called directly with plain values; the last runs
 * a whole save of the guest's form against fixed replies.
 */
import { field, page } from '@/framework/form/template';
import { saveInTest } from '@/framework/form/testing';
import { GuestForm, guestFromRegistry, payerFromRegistry } from './guestForm';
import { fetchNamedRecords, parseKeySet } from './keySets';

test.each([
  ['{12,7}', ['12', '7']],
  ['{}', []],
  ['', []],
  [undefined, []],
])('the set %s holds %o', (text, keys) => expect(parseKeySet(text)).toEqual(keys));

test('a record that can’t be read is shown by its key, in its place', async () => {
  // Key 12 finds no record, 7 finds room 107. The first must keep its place and get its own key as
  // name, so that no key is lost from the set.
  const read = async (key: string) => (key === '12' ? undefined : { odano: '107' });
  expect(await fetchNamedRecords('{12,7}', 'odano', read)).toEqual([
    { _key: '12', odano: '12' },
    { _key: '7', odano: '107' },
  ]);
});

test('what the taxpayer registry doesn’t know stays as it was typed, and leaves no blanks in other texts', () => {
  // A text that comes out empty must be missing altogether: an `aciklama` of '' would overwrite
  // what was typed.
  expect(guestFromRegistry({ Adi: 'Işıl', CaddeSokak: 'Çınar Sk.', KapiNO: '4' })).toEqual({
    adi: 'Işıl',
    adres1: 'Çınar Sk.',
    adres2: 'Kapı No:4 Daire No:yok',
  });
});

test('a taxpayer who was found by tax number fills the address on invoices, not the guest’s own', () => {
  const company = {
    Unvan: 'Söğütpınarı Ltd. Şti.',
    CaddeSokak: 'Çınar Sk.',
    IlceAdi: 'Üsküdar',
    SehirAdi: 'İstanbul',
  };
  expect(payerFromRegistry(company)).toEqual({
    faturaunvani: 'Söğütpınarı Ltd. Şti.',
    faturaadres1: 'Çınar Sk.',
    faturaadres2: 'Üsküdar İstanbul',
  });
});

test('a guest with the name of a stored one is reported, if the hotel wants that', async () => {
  const names = ['adi', 'soyadi'].map(name => field(`ote_misafirkarti.${name}`, name, 'text'));
  const replies = {
    sis_dinamik_ekran_getir: [page('Kimlik', names)],
    ote_misafirkarti_listele: [{ _key: 9223365439785130007n }],
  };
  // Both runs find the same stored guest, so the company's parameter alone decides whether the
  // message appears.
  const enter = (parameters: object) =>
    saveInTest(GuestForm.def, { mod: 'New' }, { replies, parameters }, { adi: 'Işıl', soyadi: 'Narsöken' });
  const text = 'Sistemde benzer misafir kartları bulunmaktadır!';
  const wanted = await enter({ 'ote.misafirkarti.eklemedebenzermisafirkontrolu': 'E' });
  expect(wanted.app.messages).toContain(text);
  expect((await enter({})).app.messages).not.toContain(text);
});
