import { keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { amount, Big, showNumber, total } from '@/core/numbers';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { type LoggedRead, type NotTaken, type Read, type ScanQueue, unread } from '@/framework/barcode/queue';
import { weightOf } from '@/framework/barcode/weight';
import type { Row, Touched } from '@/framework/session/editingSession';
import {
  cardName,
  cardOf,
  detailName,
  mainUnitsIn,
  numbered,
  unitOfNumbers,
} from '@/framework/session/lineCard';
import type { Road } from '../documentRoad';
import { hasRef, refText } from '../entry';

/**
 * What scans of goods mean that an order has brought into the document: its user says it once. Where they check what came, how much
 * of it was read, by its `goodsOf`.
 */
export interface Checked {
  checks: boolean;
  read: Record<string, string>;
}

const stockOf = (line: Row): string => keyText(keyOf(cardOf(line)));

const FEATURES = [1, 2, 3, 4, 5, 6, 7, 8, 9].map(n => `_key_scf_stokkart_ozellik${n}`);

/** Another size is another piece: the stock's key, and those of its features. */
const goodsOf = (stock: string, size: Row = {}): string =>
  [stock, ...FEATURES.map(name => (hasRef(size[name]) ? refText(size[name]) : ''))].join(' ').trim();

/** What a correction of such a scan needs: its goods, and how many main units one of it is. */
interface CountedAs {
  goods: string;
  holds: string;
}

interface Ordered {
  line: Row;
  name: string;
  many: Big;
  /** So much of it has its serials or lots: whoever has read those has seen it. */
  numbers: Big;
}

/** Goods that an order has brought in, with all that is there of them in their main unit. Services have no code to scan. */
function orderedIn(lines: Iterable<Row>): Map<string, Ordered> {
  const ordered = new Map<string, Ordered>();
  for (const line of lines) {
    const isService = line.kalemturu && line.kalemturu !== 'MLZM';
    if (isService || !hasRef(line._key_scf_siparis_kalemi)) continue;
    const whole = { miktar: line.anamiktar ?? line.miktar };
    for (const one of line.m_varyantlar?.length ? (line.m_varyantlar as Row[]) : [whole]) {
      const goods = goodsOf(stockOf(line), one);
      const before = ordered.get(goods);
      const many = amount(one.miktar).plus(before?.many ?? 0);
      const numbers = numbered(line).entered.plus(before?.numbers ?? 0);
      const name = [cardName(line), detailName(one)].filter(Boolean).join(' ');
      ordered.set(goods, { line, name, many, numbers });
    }
  }
  return ordered;
}

/** All of a stock that is on order, in whichever sizes. */
const allOf = (ordered: Map<string, Ordered>, stock: string): Ordered[] =>
  [...ordered.values()].filter(({ line }) => stockOf(line) === stock);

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
  const isOrdered = ({ line, added }: Touched) => added.gt(0) && allOf(ordered, stockOf(line)).length > 0;
  const { line } = touched.find(isOrdered) ?? {};
  if (road.checked.get() || !line) return true;
  const many = total(allOf(ordered, stockOf(line)), 'many');
  const much = `${showNumber(many)} ${unitOfNumbers(line)} ${cardName(line)}`;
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
  /** Nobody could say what they are, or they are ordered in other sizes. */
  unread: (NotTaken & { entry: Row })[];
}

/** Counts so many more of goods, and says how many there are now. */
function count({ checked }: Road, { goods, holds }: CountedAs, more: Big, ordered: Big): string {
  const { read } = checked.get()!;
  const all = more.times(holds).plus(amount(read[goods])).toFixed();
  checked.set({ checks: true, read: { ...read, [goods]: all } });
  return `${translate._('Siparişten gelen:')} ${showNumber(all)} / ${showNumber(ordered)}`;
}

/** So much was meant of a scan that checks an order. False: it is none. */
export function correctCheck(road: Road, scans: ScanQueue<any>, read: LoggedRead, meant: string): boolean {
  const as = read.of as CountedAs;
  if (!as.goods) return false;
  const many = orderedIn(road.session.lines).get(as.goods)?.many ?? new Big(0);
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
    // An assortment has several sizes.
    const sizes: Row[] = found?.varyantbilgi?.length ? found.varyantbilgi : [{}];
    const isThere = sizes.every(size => ordered.has(goodsOf(stock, size)));
    if (answer.state === 'unknown') checks.unread.push({ ...unread(answer), entry });
    else if (!found || !allOf(ordered, stock).length) checks.others.push(entry);
    else if (!isThere) checks.unread.push({ reason: translate._('Siparişte bu varyant yok.'), entry });
    else {
      const unit = found.stokkart.m_birimler?.find((one: Row) => sameKey(one._key, found._key_secilibirim));
      for (const size of sizes) {
        const goods = goodsOf(stock, size);
        const { line, name, many: wanted } = ordered.get(goods)!;
        // Sizes are told in the main unit.
        const isSize = size.miktar !== undefined;
        const of: CountedAs = { goods, holds: isSize ? '1' : mainUnitsIn(unit).toFixed() };
        const many = amount(entry.miktar).times(size.miktar ?? weightOf(String(entry.no), found) ?? 1);
        checks.reads.push({
          name,
          detail: count(road, of, many, wanted),
          amount: many.toFixed(),
          unit: (!isSize && unit?._key_sis_stok_birim_listesi?.birimadi) || unitOfNumbers(line),
          of,
        });
      }
    }
  }
  return checks;
}

/** Of what was checked, the goods of which more or fewer came: "Süt: 10 kaydedilecek, 8 okutuldu". */
export function unlikeChecked({ checked, session }: Road): string[] {
  const { checks, read = {} } = checked.get() ?? {};
  if (!checks) return [];
  return [...orderedIn(session.lines)].flatMap(([goods, { line, name, many, numbers }]) => {
    const scanned = amount(read[goods]);
    const came = numbers.gt(scanned) ? numbers : scanned;
    const r = [name, `${showNumber(many)} ${unitOfNumbers(line)}`.trim(), showNumber(came)];
    return many.eq(came) ? [] : translate._('%s: %s kaydedilecek, %s okutuldu', { r });
  });
}
