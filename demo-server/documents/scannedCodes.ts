/** Adds scanned codes to a document: barcodes, serials, lots, ranges of serials and tracking codes. Also adds the extra materials of a product. */
import { type CallContext, type Reply, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { parameterValue } from '../system/parameters.ts';
import { big, toDecimal } from './amounts.ts';
import { findCode, findVariantByCode, unitOf } from './cards.ts';
import { createLine, requireLine, setQuantityFromDetails } from './documentLines.ts';
import { isPurchase, stockDirection } from './kinds.ts';
import {
  findSession,
  linesForReply,
  recomputeLine,
  requireNumber,
  type Session,
  updateTotals,
} from './openDocuments.ts';
import { findOrderByCode, takeOrder } from './transferLines.ts';

/** Returns for each of these products that has extra materials the question whether they are added, too. */
function extraQuestions(db: CallContext['db'], cardKeys: bigint[]): Row[] {
  return cardKeys
    .map(key => db.find(key)!)
    .filter(card => card.m_ekmalzemeler?.length)
    .map(card => ({
      _key: card._key,
      ekmalzeme: `${card.aciklama} için tanımlı ek malzemeler de eklensin mi?`,
    }));
}

/** Returns whether a line comes from another document or belongs to a promotion. */
const isLinked = (row: Row): boolean =>
  !!row._key_scf_promosyon ||
  Object.entries(row).some(([name, value]) => value && /^_key_scf_\w+_kalemi(_iade)?$/.test(name));

/**
 * Adds a quantity to the line with this product and unit, or in a new line. Lines that are linked or have serials or
 * variants stay as they are. Removes a line that comes to 0. Returns the product's key if there is a new line.
 */
function addQuantity(
  session: Session,
  card: Row,
  unit: Row,
  quantity: string,
  code: string,
  ctx: CallContext,
): bigint | undefined {
  const { doc, kind } = session;
  const splitsByBarcode = parameterValue(ctx.db, 'scf.sif.farklibarkodokutuncastokayir') === 'E';
  const line = doc.m_kalemler.find(
    (row: Row) =>
      row[kind.cardField] === card._key &&
      row[kind.unitField] === unit._key &&
      !isLinked(row) &&
      !row.m_varyantlar.length &&
      !row.m_seriler.length &&
      (!splitsByBarcode || row.barkodListesi.includes(code)),
  );
  if (!line) {
    if (big(quantity).lte(0)) return undefined;
    const row = createLine(session, card, unit._key, ctx);
    row.miktar = toDecimal(big(quantity));
    row.barkodListesi = code ? [code] : [];
    row.varyantlistok = card.m_varyantlar?.length ? 1 : 0;
    doc.m_kalemler.push(recomputeLine(session, row, 'miktar', ctx));
    return card._key;
  }
  line.miktar = toDecimal(big(line.miktar).plus(big(quantity)));
  if (code && !line.barkodListesi.includes(code)) line.barkodListesi.push(code);
  recomputeLine(session, line, 'miktar', ctx);
  if (big(line.miktar).lte(0)) doc.m_kalemler = doc.m_kalemler.filter((row: Row) => row !== line);
  return undefined;
}

/**
 * Adds a quantity to a variant, in the line of its product or a new one. Returns the product's key if there is a new
 * line.
 */
function addVariant(
  session: Session,
  card: Row,
  variant: Row,
  quantity: string,
  code: string,
  ctx: CallContext,
): bigint | undefined {
  const { doc, kind } = session;
  const isOut = big(quantity).lt(0);
  let line = doc.m_kalemler.find(
    (row: Row) => row[kind.cardField] === card._key && row.m_varyantlar.length && (isOut || !isLinked(row)),
  );
  const isNew = !line;
  if (!line) {
    line = createLine(session, card, 0n, ctx);
    line.varyantlistok = 1;
    doc.m_kalemler.push(line);
  }
  const row = line.m_varyantlar.find((one: Row) => one._key_varyant === variant._key);
  if (row) row.miktar = toDecimal(big(row.miktar).plus(big(quantity)));
  else
    line.m_varyantlar.push({
      _key: ctx.db.nextKey(),
      _key_varyant: variant._key,
      miktar: toDecimal(big(quantity)),
      birimfiyati: line.birimfiyati,
    });
  if (!line.barkodListesi.includes(code)) line.barkodListesi.push(code);
  setQuantityFromDetails(session, line, ctx);
  return isNew ? card._key : undefined;
}

/**
 * Adds a serial or lot to a line. New ones are accepted only if goods come in. Returns the reason if it isn't added,
 * undefined if it is.
 */
function addSerial(session: Session, row: Row, index: unknown, ctx: CallContext): string | undefined {
  const { db } = ctx;
  const { doc, kind, turu } = session;
  const number = String(row.no ?? '').trim();
  const knownNumber = db
    .table('scf_serilot')
    .find(one => (keyOf(row.serilot_key) ? one._key === keyOf(row.serilot_key) : one.numarasi === number));
  const chosenLine =
    index === null || index === undefined || index === '' ? undefined : requireLine(session, index);
  const cardKey = chosenLine?.[kind.cardField] ?? knownNumber?._key_kalemturu;
  const card = db.find(cardKey);
  const isLot = row.turu === 'L';
  if (!card || (!knownNumber && !isPurchase(kind, turu) && stockDirection(kind, turu) <= 0))
    return `Numara bulunamadı: ${number}`;
  if (knownNumber?._key_kalemturu && knownNumber._key_kalemturu !== cardKey)
    return `${number} başka bir stoğa ait.`;
  if (card.takip !== (isLot ? 'L' : 'S')) return `${card.aciklama} ${isLot ? 'lot' : 'seri'} takipli değil.`;
  let line: Row = chosenLine ?? doc.m_kalemler.find((one: Row) => one[kind.cardField] === cardKey);
  if (!line) {
    line = createLine(session, card, 0n, ctx);
    doc.m_kalemler.push(line);
  }
  const quantity = isLot ? toDecimal(requireNumber(row.miktar)) : toDecimal(big(1));
  const existing = line.m_seriler.find((one: Row) => one.numarasi === number);
  if (existing && !isLot) return `${number} zaten eklenmiş.`;
  if (existing) existing.miktar = toDecimal(big(existing.miktar).plus(big(quantity)));
  else
    line.m_seriler.push({
      _key: db.nextKey(),
      _key_scf_serilot: knownNumber?._key ?? 0n,
      numarasi: number,
      turu: isLot ? 'L' : 'S',
      miktar: quantity,
    });
  setQuantityFromDetails(session, line, ctx);
  return undefined;
}

/** Returns the Luhn check digit for these digits. */
export function checkDigit(digits: string): string {
  const sum = [...digits].reverse().reduce((all, digit, i) => {
    const value = Number(digit) * (i % 2 ? 1 : 2);
    return all + (value > 9 ? value - 9 : value);
  }, 0);
  return String((10 - (sum % 10)) % 10);
}

/**
 * Returns all serial numbers from the first to the last: "A098" to "A101" gives four. With `check_digit` their last
 * digit isn't counted but computed. Throws a `refusal` if the two don't fit together or are too many.
 */
export function serialRange({ start, end, check_digit, sonhaneolustur }: Row): string[] {
  const body = (text: unknown) =>
    check_digit
      ? String(text ?? '')
          .trim()
          .slice(0, -1)
      : String(text ?? '').trim();
  const [, head, first] = /^(.*?)(\d{1,18})$/.exec(body(start)) ?? [];
  const [, tail, last] = /^(.*?)(\d{1,18})$/.exec(body(end)) ?? [];
  if (!first || head !== tail) throw refusal('Seri aralığının ilk ve son numarası birbirine uymuyor.');
  const count = Number(BigInt(last!) - BigInt(first)) + 1;
  if (count < 1 || count > 1000) throw refusal('Seri aralığı 1 ile 1000 arasında numara içermelidir.');
  return Array.from({ length: count }, (_, i) => {
    const number = head + String(BigInt(first) + BigInt(i)).padStart(first.length, '0');
    return check_digit || sonhaneolustur ? number + checkDigit(number.replace(/\D/g, '')) : number;
  });
}

/**
 * Answers `tsifm_barkod_islem`: adds what was scanned. Codes that aren't found are in `errors`; if all fail, the call
 * is refused.
 */
export function addScannedCodes(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { db } = ctx;
  const params: Row = args.params && typeof args.params === 'object' ? args.params : {};
  const rows: Row[] = args.barkod_seri_bilgisi ?? [];
  const kind = String(args.islem_tipi);
  const errors: string[] = [];
  const questions: Row[] = [];
  const added: bigint[] = [];
  let acceptedCount = 0;
  const countOrReport = (error: string | undefined) => (error ? errors.push(error) : acceptedCount++);

  if (params.yenikalemekle === true && keyOf(params._key))
    countOrReport(takeOrder(session, keyOf(params._key), ctx));
  else if (kind === 'serial_interval')
    for (const no of serialRange(rows[0] ?? {}))
      countOrReport(addSerial(session, { no, turu: 'S' }, args.kalem_index, ctx));
  else if (kind === 'multi_serial')
    for (const row of rows) countOrReport(addSerial(session, row, args.kalem_index, ctx));
  else
    for (const row of rows) {
      let code = String(row.no ?? '').trim();
      // A tracking code has the product's barcode behind "01".
      if (kind.startsWith('tbs_')) code = /^01(\d{14})/.exec(code)?.[1]?.replace(/^0/, '') ?? code;
      const amount = String(row.miktar || 1);
      requireNumber(amount);
      const variant = findVariantByCode(db, code);
      const found = variant ? undefined : findCode(db, code);
      const order = !variant && !found ? findOrderByCode(session, code, ctx) : undefined;
      if (variant) added.push(addVariant(session, variant.card, variant.variant, amount, code, ctx) ?? 0n);
      else if (found) {
        const many = found.quantity ? big(found.quantity).times(big(amount)).toFixed() : amount;
        added.push(addQuantity(session, found.card, found.unit ?? unitOf(found.card), many, code, ctx) ?? 0n);
      } else if (order)
        questions.push({
          yenikalemekle: `${order.fisno} numaralı siparişin bekleyen kalemleri eklensin mi?`,
          _key: order._key,
        });
      else {
        errors.push(`Barkod bulunamadı: ${code}`);
        continue;
      }
      acceptedCount++;
    }

  updateTotals(session);
  if (!acceptedCount && errors.length) throw refusal(...errors);
  questions.push(...extraQuestions(db, added.filter(Boolean)));
  return {
    result: linesForReply(session, ctx),
    ...(errors.length && { errors }),
    ...(questions.length && { s_warnings: questions }),
  };
}

/**
 * Answers `tsifm_ek_malzeme_ekle`: adds the extra materials that the user has accepted. They may raise further
 * questions.
 */
export function addExtraMaterials(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { db } = ctx;
  const added: bigint[] = [];
  for (const answer of args.ek_malzemeler ?? []) {
    if (answer.ek_malzemeler !== true) continue;
    for (const extra of db.find(answer._key)?.m_ekmalzemeler ?? []) {
      const card = db.find(extra._key_scf_stokkart_ek ?? extra._key_scf_stokkart);
      const unit = unitOf(card);
      if (card && unit)
        added.push(addQuantity(session, card, unit, String(extra.miktar || 1), '', ctx) ?? 0n);
    }
  }
  updateTotals(session);
  const questions = extraQuestions(db, added.filter(Boolean));
  return { result: linesForReply(session, ctx), ...(questions.length && { s_warnings: questions }) };
}
