/** Saves an open document, or closes it without saving. */
import type Big from 'big.js';
import { type CallContext, type Reply, type Row, refusal, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import { nextNumber } from '../screenTemplates.ts';
import { rateOf } from '../system/company.ts';
import { parameterValue } from '../system/parameters.ts';
import { big, toDecimal } from './amounts.ts';
import { openQuantity, returnedQuantities, soldLineKeys, transferredQuantities } from './bookings.ts';
import { isPurchase, kinds, type StoredKind, stockDirection, subKindOf } from './kinds.ts';
import { endSession, findSession, type Session, updateTotals, warehouseOf } from './openDocuments.ts';

const formatQuantity = (value: ReturnType<typeof big>) => value.round(2).toString().replace('.', ',');

/** Returns why the serials, lots or variants of the lines don't fit their quantities. */
function detailErrors({ doc, kind, turu }: Session, { db }: CallContext): string[] {
  return doc.m_kalemler.flatMap((line: Row, i: number) => {
    const sum = (rows: Row[]) => rows.reduce((all, row) => all.plus(big(row.miktar)), big(0));
    const card = db.find(line[kind.cardField]);
    if (line.varyantlistok && !sum(line.m_varyantlar).eq(big(line.anamiktar)))
      return [`${i + 1}. satırda varyant miktarları satır miktarına eşit değil.`];
    if (['S', 'L'].includes(card?.takip) && stockDirection(kind, turu) && !line._key_scf_irsaliye_kalemi)
      if (!sum(line.m_seriler).eq(big(line.anamiktar)))
        return [`${card!.aciklama} için ${card!.takip === 'S' ? 'seri' : 'lot'} numaraları eksik.`];
    return [];
  });
}

/** Returns whether a document may only take goods that are there: it does take some, and stock can't fall below 0. */
const needsStock = ({ kind, turu }: Session, { db }: CallContext): boolean =>
  stockDirection(kind, turu) < 0 && parameterValue(db, 'scf.stok.eksiyedusme') !== 'E';

/**
 * Returns which serials aren't in the warehouse that they would leave. Those that a stored document took before count
 * as there.
 */
function serialErrors(session: Session, ctx: CallContext): string[] {
  const { doc, kind, stored } = session;
  const { db, ledger } = ctx;
  if (!needsStock(session, ctx)) return [];
  const leaving: Row[] = doc.m_kalemler.filter(
    (line: Row) =>
      db.find(line[kind.cardField])?.takip === 'S' && line.m_seriler.length && !line._key_scf_irsaliye_kalemi,
  );
  const moves = leaving.length
    ? ledger('serilot').filter(row => !stored || row[`_key_${kind.table}`] !== stored._key)
    : [];
  return leaving.flatMap(line => {
    const isThere = ({ numarasi }: Row) =>
      moves
        .filter(
          row =>
            row.numarasi === numarasi &&
            row._key_scf_stokkart === line[kind.cardField] &&
            row._key_sis_depo === (line[kind.warehouseField] || warehouseOf(session)),
        )
        .reduce((held, row) => held.plus(big(row.giren)).minus(big(row.cikan)), big(0))
        .gt(0);
    const name = db.find(line[kind.cardField])?.aciklama;
    return line.m_seriler
      .filter((serial: Row) => !isThere(serial))
      .map(({ numarasi }: Row) => `${name}: ${numarasi} seri numarası depoda yok.`);
  });
}

/** Returns which products the warehouse hasn't enough of. What a stored document took before counts as there. */
function stockErrors(session: Session, ctx: CallContext): string[] {
  const { doc, kind, stored } = session;
  const { db, ledger } = ctx;
  if (!needsStock(session, ctx)) return [];
  const leaving = new Map<string, Row[]>();
  for (const line of doc.m_kalemler) {
    if (line.kalemturu === 'HZMT' || line._key_scf_irsaliye_kalemi) continue;
    const cardAndWarehouse = `${line[kind.cardField]} ${line[kind.warehouseField]}`;
    leaving.set(cardAndWarehouse, [...(leaving.get(cardAndWarehouse) ?? []), line]);
  }
  const available = new Map<string, ReturnType<typeof big>>();
  for (const row of leaving.size ? ledger('stok') : []) {
    const cardAndWarehouse = `${row._key_scf_stokkart} ${row._key_sis_depo}`;
    if (!leaving.has(cardAndWarehouse) || (stored && row[`_key_${kind.table}`] === stored._key)) continue;
    available.set(
      cardAndWarehouse,
      (available.get(cardAndWarehouse) ?? big(0)).plus(big(row.giren)).minus(big(row.cikan)),
    );
  }
  return [...leaving].flatMap(([cardAndWarehouse, lines]) => {
    const held = available.get(cardAndWarehouse) ?? big(0);
    const wanted = lines.reduce<Big>((sum, line) => sum.plus(big(line.anamiktar)), big(0));
    const name = db.find(lines[0]![kind.cardField])?.aciklama;
    return wanted.gt(held)
      ? [
          `${name}: depoda yeterli miktar yok. Mevcut: ${formatQuantity(held)}, istenen: ${formatQuantity(wanted)}`,
        ]
      : [];
  });
}

/** Returns two texts if more is delivered than was ordered: what is wrong, and with which product. */
function orderErrors({ doc, kind, turu, stored }: Session, { db }: CallContext): string[] {
  const side = isPurchase(kind, turu) ? 'alim' : 'satis';
  if (parameterValue(db, `scf.siparis.bekleyenmiktar${side}kontrol`) !== '3') return [];
  const carried = transferredQuantities(db);
  for (const line of doc.m_kalemler) {
    const order = db.find(line._key_scf_siparis_kalemi);
    if (!order) continue;
    const before = stored?.m_kalemler.find((row: Row) => row._key === line._key);
    const open = openQuantity(order, kinds.SIP, carried).plus(big(before?.anamiktar));
    if (big(line.anamiktar).lte(open)) continue;
    const name = db.find(line[kind.cardField])?.aciklama;
    const whose = side === 'alim' ? 'Alımlarda' : 'Satışlarda';
    return ['Bekleyen miktar aşıldı.', `${whose} girilen miktar, bekleyen miktardan büyük olamaz! (${name})`];
  }
  return [];
}

/** Returns which lines return more than was sold. */
function returnErrors({ doc, kind, stored }: Session, { db }: CallContext): string[] {
  const returned = returnedQuantities(db, stored);
  return doc.m_kalemler.flatMap((line: Row) =>
    soldLineKeys(line).flatMap(key => {
      const back = (returned.get(key) ?? big(0)).plus(big(line.anamiktar));
      returned.set(key, back);
      const sold = big(db.find(key)?.anamiktar);
      const name = db.find(line[kind.cardField])?.aciklama;
      return back.gt(sold)
        ? [
            `${name}: satılandan fazlası iade edilemez. Satılan: ${formatQuantity(sold)}, iade: ${formatQuantity(back)}`,
          ]
        : [];
    }),
  );
}

/** Returns why an invoice exceeds the account's credit limit. */
function riskErrors({ doc, kind, turu, stored }: Session, { db, ledger }: CallContext): string[] {
  const account = db.find(doc._key_scf_carikart);
  const limit = big(account?.risklimiti);
  if (kind.type !== 'FAT' || subKindOf(kind, turu)?.group !== 'borc' || limit.eq(0)) return [];
  const before = ledger('cari')
    .filter(
      row =>
        row._key_scf_carikart === account!._key && !row.bekleyen && (!stored || row._key !== stored._key),
    )
    .reduce((sum, row) => sum.plus(big(row.borc)).minus(big(row.alacak)), big(0));
  const owed = before.plus(big(doc.net).times(big(doc.dovizkuru || 1)));
  return owed.gt(limit)
    ? [
        `${account!.unvan} risk limitini aşıyor. Limit: ${formatQuantity(limit)}, bakiye: ${formatQuantity(owed)}`,
      ]
    : [];
}

/**
 * Gives the document its numbers where it has none. A number that was used in the meantime becomes the next free one:
 * returns a text about each of these.
 */
export function assignNumbers({ doc, kind, turu, stored }: Session, ctx: CallContext): string[] {
  const subKindsOfSide = kind.subKinds
    .filter(one => one.side === subKindOf(kind, turu)?.side)
    .map(one => one.turu);
  const fieldsToNumber =
    isPurchase(kind, turu) && kind.numberField === 'belgeno2' ? ['fisno'] : ['fisno', kind.numberField];
  const warnings: string[] = [];
  for (const name of new Set(fieldsToNumber)) {
    const typed = String(doc[name] ?? '');
    const taken = ctx.db.table(kind.table).some(row => row !== stored && row[name] === typed);
    if (typed && !taken) continue;
    const filters = name === 'fisno' ? [] : [{ field: 'turu', operator: 'IN', value: subKindsOfSide }];
    doc[name] = nextNumber(ctx, {
      table_name: kind.table,
      column_name: name,
      on_eki: typed.replace(/\d+$/, ''),
      filters,
    });
    if (typed) warnings.push(`${typed} numarası kullanılmış, belge ${doc[name]} numarası ile kaydedildi.`);
  }
  return warnings;
}

/** Removes these lines from the dispatch notes that have them. */
function removeDispatchLines(keys: bigint[], { db }: CallContext) {
  for (const doc of db.table('scf_irsaliye')) {
    const left = doc.m_kalemler.filter((line: Row) => !keys.includes(line._key));
    if (left.length < doc.m_kalemler.length) doc.m_kalemler = left;
  }
}

/** Stores a document without any check, in place of `stored` if there is one, and returns the stored row. */
export function storeDocument(kind: StoredKind, doc: Row, stored: Row | undefined, ctx: CallContext): Row {
  const row = stored
    ? Object.assign(stored, doc, { _key: stored._key, _date: `${ctx.today()} ${timeOf(ctx.now())}` })
    : ctx.db.add(kind.table, { ...doc, _user: ctx.user._key });
  for (const [i, line] of row.m_kalemler.entries())
    Object.assign(line, { [`_key_${kind.table}`]: row._key, sirano: i + 1 });
  return ctx.db.indexRow(row);
}

/** Stores the serials and lots that are new, if the document brings goods in. */
function addSerialsAndLots(session: Session, { db, user, today }: CallContext) {
  const { doc, kind, turu } = session;
  if (stockDirection(kind, turu) <= 0) return;
  for (const line of doc.m_kalemler)
    for (const { numarasi } of line.m_seriler) {
      const { _key, takip } = db.find(line[kind.cardField])!;
      const isIt = (row: Row) => row._key_kalemturu === _key && row.numarasi === numarasi;
      if (db.table('scf_serilot').some(isIt)) continue;
      const place = { _key_kalemturu: _key, _key_sis_depo: warehouseOf(session) };
      db.add('scf_serilot', {
        numarasi,
        turu: takip,
        aciklama: '',
        tarih: today(),
        durum: 'A',
        ...place,
        _user: user._key,
      });
    }
}

/**
 * Checks and stores an open document, and closes it. Throws a `refusal` if something is wrong; then it stays open. For
 * an invoice of an earlier day it may only return a question.
 */
function saveDocument(session: Session, given: unknown, ctx: CallContext): Reply {
  const { doc, kind, stored } = session;
  const params: Row = given && typeof given === 'object' ? given : {};
  updateTotals(session);
  if (!doc.m_kalemler.length) throw refusal(`${kind.title} kalemsiz kaydedilemez.`);
  const place = ctx.db.find(warehouseOf(session));
  if (place?.islem === 'f') throw refusal(`${place.depoadi} için işlem yapma yetkiniz yok.`);
  for (const errorsOf of [detailErrors, returnErrors, serialErrors, stockErrors, orderErrors, riskErrors]) {
    const errors = errorsOf(session, ctx);
    if (errors.length) throw refusal(...errors);
  }
  // E-archive invoices are reported daily, and an earlier day's report was sent without this one.
  const isReported =
    kind.type === 'FAT' && ['2', '3'].includes(String(doc.efaturasenaryosu)) && doc.tarih < ctx.today();
  if (isReported && !stored && !params.earsivrapor) {
    const question = 'Bu tarihin e-arşiv raporu gönderilmiş. Fatura yine de kaydedilsin mi?';
    return { code: 202, msg: '', errors: [], s_warnings: [{ earsivrapor: question }] };
  }

  const warnings = assignNumbers(session, ctx);
  if (Array.isArray(params._odemeler))
    doc.m_odemeler = params._odemeler.map((row: Row) => ({
      ...row,
      _key_scf_odeme_plani: keyOf(row._key_scf_odeme_plani),
      _key_sis_doviz: keyOf(row._key_sis_doviz),
      // A payment plan is paid in the document's currency, a cash box has its own.
      kur: keyOf(row._key_scf_odeme_plani) ? doc.dovizkuru : rateOf(ctx.db, row._key_sis_doviz, doc.tarih),
      tutar: toDecimal(big(row.tutar)),
      // An amount left open is stored as well, but isn't paid.
      open: ctx.db.find(row._key_scf_odeme_plani)?.ilksatirodemetipi === 'A',
    }));
  if ('_key_scf_kasa' in doc) doc.kasa = doc._key_scf_kasa ? 'K' : '-';
  // The lists of e-documents to send find it by this.
  if (!stored && kind.type === 'FAT') doc.efaturahazirlanacak = 't';
  if (!stored && kind.type === 'IRS') Object.assign(doc, { eirsaliyehazirlanacak: 't', eirsaliyecevap: 'f' });
  const row = storeDocument(kind, doc, stored, ctx);
  addSerialsAndLots(session, ctx);
  removeDispatchLines(session.dispatchLinesToRemove, ctx);
  endSession(session, ctx);
  return {
    key: row._key,
    result: { _key: row._key },
    msg: `${kind.title} kaydedildi. Fiş No: ${row.fisno}`,
    ...(warnings.length && { warnings }),
  };
}

/** Answers `tsifm_islem`: saves an open document ('tsifm_save') or closes it without saving ('tsifm_forget'). */
export function saveOrDiscard(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  if (args.islem_tipi === 'tsifm_save') return saveDocument(session, args.params, ctx);
  if (args.islem_tipi !== 'tsifm_forget') throw refusal(`Bilinmeyen işlem: ${args.islem_tipi}`);
  endSession(session, ctx);
  return { msg: 'Belge kaydedilmeden kapatıldı.' };
}
