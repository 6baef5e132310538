/** Documents and their lines as lists show them, and what can be done from a list: delete, cancel, approve. */
import { APPROVED_REQUEST, UNORDERED_REQUEST } from '../../src/core/documentKinds.ts';
import { periodFilter } from '../balances.ts';
import type { Area, CallContext, Db, Row } from '../core.ts';
import { newestFirst, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { big, toDecimal } from './amounts.ts';
import { openQuantity, returnedQuantities, transferredQuantities } from './bookings.ts';
import { cardCodeOf, unitName, unitOf } from './cards.ts';
import { eDispatchScenarios, eInvoiceScenarios } from './documentTemplate.ts';
import { kinds, type StoredKind, subKindOf } from './kinds.ts';

/**
 * The functions below take a kind from this list and derive table, column and method names from
 * it, so an entry added to `kinds` gets its lists and its delete method without further code here.
 */
const allKinds = Object.values(kinds);
type Transferred = ReturnType<typeof transferredQuantities>;

/** Returns the text of a choice; '-' if there is none. */
const optionText = (options: [string, string][], value: unknown) =>
  options.find(([key]) => key === String(value))?.[1] ?? '-';

/**
 * Returns the columns that say how much of an order is still to be delivered. Too much of one line makes up for nothing
 * in another.
 */
function orderStatus(doc: Row, transferred: Transferred): Row {
  // Lines with a surplus are left out of the sum instead of lowering it: open quantities of 5 and
  // -2 give 5, not 3. With no lines the sum stays 0 and the order counts as fully shipped.
  const open = doc.m_kalemler
    .map((line: Row) => openQuantity(line, kinds.SIP, transferred))
    .reduce((sum: any, left: any) => (left.gt(0) ? sum.plus(left) : sum), big(0));
  return {
    bekleyenmiktarhesaplanan: toDecimal(open),
    siparisdurum: open.gt(0) ? '+ Bekleyen Miktarlar Var' : '- Tamamı Sevk Edilmiş',
  };
}

/** Returns the columns that say whether an offer was ordered and invoiced. */
function offerStatus(doc: Row, transferred: Transferred): Row {
  // `none` is tested before `all` below. With two lines of 10, one ordered in full and one not at
  // all, both are false and the text is '- Siparis Eksik.'.
  const none = doc.m_kalemler.every((line: Row) => !transferred.get(line._key)?.SIP);
  const all = doc.m_kalemler.every((line: Row) => openQuantity(line, kinds.TEK, transferred).lte(0));
  // A line without an entry counts as 0 invoiced. A line of 10 with 4 invoiced fails the test, and
  // one such line is enough to leave the whole offer waiting.
  const isInvoiced = doc.m_kalemler.every((line: Row) =>
    big(line.anamiktar).lte(transferred.get(line._key)?.FAT ?? 0),
  );
  return {
    siparisdurum: none ? '- Siparis Yok.' : all ? '+ Siparis Tamam.' : '- Siparis Eksik.',
    siparisbilgi: none ? '' : 'Sipariş edilmiş',
    faturadurum: isInvoiced ? '- Tamamı Faturalandırılmış' : '+ Bekleyen Miktarlar Var',
  };
}

/** Returns the columns that say how much of an order is announced by delivery slips. */
function deliverySlipColumns(doc: Row, transferred: Transferred, slips: Map<bigint, Row>): Row {
  // Adds up one amount per line in decimal arithmetic, starting from 0, so a document without
  // lines gives 0.
  const sum = (amount: (line: Row) => any) =>
    doc.m_kalemler.reduce((all: any, line: Row) => all.plus(amount(line)), big(0));
  // Unlike `orderStatus`, these totals let a surplus in one line offset another: ordered 10 and 5,
  // delivered 12 and 0, leaves 15 - 12 = 3.
  const total = sum(line => big(line.anamiktar));
  const delivered = sum(line => transferred.get(line._key)?.TSL ?? big(0));
  return {
    bagliteslimatfisleri: slips.get(doc._key)?.fisno ?? '',
    toplammiktar: toDecimal(total),
    teslimatmiktar: toDecimal(delivered),
    teslimatkalanmiktar: toDecimal(total.minus(delivered)),
  };
}

/**
 * Returns by the keys of documents the first document of kind `into` that was made from each, without cancelled ones.
 */
function firstDocumentsMadeFrom(db: Db, from: StoredKind, into: StoredKind): Map<bigint, Row> {
  // The name of the column in which a newer line keeps the key of the line it came from. For a
  // table `scf_irsaliye` it is `_key_scf_irsaliye_kalemi`.
  const column = `_key_${from.table}_kalemi`;
  const found = new Map<bigint, Row>();
  for (const doc of db.table(into.table))
    if (doc.iptal !== 'X')
      for (const line of doc.m_kalemler) {
        // Two steps: the column leads to the source line, and that line holds the key of its
        // document. A line that was made from nothing ends in a falsy value and is skipped.
        const source = db.find(line[column])?.[`_key_${from.table}`];
        // The first hit in table order stays, so later documents made from the same source do not
        // replace it.
        if (source && !found.has(source)) found.set(source, doc);
      }
  return found;
}

/** Returns the documents of a kind in the call's fiscal period, as lists show them. */
function documentRows(kind: StoredKind, args: Row, { db }: CallContext): Row[] {
  // Worked out once for the whole list, because it covers the whole database and the rows below
  // only look lines up in it.
  const transferred = transferredQuantities(db);
  // These maps are built only for the kinds that show them. The `!` assertions further down rest
  // on the same kind tests, so a change to a condition here needs the same change there.
  const invoices = ['IRS', 'TSL'].includes(kind.type)
    ? firstDocumentsMadeFrom(db, kind, kinds.FAT)
    : undefined;
  const dispatchNotes = kind.type === 'TSL' ? firstDocumentsMadeFrom(db, kind, kinds.IRS) : undefined;
  const deliverySlips = kind.type === 'SIP' ? firstDocumentsMadeFrom(db, kind, kinds.TSL) : undefined;
  return db
    .table(kind.table)
    .filter(periodFilter(args, db))
    .map(doc => {
      // A document whose `turu` matches no sub-kind shows the title of its kind.
      const name = subKindOf(kind, doc.turu)?.name ?? kind.title;
      const plan = db.find(doc._key_scf_odeme_plani);
      // A missing plan, or a term that is not a number, counts as 0 days, so the average due date
      // below is then the document's own date.
      const vadegun = Number(plan?.vadegun) || 0;
      // The row is a copy, so the columns assigned later do not end up in the stored document. The
      // due date adds whole days in UTC: 31 January plus 30 days is 2 March outside leap years.
      // `tarih` must be a readable date, since `toISOString` throws on an invalid one.
      const row: Row = {
        ...doc,
        turuack: name,
        turuuzun: name,
        turu_txt: name,
        turukisa: name,
        vadegun,
        kalemsayisi: doc.m_kalemler.length,
        ortalamavade: new Date(Date.parse(doc.tarih) + vadegun * 86400000).toISOString().slice(0, 10),
      };
      if (kind.type === 'FAT')
        Object.assign(row, {
          kasa: doc.kasa ?? '-',
          efaturasenaryosu_txt: optionText(eInvoiceScenarios, doc.efaturasenaryosu),
        });
      if (kind.type === 'IRS') {
        // The first invoice that is not cancelled. `lineRows` later reads the 'F' set from it to
        // mark each line of the note as invoiced.
        const invoice = invoices!.get(doc._key);
        Object.assign(row, {
          __fatura: invoice ? 'F' : '-',
          __faturabelgeno2: invoice?.belgeno2 ?? '',
          _key_scf_fatura: invoice?._key ?? 0n,
          _key_shy_servisformu_bagli: doc._key_shy_servisformu_bagli ?? 0n,
          eirsaliyesenaryosu_txt: optionText(eDispatchScenarios, doc.eirsaliyesenaryosu),
          eirsaliye_durum_txt: '-',
          eirsaliye_cevap: '',
          eirs_cevap_key: 0n,
          orijin: doc.orijin ?? '',
        });
      }
      // Both helpers read the same `transferred`, but differently: `orderStatus` asks what is
      // open, `deliverySlipColumns` counts only the TSL share.
      if (kind.type === 'SIP')
        Object.assign(
          row,
          orderStatus(doc, transferred),
          deliverySlipColumns(doc, transferred, deliverySlips!),
          {
            orijin: doc.orijin ?? '',
          },
        );
      if (kind.type === 'TEK') Object.assign(row, offerStatus(doc, transferred));
      // One ordered line is enough to call a request ordered, whereas an offer needs every line
      // covered. An approval other than KABUL or RET, or none, shows as waiting.
      if (kind.type === 'TLP')
        Object.assign(row, {
          onaybilgi: { KABUL: APPROVED_REQUEST, RET: 'Reddedildi' }[doc.onay as 'RET'] ?? 'Onay Bekliyor',
          siparisbilgi: doc.m_kalemler.some((line: Row) => transferred.get(line._key)?.SIP)
            ? 'Sipariş Verildi'
            : UNORDERED_REQUEST,
        });
      if (kind.type === 'MAL') {
        // The branch is reached through the target warehouse, so without a warehouse both columns
        // are empty. A rate that is missing or 0 counts as 1; a total of 100 at a rate of 30 shows
        // as 3000.
        const to = db.find(doc._key_sis_depo_dest);
        Object.assign(row, {
          depo2: to?.depoadi ?? '',
          sube2: db.find(to?._key_sis_sube)?.subeadi ?? '',
          // The list shows lira, whatever the slip's currency.
          toplam: toDecimal(big(doc.toplam).times(big(doc.dovizkuru || 1))),
        });
      }
      // An invoice takes precedence over a dispatch note: a slip that has both shows
      // 'Faturalandı'.
      if (kind.type === 'TSL')
        Object.assign(row, {
          irsaliyefisno: dispatchNotes!.get(doc._key)?.fisno ?? '',
          durumack: invoices!.has(doc._key)
            ? 'Faturalandı'
            : dispatchNotes!.has(doc._key)
              ? 'Sevk Edildi'
              : 'Bekliyor',
        });
      return row;
    });
}

/**
 * Returns a function that gives the columns with the keys of a line's other documents: those it was made from, and
 * those made from it. 0 if there is none.
 */
function createLinkFinder(db: Db, own: StoredKind): (line: Row) => Row {
  // Compares by identity, so `own` has to be the object from `kinds` itself and not a copy.
  const otherKinds = allKinds.filter(kind => kind !== own);
  const column = `_key_${own.table}_kalemi`;
  // Filled once by a pass over all other documents, so that each line then needs only a lookup.
  // Entries are merged: a line passed on to both a note and an invoice keeps both keys. Of two
  // documents of the same kind the later in the table wins, unlike in `firstDocumentsMadeFrom`.
  const linksToNewer = new Map<bigint, Row>();
  for (const kind of otherKinds)
    for (const doc of db.table(kind.table))
      for (const line of doc.iptal === 'X' ? [] : doc.m_kalemler)
        if (line[column])
          linksToNewer.set(line[column], {
            ...linksToNewer.get(line[column]),
            [`_key_${kind.table}`]: doc._key,
            ...(kind.type === 'SIP' && { _key_scf_siparis_kalemi_bagli: line._key }),
          });
  // The first part gives each other kind a column, 0n where the line has no source of that kind.
  // The links to newer documents come last, so they replace those zeros.
  return line => ({
    ...Object.fromEntries(
      otherKinds.map(({ table }) => [
        `_key_${table}`,
        db.find(line[`_key_${table}_kalemi`])?.[`_key_${table}`] ?? 0n,
      ]),
    ),
    ...linksToNewer.get(line._key),
  });
}

/**
 * Names the additional unit column of a kind. Kinds that are not listed fall back to `birim`,
 * which `lineRows` fills with the same value.
 */
const unitColumn: Record<string, string> = {
  FAT: 'fatbirimi',
  SIP: 'sipbirimi',
  TEK: 'tekbirimi',
  TLP: 'talepbirimi',
};

/** Returns the lines of all documents of a kind, as lists show them, the newest document first. */
function lineRows(kind: StoredKind, args: Row, ctx: CallContext): Row[] {
  const { db } = ctx;
  const transferred = transferredQuantities(db);
  const returned = returnedQuantities(db);
  const links = createLinkFinder(db, kind);
  // Sorting happens before the documents are split, which keeps the lines of one document together
  // and in their own order.
  const documents = documentRows(kind, args, ctx).sort(newestFirst);
  return documents.flatMap(document => {
    // The nested lists are taken out, as everything in `shared` is repeated on each line row.
    const { m_kalemler, m_altlar, m_odemeler, ...shared } = document;
    return m_kalemler.map((line: Row) => {
      // With an empty card the row is still built, and its card columns stay undefined or empty.
      const card = db.find(line[kind.cardField]) ?? {};
      const code = cardCodeOf(card);
      const unit = unitName(db, unitOf(card, line[kind.unitField]));
      const currency = db.find(line._key_sis_doviz)?.adi ?? '';
      const gone = transferred.get(line._key) ?? {};
      // The order of the spreads matters: a line's fields replace the document's fields of the
      // same name, and links replace both. The entries after them settle the clashes, so `_key` is
      // the line's, `turu` the document's and `toplam` the line's amount. The returnable quantity
      // is plain subtraction: 10 with 3 returned leaves 7.
      return {
        ...shared,
        ...line,
        ...links(line),
        _key: line._key,
        [`_key_${kind.table}`]: document._key,
        turu: document.turu,
        onay: document.onay ?? line.onay,
        note: line.note,
        aciklama: kind.type === 'MAL' || kind.type === 'TEK' ? card.aciklama : document.aciklama,
        toplam: line.tutari,
        belgeno: document.belgeno || (kind.type === 'IRS' ? document.belgeno2 : ''),
        kartkodu: code,
        kartaciklama: card.aciklama,
        stokkartkodu: code,
        stokkodu: code,
        stokaciklama: card.aciklama,
        stokkartmarka: db.find(card._key_scf_marka)?.marka ?? '',
        birim: unit,
        [unitColumn[kind.type] ?? 'birim']: unit,
        kalemdovizi: currency,
        birimfiyatidovizi: currency,
        toplamtutar: line.sontutaryerel,
        sonbirimfiyati: line.birimfiyati,
        stokadi: card.aciklama,
        firmaadi: db.find(document._key_scf_carikart)?.unvan ?? '',
        siparisno: db.find(db.find(line._key_scf_siparis_kalemi)?._key_scf_siparis)?.fisno ?? '',
        tipi: document.turuack,
        bilgi: document.iptal === 'X' ? 'İptal' : document.__fatura === 'F' ? 'Faturalandı' : '',
        ihtiyactarihi: line.teslimattarihi || document.tarih,
        faturaedilenmiktar: toDecimal(big(gone.FAT?.toFixed())),
        bekleyenmiktarhesaplanan: toDecimal(openQuantity(line, kind, transferred)),
        iadekalanmiktar: toDecimal(big(line.anamiktar).minus(returned.get(line._key) ?? 0)),
        onaylananmiktar: line.miktar,
        siparismiktari: toDecimal(big(gone.SIP?.toFixed())),
        teklifmiktari: toDecimal(big(gone.TEK?.toFixed())),
        durum: 'A',
      };
    });
  });
}

/** Returns a row for each variant of each line. */
const variantRows = (kind: StoredKind, args: Row, ctx: CallContext): Row[] =>
  lineRows(kind, args, ctx).flatMap(line =>
    line.m_varyantlar.map((row: Row) => {
      // A line whose variant list is empty yields no row at all in this list. The line's own
      // `miktar` stays on each row, beside the variant's share in `vmiktar`.
      const variant = ctx.db.find(row._key_varyant) ?? {};
      // The variant holds the key of a property record, whose description is the value. An unset
      // property gives an empty text.
      const value = (n: number) => ctx.db.find(variant[`_key_scf_stokkart_ozellik${n}`])?.aciklama ?? '';
      return {
        ...line,
        vdegeri1: value(1),
        vdegeri2: value(2),
        vmiktar: row.miktar,
        vbirimfiyati: row.birimfiyati,
      };
    }),
  );

/** Deletes a document that a client names. Throws a `refusal` if the cash box has its payment. */
function removeByKey(kind: StoredKind, { key, params }: Row, { db }: CallContext) {
  // `keyOf` brings the client's key into the form of the stored ones, as `===` needs. Only the
  // table of this kind is searched, so the key of another kind's document is not found.
  const doc = db.table(kind.table).find(row => row._key === keyOf(key));
  if (!doc) throw refusal('Belge bulunamadı.');
  // This check is made here and not in `removeDocument`, so code that calls that function directly
  // is not stopped by it.
  if (doc.kasa === 'K') throw refusal('Kasa işlemine bağlı fatura kasa işlemlerinden silinir.');
  return removeDocument(kind, doc, params, db);
}

/**
 * Deletes a document, and its dispatch notes if `params` ask for that. Throws a `refusal` if it is locked, posted, or
 * another document was made from it.
 */
export function removeDocument(kind: StoredKind, doc: Row, params: Row | undefined, db: Db) {
  // All refusals come before the first removal, so a refused call leaves the data as it was.
  if (doc.kilitli === 't') throw refusal(`${doc.fisno} numaralı belge kilitli, silinemez.`);
  if (doc.muhasebelesme === 'M') throw refusal(`${doc.fisno} numaralı belge muhasebeleşmiş, silinemez.`);
  const transferred = transferredQuantities(db);
  // A cancelled document skips this test and can be deleted even if its lines appear in
  // `transferred`.
  if (doc.iptal !== 'X' && doc.m_kalemler.some((line: Row) => transferred.has(line._key)))
    throw refusal(`${doc.fisno} numaralı belge başka bir belgeye aktarılmış, silinemez.`);
  // A set, because several lines of an invoice may come from the same note, which must be removed
  // only once.
  const dispatchNotes = new Set<Row>();
  if (params?.deleteIrsaliyeler === true)
    for (const line of doc.m_kalemler) {
      const note = db.find(db.find(line._key_scf_irsaliye_kalemi)?._key_scf_irsaliye);
      if (note) dispatchNotes.add(note);
    }
  db.remove(kind.table, doc);
  for (const note of dispatchNotes) db.remove('scf_irsaliye', note);
  // The Turkish locale matters for the letter i: 'İ' becomes 'i' and 'I' becomes 'ı'.
  return { msg: `${doc.fisno} numaralı ${kind.title.toLocaleLowerCase('tr')} silindi.` };
}

/**
 * Refuses to cancel a document that is posted or invoiced. Cancels the dispatch notes of an invoice as well if the
 * client asks for it. A cancelled document stays in the list and counts no more.
 */
function prepareCancellation(kind: StoredKind, row: Row, { db }: CallContext, old?: Row) {
  // Acts only on the change to cancelled. New documents, ordinary edits and documents cancelled
  // earlier pass unchecked.
  if (!old || row.iptal !== 'X' || old.iptal === 'X') return;
  // The checks read `old`, the stored state, so values sent along with the cancellation cannot
  // influence them.
  if (old.muhasebelesme === 'M') throw refusal('Muhasebeleşmiş belge iptal edilemez.');
  const carried = transferredQuantities(db);
  // Invoices are exempt from this test; for the other kind registered below, one line passed on is
  // enough to refuse.
  if (kind.type !== 'FAT' && old.m_kalemler.some((line: Row) => carried.has(line._key)))
    throw refusal('Faturalanmış irsaliye iptal edilemez.');
  if (row.irsaliyeiptal === true)
    for (const line of old.m_kalemler) {
      // Lines of the same note lead here repeatedly, which does no harm, since the mark is just
      // set again.
      const note = db.find(db.find(line._key_scf_irsaliye_kalemi)?._key_scf_irsaliye);
      if (note) note.iptal = 'X';
    }
  // The flag is an instruction from the client and not a field of the document, so it is taken off
  // before the row is stored.
  delete row.irsaliyeiptal;
}

/** Changes the approval of the documents that a client names. */
function setApproval(kind: StoredKind, { key, params }: Row, { db }: CallContext) {
  // The client may send one key or a list; both become a list of keys in stored form.
  const wanted = (Array.isArray(key) ? key : [key]).map(keyOf);
  const docs = db.table(kind.table).filter(row => wanted.includes(row._key));
  // Unknown keys are passed over as long as at least one document matches.
  if (!docs.length) throw refusal('Belge bulunamadı.');
  for (const doc of docs) doc.onay = params?.durum;
  return { msg: 'Onay durumu değiştirildi.' };
}

/**
 * Each kind gets three lists under names built from its table. `lineRows` sorts by itself and
 * `variantRows` builds on it, so only the plain document list is sorted here.
 */
export const documentLists: Pick<Area, 'computedLists' | 'methods' | 'beforeStoring'> = {
  computedLists: Object.fromEntries(
    allKinds.flatMap(kind => [
      [
        `${kind.table}_listele`,
        (args: Row, ctx: CallContext) => documentRows(kind, args, ctx).sort(newestFirst),
      ],
      [`${kind.table}_listele_ayrintili`, (args: Row, ctx: CallContext) => lineRows(kind, args, ctx)],
      [
        `${kind.table}_listele_ayrintili_varyantli`,
        (args: Row, ctx: CallContext) => variantRows(kind, args, ctx),
      ],
    ]),
  ),
  methods: {
    ...Object.fromEntries(
      allKinds.map(kind => [
        `${kind.table}_sil`,
        (args: Row, ctx: CallContext) => removeByKey(kind, args, ctx),
      ]),
    ),
    // Approval is offered for orders and offers only, so unlike the delete methods these two are
    // written out.
    scf_siparis_onayla: (args, ctx) => setApproval(kinds.SIP, args, ctx),
    scf_teklif_onayla: (args, ctx) => setApproval(kinds.TEK, args, ctx),
  },
  beforeStoring: {
    // `old` comes last here but is what tells a cancellation from a new document, so it has to be
    // passed on.
    scf_fatura: (row, ctx, old) => prepareCancellation(kinds.FAT, row, ctx, old),
    scf_irsaliye: (row, ctx, old) => prepareCancellation(kinds.IRS, row, ctx, old),
  },
};
