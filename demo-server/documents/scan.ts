/** Codes that come into a document: barcodes, serials, lots, ranges, tracking codes; and the materials that go with a stock. */
import { type CallContext, type Reply, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { parameter } from '../system/parameters.ts';
import { findCode, unitOf, variantOf } from './cards.ts';
import { big, written } from './compute.ts';
import { lineAt, newLine, sumDetails } from './documentLines.ts';
import { isPurchase, movement } from './kinds.ts';
import { findSession, readNumber, recompute, type Session, showLines, total } from './openDocuments.ts';
import { orderOfCode, takeOrder } from './transfer.ts';

/** A question about materials that belong to a stock just added. */
function extraQuestions(db: CallContext['db'], stocks: bigint[]): Row[] {
  // The lookup is asserted to succeed, so callers first drop the 0n that stands for "no new line".
  // The `_key` sent out here is what addExtras gets back as `answer._key`.
  return stocks
    .map(key => db.find(key)!)
    .filter(card => card.m_ekmalzemeler?.length)
    .map(card => ({
      _key: card._key,
      ekmalzeme: `${card.aciklama} için tanımlı ek malzemeler de eklensin mi?`,
    }));
}

/** It came from elsewhere, or has earned something. */
const linked = (row: Row): boolean =>
  !!row._key_scf_promosyon ||
  Object.entries(row).some(([name, value]) => value && /^_key_scf_\w+_kalemi(_iade)?$/.test(name));

/** Free lines of the same stock and unit grow; a line that came from elsewhere stays what it is. */
function addAmount(
  session: Session,
  card: Row,
  unit: Row,
  amount: string,
  code: string,
  ctx: CallContext,
): bigint | undefined {
  const { doc, kind } = session;
  const apart = parameter(ctx.db, 'scf.sif.farklibarkodokutuncastokayir') === 'E';
  // With the parameter on 'E', a line grows only if this very code is already in its list. An
  // extra material comes with an empty code, which isn't put in the list below, so it then gets a
  // line of its own.
  const line = doc.m_kalemler.find(
    (row: Row) =>
      row[kind.card] === card._key &&
      row[kind.unit] === unit._key &&
      !linked(row) &&
      !row.m_varyantlar.length &&
      !row.m_seriler.length &&
      (!apart || row.barkodListesi.includes(code)),
  );
  if (!line) {
    // There is no line to take a negative quantity from, and none is created for it.
    if (big(amount).lte(0)) return undefined;
    const row = newLine(session, card, unit._key, ctx);
    row.miktar = written(big(amount));
    row.barkodListesi = code ? [code] : [];
    // A product with variants is marked even if its plain barcode was scanned. Saving then refuses
    // the line until its variants add up to its quantity.
    row.varyantlistok = card.m_varyantlar?.length ? 1 : 0;
    doc.m_kalemler.push(recompute(session, row, 'miktar', ctx));
    // The key goes back only for a new line, so further scans of the same product don't ask about
    // its extra materials again.
    return card._key;
  }
  line.miktar = written(big(line.miktar).plus(big(amount)));
  if (code && !line.barkodListesi.includes(code)) line.barkodListesi.push(code);
  recompute(session, line, 'miktar', ctx);
  // Scanning 2 and then -2 brings the line to 0 and removes it. This puts a new array in the
  // document, so read `doc.m_kalemler` again instead of keeping a reference across calls.
  if (big(line.miktar).lte(0)) doc.m_kalemler = doc.m_kalemler.filter((row: Row) => row !== line);
  return undefined;
}

/** A scanned variant: its line is the one of its stock, its quantity stands among the variants. */
function addVariant(
  session: Session,
  card: Row,
  variant: Row,
  amount: string,
  code: string,
  ctx: CallContext,
): bigint | undefined {
  const { doc, kind } = session;
  // A negative quantity may be taken from a linked line, too, while a positive one must not make
  // such a line grow.
  const isOut = big(amount).lt(0);
  let line = doc.m_kalemler.find(
    (row: Row) => row[kind.card] === card._key && row.m_varyantlar.length && (isOut || !linked(row)),
  );
  const isNew = !line;
  if (!line) {
    line = newLine(session, card, 0n, ctx);
    line.varyantlistok = 1;
    doc.m_kalemler.push(line);
  }
  const row = line.m_varyantlar.find((one: Row) => one._key_varyant === variant._key);
  if (row) row.miktar = written(big(row.miktar).plus(big(amount)));
  else
    line.m_varyantlar.push({
      _key: ctx.db.nextKey(),
      _key_varyant: variant._key,
      miktar: written(big(amount)),
      birimfiyati: line.birimfiyati,
    });
  if (!line.barkodListesi.includes(code)) line.barkodListesi.push(code);
  // Has to follow the change to the variants, since the line's quantity depends on them.
  sumDetails(session, line, ctx);
  return isNew ? card._key : undefined;
}

/** Serial numbers that stand in the warehouse, or come into it with a purchase. */
function addSerial(session: Session, row: Row, index: unknown, ctx: CallContext): string | undefined {
  const { db } = ctx;
  const { doc, kind, turu } = session;
  const number = String(row.no ?? '').trim();
  // If a key is given it alone decides, and the typed number isn't compared.
  const known = db
    .table('scf_serilot')
    .find(one => (keyOf(row.serilot_key) ? one._key === keyOf(row.serilot_key) : one.numarasi === number));
  // Index 0 is a valid line, so the empty values are tested one by one instead of by truthiness.
  const given = index === null || index === undefined || index === '' ? undefined : lineAt(session, index);
  const stock = given?.[kind.card] ?? known?._key_kalemturu;
  const card = db.find(stock);
  const isLot = row.turu === 'L';
  // An unknown number names no product. Even where new numbers are allowed, it therefore needs a
  // chosen line to supply the card.
  if (!card || (!known && !isPurchase(kind, turu) && movement(kind, turu) <= 0))
    return `Numara bulunamadı: ${number}`;
  // This check and the next come before a line is created, so a rejected number leaves no empty
  // line behind.
  if (known?._key_kalemturu && known._key_kalemturu !== stock) return `${number} başka bir stoğa ait.`;
  if (card.takip !== (isLot ? 'L' : 'S')) return `${card.aciklama} ${isLot ? 'lot' : 'seri'} takipli değil.`;
  let line: Row = given ?? doc.m_kalemler.find((one: Row) => one[kind.card] === stock);
  if (!line) {
    line = newLine(session, card, 0n, ctx);
    doc.m_kalemler.push(line);
  }
  const amount = isLot ? written(readNumber(row.miktar)) : written(big(1));
  const there = line.m_seriler.find((one: Row) => one.numarasi === number);
  if (there && !isLot) return `${number} zaten eklenmiş.`;
  // A lot adds up: 5 in the line and 3 scanned give 8. A number not yet in `scf_serilot` is
  // entered with key 0n.
  if (there) there.miktar = written(big(there.miktar).plus(big(amount)));
  else
    line.m_seriler.push({
      _key: db.nextKey(),
      _key_scf_serilot: known?._key ?? 0n,
      numarasi: number,
      turu: isLot ? 'L' : 'S',
      miktar: amount,
    });
  sumDetails(session, line, ctx);
  return undefined;
}

/** The usual check digit: every second digit doubled, the digit sum filled up to ten. */
export function checkDigit(digits: string): string {
  const sum = [...digits].reverse().reduce((all, digit, i) => {
    // Counting starts at the right, and the rightmost digit is doubled because the check digit
    // will stand behind it. For "18", 8 becomes 16 and then 7, plus 1 makes 8, so the check digit
    // is 2.
    const value = Number(digit) * (i % 2 ? 1 : 2);
    return all + (value > 9 ? value - 9 : value);
  }, 0);
  // The outer remainder turns 10 into 0 when the sum is already a multiple of ten, as for "123" (6
  // + 2 + 2).
  return String((10 - (sum % 10)) % 10);
}

/** All serial numbers from the first to the last. With a check digit only what stands before it counts up. */
export function serialRange({ start, end, check_digit, sonhaneolustur }: Row): string[] {
  const body = (text: unknown) =>
    check_digit
      ? String(text ?? '')
          .trim()
          .slice(0, -1)
      : String(text ?? '').trim();
  // The lazy head leaves as many trailing digits as possible, up to 18, to the counter: "A098"
  // splits into "A" and "098".
  const [, head, first] = /^(.*?)(\d{1,18})$/.exec(body(start)) ?? [];
  const [, tail, last] = /^(.*?)(\d{1,18})$/.exec(body(end)) ?? [];
  // If the end doesn't match, `tail` is undefined and differs from `head`, so `last` is certain to
  // exist below.
  if (!first || head !== tail) throw refusal('Seri aralığının ilk ve son numarası birbirine uymuyor.');
  // Eighteen digits exceed what a number holds exactly, so only the difference is converted. An
  // end before the start gives a count below 1.
  const count = Number(BigInt(last!) - BigInt(first)) + 1;
  if (count < 1 || count > 1000) throw refusal('Seri aralığı 1 ile 1000 arasında numara içermelidir.');
  return Array.from({ length: count }, (_, i) => {
    // Padding keeps leading zeros: "098" to "101" gives 098, 099, 100, 101.
    const number = head + String(BigInt(first) + BigInt(i)).padStart(first.length, '0');
    // Digits in the head count as well. With `check_digit`, "A0182" is cut to "A018", and "018"
    // yields 2 again.
    return check_digit || sonhaneolustur ? number + checkDigit(number.replace(/\D/g, '')) : number;
  });
}

/**
 * Changes the open document row by row and collects failures instead of stopping at the first, so
 * one reply can hold added lines, errors and questions.
 */
export function scan(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { db } = ctx;
  const params: Row = args.params && typeof args.params === 'object' ? args.params : {};
  const rows: Row[] = args.barkod_seri_bilgisi ?? [];
  const kind = String(args.islem_tipi);
  const errors: string[] = [];
  const questions: Row[] = [];
  const added: bigint[] = [];
  let taken = 0;
  // The add functions return undefined on success and a text on failure.
  const note = (error: string | undefined) => (error ? errors.push(error) : taken++);

  // This is the answer to the order question asked below, and it takes precedence over
  // `islem_tipi`.
  if (params.yenikalemekle === true && keyOf(params._key)) note(takeOrder(session, keyOf(params._key), ctx));
  else if (kind === 'serial_interval')
    for (const no of serialRange(rows[0] ?? {}))
      note(addSerial(session, { no, turu: 'S' }, args.kalem_index, ctx));
  else if (kind === 'multi_serial')
    for (const row of rows) note(addSerial(session, row, args.kalem_index, ctx));
  else
    for (const row of rows) {
      // "0101234567890123" becomes "1234567890123": the "01" goes, then one leading zero of the 14
      // digits.
      let code = String(row.no ?? '').trim();
      // A tracking code holds the item's number behind "01".
      if (kind.startsWith('tbs_')) code = /^01(\d{14})/.exec(code)?.[1]?.replace(/^0/, '') ?? code;
      const amount = String(row.miktar || 1);
      readNumber(amount);
      // A variant wins over a product code, and orders are searched only if both find nothing.
      const variant = variantOf(db, code);
      const found = variant ? undefined : findCode(db, code);
      const order = !variant && !found ? orderOfCode(session, code, ctx) : undefined;
      if (variant) added.push(addVariant(session, variant.card, variant.variant, amount, code, ctx) ?? 0n);
      else if (found) {
        // A code that stands for 12 pieces, scanned twice, adds 24. `toFixed` keeps large values
        // out of exponent notation.
        const many = found.amount ? big(found.amount).times(big(amount)).toFixed() : amount;
        added.push(addAmount(session, found.card, found.unit ?? unitOf(found.card), many, code, ctx) ?? 0n);
      } else if (order)
        questions.push({
          yenikalemekle: `${order.fisno} numaralı siparişin bekleyen kalemleri eklensin mi?`,
          _key: order._key,
        });
      else {
        errors.push(`Barkod bulunamadı: ${code}`);
        continue;
      }
      // An order that only led to a question counts too, otherwise the call could be refused and
      // the question lost.
      taken++;
    }

  total(session);
  if (!taken && errors.length) throw refusal(...errors);
  questions.push(...extraQuestions(db, added.filter(Boolean)));
  return {
    result: showLines(session, ctx),
    ...(errors.length && { errors }),
    ...(questions.length && { s_warnings: questions }),
  };
}

/** The answers to questions about extra materials; what is added may bring further questions. */
export function addExtras(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { db } = ctx;
  const added: bigint[] = [];
  for (const answer of args.ek_malzemeler ?? []) {
    if (answer.ek_malzemeler !== true) continue;
    for (const extra of db.find(answer._key)?.m_ekmalzemeler ?? []) {
      // The product is looked up by `_key_scf_stokkart_ek`, or by `_key_scf_stokkart` where that
      // is null or missing.
      const card = db.find(extra._key_scf_stokkart_ek ?? extra._key_scf_stokkart);
      const unit = unitOf(card);
      if (card && unit) added.push(addAmount(session, card, unit, String(extra.miktar || 1), '', ctx) ?? 0n);
    }
  }
  total(session);
  // An extra material that merely made an existing line grow raises no further question.
  const questions = extraQuestions(db, added.filter(Boolean));
  return { result: showLines(session, ctx), ...(questions.length && { s_warnings: questions }) };
}
