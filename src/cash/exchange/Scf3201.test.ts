import { field, page } from '@/framework/form/template';
import { type Surroundings, saveInTest } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { Scf3201 } from './Scf3201';

const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
const names = ['tutari', 'tutari2', 'dovizkuru', 'dovizkuru2'];
const template = (incoming: number, outgoing: number) => [
  page('İşlem', [
    ...names.map(name => field(`scf_doviz_islem.${name}`, name, 'numeric')),
    field('scf_doviz_islem._key_sis_doviz', 'Alınan', 'combo', { default: incoming }),
    field('scf_doviz_islem._key_sis_doviz2', 'Verilen', 'combo', { default: outgoing }),
    field('scf_doviz_islem._key_scf_kasa', 'Kasa', 'lookup'),
    field('scf_doviz_islem._key_scf_carikart', 'Cari', 'lookup'),
    field('scf_doviz_islem.tarih', 'Tarih', 'date'),
    field('scf_doviz_islem.fisno', 'Fiş No', 'text'),
  ]),
];
const parties = { _key_scf_kasa: { _key: 3 }, _key_scf_carikart: { _key: 8 } };

async function exchange(incoming: number, outgoing: number, edits: Values, more: Surroundings = {}) {
  const around = {
    replies: { sis_dinamik_ekran_getir: template(incoming, outgoing), scf_doviz_islem_ekle: 'Eklendi' },
    rates: { [DOLLAR]: '40', [EURO]: '50' },
    ...more,
  };
  return saveInTest(Scf3201.def, { mod: 'New' }, around, { ...parties, ...edits });
}

test.each<[string, number, number, Values, Values]>([
  [
    'dollars bought',
    DOLLAR,
    LIRA,
    { tutari: '100' },
    { dovizkuru: '40', tutari2: '4000.00', dovizkuru2: '1' },
  ],
  ['dollars sold, by the lira', LIRA, DOLLAR, { tutari: '4000' }, { tutari2: '100.00', dovizkuru2: '40' }],
  ['dollars sold, by the dollar', LIRA, DOLLAR, { tutari2: '100' }, { tutari: '4000.00', dovizkuru2: '40' }],
  ['dollars for euros', DOLLAR, EURO, { tutari: '100' }, { tutari2: '80.00', dovizkuru2: '50' }],
  [
    'another currency goes out at the same value',
    LIRA,
    DOLLAR,
    { tutari: '4000', _key_sis_doviz2: EURO },
    { tutari: '4000', tutari2: '80.00', dovizkuru2: '50' },
  ],
])('%s', async (_, incoming, outgoing, edits, expected) => {
  expect((await exchange(incoming, outgoing, edits)).body).toMatchObject(expected);
});

test('another day brings the rate of the foreign side, whichever that is', async () => {
  const { open, io, body } = await exchange(LIRA, DOLLAR, { tutari: '4000' }, { rights: [] });
  expect(body).toBeUndefined();
  expect(open.problem.get()).toContain('scf.scf3100.02');
  io.rate = async () => '50';
  open.form!.choose('tarih', '2026-02-01');
  await open.form!.settle();
  expect(open.form!.v).toMatchObject({ dovizkuru: '1', dovizkuru2: '50', tutari: '4000', tutari2: '80.00' });
});

test('a copy doesn’t take the number of its source', async () => {
  const stored = {
    _key: 7,
    fisno: 'DV1',
    ...parties,
    tutari: '100',
    dovizkuru: '40',
    tutari2: '4000',
    dovizkuru2: '1',
  };
  const { body } = await saveInTest(
    Scf3201.def,
    { mod: 'Modify', isDataCopy: true, data: { _key: 7 } },
    {
      replies: {
        sis_dinamik_ekran_getir: template(DOLLAR, LIRA),
        scf_doviz_islem_getir: stored,
        scf_doviz_islem_ekle: 'Eklendi',
      },
    },
  );
  expect(body).toMatchObject({ tutari: '100', tutari2: '4000' });
  expect(body?.fisno ?? '').toBe('');
});
