/** Electronic invoices, archive invoices and dispatch notes: drafts, sent ones with their state, and received ones. */
import { type Area, type CallContext, type Db, failure, type Row, refusal } from '../core.ts';
import { kinds } from '../documents/kinds.ts';
import { itemInTurn } from '../inventedNames.ts';
import { keyOf } from '../json.ts';
import { createPdf } from '../reports/reportOutput.ts';
import { formatAmount, formatDay, requireReport } from '../reports/reportParts.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

const states: Record<string, string> = {
  2: 'Taslak',
  I: 'İmzalı Taslak',
  3: 'Gönderildi',
  4: 'Kabul Edildi',
  5: 'Reddedildi',
  6: 'Cevap Bekliyor',
  H: 'Cevap Hatalı',
  7: 'Kabul Ettik',
  8: 'Reddettik',
};
const envelopes: Record<string, string> = {
  1000: 'Zarf kuyruğa eklendi',
  1215: 'Alıcının posta kutusu bulunamadı',
  1300: 'Başarıyla tamamlandı',
};
const ON_THEIR_WAY = ['', 'UNKN', '1000', '1100', '1200', '1210', '1220', '1300', '1163'];
const archiveStates: Record<string, string> = {
  B: 'Bekliyor',
  X: 'HATALI',
  E: 'Entegratöre İletildi',
  R: 'Raporlandı',
};

/** Returns the address at which an account receives electronic documents. */
const mailboxOf = (account: Row | undefined) => `urn:mail:${account?.carikartkodu}@yelduran.example`;
const SENDER = 'urn:mail:yelduran-gb@yelduran.example';

/**
 * Returns an electronic document made from a commercial one, as a draft. `numberField` and `documentField`: where it
 * has the document's number and key.
 */
const createEDocument = (db: Db, doc: Row, numberField: string, documentField: string): Row => ({
  [numberField]: doc.belgeno2,
  [documentField]: doc._key,
  tarih: doc.tarih,
  turu: String(doc.turu),
  _key_scf_carikart: doc._key_scf_carikart,
  _key_scf_kasafisi: 0,
  postakutusu: mailboxOf(db.find(doc._key_scf_carikart)),
  gondericibirim: SENDER,
  nettutar: doc.net,
  _key_sis_doviz: doc._key_sis_doviz,
  arsivlendi: '-',
  faturalamadurumu: '-',
  entegrator_txt: 'Yelduran Entegratör',
  ilgilikullanicilar: 'muhasebe',
  durum: '2',
  zarfdurum: '',
  sebep: '',
});

function seed(db: Db): void {
  db.add('efa_kontor', { sayi: '124.4' });
  const documentsOfKinds = (table: string, turu: string[]) =>
    db.table(table).filter(row => turu.includes(String(row.turu)) && row.iptal === '-' && row.belgeno2);
  const sales = documentsOfKinds('scf_fatura', ['2', '3', '5', '6', '10']);
  const createSentState = (i: number): Row =>
    i % 5 === 1
      ? { durum: '3', zarfdurum: '1215', _key_ent: db.nextKey() }
      : { durum: itemInTurn(['4', '3', '4', '5'], i), zarfdurum: '1300', _key_ent: db.nextKey() };

  for (const doc of db.table('scf_fatura')) doc.efaturahazirlanacak = 'f';
  for (const [i, doc] of sales.filter(row => row.efaturasenaryosu === '0').entries()) {
    if (i < 4) {
      doc.efaturahazirlanacak = 't';
      continue;
    }
    const { _key_ent, ...state }: Row = i < 7 ? { _key_ent: 0n } : createSentState(i);
    const sebep = i % 4 === 3 && state.durum === '5' ? 'Birim fiyat siparişle uyuşmuyor' : '';
    db.add('efa_efatura', {
      ...createEDocument(db, doc, 'faturano', '_key_scf_fatura'),
      ...state,
      sebep,
      _key_ent_fatura: _key_ent,
    });
  }
  for (const [i, doc] of sales
    .filter(row => row.efaturasenaryosu === '2')
    .slice(0, 14)
    .entries())
    db.add('efa_earsiv', {
      ...createEDocument(db, doc, 'faturano', '_key_scf_fatura'),
      durum: i < 4 ? 'BBXB'[i] : 'ER'[i % 2],
      // Sales without a customer belong to the account for final consumers.
      _key_scf_carikart: doc._key_scf_carikart || db.table('scf_carikart')[0]!._key,
      sebep: i === 2 ? 'Alıcının T.C. kimlik numarası hatalı' : '',
      eposta: db.find(doc._key_scf_carikart)?.eposta ?? '',
    });
  for (const [i, doc] of documentsOfKinds('scf_fatura', ['1']).entries())
    db.add('efa_efatura', {
      ...createEDocument(db, doc, 'faturano', '_key_scf_fatura'),
      durum: itemInTurn(['6', '7', '6', '8'], i),
      zarfdurum: '1300',
      _key_ent_fatura: db.nextKey(),
      faturalamadurumu: i % 3 ? '-' : 'F',
      // The company hasn't entered the two newest ones yet.
      ...(i < 2 && { _key_scf_fatura: 0 }),
    });

  for (const doc of db.table('scf_irsaliye'))
    Object.assign(doc, { eirsaliyehazirlanacak: 'f', eirsaliyecevap: 'f' });
  for (const [i, doc] of documentsOfKinds('scf_irsaliye', ['2', '3', '5', '6', '13']).entries()) {
    doc.eirsaliyesenaryosu = '0';
    if (i < 4) {
      doc.eirsaliyehazirlanacak = 't';
      continue;
    }
    const { _key_ent, ...state }: Row = i < 7 ? { _key_ent: 0n } : createSentState(i);
    const note = db.add('efa_eirsaliye', {
      ...createEDocument(db, doc, 'irsaliyeno', '_key_scf_irsaliye'),
      ...state,
      _key_ent_irsaliye: _key_ent,
      _key_efa_irsaliye_bagli: 0n,
      eirsaliyecevap: 'f',
    });
    if (i % 4 === 0 && state.durum)
      db.add('efa_eirsaliye', createAnswer(db, note, '7', '4', 'Eksiksiz teslim alındı'));
  }
  // Suppliers' dispatch notes have the supplier's number.
  for (const [i, doc] of db.table('scf_irsaliye').entries())
    if (String(doc.turu) === '1') doc.belgeno2 ||= `GLI${String(7100 + i * 13).padStart(9, '0')}`;
  for (const [i, doc] of documentsOfKinds('scf_irsaliye', ['1']).entries()) {
    const note = db.add('efa_eirsaliye', {
      ...createEDocument(db, doc, 'irsaliyeno', '_key_scf_irsaliye'),
      durum: itemInTurn(['6', '6', '7'], i),
      zarfdurum: '1300',
      _key_ent_irsaliye: db.nextKey(),
      _key_efa_irsaliye_bagli: 0n,
      eirsaliyecevap: 'f',
      ...(i === 0 && { _key_scf_irsaliye: 0 }),
    });
    if (note.durum === '7') db.add('efa_eirsaliye', createAnswer(db, note, '6', '7', 'Kabul Edildi'));
  }
  const templates = 'STD Standart Tasarım|LOGO Logolu Tasarım|ING İngilizce Tasarım';
  for (const table of ['efa_sablon', 'efa_irsaliye_sablon'])
    addRowsFromText(db, table, 'sablonkodu sablonadi', templates, { kullaniciadi: 'muhasebe' });
}

const createAnswer = (
  db: Db,
  { _key, _cdate, ...note }: Row,
  turu: string,
  durum: string,
  sebep: string,
): Row => ({
  ...note,
  turu,
  durum,
  sebep,
  zarfdurum: '1300',
  _key_ent_irsaliye: db.nextKey(),
  _key_efa_irsaliye_bagli: _key,
  eirsaliyecevap: 't',
});

/** Creates the function that returns the rows of such a table, newest first, with the texts of their states. */
const listEDocuments =
  (table: string) =>
  (_: Row, { db }: CallContext) =>
    [...db.table(table)]
      .sort((a, b) => b.tarih.localeCompare(a.tarih))
      .map(row => {
        const account = db.find(row._key_scf_carikart);
        return {
          ...row,
          durum_txt: (table === 'efa_earsiv' ? archiveStates : states)[row.durum] ?? row.durum,
          surecack: row.sebep || (envelopes[row.zarfdurum] ?? ''),
          dovizturu: db.find(row._key_sis_doviz)?.adi ?? 'TL',
          turu_txt: row.turu === '1' ? 'Alış' : 'Satış',
          cariverginumarasi: account?.verginumarasi ?? '',
          caritckimlikno: account?.tckimlikno ?? '',
          efaturasenaryosu_txt: 'Temel Fatura',
          earsivgonderimsekli_txt: 'Elektronik',
        };
      });

/** Returns the document with this key, or with the first one of several. Throws a refusal if there is none. */
function requireEDocument(db: Db, table: string, keys: unknown): Row {
  const row = db.table(table).find(found => found._key === keyOf([keys].flat()[0]));
  if (!row) throw refusal('Belge bulunamadı.');
  return row;
}

/** Takes the price of a sending from the company's credit. Throws a refusal if too little is left. */
function takeCredit(db: Db, price: number): void {
  const [credit] = db.table('efa_kontor') as [Row];
  const left = Number(credit.sayi) - price;
  if (left < 0) throw refusal('Kontörünüz yetersiz. Belge gönderilmedi.');
  credit.sayi = left.toFixed(1);
}

/** Creates the method that makes a draft from an invoice or dispatch note. It refuses if there already is one. */
const createDraft =
  (
    table: string,
    documentTable: string,
    keysParameter: string,
    numberField: string,
    isWaitingField: string,
  ) =>
  ({ params }: Row, { db }: CallContext) => {
    const doc = requireEDocument(db, documentTable, params[keysParameter]);
    if (doc[isWaitingField] !== 't') throw refusal('Bu belge için e-belge zaten oluşturulmuş.');
    doc[isWaitingField] = 'f';
    db.add(table, {
      ...createEDocument(db, doc, numberField, `_key_${documentTable}`),
      [table === 'efa_efatura' ? '_key_ent_fatura' : '_key_ent_irsaliye']: 0n,
      ...(table === 'efa_eirsaliye' && { _key_efa_irsaliye_bagli: 0n, eirsaliyecevap: 'f' }),
    });
    return { msg: 'E-belge taslağı oluşturuldu.' };
  };

/**
 * Creates the method that sends a draft, or sends a document again that didn't arrive. It takes the price from the
 * credit, and refuses what is on its way or has arrived.
 */
const sendEDocument =
  (table: string, sentKeyField: string, price: number) =>
  ({ params }: Row, { db }: CallContext) => {
    const row = requireEDocument(db, table, params.keys);
    if (params.tekrarGonder) {
      if (ON_THEIR_WAY.includes(row.zarfdurum))
        throw refusal('Belge yeniden gönderilemez: zarfı işlemde ya da ulaşmış.');
      if (!params.postakutusu) throw refusal('Posta kutusu seçiniz.');
      Object.assign(row, { postakutusu: params.postakutusu, gondericibirim: params.gondericibirim });
    } else if (!['2', 'I'].includes(row.durum)) throw refusal('Belge daha önce gönderilmiş.');
    takeCredit(db, price);
    Object.assign(row, {
      durum: '3',
      zarfdurum: '1000',
      sebep: '',
      [sentKeyField]: row[sentKeyField] || db.nextKey(),
    });
    return { msg: 'Belge entegratöre aktarıldı.' };
  };

/** Creates the method that asks the integrator for a document's state. What was sent before has then arrived. */
const updateState =
  (table: string) =>
  ({ params }: Row, { db }: CallContext) => {
    const row = requireEDocument(db, table, params.keys);
    if (row.zarfdurum === '1000') Object.assign(row, { zarfdurum: '1300', durum: '3' });
    return {};
  };

/** Creates the method that marks a document as archived. */
const markArchived =
  (table: string, keysParameter: string) =>
  ({ params }: Row, { db }: CallContext) => {
    requireEDocument(db, table, params[keysParameter]).arsivlendi = 'A';
    return {};
  };

/**
 * Creates the method that deletes a draft, so that its invoice or dispatch note can get a new one. It refuses anything
 * but drafts.
 */
const removeDraft =
  (table: string, documentTable: string, isWaitingField: string) =>
  ({ params }: Row, { db }: CallContext) => {
    const row = requireEDocument(db, table, params.keys);
    if (!['2', 'I'].includes(row.durum)) throw refusal('Yalnız taslaklar silinebilir.');
    const doc = db.find(row[`_key_${documentTable}`]);
    if (doc) doc[isWaitingField] = 't';
    db.remove(table, row);
    return {};
  };

/** Creates the method that accepts or rejects a received document. It refuses documents that were already answered. */
const acceptOrReject =
  (table: string) =>
  ({ params }: Row, { db }: CallContext) => {
    const row = requireEDocument(db, table, params.keys);
    if (!['6', 'H'].includes(row.durum)) throw refusal('Bu belge daha önce cevaplanmış.');
    const accepted = params.responsecode === 'KABUL';
    Object.assign(row, { durum: accepted ? '7' : '8', sebep: params.responsedesc ?? '' });
    if (table === 'efa_eirsaliye') db.add(table, createAnswer(db, row, '6', row.durum, row.sebep));
    return {};
  };

/**
 * Answers the mailboxes of the account with this tax number: two, of which only the second one is read. [] if there is
 * no such account.
 */
const listMailboxes = ({ vergitcno }: Row, { db }: CallContext) => {
  const account = db
    .table('scf_carikart')
    .find(row => vergitcno && [row.verginumarasi, row.tckimlikno].includes(vergitcno));
  const box = mailboxOf(account);
  return {
    result: account ? [box, box.replace('@', '-pk@')].map(postakutusuadresi => ({ postakutusuadresi })) : [],
  };
};

/**
 * Creates the method that answers a document as a PDF. One that the company hasn't entered yet has only its day and
 * amount.
 */
function createPdfOfDocument(table: string, numberField: string, kind: typeof kinds.FAT) {
  return ({ params }: Row, ctx: CallContext): Row => {
    const name = params?.[numberField];
    const doc = ctx.db.table(kind.table).find(row => name && row.belgeno2 === name);
    if (doc)
      return {
        result: createPdf(requireReport(kind.report!.code, ctx).createContent({ _key: doc._key }, ctx)),
      };
    const row = ctx.db.table(table).find(one => name && one[numberField] === name);
    if (!row) throw failure('Belge bulunamadı.');
    return {
      result: createPdf({
        title: `${kind.report!.title} ${name}`,
        details: [['Tarih', formatDay(row.tarih)]],
        columns: [['Tutar', 20, 'right']],
        rows: [[formatAmount(row.nettutar)]],
        totals: [],
      }),
    };
  };
}

export const area: Area = {
  dependsOn: ['documents', 'reports'],
  lists: {
    efa1010: 'efa_efatura',
    efa1030: 'efa_efatura',
    efa1040: 'efa_sablon',
    efa2000: 'efa_earsiv',
    efa3000: 'efa_eirsaliye',
    efa3010: 'efa_eirsaliye',
    efa3040: 'efa_irsaliye_sablon',
    efa1009: 'efa_efatura',
  },
  rights: `
    efa efa1000*:08,10 efa1010:09,11-12,15-16 efa2000*:08-10 efa3000:01-02,05-06 efa3010*:09
    sis efa1040* efa3040*
  `,
  tables: ['efa_kontor', 'efa_efatura', 'efa_earsiv', 'efa_eirsaliye'],
  seed,
  computedLists: {
    efa_efatura_listele: listEDocuments('efa_efatura'),
    efa_earsiv_listele: listEDocuments('efa_earsiv'),
    efa_eirsaliye_listele: listEDocuments('efa_eirsaliye'),
  },
  methods: {
    efa_kontor_sayisi: (_, { db }) => ({ result: db.table('efa_kontor')[0]?.sayi }),
    efa_efatura_olustur: createDraft(
      'efa_efatura',
      'scf_fatura',
      'faturakeys',
      'faturano',
      'efaturahazirlanacak',
    ),
    efa_eirsaliye_olustur: createDraft(
      'efa_eirsaliye',
      'scf_irsaliye',
      'irsaliyekeys',
      'irsaliyeno',
      'eirsaliyehazirlanacak',
    ),
    efa_efatura_gonder: sendEDocument('efa_efatura', '_key_ent_fatura', 1),
    efa_eirsaliye_gonder: sendEDocument('efa_eirsaliye', '_key_ent_irsaliye', 0.6),
    efa_earsiv_gonder({ params }, { db }) {
      const row = requireEDocument(db, 'efa_earsiv', params.earsivkeys);
      if (!['B', 'X'].includes(row.durum)) throw refusal('Fatura daha önce iletilmiş.');
      if (row.durum === 'X') throw refusal(`Fatura iletilemedi: ${row.sebep}.`);
      takeCredit(db, 0.6);
      row.durum = 'E';
      return {};
    },
    efa_fatura_durum_sorgula: updateState('efa_efatura'),
    efa_irsaliye_durum_sorgula: updateState('efa_eirsaliye'),
    efa_efatura_sil: removeDraft('efa_efatura', 'scf_fatura', 'efaturahazirlanacak'),
    efa_eirsaliye_taslak_sil: removeDraft('efa_eirsaliye', 'scf_irsaliye', 'eirsaliyehazirlanacak'),
    efa_fatura_arsivle: markArchived('efa_efatura', 'efaturakeys'),
    efa_earsiv_arsivle: markArchived('efa_earsiv', 'earsivkeys'),
    efa_eirsaliye_arsivle: markArchived('efa_eirsaliye', 'eirsaliyekeys'),
    efa_efatura_redkabul: acceptOrReject('efa_efatura'),
    efa_eirsaliye_redkabulkismi: acceptOrReject('efa_eirsaliye'),
    efa_iptal_et({ params }, { db }) {
      const row = requireEDocument(db, 'efa_efatura', params.efaturakeys);
      if (row.faturalamadurumu === 'F') throw refusal('Faturalandırılmış belge iptal edilemez.');
      Object.assign(row, { durum: '8', sebep: 'İptal edildi' });
      return {};
    },
    efa_kayitli_kullanici_sorgula: listMailboxes,
    efa_eirsaliye_kayitli_kullanici_sorgula: listMailboxes,
    efa_fatura_goruntule: createPdfOfDocument('efa_efatura', 'faturano', kinds.FAT),
    efa_irsaliye_goruntule: createPdfOfDocument('efa_eirsaliye', 'irsaliyeno', kinds.IRS),
  },
  columnTitles: `
    faturano             Fatura No
    irsaliyeno           İrsaliye No
    durum_txt            Durumu
    surecack             Süreç
    postakutusu          Posta Kutusu
    nettutar             Net Tutar          numeric
    sablonadi            Şablon Adı
    sablonkodu           Şablon Kodu
  `,
  menu: `
    E-Belgeler ico_edonusum
      Efa1040 E-Fatura Şablonları
      Efa3040 E-İrsaliye Şablonları
  `,
};
