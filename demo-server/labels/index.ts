/** Label designs, and printing a product's labels. */
import { type Area, decimal, failure, type Row, refusal } from '../core.ts';
import { unitName } from '../documents/cards.ts';
import { keyOf } from '../json.ts';
import { createPdf } from '../reports/reportOutput.ts';

/**
 * Keeps label designs and answers the two requests behind printing a product's labels. The first
 * lists the product's barcodes by unit, each with a count, and the second turns the rows with a
 * count above zero into a PDF. Both rely on one shape: `__birimcombo` holds pairs of unit key and
 * name, and a field `birim_` plus the key holds that unit's barcode rows. Nothing is kept on the
 * server in between, so the client must send the whole structure back.
 */
export const area: Area = {
  lists: {
    etk1100: 'etk_etiket_tasarim',
  },
  rights: 'etk etk1100* etk1200:02',
  seed(db) {
    for (const [tasarimadi, kagittipi, width, height, rows, columns, durum = 'A'] of [
      ['Raf Etiketi 3x8', 'A4', 210, 297, 8, 3],
      ['Ürün Etiketi 2x4', 'A4', 210, 297, 4, 2],
      ['Termal 50x30', 'Rulo', 50, 30, 1, 1],
      ['Eski Fiyat Etiketi', 'A4', 210, 297, 10, 4, 'P'],
    ] as const)
      db.add('etk_etiket_tasarim', {
        tasarimadi,
        kagittipi,
        kagitgenislik: decimal(width),
        kagityukseklik: decimal(height),
        satirsayisi: rows,
        sutunsayisi: columns,
        etiketraporu: 'etk1202a',
        ayrilistarihi: '',
        durum,
      });
  },
  columnTitles: `
    tasarimadi       Tasarım Adı
    kagittipi        Kağıt Tipi
    kagitgenislik    Kağıt Genişliği    numeric:0
    kagityukseklik   Kağıt Yüksekliği   numeric:0
    satirsayisi      Satır Sayısı       numeric:0
    sutunsayisi      Sütun Sayısı       numeric:0
    etiketraporu     Etiket Raporu
  `,
  methods: {
    /**
     * Answers a product's barcodes by unit. Those of variants come with the main unit; a box names how many it has of
     * each.
     */
    scf_stokkart_birimleri_barkodlu_getir({ key, params = {} }, { db }) {
      const card = db.find(key);
      if (!card?.m_birimler) throw failure('Stok kartı bulunamadı.');
      // With 0, a row is skipped by `etk_etiket_hazirla` until the client enters a count.
      const adedi = params.adedi ?? 0;
      // Joins the names of up to nine properties; those without a record or a text drop out
      // instead of leaving a stray " - ".
      const nameOf = (row: Row) =>
        Array.from({ length: 9 }, (_, n) => db.find(row[`_key_scf_stokkart_ozellik${n + 1}`])?.aciklama)
          .filter(Boolean)
          .join(' - ');
      const variants = card.m_varyantlar.map((row: Row) => ({
        barkod: row.barkod,
        adedi,
        carpan: decimal(1),
        varyantbilgi: nameOf(row),
      }));
      const assortment = card.m_varyantlar
        .map((row: Row) => `[${nameOf(row)} x ${row.asorti} adet]`)
        .join(' - ');
      // `at` is the unit's position, and 0 is the main unit. Its own barcodes get no variant text
      // and the variants follow them; later units get the assortment text, such as "[Mavi x 2
      // adet] - [Siyah x 3 adet]".
      const barcodes = (unit: Row, at: number) => [
        ...(unit.m_barkodlar ?? []).map((row: Row) => ({
          barkod: row.barkod,
          adedi,
          carpan: unit.miktar,
          varyantbilgi: at ? assortment : '',
        })),
        ...(at ? [] : variants),
      ];
      return {
        result: {
          __birimcombo: card.m_birimler.map((unit: Row) => [unit._key, unitName(db, unit)]),
          ...Object.fromEntries(
            card.m_birimler.map((unit: Row, at: number) => [`birim_${unit._key}`, barcodes(unit, at)]),
          ),
        },
      };
    },
    etk_etiket_hazirla({ params }, { db }) {
      const design = db.find(params.tasarim_key);
      const [stock] = params.malzemeler;
      if (!design) throw refusal('Etiket tasarımı seçiniz.');
      // A key may come back as a number or a text; `keyOf` makes the field name the same as when
      // it was sent. Counts may be texts too: "3" passes, while "" and "abc" don't.
      const counts = stock.__barkodlar.__birimcombo.flatMap(([unit]: [unknown]) =>
        stock.__barkodlar[`birim_${keyOf(unit)}`].filter((row: Row) => Number(row.adedi) > 0),
      );
      // The product's own count matters only if no barcode row has one. The PDF then gets a single
      // row, with the stock code in place of a barcode.
      if (!counts.length && !(Number(stock.adedi) > 0)) throw refusal('Basılacak etiket yok.');
      return {
        result: createPdf({
          title: design.tasarimadi,
          details: [['Stok', `${stock.stokkodu} ${stock.aciklama}`]],
          columns: [
            ['Barkod', 20],
            ['Varyant', 20],
            ['Adet', 10, 'right'],
          ],
          rows: counts.length
            ? counts.map((row: Row) => [
                String(row.barkod),
                String(row.varyantbilgi ?? ''),
                String(row.adedi),
              ])
            : [[String(stock.stokkodu), '', String(stock.adedi)]],
          totals: [],
        }),
      };
    },
  },
};
