/** Meeting notes: what was said with customers. */
import type { Area } from '../core.ts';
import { itemInTurn } from '../inventedNames.ts';
import { listReport } from '../reports/standardReports.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/**
 * Provides the form, list and report of meeting notes and fills them with fifteen samples, made by
 * going through these five meetings three times. Their order matters: `seed` ties every fifth one
 * to an offer and picks the kind of contact by the same position. Notes store keys, which
 * `joinedColumns` turns into the names that the list and the report show. The list is computed so
 * that it can be sorted by date and time.
 */
const meetings: [subject: string, note: string, minutes: number][] = [
  ['Sipariş görüşmesi', 'Yeni sezon fiyatlarını sordu, listeyi gönderdik.', 20],
  ['Ödeme', 'Ayın on beşinde ödeyecek.', 10],
  ['Şikâyet', 'Son sevkiyatta iki koli eksik çıktı, yarın tamamlanacak.', 15],
  ['Ziyaret', 'Rafları birlikte gezdik, kırtasiye bölümünü büyütüyor.', 45],
  ['Teklif', 'Teklifi beğendi, vade istiyor.', 25],
];

/**
 * The letters for the kind of contact and the unit of time are spelt out twice, in `columnTitles`
 * and in the `_txt` columns, so a new letter belongs in both.
 */
export const area: Area = {
  lists: {
    sis4800: 'sis_rehber_karti',
    sms1001: 'msj_params',
  },
  rights: 'sis sis4800*',
  reports: {
    gts2000a: listReport(
      'Görüşme Notları Listesi',
      'gts2000',
      'tarih cariunvan konu note ilgilikullaniciadi',
      {
        periodColumn: 'tarih',
      },
    ),
  },
  tables: ['gts_gorev', 'shy_servisformu'],
  forms: {
    gts2001: [
      'gts_notlar',
      {
        Genel: `tarih saat _key_scf_carikart konu note gorusmesekli _key_gts_gorusme_kategori _key_scf_satiselemani
          _key_sis_kullanici _key_sis_rehber_karti harcananzaman harcananzamanturu _key_scf_siparis _key_scf_teklif
          _key_gts_gorev _key_shy_servisformu _key_sis_seviyekodu`,
      },
    ],
  },
  lookups: `
    gts_gorev             Görev                 gorevno
    gts_gorusme_kategori  Görüşme Kategorisi    kodu aciklama
  `,
  columnTitles: `
    konu                  Konu
    gts_notlar.note       Görüşme Notu          note
    gorusmesekli          Görüşme Şekli         T=Telefon|Z=Ziyaret|E=E-Posta
    harcananzaman         Harcanan Zaman        numeric:0
    harcananzamanturu     Zaman Türü            D=Dakika|S=Saat
    gorevno               Görev No
    gorevbilgisi          Görev
    ilgilikullaniciadi    İlgili Kullanıcı
  `,
  // Needs accounts, sales people and users to exist already, since `itemInTurn` finds nothing in
  // an empty table and reading its `_key` throws.
  seed(db) {
    // Comes before the loop, which looks up a category for each note.
    addRowsFromText(db, 'gts_gorusme_kategori', 'kodu aciklama', 'SAT Satış|TAH Tahsilat|DES Destek');
    const accounts = db.table('scf_carikart');
    const offers = db.table('scf_teklif');
    const orders = db.table('scf_siparis');
    for (let i = 0; i < 15; i++) {
      // Rows 4, 9 and 14 are the meetings about an offer. If there are fewer offers than that, the
      // note gets the key 0 and an account in turn.
      const offer = i % 5 === 4 ? offers[i] : undefined;
      const [konu, note, minutes] = itemInTurn(meetings, i);
      // The offer's own customer goes first, so that the note and its offer never name different
      // accounts.
      const _key_scf_carikart = offer?._key_scf_carikart ?? itemInTurn(accounts, i)._key;
      // Visits, rows 3, 8 and 13, refer to the customer's last order in the table. The result is
      // false for other subjects and undefined without an order; both become the key 0 below.
      const order = konu === 'Ziyaret' && orders.findLast(row => row._key_scf_carikart === _key_scf_carikart);
      // Each note is a day older than the one before. The hour runs from 10 to 16 and starts again
      // at row 7; it has two digits throughout, which the list needs because it compares date and
      // time as text.
      db.add('gts_notlar', {
        tarih: db.day(-i),
        saat: `${10 + (i % 7)}:15:00`,
        konu,
        note,
        gorusmesekli: itemInTurn(['T', 'T', 'E', 'Z', 'Z'], i),
        harcananzaman: String(minutes),
        harcananzamanturu: 'D',
        _key_scf_carikart,
        _key_scf_teklif: offer?._key ?? 0,
        _key_scf_siparis: order ? order._key : 0,
        _key_gts_gorusme_kategori: itemInTurn(db.table('gts_gorusme_kategori'), i)._key,
        _key_gts_gorev: 0,
        _key_shy_servisformu: 0,
        _key_scf_satiselemani: itemInTurn(db.table('scf_satiselemani'), i)._key,
        _key_sis_kullanici: itemInTurn(db.table('sis_kullanici'), i)._key,
        _key_sis_rehber_karti: 0,
        _key_sis_seviyekodu: 0,
        _key_sis_doviz: 0,
      });
    }
  },
  computedLists: {
    // Newest first.
    gts_notlar_listele: (_, { db }) =>
      [...db.table('gts_notlar')].sort((a, b) =>
        `${b.tarih} ${b.saat}`.localeCompare(`${a.tarih} ${a.saat}`),
      ),
  },
  joinedColumns: {
    gorevno: ['_key_gts_gorev.gorevno'],
    gorevbilgisi: ['_key_gts_gorev.konu'],
    ilgilikullaniciadi: ['_key_sis_kullanici.kullaniciadi'],
    gorusmesekli_txt: [row => ({ T: 'Telefon', Z: 'Ziyaret', E: 'E-Posta' })[row.gorusmesekli as 'T']],
    harcananzamanturu_txt: [row => ({ D: 'Dakika', S: 'Saat' })[row.harcananzamanturu as 'D']],
    cariunvan: ['_key_scf_carikart.unvan'],
    carikodu: ['_key_scf_carikart.carikartkodu'],
  },
};
