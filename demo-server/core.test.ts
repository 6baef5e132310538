/** What an area gets for a few lines of declaration. */
import type { Area, Row } from './core.ts';
import { createWorld } from './world.ts';

const mockArea: Area = {
  forms: {
    arc1001: ['arc_arac', { Genel: '*kodu# *aciklama _key_sis_sube durum' }],
    arc1101: [
      'arc_yakit',
      {
        Genel: '*fisno# *tarih aciklama',
        'm_kalemler:arc_yakit_kalemi Kalemler': '*_key_arc_arac borc alacak',
      },
    ],
  },
  records: 'arc_arac   Araç   kodu aciklama',
  menu: `
    Araçlar ico_stok
      Arc1000 Araçlar
  `,
  samples: { arc_arac: [3, '', { aciklama: 'Kamyonet|Minibüs' }] },
  ledgers: { yakit: 'arc_yakit.m_kalemler' },
  balances: { arc_arac: 'yakit' },
};
jest.mock('./areas.ts', () => {
  const { areasInOrder } = jest.requireActual('./areas.ts');
  return { areasInOrder: () => [...areasInOrder(), mockArea] };
});

const world = createWorld();
const session_id = world.answer('login', { username: 'demo', password: 'demo' }).msg;
const ask = (method: string, args: Row = {}): any =>
  world.answer(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result;
const movements = (_key: unknown): Row[] =>
  ask('arc_arac_hareket_listele', { params: { _key, __tumdonemler: true } });

test('rows, lines, template, field list and menu follow from a form', () => {
  const rows = ask('arc_arac_listele');
  expect(rows.map((row: Row) => row.aciklama)).toEqual(['Kamyonet', 'Minibüs', 'Kamyonet']);
  expect(rows[0]).toMatchObject({ kodu: 'ARA01', sube: 'Merkez', durum: 'A' });
  const [slip] = ask('arc_yakit_listele');
  expect(ask('arc_yakit_getir', { key: slip._key }).m_kalemler[0]._key_arc_arac.kodu).toBe('ARA01');
  const [, lines] = ask('sis_dinamik_ekran_getir', { screen_name: 'arc1101' });
  expect(lines.alanlar[0]).toMatchObject({
    title: 'Araç',
    targetscreenid: 'arc1000',
    targetresultkey: 'kodu',
  });
  expect(ask('sis_dinamik_liste_ekran_alanlari_getir', { screen_code: 'Arc1000' })).toHaveLength(1);
  expect(ask('sis_mobile_menu_getir').at(-1)).toMatchObject({
    caption: 'Araçlar',
    submenu: [{ prms: ['Arc1000', 'arc1000', 'arc', 'New', 'Normal', 'Araçlar', {}] }],
  });
  expect(world.unknown()).toEqual([]);
});

test('balances follow from the stored documents: one more booking, another balance', () => {
  const [{ _key, toplamborc, toplamalacak }] = ask('arc_arac_listele');
  const before = Number(toplamborc) - Number(toplamalacak);
  expect(movements(_key).length).toBeGreaterThan(0);
  ask('arc_yakit_ekle', {
    kart: {
      fisno: 'Y1',
      tarih: '2099-01-01',
      m_kalemler: [{ _key_arc_arac: _key, borc: '100000', alacak: '0' }],
    },
  });
  const bakiye = (before + 100000).toFixed(10);
  expect(ask('arc_arac_listele')[0]).toMatchObject({ bakiye, ba: '(B)' });
  expect(movements(_key)[0]).toMatchObject({ fisno: 'Y1', bakiye, ba: '(B)' });
});
