/** Services with what was bought and sold of them, and definitions for sales: campaigns, discounts, agreements. */
import { type Area, type CallContext, type Db, decimal, type Row, refusal } from '../core.ts';
import { unitName, unitOf } from '../documents/cards.ts';
import { kinds, subKindOf } from '../documents/kinds.ts';
import { itemInTurn } from '../inventedNames.ts';
import { keyOf } from '../json.ts';
import { listReport, recordReport } from '../reports/standardReports.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/**
 * Returns the lines with services in invoices and, if the request wants them, in dispatch notes that weren't invoiced.
 */
function serviceLines({ params }: Row, { db }: CallContext): Row[] {
  // The flag is compared with the exact text 'True'. Any other value, and a request without
  // `params`, gives invoices only.
  const wanted = params?.faturalanmamisirsaliyeleridahilet === 'True' ? [kinds.FAT, kinds.IRS] : [kinds.FAT];
  // Keys of the dispatch note lines that invoice lines refer to. Without this set, a service that
  // was dispatched and then invoiced would count twice when both kinds are wanted.
  const invoiced = new Set(
    db.table('scf_fatura').flatMap(doc => doc.m_kalemler.map((line: Row) => line._key_scf_irsaliye_kalemi)),
  );
  return wanted.flatMap(kind =>
    db
      .table(kind.table)
      .filter(doc => doc.iptal !== 'X')
      .flatMap(doc =>
        doc.m_kalemler
          .filter((line: Row) => line.kalemturu === 'HZMT' && !invoiced.has(line._key))
          .map((line: Row) => {
            // `db.find` gets a key alone, without a table. Where no record is found, the `?.` and
            // `??` below leave an empty text instead of failing the whole list.
            const depot = db.find(doc._key_sis_depo_source);
            const account = db.find(doc._key_scf_carikart);
            return {
              _key: line._key,
              ref_tablo: kind.type === 'FAT' ? 'fat' : 'irs',
              [`_key_${kind.table}`]: doc._key,
              _key_scf_hizmetkart: line._key_kalemturu,
              _key_sis_sube: doc._key_sis_sube_source,
              turu: doc.turu,
              turu_txt: subKindOf(kind, doc.turu)?.name ?? kind.title,
              tarih: doc.tarih,
              fisno: doc.fisno,
              belgeno: doc.belgeno,
              belgeno2: doc.belgeno2,
              sube: db.find(doc._key_sis_sube_source)?.subeadi ?? '',
              depo: depot?.depoadi ?? '',
              cariunvan: account?.unvan ?? '',
              miktar: line.miktar,
              birim: unitName(db, unitOf(db.find(line._key_kalemturu), line[kind.unitField])),
              birimfiyati: line.birimfiyati,
              doviz: db.find(line._key_sis_doviz)?.adi ?? '',
              tutari: line.tutari,
              kilitli: doc.kilitli,
              muhasebelesme: doc.muhasebelesme,
            };
          }),
      ),
  );
}

/** Stores campaigns, agreements, price groups, discounts and costs. */
function seedSalesDefinitions(db: Db) {
  // Needs a campaign that is already stored: with an empty table `first` is undefined and
  // `Object.assign` throws. The cast to `[Row]` hides this from the type checker.
  const [first] = db.table('scf_kampanya') as [Row];
  Object.assign(first, { turu: 'Malzeme' });
  // The two numbers are days counted by `db.day`, so the campaigns keep their state whenever the
  // data is made: K2 begins in 20 days, K3 runs from 30 days ago until 15 days ahead, and K4 ended
  // 5 days ago.
  for (const [kodu, turu, aciklama, from, to] of [
    ['K2', 'Malzeme', 'Kış indirimi', 20, 90],
    ['K3', 'Hizmet', 'Montaj bizden', -30, 15],
    ['K4', 'Malzeme', 'Toptan alana özel', -60, -5],
  ] as const)
    db.add('scf_kampanya', {
      kodu,
      turu,
      aciklama,
      bastarih: db.day(from),
      bittarih: db.day(to),
      durum: 'A',
    });

  const accounts = db.table('scf_carikart');
  for (let i = 0; i < 6; i++) {
    // Asks for positions 1, 4, 7, 10, 13 and 16, so that the agreements spread over the accounts.
    // Accounts must be stored before this runs.
    const account = itemInTurn(accounts, i * 3 + 1);
    // `moved` grows more slowly than `amount`, so something is left of each agreement: 20000 - 0
    // for the first, 57500 - 21250 = 36250 for the last.
    const [amount, moved] = [20000 + i * 7500, 4250 * i];
    // The account's code and name are stored as text beside its key, and the remainder is stored
    // too, so the three amounts must be written together to agree.
    db.add('scf_malzeme_baglantisi', {
      kodu: `MB${String(i + 1).padStart(2, '0')}`,
      _key_scf_carikart: account._key,
      carikodu: account.carikartkodu,
      cariunvan: account.unvan,
      aciklama: i % 2 ? 'Yıllık alım anlaşması' : 'Sezon bağlantısı',
      baglantitipi_ack: i % 2 ? 'Tutar' : 'Miktar',
      baglantituru_ack: i % 3 ? 'Satış' : 'Alış',
      baglantitutari: decimal(amount),
      hareketdeger: decimal(moved),
      kalandeger: decimal(amount - moved),
      durum: 'A',
    });
  }
  addRowsFromText(
    db,
    'scf_fiyatgrup',
    'kodu aciklama fiyat',
    'PER Perakende Fiyat 1|TOP Toptan Fiyat 2|BAY Bayi Fiyat 3',
  );
  // Stored separately because it sets `durum`, a column that the text above doesn't list.
  db.add('scf_fiyatgrup', { kodu: 'ESK', aciklama: 'Eski bayiler', fiyat: 'Fiyat 4', durum: 'P' });
  for (const [indirimkodu, aciklama] of [
    ['IND01', 'Peşin ödeme indirimi'],
    ['IND02', 'Yıl sonu indirimi'],
    ['IND03', 'Açılış indirimi'],
  ])
    db.add('scf_indirim', { indirimkodu, aciklama, durum: 'A' });
  for (const [masrafkodu, aciklama] of [
    ['MSR01', 'Nakliye masrafı'],
    ['MSR02', 'Ambalaj masrafı'],
    ['MSR03', 'Sigorta masrafı'],
  ])
    db.add('scf_masraf', { masrafkodu, aciklama, durum: 'A' });
}

/** Creates a report about the movements of one service. */
const createServiceReport = (title: string, columns: string) =>
  listReport(title, 'scf2810', columns, { chosenRecord: ['scf2800', 'hizmetkartkodu'] });
/**
 * One report object for two codes below, `scf2810a` and `Scf2810a`, as property names are
 * case-sensitive.
 */
const serviceStatement = createServiceReport('Hizmet Ekstresi', 'tarih fisno cariunvan miktar tutari');
export const area: Area = {
  lists: {
    scf2500: 'scf_teklif',
    scf2610: 'scf_kampanya',
    scf2650: 'scf_malzeme_baglantisi',
    scf2670: 'scf_fiyatgrup',
    scf2810: 'scf_hizmetkart_hareket',
    scf2820: 'scf_indirim',
    scf2840: 'scf_masraf',
    scf4000: 'scf_odeme_plani',
    scf4100: 'scf_banka_odeme_plani',
    scf6000: 'scf_satiselemani',
  },
  rights: `
    scf.scf scf2820* scf2840*
    scf scf2500*:00.02,02.00-01,05-07,09 scf2610* scf2650* scf2670* scf2800*:05 scf6000:00-02,04
    gen.scf scf4000* scf4100*
  `,
  reports: {
    scf2611a: recordReport('Kampanya Fişi', 'scf2610', 'kodu', 'aciklama turu bastarih bittarih'),
    scf2650a: recordReport(
      'Malzeme Bağlantı Ekstresi',
      'scf2650',
      'kodu',
      'aciklama cariunvan baglantituru_ack baglantitutari hareketdeger kalandeger',
    ),
    scf2810a: serviceStatement,
    Scf2810a: serviceStatement,
    scf2120b: createServiceReport('Hizmet Hesap Özeti', 'turu_txt miktar tutari'),
    scf2811a: createServiceReport('Hizmet Dağılımları', 'sube cariunvan miktar tutari'),
  },
  seed: seedSalesDefinitions,
  forms: {
    scf2801: [
      'scf_hizmetkart',
      {
        Genel: `*hizmetkartkodu# aciklama hizmetkartturu kdvsatis kdvsatistoptan kdvalis indirim1 kdvtevkifatkodu
          kdvtevkifatorani durum`,
        'Özel Vergi': `ov_uygulama ov_oran ov_kdv_oran ov_tutar ov_kdv_tutar ov_tutar2 ov_uygulama_satis ov_oran_satis
          ov_kdv_oran_satis ov_tutar_satis ov_kdv_tutar_satis ov_tutar_satis2`,
        'm_birimler:scf_hizmetkart_birimleri Birimler': `*_key_sis_stok_birim_listesi oranlama miktar
          ${Array.from({ length: 10 }, (_, i) => `fiyat${i + 1} kdvdurumu${i + 1} _key_sis_doviz${i + 1}`).join(' ')}`,
      },
    ],
  },
  columnTitles: `
    hizmetkartkodu       Hizmet Kodu
    bastarih             Başlangıç Tarihi
    bittarih             Bitiş Tarihi
    baglantituru_ack     Bağlantı Türü
    baglantitipi_ack     Bağlantı Tipi
    baglantitutari       Bağlantı Tutarı
    hareketdeger         Gerçekleşen
    kalandeger           Kalan
    hizmetkartturu       Hizmet Türü          V=Verilen Hizmet|A=Alınan Hizmet
  `,
  computedLists: {
    scf_hizmetkart_listele(args, ctx) {
      // The lines are gathered once for all cards, with the request's `params`, so the dispatch
      // note flag changes the totals too. Map keys match by type and value: a key as text wouldn't
      // find the same number.
      const moved = Map.groupBy(serviceLines(args, ctx), row => row._key_scf_hizmetkart);
      // Starts from the cards, not from the lines, so a service without movements stays in the
      // list with totals of 0.
      return ctx.db.table('scf_hizmetkart').map(card => {
        // `Number` makes `+` add amounts that are held as text instead of joining them: '2.00' and
        // '3.00' give 5.
        const sum = (name: string) =>
          decimal((moved.get(card._key) ?? []).reduce((total, row) => total + Number(row[name]), 0));
        // The spread comes first so that the columns below win over the card's own. Any
        // `hizmetkartturu` but 'A', even an empty one, is shown as 'Verilen Hizmet'.
        return {
          ...card,
          hizmetkartturuack: card.hizmetkartturu === 'A' ? 'Alınan Hizmet' : 'Verilen Hizmet',
          stokkartkodu: card.hizmetkartkodu,
          ozelkod2: '',
          firma: '',
          miktar: sum('miktar'),
          tutar: sum('tutari'),
        };
      });
    },
    // Without a `_key`, movements of all services are returned. The request's key goes through
    // `keyOf` before the strict comparison. Dates are compared as text, newest first, and the sort
    // is stable: on the same day invoices stay before dispatch notes.
    scf_hizmetkart_hareket_listele: (args, ctx) =>
      serviceLines(args, ctx)
        .filter(row => !args.params?._key || row._key_scf_hizmetkart === keyOf(args.params._key))
        .sort((a, b) => b.tarih.localeCompare(a.tarih)),
  },
  beforeStoring: {
    // A thrown refusal ends the check, so the first failing rule gives the message. `row` is
    // changed only after the code and the unit have passed.
    scf_hizmetkart(row, { db }, old) {
      if (!row.hizmetkartkodu) throw refusal('Hizmet kodu boş olamaz.');
      // Refuses both a missing list of units and an empty one.
      if (!row.m_birimler?.length) throw refusal('Hizmet kartının ana birimi yok.');
      // Undefined, null and 0 all become an empty text here.
      row.kdvtevkifatkodu ||= '';
      // `old` is left out by identity, so it must be the very object from the table; with a copy,
      // saving a card under its own code would be refused. Codes are compared exactly, so 'H1' and
      // 'h1' are different.
      const same = db
        .table('scf_hizmetkart')
        .find(one => one !== old && one.hizmetkartkodu === row.hizmetkartkodu);
      if (same) throw refusal(`${row.hizmetkartkodu} kodlu hizmet kartı zaten var.`);
    },
  },
};
