import { isYes } from '@/core/flags';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { Big, divideOrZero, sumField, toBigOrZero } from '@/core/numbers';
import type { OperatorMovement, OrderToComplete, OrderToCompleteLine } from '@/core/records/production';
import type { Decimal } from '@/core/records/values';
import { selectedKey, withSelectedKey } from '@/framework/form/optionEntries';
import type { Values } from '@/framework/form/types';
import { isSameValue } from '@/framework/sending/compare';
import {
  DIMENSIONS as DIMENSION_NUMBERS,
  leadingNumber,
  type QuantityKind,
  quantityFromDimensions,
} from '@/production/formula';
import { MATERIAL, PRODUCT } from '@/production/movements/movementKinds';
import { lineOfMovement, type MovementGoods } from '@/production/movements/movementTexts';
import { compareMoments } from '@/production/movements/workTimes';
import { convertQuantity, quantityInMainUnit } from '@/production/units';

export type OrderKind = 'ISEMRI' | 'URETIMEMRI';

/** A material of the order. Two new ones have no key yet, so each has a number of its own on this device. */
export interface CompletionLine {
  readonly id: number;
  readonly values: OrderToCompleteLine;
  /** As the server had it last; nothing for a new one. */
  readonly read?: OrderToCompleteLine;
  /** Its quantity follows the plan: nobody has counted it. */
  readonly isPlanned?: boolean;
}

const BY_PRODUCT = '4';
export const lineKind = ({ kalemturu }: Pick<OrderToCompleteLine, 'kalemturu'>): string =>
  String(selectedKey(kalemturu) ?? '');

/** How the lines are grouped, and the kind of a line that is added to a group. */
export const lineGroups = [
  { kind: PRODUCT, label: 'Üretilecek', kinds: [PRODUCT, BY_PRODUCT] },
  { kind: MATERIAL, label: 'Sarf', kinds: [MATERIAL] },
  { kind: '3', label: 'Fire', kinds: ['3'] },
] as const;
export type LineGroupKind = (typeof lineGroups)[number];

const unitField = <K extends 'plan' | 'gercek'>(kind: K) => `_key_scf_stokkart_birimleri_${kind}` as const;

/** The main unit follows the quantity. */
const withMainQuantity = (line: OrderToCompleteLine, kind: 'plan' | 'gercek'): OrderToCompleteLine => {
  const mainQuantity = quantityInMainUnit(line[`miktar_${kind}`], line[unitField(kind)]);
  return mainQuantity === undefined ? line : { ...line, [`anamiktar_${kind}`]: mainQuantity };
};

/** A line after one of its quantities or dimensions was typed. */
export function withChangedValue(
  line: OrderToCompleteLine,
  field: keyof OrderToCompleteLine,
  value: unknown,
): OrderToCompleteLine {
  const next = { ...line, [field]: value ?? '' };
  const kind = /_(plan|gercek|kismi)$/.exec(field)?.[1] as QuantityKind;
  if (field.startsWith('ozelalan')) {
    const quantity = quantityFromDimensions(line.ozelalanf, next, kind);
    if (quantity === undefined) return next;
    next[`miktar_${kind}`] = quantity;
  }
  return kind === 'kismi' ? next : withMainQuantity(next, kind);
}

/** What was planned, taken as made: in the unit that what was made is counted in. */
function withPlannedQuantity(line: OrderToCompleteLine, share = new Big(1)): OrderToCompleteLine {
  const anamiktar = toBigOrZero(line.anamiktar_plan).times(share);
  const [plan, made] = [line[unitField('plan')], line[unitField('gercek')]];
  const miktar = convertQuantity(toBigOrZero(line.miktar_plan).times(share), anamiktar, plan, made);
  // Two thirds of 120 are 80, whatever a ratio loses; the server keeps ten decimals.
  const text = (quantity: Big) => quantity.round(10).toFixed();
  return { ...line, miktar_gercek: text(miktar), anamiktar_gercek: text(anamiktar) };
}

/** Some servers keep fewer decimals. */
const ROUNDING = 0.001;
const isZero = (value: unknown) => toBigOrZero(value).eq(0);

const hasSameQuantity = (a: OrderToCompleteLine, b: OrderToCompleteLine): boolean =>
  toBigOrZero(a.anamiktar_gercek).eq(toBigOrZero(b.anamiktar_gercek));

/** Whatever nobody has entered is as it was planned. */
export function fillFromPlan(line: OrderToCompleteLine): OrderToCompleteLine {
  const dimensions = DIMENSION_NUMBERS.flatMap(n =>
    isZero(leadingNumber(line[`ozelalan${n}_gercek`]))
      ? [[`ozelalan${n}_gercek`, line[`ozelalan${n}_plan`]]]
      : [],
  );
  const next = { ...line, ...Object.fromEntries(dimensions) };
  if (isZero(line.miktar_gercek)) return withPlannedQuantity(next);
  return isZero(line.anamiktar_gercek) ? withMainQuantity(next, 'gercek') : next;
}

const producedShare = (product: OrderToCompleteLine): Big =>
  divideOrZero(toBigOrZero(product.anamiktar_gercek), toBigOrZero(product.anamiktar_plan));

/**
 * Half of the products took half of the materials. A line counts by the product above it. What somebody has counted stays, and what
 * nobody had planned.
 */
export function scaleToProduced(lines: readonly CompletionLine[]): CompletionLine[] {
  let ratio = new Big(1);
  return lines.map(line => {
    const { values, isPlanned = isZero(values.miktar_gercek) } = line;
    if (isZero(values.anamiktar_plan)) return line;
    if (lineKind(values) === PRODUCT) ratio = producedShare(values);
    else if (isPlanned) return { ...line, values: withPlannedQuantity(values, ratio), isPlanned };
    return line;
  });
}

/**
 * Materials that nobody has counted, and of which less was used than the plan gives for what was made: none, or so much as was right
 * when half of it was made. Whoever has counted less has saved some. Each as it is, and as it would be by the plan.
 * @param openLines of a production order those that are still to be completed
 */
export function findTooLittleUsed(
  lines: readonly CompletionLine[],
  openLines?: readonly OrderToCompleteLine[],
): (readonly [now: OrderToCompleteLine, planned: OrderToCompleteLine])[] {
  const scaled = scaleToProduced(lines);
  return lines
    .map(({ values }, at) => [values, scaled[at]!.values] as const)
    .filter(([now, planned]) => {
      const lacks = toBigOrZero(planned.anamiktar_gercek).minus(toBigOrZero(now.anamiktar_gercek));
      return (
        lineKind(now) === MATERIAL &&
        lacks.gt(toBigOrZero(now.anamiktar_plan).times(ROUNDING)) &&
        (!openLines || openLines.some(one => sameKey(one._key, now._key)))
      );
    });
}

/**
 * The lines whose quantities are somebody's own, among all that a work order has stored: operators have recorded them, or the plan gives
 * no such quantity for what had been made at any time.
 */
export function findCountedLines(
  lines: readonly OrderToCompleteLine[],
  movements: readonly RecordedQuantity[],
): Set<OrderToCompleteLine> {
  const recorded = Map.groupBy(movements, move => lineOfMovement(move, lines));
  let shares = [new Big(1)];
  return new Set(
    lines.filter(line => {
      const planned = toBigOrZero(line.anamiktar_plan);
      if (lineKind(line) === PRODUCT) {
        let made = new Big(0);
        const own = [...(recorded.get(line) ?? [])].sort((a, b) => compareMoments(a, b));
        const before = own.map(({ miktar }) => {
          made = made.plus(toBigOrZero(miktar));
          return divideOrZero(made, toBigOrZero(line.miktar_plan));
        });
        shares = [producedShare(line), ...before];
      }
      const isShare = (share: Big) =>
        toBigOrZero(line.anamiktar_gercek).minus(planned.times(share)).abs().lte(planned.times(ROUNDING));
      return recorded.has(line) || !(isZero(line.miktar_gercek) || shares.some(isShare));
    }),
  );
}

const keyToSend = (key: unknown): bigint | number => (/^\d+$/.test(keyText(key)) ? BigInt(keyText(key)) : 0);
const textToSend = (value: unknown): string =>
  typeof value === 'number' ? new Big(value).toFixed() : String(value ?? '');

/** What an operator has recorded, and when. */
export type RecordedQuantity = MovementGoods & Pick<OperatorMovement, 'miktar' | 'tarih' | 'saat'>;

type Field = keyof OrderToCompleteLine;
const KEY_FIELDS = [
  '_key',
  '_key_muh_masrafmerkezi',
  '_key_scf_serilot',
  '_key_scf_siparis_kalemi',
  '_key_scf_stokkart',
] as const;
const UNCHANGED_FIELDS = [
  'loten',
  'lotno',
  'lotturu',
  'masrafmerkeziaciklama',
  'masrafmerkezikodu',
  'stokaciklama',
  'stokkodu',
  'takip',
] as const;
const QUANTITY_FIELDS = [
  'anamiktar_gercek',
  'anamiktar_plan',
  'miktar_gercek',
  'miktar_kismi',
  'miktar_plan',
] as const;
export const DIMENSION_FIELDS = DIMENSION_NUMBERS.flatMap(n =>
  (['gercek', 'kismi', 'plan'] as const).map(kind => `ozelalan${n}_${kind}` as const),
);
const createValues = <F extends Field>(names: readonly F[], value: (name: F) => unknown): Values =>
  Object.fromEntries(names.map(name => [name, value(name)]));

function createSentLine(line: OrderToCompleteLine): Values {
  const canUpdateOrder = [PRODUCT, BY_PRODUCT].includes(lineKind(line));
  return {
    ...createValues(KEY_FIELDS, name => keyToSend(line[name])),
    ...createValues([unitField('gercek'), unitField('plan')], name => keyToSend(selectedKey(line[name]))),
    _key_sis_depo: keyToSend(line._key_sis_depo),
    _key_ure_is_emri: hasKey(line._key_ure_is_emri) ? line._key_ure_is_emri : 0,
    kalemturu: lineKind(line),
    ...createValues(UNCHANGED_FIELDS, name => line[name]),
    ...createValues(QUANTITY_FIELDS, name => textToSend(line[name]) || '0'),
    ...createValues(DIMENSION_FIELDS, name => textToSend(line[name])),
    ...(canUpdateOrder &&
      createValues(['siparis_kalem_lot_guncelle', 'siparis_kalem_stok_guncelle'], name => line[name] || 'H')),
  };
}

/** What was really made, as it is stored. */
export const createSaveRecord = (
  order: Partial<OrderToComplete>,
  orderKind: OrderKind,
  lines: readonly OrderToCompleteLine[],
  removedKeys: unknown[],
) => ({
  _key: order._key,
  kodu: order.uretimemrikodu,
  turu: orderKind,
  _delKalemler: removedKeys.map(keyToSend),
  __kalemler: lines.map(createSentLine),
});

export interface SerialEntry {
  _key: Key;
  _key_scf_stokkart: Key;
  numarasi: string;
  miktar: Decimal | number;
  [more: string]: unknown;
}

/** Lines that name their lot need nobody to read it. `width`: what the company calls a lot's width. */
export const lotsOfLines = (lines: readonly OrderToCompleteLine[], widthField?: string): SerialEntry[] =>
  lines
    .filter(line => hasKey(line._key_scf_serilot))
    .map(line => ({
      _key_scf_stokkart: line._key_scf_stokkart,
      _key: line._key_scf_serilot,
      numarasi: line.lotno,
      miktar: toBigOrZero(line.miktar_gercek).toNumber(),
      lotturu: line.lotturu,
      ...(widthField && { [widthField]: line.loten }),
    }));

export const isTracked = ({ takip }: Pick<OrderToCompleteLine, 'takip'>): boolean =>
  takip === 'S' || takip === 'L';

/**
 * Goods whose numbers are read: materials, and what was made of them. Of goods that stand on several lines they are read as a whole:
 * no number says for which.
 */
export function mergeTrackedLines(lines: readonly OrderToCompleteLine[]): OrderToCompleteLine[] {
  const goodsOf = (line: OrderToCompleteLine) =>
    `${lineKind(line) === PRODUCT} ${keyText(line._key_scf_stokkart)}`;
  return [...Map.groupBy(lines.filter(isTracked), goodsOf).values()].map(own => ({
    ...own[0]!,
    anamiktar_gercek: own
      .reduce((sum, line) => sum.plus(toBigOrZero(line.anamiktar_gercek)), new Big(0))
      .toFixed(),
  }));
}

/** Sales orders that take over the lot of what was made for them, by the line's key. */
export const linesForLotUpdate = (
  lines: readonly OrderToCompleteLine[],
): Record<string, OrderToCompleteLine> =>
  Object.fromEntries(
    lines.flatMap(line => (isYes(line.siparis_kalem_lot_guncelle) ? [[keyText(line._key), line]] : [])),
  );

/** Whether the work order is completed with other quantities than its operators have recorded. */
export const differsFromMovements = (
  lines: readonly OrderToCompleteLine[],
  movements: readonly RecordedQuantity[],
): boolean =>
  [...Map.groupBy(movements, move => lineOfMovement(move, lines))].some(
    ([line, own]) => !line || !sumField(own, 'miktar').eq(toBigOrZero(line.miktar_gercek)),
  );

/**
 * A save that got no answer may have stored the new lines. Those that stand on the server by now get their keys, so that
 * the next save changes them in place of adding them again.
 */
export function adoptStoredKeys(
  lines: readonly CompletionLine[],
  stored: readonly OrderToCompleteLine[],
): CompletionLine[] {
  const known = new Set(lines.map(line => keyText(line.values._key)));
  const free = stored.filter(one => !known.has(keyText(one._key)));
  return lines.map(line => {
    if (hasKey(line.values._key)) return line;
    const at = free.findIndex(
      one =>
        lineKind(one) === lineKind(line.values) &&
        sameKey(one._key_scf_stokkart, line.values._key_scf_stokkart),
    );
    const [own] = at < 0 ? [] : free.splice(at, 1);
    return own ? { ...line, values: { ...line.values, _key: own._key } } : line;
  });
}

/** How often the order has these lines: new ones that the network has sent twice are there twice. */
export function countTimesStored(
  lines: readonly CompletionLine[],
  stored: readonly OrderToCompleteLine[],
  knownKeys: readonly unknown[],
): number {
  const isMade = (line: CompletionLine, one?: OrderToCompleteLine) =>
    !!one && toBigOrZero(one.miktar_gercek).eq(toBigOrZero(line.values.miktar_gercek));
  const [fresh, old] = [false, true].map(is => lines.filter(line => hasKey(line.values._key) === is));
  if (
    !old!.every(line =>
      isMade(
        line,
        stored.find(one => sameKey(one._key, line.values._key)),
      ),
    )
  )
    return 0;
  const left = stored.filter(one => !knownKeys.some(key => sameKey(key, one._key)));
  const isThere = (line: CompletionLine): boolean => {
    const at = left.findIndex(
      one => sameKey(one._key_scf_stokkart, line.values._key_scf_stokkart) && isMade(line, one),
    );
    if (at >= 0) left.splice(at, 1);
    return at >= 0;
  };
  let times = 0;
  while (fresh!.length && fresh!.every(isThere)) times++;
  return fresh!.length ? times : 1;
}

const REAL_FIELDS: readonly Field[] = [
  'miktar_gercek',
  'anamiktar_gercek',
  '_key_scf_stokkart_birimleri_gercek',
  ...DIMENSION_NUMBERS.map(n => `ozelalan${n}_gercek` as const),
];

/** A stored line with what was changed of it here. What was made is one: three boxes are no three pieces. */
function mergeUserChanges(
  values: OrderToCompleteLine,
  lastRead: OrderToCompleteLine,
  stored: OrderToCompleteLine,
): OrderToCompleteLine {
  const own = (Object.keys(values) as Field[]).filter(name => !isSameValue(values[name], lastRead[name]));
  const kept = own.some(name => REAL_FIELDS.includes(name)) ? [...own, ...REAL_FIELDS] : own;
  const unit = unitField('gercek');
  return {
    ...stored,
    // Only here it is known how much each unit is.
    [unit]: withSelectedKey(lastRead[unit], selectedKey(stored[unit])),
    ...Object.fromEntries(kept.map(name => [name, values[name]])),
  };
}

/** The lines as others have left them, with what was changed here; and those of which there is another quantity now. */
export function mergeStoredLines(
  lines: readonly CompletionLine[],
  stored: readonly OrderToCompleteLine[],
): { lines: CompletionLine[]; changedByOthers: OrderToCompleteLine[] } {
  const changedByOthers: OrderToCompleteLine[] = [];
  const next = lines.map((line): CompletionLine => {
    const { values, read } = line;
    const now = stored.find(one => sameKey(one._key, values._key));
    if (!read || !now) return line;
    const isOther = !hasSameQuantity(now, read);
    if (isOther && !hasSameQuantity(now, values)) changedByOthers.push(now);
    // Whoever has counted it since knows better than the plan.
    const own =
      isOther && line.isPlanned ? { ...values, ...createValues(REAL_FIELDS, name => read[name]) } : values;
    return {
      ...line,
      values: mergeUserChanges(own, read, now),
      read: now,
      isPlanned: line.isPlanned && !isOther,
    };
  });
  return { lines: next, changedByOthers };
}
