import { keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { amount, Big, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { type LoggedRead, type NotTaken, type Read, type ScanQueue, unread } from '@/framework/barcode/queue';
import { weightOf } from '@/framework/barcode/weight';
import type { Row, Touched } from '@/framework/session/editingSession';
import { cardName, cardOf, mainUnitsIn, unitOfNumbers } from '@/framework/session/lineCard';
import type { Road } from '../documentRoad';
import { hasRef } from '../entry';

/**
 * What scans of goods mean that an order has brought into the document: its user says it once. Where they check what came, how much
 * of it was read, by the stock's key.
 */
export interface Checked {
  checks: boolean;
  read: Record<string, string>;
}

const stockOf = (line: Row): string => keyText(keyOf(cardOf(line)));

/** What a correction of such a scan needs: its goods, and how many main units one of it is. */
interface CountedAs {
  stock: string;
  holds: string;
}

/** Goods that an order has brought in, with all that is there of them in their main unit. Services have no code to scan. */
function orderedIn(lines: Iterable<Row>): Map<string, { line: Row; many: Big }> {
  const ordered = new Map<string, { line: Row; many: Big }>();
  for (const line of lines) {
    const isService = line.kalemturu && line.kalemturu !== 'MLZM';
    if (isService || !hasRef(line._key_scf_siparis_kalemi)) continue;
    const before = ordered.get(stockOf(line))?.many ?? new Big(0);
    ordered.set(stockOf(line), { line, many: before.plus(amount(line.anamiktar ?? line.miktar)) });
  }
  return ordered;
}

/**
 * Whoever scans what came with an order may want to check it, and not to add as much again. Says whether these codes, which have just
 * been added, are meant so; undefined: that isn't known yet.
 */
export async function areAdded(
  road: Road,
  touched: Touched[],
  before: Iterable<Row>,
): Promise<boolean | undefined> {
  const ordered = orderedIn(before);
  const { line } = touched.find(one => one.added.gt(0) && ordered.has(stockOf(one.line))) ?? {};
  if (road.checked.get() || !line) return true;
  const much = `${showNumber(ordered.get(stockOf(line))!.many)} ${unitOfNumbers(line)} ${cardName(line)}`;
  const ask = translate._('Okuttuklarınız bunun kontrolü mü, yoksa eklensin mi?');
  const text = `${translate._('Siparişten gelen:')} ${much}\n${ask}`;
  const answer = await road.io.ask('Siparişte Var', text, ['Kontrol', 'Ekle'], 'Warning');
  if (answer) road.checked.set({ checks: answer === 'Kontrol', read: {} });
  return answer ? answer === 'Ekle' : undefined;
}

interface Checks {
  reads: Read[];
  /** They aren't on order, and are added. */
  others: Row[];
  /** Nobody could say what they are. */
  unread: (NotTaken & { entry: Row })[];
}

/** Counts so many more of goods, and says how many there are now. */
function count({ checked }: Road, { stock, holds }: CountedAs, more: Big, ordered: Big): string {
  const { read } = checked.get()!;
  const all = more.times(holds).plus(amount(read[stock])).toFixed();
  checked.set({ checks: true, read: { ...read, [stock]: all } });
  return `${translate._('Siparişten gelen:')} ${showNumber(all)} / ${showNumber(ordered)}`;
}

/** So much was meant of a scan that checks an order. False: it is none. */
export function correctCheck(road: Road, scans: ScanQueue<any>, read: LoggedRead, meant: string): boolean {
  const as = read.of as CountedAs;
  if (!as.stock) return false;
  const many = orderedIn(road.session.lines).get(as.stock)?.many ?? new Big(0);
  const detail = count(road, as, amount(meant).minus(amount(read.amount)), many);
  scans.tell({ amount: meant, detail }, read.id);
  return true;
}

/** Counts codes that check what came. */
export async function check(road: Road, rows: Row[]): Promise<Checks> {
  const checks: Checks = { reads: [], others: [], unread: [] };
  const ordered = orderedIn(road.checked.get()?.checks ? road.session.lines : []);
  if (!ordered.size) return { ...checks, others: rows };
  for (const entry of rows) {
    const args = { barkodtipi: 'BARKOD', barkodlist: [entry.no] };
    const answer = await road.io.call<Row[]>(methods.barkodOku, args, { silent: true });
    const [found] = rowsOf(answer) ?? [];
    const stock = keyText(found?.stokkart?._key);
    const there = found && ordered.get(stock);
    if (answer.state === 'unknown') checks.unread.push({ ...unread(answer), entry });
    else if (!there) checks.others.push(entry);
    else {
      const unit = found.stokkart.m_birimler?.find((one: Row) => sameKey(one._key, found._key_secilibirim));
      const many = amount(entry.miktar).times(weightOf(String(entry.no), found) ?? 1);
      const of: CountedAs = { stock, holds: mainUnitsIn(unit).toFixed() };
      checks.reads.push({
        name: cardName(there.line),
        detail: count(road, of, many, there.many),
        amount: many.toFixed(),
        unit: unit?._key_sis_stok_birim_listesi?.birimadi ?? unitOfNumbers(there.line),
        of,
      });
    }
  }
  return checks;
}

/** Of what was checked, the goods of which more or fewer came: "Süt 8 / 10". */
export function unlikeChecked({ checked, session }: Road): string[] {
  const { checks, read = {} } = checked.get() ?? {};
  if (!checks) return [];
  return [...orderedIn(session.lines)].flatMap(([stock, { line, many }]) =>
    many.eq(amount(read[stock]))
      ? []
      : [`${cardName(line)} ${showNumber(amount(read[stock]))} / ${showNumber(many)}`],
  );
}
