import { data } from '@/core/data';
import { field, page } from '@/framework/form/template';
import { type Surroundings, saveInTest } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { Scf3101 } from './Scf3101';

const [LIRA, DOLLAR] = [1, 1835];
const named = (kind: string) => (name: string) =>
  field(`scf_kasaislemleri.${name}`, name, kind, name === '_key_sis_doviz' ? { default: LIRA } : {});
const template = [
  page('Fiş', [
    ...['turu', 'fisno', 'belgeno', 'aciklama', 'kdvdurum', 'tevkifatorani', 'saat'].map(named('text')),
    ...['_key_scf_kasa', '_key_scf_carikart', '_key_scf_hizmetkart'].map(named('lookup')),
    ...['_key_sis_doviz', '_key_sis_doviz_cari', '_key_sis_sube'].map(named('combo')),
    ...['borc', 'alacak', 'borc_cari', 'dovizkuru', 'matrah', 'kdvoran', 'kdvtutari', 'stopajorani'].map(
      named('numeric'),
    ),
    named('date')('tarih'),
  ]),
];
const around: Surroundings = {
  replies: {
    sis_dinamik_ekran_getir: template,
    scf_kasakart_getir: { kasakartkodu: 'K01', adi: 'Merkez Kasa', _key_sis_sube: { _key: 9 } },
    scf_kasaislemleri_ekle: 'Eklendi',
  },
  rates: { [DOLLAR]: '40.5' },
  parameters: {
    'sis.ondalik.para': 2,
    'scf.kasafisi.giderfisi_ontanimlikdv_orani': '20',
    'scf.belgeno.kasafisi': 'H',
  },
};
const add = (parameters: Values, edits: Values, more: Surroundings = {}) =>
  saveInTest(Scf3101.def, { mod: 'New', parameters }, { ...around, ...more }, edits);

beforeEach(() => {
  data.ontanimli__key_scf_kasakart = 4142;
});
const visited = { _key: 77, unvan: 'Işık Market', _key_sis_doviz: LIRA, note: 'Kapıda öder' };

test('dollars are collected from an account in lira, into the user’s own box', async () => {
  const { body, closed } = await add(
    { fisTuru: 'TAH', cariData: visited, fromDagitim: true },
    { _key_sis_doviz: DOLLAR, borc: '100' },
  );
  expect(closed).toBeTruthy();
  expect(body).toMatchObject({ turu: 'TAH', _key_scf_kasa: '4142', _key_sis_sube: '9', belgeno: '-' });
  expect(body).toMatchObject({ _key_scf_carikart: 77, borc: '100', dovizkuru: '40.5', borc_cari: '4050.00' });
  expect(body).not.toHaveProperty('alacak');
});

test('an expense is entered by what was paid', async () => {
  const { body } = await add(
    { fisTuru: 'HZMT' },
    { _key_scf_hizmetkart: { _key: 5, aciklama: 'Kargo' }, alacak: '120' },
  );
  expect(body).toMatchObject({ matrah: '100.00', kdvtutari: '20.00', alacak: '120' });
});

test.each<[string, Values, Values, Surroundings, string]>([
  ['money from nobody', { fisTuru: 'TAH' }, { borc: '100' }, {}, '_key_scf_carikart'],
  [
    'a currency whose rate nobody knows',
    { fisTuru: 'VRBO' },
    { _key_sis_doviz: 9, borc: '100' },
    {},
    'dovizkuru',
  ],
])('%s isn’t stored', async (_, parameters, edits, more, missing) => {
  const { open, body } = await add(parameters, edits, more);
  expect(body).toBeUndefined();
  expect(open.problem.get()).toBe(`${missing} alanlarını doldurunuz!`);
});

test('a movement names the kind of a slip in its own words: the slip knows better', async () => {
  const slip = { _key: 7, turu: 'YAT', alacak: '10' };
  const { open } = await saveInTest(
    Scf3101.def,
    { mod: 'View', data: { _key: 7 }, parameters: { fisTuru: 'Bankaya Yatırılan' } },
    { ...around, replies: { ...around.replies, scf_kasaislemleri_getir: slip } },
    {},
  );
  expect(open.form!.hidden).toContain('_key_scf_carikart');
  expect(open.form!.hidden).not.toContain('alacak');
});

test('a stored slip can only be printed or closed, and whoever waits for it hears of it first', async () => {
  jest.spyOn(jest.requireActual('@/core/registry'), 'isRegistered').mockReturnValue(true);
  const parameters = { fisTuru: 'TAH', cariData: visited, isCallbackActive: true };
  const { closed, heard, io, open } = await saveInTest(
    Scf3101.def,
    { mod: 'New', parameters },
    {
      ...around,
      parameters: { ...around.parameters, 'mob.yazdirma.kasafisi': 'E' },
      answers: { 'Rapor ekranına gidilsin mi?': null },
      replies: {
        ...around.replies,
        scf_kasaislemleri_ekle: { state: 'done', reply: { code: 200, key: 500 } },
      },
    },
    { borc: '10' },
  );
  expect(heard?.key).toBe(500);
  expect(heard?.after).not.toContain('Rapor ekranına gidilsin mi?');
  expect(io.asked.at(-1)).toBe('Rapor ekranına gidilsin mi?');
  expect(closed?.key).toBe(500);
  await open.save();
  expect(io.calls.filter(call => call.method === 'scf_kasaislemleri_ekle')).toHaveLength(1);
});
