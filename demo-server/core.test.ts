/** Checks what an area gets from a few lines: tables, lists, templates, a menu and balances. */
import type { Area, Row } from './core.ts';
import { createErp } from './erp.ts';

/**
 * The lines of gem_yakit link to gem_gemi by key, and the ledger turns each line into a booking,
 * so a balance of gem_gemi can be traced back to slips.
 */
const mockArea: Area = {
  forms: {
    gem1001: ['gem_gemi', { Genel: '*kodu# *aciklama _key_sis_sube durum' }],
    gem1101: [
      'gem_yakit',
      {
        Genel: '*fisno# *tarih aciklama',
        'm_kalemler:gem_yakit_kalemi Kalemler': '*_key_gem_gemi borc alacak',
      },
    ],
  },
  lookups: 'gem_gemi   Gemi   kodu aciklama',
  menu: `
    Gemiler ico_stok
      Gem1000 Gemiler
  `,
  sampleRows: { gem_gemi: [3, '', { aciklama: 'Feribot|Yelkenli' }] },
  ledgers: { yakit: 'gem_yakit.m_kalemler' },
  balances: { gem_gemi: 'yakit' },
};
// Jest lifts this call above the imports, so the factory must not read mockArea itself. Only the
// returned function does, once the constant is set.
jest.mock('./areas.ts', () => {
  const { areasInOrder } = jest.requireActual('./areas.ts');
  return { areasInOrder: () => [...areasInOrder(), mockArea] };
});

/**
 * Both tests share this server, so what one stores is still there for the next.
 */
const erp = createErp();
const session_id = erp.answerCall('login', { username: 'demo', password: 'demo' }).msg;
const ask = (method: string, args: Row = {}): any =>
  erp.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result;
const movements = (_key: unknown): Row[] =>
  ask('gem_gemi_hareket_listele', { params: { _key, __tumdonemler: true } });

test('rows, lines, template, field list and menu follow from a form', () => {
  const rows = ask('gem_gemi_listele');
  // Three rows take two names in turn, so the third begins again with the first.
  expect(rows.map((row: Row) => row.aciklama)).toEqual(['Feribot', 'Yelkenli', 'Feribot']);
  expect(rows[0]).toMatchObject({ kodu: 'GEM01', sube: 'Merkez', durum: 'A' });
  const [slip] = ask('gem_yakit_listele');
  // Lists leave out lines, so the slip is fetched by its key to reach them.
  expect(ask('gem_yakit_getir', { key: slip._key }).m_kalemler[0]._key_gem_gemi.kodu).toBe('GEM01');
  const [, lines] = ask('sis_dinamik_ekran_getir', { screen_name: 'gem1101' });
  expect(lines.alanlar[0]).toMatchObject({
    title: 'Gemi',
    targetscreenid: 'gem1000',
    targetresultkey: 'kodu',
  });
  expect(ask('sis_dinamik_liste_ekran_alanlari_getir', { screen_code: 'Gem1000' })).toHaveLength(1);
  // The mock area is appended after the real ones, hence its menu entry is the last.
  expect(ask('sis_mobile_menu_getir').at(-1)).toMatchObject({
    caption: 'Gemiler',
    submenu: [{ prms: ['Gem1000', 'gem1000', 'gem', 'New', 'Normal', 'Gemiler', {}] }],
  });
  // Stands last to cover every call above.
  expect(erp.unknownNames()).toEqual([]);
});

test('balances follow from the stored documents: one more booking, another balance', () => {
  const [{ _key, toplamborc, toplamalacak }] = ask('gem_gemi_listele');
  const before = Number(toplamborc) - Number(toplamalacak);
  expect(movements(_key).length).toBeGreaterThan(0);
  // The far future date puts this slip first among the movements, which come newest first.
  ask('gem_yakit_ekle', {
    kart: {
      fisno: 'Y1',
      tarih: '2099-01-01',
      m_kalemler: [{ _key_gem_gemi: _key, borc: '100000', alacak: '0' }],
    },
  });
  // With 250 before, this is "100250.0000000000", as the server writes amounts.
  const bakiye = (before + 100000).toFixed(10);
  expect(ask('gem_gemi_listele')[0]).toMatchObject({ bakiye, ba: '(B)' });
  expect(movements(_key)[0]).toMatchObject({ fisno: 'Y1', bakiye, ba: '(B)' });
});
