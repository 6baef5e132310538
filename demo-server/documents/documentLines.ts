/** Lines and footer items of an open document, and the serials, lots and variants of a line. */
import { type CallContext, type Db, type Reply, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { big, toDecimal } from './amounts.ts';
import { isService, requireUnit, unitOf } from './cards.ts';
import { isPurchase, subKindOf } from './kinds.ts';
import {
  documentForReply,
  findSession,
  footersForReply,
  lineForReply,
  rateFor,
  recomputeLine,
  requireNumber,
  type Session,
  updateTotals,
  warehouseOf,
  zero,
} from './openDocuments.ts';

/**
 * Returns which of a card's ten prices a document takes: that of its payment plan, else 1 for retail, 2 for wholesale
 * or 10 for a purchase.
 */
function priceNumberFor(db: Db, { doc, kind, turu }: Session): number {
  const plan = db.find(doc._key_scf_odeme_plani);
  return Number(plan?.fiyatno) || (isPurchase(kind, turu) ? 10 : ['3', '8'].includes(turu) ? 2 : 1);
}
/** Returns whether a payment plan has other prices than the retail ones. */
export const planHasPrices = (db: Db, plan: unknown): boolean => Number(db.find(plan)?.fiyatno) > 1;

/**
 * Sets a line's price, currency, rate and VAT inclusion to those of its card. The first price replaces one that the
 * card lacks. Doesn't compute the line.
 */
function setPriceOfCard(session: Session, line: Row, ctx: CallContext) {
  const card = ctx.db.find(line[session.kind.cardField]);
  const unit = unitOf(card, line[session.kind.unitField]);
  const preferred = priceNumberFor(ctx.db, session);
  const priceNumber = big(unit?.[`fiyat${preferred}`]).gt(0) ? preferred : 1;
  const campaign = priceNumber === 1 && unit === unitOf(card) ? findCampaign(session, card, ctx) : undefined;
  const currency = keyOf(campaign?._key_sis_doviz ?? unit?.[`_key_sis_doviz${priceNumber}`]) || ctx.db.lira;
  line.birimfiyati = toDecimal(big(campaign?.birimfiyatindirimli ?? unit?.[`fiyat${priceNumber}`]));
  line.kdvdurumu = campaign?.kdv ?? (unit?.[`kdvdurumu${priceNumber}`] || 'H');
  line._key_scf_fiyatkart = campaign?._key ?? 0n;
  line._key_sis_doviz = currency;
  line.dovizkuru = rateFor(session, currency, ctx);
}

/**
 * Returns the price card of a campaign that the document's branch has for this card on the document's day. Undefined if
 * there is none.
 */
const findCampaign = ({ doc, kind }: Session, card: Row | undefined, { db }: CallContext): Row | undefined =>
  db
    .table('scf_fiyatkart')
    .find(
      row =>
        row._key_scf_kart === card?._key &&
        row._key_sis_sube === doc[kind.branchField] &&
        row.bastarih <= doc.tarih &&
        row.bittarih >= doc.tarih,
    );

/** Sets the prices of all lines to those of the document's payment plan, without gifts. */
export function applyPlanPrices(session: Session, ctx: CallContext) {
  for (const line of session.doc.m_kalemler) {
    if (line.hediye) continue;
    setPriceOfCard(session, line, ctx);
    recomputeLine(session, line, 'birimfiyati', ctx);
  }
}

/**
 * Sets a line's product or service, and what follows from it: unit, price, VAT and discounts. Doesn't compute the line.
 */
function setCard(session: Session, line: Row, card: Row, unit: unknown, ctx: CallContext) {
  const { kind, turu, doc } = session;
  const vat = isPurchase(kind, turu)
    ? card.kdvalis
    : ['3', '8'].includes(turu)
      ? card.kdvsatistoptan
      : card.kdvsatis;
  Object.assign(line, {
    kalemturu: isService(card) ? 'HZMT' : 'MLZM',
    [kind.cardField]: card._key,
    [kind.unitField]: requireUnit(card, unit)?._key ?? 0n,
    kdv: toDecimal(big(vat ?? card.kdvsatis)),
    indirim1: toDecimal(big(card.indirim1)),
    indirim2: toDecimal(big(ctx.db.find(doc._key_scf_carikart)?.indirimorani)),
  });
  setPriceOfCard(session, line, ctx);
}

const lineNumbers = [
  ...['indirim1', 'indirim2', 'indirim3', 'indirim4', 'indirim5', 'kdvtevkifatorani'],
  ...['ovorantutari', 'ovtutartutari', 'ovtutartutari2', 'ovtoplamtutari', 'ovkdvoran', 'ovkdvtutar'],
];
const lineTexts = ['kdvtevkifatkodu', 'note', 'note2', 'teslimattarihi', 'ihtiyactarihi'];

/**
 * Creates a line with quantity 1 and doesn't add it to the document. Throws a `refusal` for a product in a service
 * invoice.
 */
export function createLine(session: Session, card: Row, unit: unknown, ctx: CallContext): Row {
  const { doc, kind } = session;
  if (subKindOf(kind, session.turu)?.service && !isService(card))
    throw refusal('Hizmet faturasına stok eklenemez.');
  const line: Row = {
    _key: 0n,
    miktar: toDecimal(big(1)),
    ...Object.fromEntries(lineNumbers.map(name => [name, zero])),
    ...Object.fromEntries(lineTexts.map(name => [name, ''])),
    ...Object.fromEntries([1, 2, 3, 4, 5].map(n => [`ozelalan${n}`, ''])),
    rezervasyon: 'H',
    onay: doc.onay ?? 'KABUL',
    ovmanuel: 'H',
    [kind.warehouseField]: warehouseOf(session),
    ...('_key_sis_depo_dest' in doc && { _key_sis_depo_dest: doc._key_sis_depo_dest }),
    _key_scf_odeme_plani: doc._key_scf_odeme_plani ?? 0n,
    _key_scf_satiselemani: doc._key_scf_satiselemani ?? 0n,
    _key_sis_ozelkod: 0n,
    _key_scf_promosyon: 0n,
    _key_scf_fiyatkart: 0n,
    _key_scf_teklif_kalemi: 0n,
    _key_scf_siparis_kalemi: 0n,
    _key_scf_irsaliye_kalemi: 0n,
    _key_scf_talep_kalemi: 0n,
    _key_scf_teslimat_fisi_kalemi: 0n,
    _key_scf_fatura_kalemi_iade: 0n,
    _key_scf_irsaliye_kalemi_iade: 0n,
    siparisbarkod: 0,
    siparismiktar: zero,
    varyantlistok: 0,
    barkodListesi: [],
    m_seriler: [],
    m_varyantlar: [],
  };
  setCard(session, line, card, unit, ctx);
  recomputeLine(session, line, 'birimfiyati', ctx);
  return line;
}

/** Returns a product or service. Throws a `refusal` if there is none with this key. */
export const requireCard = (db: Db, key: unknown): Row => {
  const card = db.find(key);
  if (!card?.m_birimler) throw refusal('Stok ya da hizmet kartı bulunamadı.');
  return card;
};

/**
 * Sets a line's quantity to that of its variants, or else its serials and lots, and computes the line. Their quantities
 * are in the main unit.
 */
export function setQuantityFromDetails(session: Session, line: Row, ctx: CallContext) {
  const details: Row[] = line.m_varyantlar.length ? line.m_varyantlar : line.m_seriler;
  const sum = details.reduce((all, row) => all.plus(big(row.miktar)), big(0));
  const factor = big(line.anamiktar).eq(0)
    ? big(1)
    : big(line.anamiktar).div(big(line.miktar).eq(0) ? 1 : big(line.miktar));
  line.miktar = toDecimal(sum.div(factor.eq(0) ? 1 : factor));
  recomputeLine(session, line, 'miktar', ctx);
}

/** Returns the line at this index. Throws a `refusal` if there is none. */
export const requireLine = ({ doc }: Session, index: unknown): Row => {
  const line = doc.m_kalemler[Number(index ?? -1)];
  if (!line) throw refusal('Kalem bulunamadı.');
  return line;
};

const fieldsThatChangeAmounts =
  /^(miktar|birimfiyati|yerelbirimfiyati|anabirimfiyati|tutari|indirim([1-5]|toplam|tutari)|kdv|kdvtevkifatorani|dovizkuru)$/;

/** Stores one field of a line and computes the others. If it throws a `refusal`, the line is as it was. */
export function changeLineField(session: Session, line: Row, name: string, value: unknown, ctx: CallContext) {
  const { db } = ctx;
  const { kind } = session;
  if (name === kind.cardField) {
    setCard(session, line, requireCard(db, value), 0n, ctx);
    line.m_seriler = [];
    line.m_varyantlar = [];
    recomputeLine(session, line, 'birimfiyati', ctx);
  } else if (name === kind.unitField) {
    line[name] = requireUnit(requireCard(db, line[kind.cardField]), value)?._key ?? 0n;
    recomputeLine(session, line, 'birim', ctx);
  } else if (name === '_key_sis_doviz') {
    line[name] = keyOf(value);
    line.dovizkuru = rateFor(session, line[name], ctx);
    recomputeLine(session, line, 'dovizkuru', ctx);
  } else if (fieldsThatChangeAmounts.test(name)) {
    const entered = requireNumber(value);
    if (entered.lt(0)) throw refusal('Eksi değer girilemez.');
    if (/^indirim([1-5]|toplam)$/.test(name) && entered.gt(100))
      throw refusal('İndirim oranı %100 değerini aşamaz.');
    const hasDetails = line.m_seriler.length || line.m_varyantlar.length;
    if (name === 'miktar' && hasDetails && !entered.eq(big(line.miktar)))
      throw refusal('Seri, lot ya da varyant girilen kalemin miktarı buradan değiştirilemez.');
    line[name] = toDecimal(entered);
    recomputeLine(session, line, name, ctx);
  } else if (name === 'kdvdurumu') {
    line[name] = value;
    recomputeLine(session, line, name, ctx);
  } else if (name === 'kdvtevkifatkodu') {
    const code = db
      .table('sis_tevkifatkodu')
      .find(row => row._key === keyOf(value) || row.kodu === String(value));
    Object.assign(line, { kdvtevkifatkodu: code?.kodu ?? '', kdvtevkifatorani: toDecimal(big(code?.orani)) });
    recomputeLine(session, line, name, ctx);
  } else if (!(name in line)) {
    ctx.reportUnknown(`field ${kind.table}_kalemi.${name}`);
    throw refusal(`Bilinmeyen alan: ${name}`);
  } else line[name] = name.startsWith('_key_') ? keyOf(value) : (value ?? '');
}

/** Answers `tsifm_kalem_degistir`: changes a field of a line. */
export function changeLine(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const line = requireLine(session, args.kalem_index);
  changeLineField(session, line, args.veri_key, args.deger, ctx);
  updateTotals(session);
  return { result: lineForReply(session, line, ctx) };
}

const replaceContents = (row: Row, from: Row) => {
  for (const name of Object.keys(row)) delete row[name];
  Object.assign(row, from);
};

/**
 * Keeps a copy of a line or footer item ('push_line'), brings it back ('pop_line') or drops it ('pop_n_forget_line').
 * Does nothing for a second push, or a pop without a push.
 */
function updateBackup({ backups }: Session, row: Row, action: unknown) {
  if (action === 'push_line' && !backups.has(row)) backups.set(row, structuredClone(row));
  if (action === 'pop_line' && backups.has(row)) replaceContents(row, backups.get(row)!);
  if (action === 'pop_line' || action === 'pop_n_forget_line' || action === 'delete_line')
    backups.delete(row);
}

/** Answers `tsifm_kalem_islem`: begins, ends or takes back the editing of a line, or deletes it. */
export function handleLineAction(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const line = requireLine(session, args.kalem_index);
  const { doc, kind } = session;
  if (args.islem_tipi === 'delete_line') {
    if (line._key_scf_promosyon) throw refusal('Promosyon uygulanan satırlar silinemez.');
    if (kind.type === 'FAT' && line._key_scf_irsaliye_kalemi)
      session.dispatchLinesToRemove.push(line._key_scf_irsaliye_kalemi);
    doc.m_kalemler = doc.m_kalemler.filter((row: Row) => row !== line);
  }
  updateBackup(session, line, args.islem_tipi);
  updateTotals(session);
  return args.islem_tipi === 'delete_line'
    ? { msg: 'Kalem silindi.' }
    : { result: lineForReply(session, line, ctx) };
}

/** Answers `tsifm_kalem_detay_islem`: changes or deletes a serial, lot or variant of a line. */
export function changeLineDetail(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const line = requireLine(session, args.kalem_index);
  const list = args.detay_tipi === 'detay_varyant' ? 'm_varyantlar' : 'm_seriler';
  const rows: Row[] = line[list];
  const value: Row = args.detay_value && typeof args.detay_value === 'object' ? args.detay_value : {};
  const row =
    rows.find(one => one._key === keyOf(args.detay_index)) ??
    rows[Number(value.detay_index ?? args.detay_index)];
  if (!row) throw refusal('Satır bulunamadı.');
  if (args.islem_tipi === 'delete_line') line[list] = rows.filter(one => one !== row);
  for (const name of ['miktar', 'birimfiyati'])
    if (name in value) row[name] = toDecimal(requireNumber(value[name]));
  if (list === 'm_varyantlar' && 'birimfiyati' in value) {
    // The line's price is the average of its variants.
    const cost = line.m_varyantlar.reduce(
      (sum: any, one: Row) => sum.plus(big(one.miktar).times(big(one.birimfiyati))),
      big(0),
    );
    setQuantityFromDetails(session, line, ctx);
    if (cost.gt(0) && big(line.miktar).gt(0)) {
      line.birimfiyati = toDecimal(cost.div(big(line.miktar)));
      recomputeLine(session, line, 'birimfiyati', ctx);
    }
  } else setQuantityFromDetails(session, line, ctx);
  updateTotals(session);
  return { result: lineForReply(session, line, ctx) };
}

/**
 * Answers `tsifm_alt_islem`: begins, ends or takes back the editing of a footer item, or deletes it. 'push_line'
 * without an index adds a new one.
 */
export function handleFooterAction(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { doc } = session;
  let index = Number(args.alt_index ?? -1);
  if (args.alt_index === null || args.alt_index === undefined || args.alt_index === '') {
    if (args.islem_tipi !== 'push_line') throw refusal('Alt kalem bulunamadı.');
    index =
      doc.m_altlar.push({
        _key: 0n,
        kalemturu: 'INDR',
        turu: 'TDY',
        _key_kalemturu: 0n,
        oran: zero,
        tutar: zero,
        kdv: zero,
        _key_sis_doviz: doc._key_sis_doviz,
        dovizkuru: doc.dovizkuru,
        aciklama: '',
      }) - 1;
  }
  const item = doc.m_altlar[index];
  if (!item) throw refusal('Alt kalem bulunamadı.');
  updateBackup(session, item, args.islem_tipi);
  if (args.islem_tipi === 'delete_line') doc.m_altlar = doc.m_altlar.filter((row: Row) => row !== item);
  updateTotals(session);
  return { result: { m_altlar: footersForReply(session, ctx), alt_index: index } };
}

const footerNumbers = new Set(['oran', 'tutar', 'kdv', 'dovizkuru']);

/**
 * Answers `tsifm_alt_degistir`: changes fields of a footer item. Refuses what would make the document's total negative.
 */
export function changeFooterItem(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const item = session.doc.m_altlar[Number(args.alt_index ?? -1)];
  if (!item) throw refusal('Alt kalem bulunamadı.');
  const before = structuredClone(item);
  const pairs: Row[] = args.veriler?.length ? args.veriler : [{ veri_key: args.veri_key, deger: args.deger }];
  for (const { veri_key: name, deger } of pairs) {
    if (!(name in item)) {
      ctx.reportUnknown(`field m_altlar.${name}`);
      throw refusal(`Bilinmeyen alan: ${name}`);
    }
    if (name.startsWith('_key_')) item[name] = keyOf(deger);
    else item[name] = footerNumbers.has(name) ? toDecimal(requireNumber(deger)) : (deger ?? '');
    if (name === '_key_sis_doviz') item.dovizkuru = rateFor(session, item[name], ctx);
    if (name === 'kalemturu') item.turu = deger === 'MSRF' ? 'TEK' : 'TDY';
  }
  updateTotals(session);
  if (big(session.doc.toplam).lt(0)) {
    replaceContents(item, before);
    updateTotals(session);
    throw refusal('İndirim belge toplamını aşamaz.');
  }
  return { result: footersForReply(session, ctx)[Number(args.alt_index)] };
}

/**
 * Answers `tsifm_kalem_ekle`: adds lines for chosen products and services, for returned goods, or for a document that
 * the app rebuilds.
 */
export function addLines(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { db } = ctx;
  const lines = (args.mlzm_hizmet_list ?? []).map((row: Row) => {
    const line = createLine(session, requireCard(db, row.key ?? row._key), row.birim_key, ctx);
    line.m_varyantlar = (row.m_varyantlar ?? []).map((one: Row) => createLineVariant(line, one, ctx));
    line.m_seriler = (row.m_seriler ?? []).map((one: Row) => ({
      _key: db.nextKey(),
      _key_scf_serilot: keyOf(one._key_scf_serilot),
      numarasi: one.numarasi ?? db.find(one._key_scf_serilot)?.numarasi ?? '',
      turu: one.turu ?? db.find(line[session.kind.cardField])?.takip ?? 'S',
      miktar: toDecimal(big(one.miktar || 1)),
    }));
    line.varyantlistok = line.m_varyantlar.length ? 1 : 0;
    const copiedFields = [
      '_key_sis_doviz',
      'dovizkuru',
      'kdvdurumu',
      'kdv',
      'birimfiyati',
      'indirim1',
      'indirim2',
      'indirim3',
      'indirim4',
      'indirim5',
    ];
    for (const name of copiedFields)
      if (row[name] !== undefined && row[name] !== '') changeLineField(session, line, name, row[name], ctx);
    for (const name of ['note', 'note2', 'teslimattarihi', 'onay']) if (row[name]) line[name] = row[name];
    for (const name of [
      '_key_sis_depo_source',
      '_key_sis_depo',
      '_key_scf_fatura_kalemi_iade',
      '_key_scf_irsaliye_kalemi_iade',
    ])
      if (keyOf(row[name]) && name in line) line[name] = keyOf(row[name]);
    if (keyOf(row._key_sis_depo)) line[session.kind.warehouseField] = keyOf(row._key_sis_depo);
    if (line.m_varyantlar.length || line.m_seriler.length) setQuantityFromDetails(session, line, ctx);
    else if (row.miktar !== undefined && row.miktar !== '')
      changeLineField(session, line, 'miktar', row.miktar, ctx);
    return line;
  });
  session.doc.m_kalemler.push(...lines);
  updateTotals(session);
  return { result: documentForReply(session, ctx) };
}

/**
 * Creates a variant of a line, which the client names by its key or by the keys of its properties. Throws a `refusal`
 * if the card has no such variant.
 */
export function createLineVariant(line: Row, given: Row, { db }: CallContext): Row {
  const card = db.find(line._key_kalemturu) ?? db.find(line._key_scf_stokkart);
  const properties = Object.keys(given).filter(
    name => /^_key_scf_stokkart_ozellik\d$/.test(name) && keyOf(given[name]),
  );
  const variant = card?.m_varyantlar?.find(
    (one: Row) =>
      one._key === keyOf(given._key_varyant ?? given._key) ||
      (properties.length > 0 && properties.every(name => keyOf(one[name]) === keyOf(given[name]))),
  );
  if (!variant) throw refusal(`${card?.aciklama ?? 'Stok'} için böyle bir varyant yok.`);
  return {
    _key: db.nextKey(),
    _key_varyant: variant._key,
    miktar: toDecimal(requireNumber(given.miktar)),
    birimfiyati: toDecimal(big(given.birimfiyati || line.birimfiyati)),
  };
}
