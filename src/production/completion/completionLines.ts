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

/** ISEMRI: a work order. URETIMEMRI: a production order, with the lines of all its work orders. */
export type OrderKind = 'ISEMRI' | 'URETIMEMRI';

/** A line on the completion screen. It is stored in drafts. */
export interface CompletionLine {
  /** Identifies the line on this device. New lines have no key yet. */
  readonly id: number;
  readonly values: OrderToCompleteLine;
  /** The line as the server had it when it was last read. Missing for a new line. */
  readonly read?: OrderToCompleteLine;
  /**
   * Whether its quantity only follows from the plan. False if somebody has counted it. Missing for a new line, which
   * follows the plan until it has a quantity.
   */
  readonly isPlanned?: boolean;
}

const BY_PRODUCT = '4';
/** Returns the line's kind, such as `PRODUCT`; "" if it has none. */
export const lineKind = ({ kalemturu }: Pick<OrderToCompleteLine, 'kalemturu'>): string =>
  String(selectedKey(kalemturu) ?? '');

/**
 * The groups in which lines are shown. `kinds`: the kinds that belong to a group; `kind`: that of a line which the user
 * adds to it.
 */
export const lineGroups = [
  { kind: PRODUCT, label: 'Üretilecek', kinds: [PRODUCT, BY_PRODUCT] },
  { kind: MATERIAL, label: 'Sarf', kinds: [MATERIAL] },
  { kind: '3', label: 'Fire', kinds: ['3'] },
] as const;
export type LineGroupKind = (typeof lineGroups)[number];

/** Returns the name of the field with this quantity's unit. */
const unitField = <K extends 'plan' | 'gercek'>(kind: K) => `_key_scf_stokkart_birimleri_${kind}` as const;

/**
 * Returns the line with its quantity converted to the main unit. Unchanged if it isn't known how many main units its
 * unit is.
 */
const withMainQuantity = (line: OrderToCompleteLine, kind: 'plan' | 'gercek'): OrderToCompleteLine => {
  const mainQuantity = quantityInMainUnit(line[`miktar_${kind}`], line[unitField(kind)]);
  return mainQuantity === undefined ? line : { ...line, [`anamiktar_${kind}`]: mainQuantity };
};

/**
 * Returns a copy of the line with another value in a field for a quantity or a dimension; "" if it was emptied. If the
 * product has a formula, a dimension also changes the quantity. A planned or real quantity also changes the one in the
 * main unit.
 */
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

/**
 * Returns a copy of the line that has its planned quantity, or this share of it, as its real one: with a share of 0.5,
 * 60 of 120. It is converted to the real quantity's unit and rounded to ten decimals.
 */
function withPlannedQuantity(line: OrderToCompleteLine, share = new Big(1)): OrderToCompleteLine {
  const anamiktar = toBigOrZero(line.anamiktar_plan).times(share);
  const miktar = convertQuantity({
    quantity: toBigOrZero(line.miktar_plan).times(share),
    mainQuantity: anamiktar,
    fromUnits: line[unitField('plan')],
    toUnits: line[unitField('gercek')],
  });
  // Rounds what the share has lost: two thirds of 120 are 80. The server keeps ten decimals.
  const text = (quantity: Big) => quantity.round(10).toFixed();
  return { ...line, miktar_gercek: text(miktar), anamiktar_gercek: text(anamiktar) };
}

/** Smaller differences, as a part of the planned quantity, come from servers that keep fewer decimals. */
const ROUNDING = 0.001;
/** What is usually missing at most, as a part of the planned quantity, where somebody has counted or weighed a material. */
const USUAL_DIFFERENCE = 0.05;
const isZero = (value: unknown) => toBigOrZero(value).eq(0);

/** Compares the real quantities, in the main unit. */
const hasSameQuantity = (a: OrderToCompleteLine, b: OrderToCompleteLine): boolean =>
  toBigOrZero(a.anamiktar_gercek).eq(toBigOrZero(b.anamiktar_gercek));

/**
 * Returns a copy of the line with the planned quantity and dimensions where the real ones are 0 or missing, converted
 * to the real quantity's unit. Entered ones stay.
 */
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

/** Returns which part of the planned quantity was made: 0.5 for half of it, 0 if nothing was planned. */
const producedShare = (product: OrderToCompleteLine): Big =>
  divideOrZero(toBigOrZero(product.anamiktar_gercek), toBigOrZero(product.anamiktar_plan));

/** Returns whether nobody has counted the line: its quantity is missing, or only follows from the plan. */
export const isUncounted = ({ values, isPlanned = isZero(values.miktar_gercek) }: CompletionLine): boolean =>
  isPlanned;

/**
 * Returns the lines with quantities in proportion to what was made: if half of the products were made, half of the
 * planned materials. Each line follows the product above it, or the plan if there is none. Products, quantities that
 * somebody has counted, and lines without a plan stay as they are. `isWanted`: chooses other lines than the uncounted
 * ones.
 */
export function scaleToProduced(
  lines: readonly CompletionLine[],
  isWanted: (line: CompletionLine) => boolean = isUncounted,
): CompletionLine[] {
  let ratio = new Big(1);
  return lines.map(line => {
    const { values } = line;
    if (isZero(values.anamiktar_plan)) return line;
    if (lineKind(values) === PRODUCT) ratio = producedShare(values);
    else if (isWanted(line)) return { ...line, values: withPlannedQuantity(values, ratio), isPlanned: true };
    return line;
  });
}

/**
 * Returns materials of which less was used than the plan gives for what was made; those that somebody has counted only if
 * much is missing: each line as it is (`now`), and as it would be by the plan (`planned`). [] if there are none.
 * `openLines`: of a production order, the lines that can still be completed; others are left out.
 */
export function findTooLittleUsed(
  lines: readonly CompletionLine[],
  openLines?: readonly OrderToCompleteLine[],
): (readonly [now: CompletionLine, planned: CompletionLine])[] {
  const scaled = scaleToProduced(lines, () => true);
  return lines
    .map((line, at) => [line, scaled[at]!] as const)
    .filter(([line, { values: planned }]) => {
      const { values: now } = line;
      const tolerance = isUncounted(line)
        ? toBigOrZero(now.anamiktar_plan).times(ROUNDING)
        : toBigOrZero(planned.anamiktar_gercek).times(USUAL_DIFFERENCE);
      const lacks = toBigOrZero(planned.anamiktar_gercek).minus(toBigOrZero(now.anamiktar_gercek));
      return (
        lineKind(now) === MATERIAL &&
        lacks.gt(tolerance) &&
        (!openLines || openLines.some(one => sameKey(one._key, now._key)))
      );
    });
}

/**
 * Returns those stored lines of a work order whose quantities somebody has counted: operators have recorded movements
 * for them, or they don't follow from the plan. Lines with a quantity of 0 only count if there are movements.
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
      const followsFromShare = (share: Big) =>
        toBigOrZero(line.anamiktar_gercek).minus(planned.times(share)).abs().lte(planned.times(ROUNDING));
      return recorded.has(line) || !(isZero(line.miktar_gercek) || shares.some(followsFromShare));
    }),
  );
}

/** Returns a key as an exact number, 0 for none. */
const keyToSend = (key: unknown): bigint | number => (/^\d+$/.test(keyText(key)) ? BigInt(keyText(key)) : 0);
/** Returns a value as text, "" for none. */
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
/** Fields that are sent as they were read. */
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
/** Returns an object with these fields and a value for each. */
const createValues = <F extends Field>(names: readonly F[], value: (name: F) => unknown): Values =>
  Object.fromEntries(names.map(name => [name, value(name)]));

/**
 * Returns a line as it is sent: keys as exact numbers (0 for none), quantities as texts ("0" for none), units and kind
 * as their selected keys. Values that the server doesn't store are left out.
 */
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

/**
 * Returns the body of the call that saves an order's real quantities, with all lines; it doesn't complete the order.
 * `removedKeys`: keys of stored lines that the user has removed.
 */
export const createSaveRecord = (
  order: Partial<OrderToComplete>,
  orderKind: OrderKind,
  lines: readonly OrderToCompleteLine[],
  removedKeys: readonly unknown[],
) => ({
  _key: order._key,
  kodu: order.uretimemrikodu,
  turu: orderKind,
  _delKalemler: removedKeys.map(keyToSend),
  __kalemler: lines.map(createSentLine),
});

/** A serial or lot that was used or made, as it is sent when the order is completed. */
export interface SerialEntry {
  _key: Key;
  _key_scf_stokkart: Key;
  numarasi: string;
  /** Quantity in the main unit; 1 for a serial. */
  miktar: Decimal | number;
  [more: string]: unknown;
}

/**
 * Returns the lots that lines name themselves, with their real quantities, so that nobody has to scan them; [] if there
 * are none. `widthField`: the name under which the company wants a lot's width, which is left out without it.
 */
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

/** The line's product has serials or lots. */
export const isTracked = ({ takip }: Pick<OrderToCompleteLine, 'takip'>): boolean =>
  takip === 'S' || takip === 'L';

/**
 * Returns the lines whose products have serials or lots, one for each product with its quantities added up in the main
 * unit: a scanned number doesn't say which line it is for. A product that was both made and used gives two. All other
 * lines are left out.
 */
export function mergeTrackedLines(lines: readonly OrderToCompleteLine[]): OrderToCompleteLine[] {
  /** Returns a text that is the same for lines which are scanned together. */
  const identityOfProduct = (line: OrderToCompleteLine) =>
    `${lineKind(line) === PRODUCT} ${keyText(line._key_scf_stokkart)}`;
  return [...Map.groupBy(lines.filter(isTracked), identityOfProduct).values()].map(own => ({
    ...own[0]!,
    anamiktar_gercek: own
      .reduce((sum, line) => sum.plus(toBigOrZero(line.anamiktar_gercek)), new Big(0))
      .toFixed(),
  }));
}

/** Returns the lines whose lot the customer's order shall get, by their keys. */
export const linesForLotUpdate = (
  lines: readonly OrderToCompleteLine[],
): Record<string, OrderToCompleteLine> =>
  Object.fromEntries(
    lines.flatMap(line => (isYes(line.siparis_kalem_lot_guncelle) ? [[keyText(line._key), line]] : [])),
  );

export const differsFromMovements = (
  lines: readonly OrderToCompleteLine[],
  movements: readonly RecordedQuantity[],
): boolean =>
  [...Map.groupBy(movements, move => lineOfMovement(move, lines))].some(
    ([line, own]) => !line || !sumField(own, 'miktar').eq(toBigOrZero(line.miktar_gercek)),
  );

/**
 * Returns the lines with keys for new ones that a save without an answer has stored, recognised by kind and product. So
 * the next save changes those lines and doesn't add them again. All other lines stay as they are.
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

/**
 * Returns how often the order on the server (`stored`) has the new ones among these lines: 2 if the network has sent
 * them twice, 1 also if there are no new ones. 0 if any line is missing there or has another quantity. `knownKeys`:
 * stored lines that can't be the new ones.
 */
export function countTimesStored(
  lines: readonly CompletionLine[],
  stored: readonly OrderToCompleteLine[],
  knownKeys: readonly unknown[],
): number {
  const hasRealQuantityOf = (line: CompletionLine, one?: OrderToCompleteLine) =>
    !!one && toBigOrZero(one.miktar_gercek).eq(toBigOrZero(line.values.miktar_gercek));
  const [fresh, old] = [false, true].map(is => lines.filter(line => hasKey(line.values._key) === is));
  if (
    !old!.every(line =>
      hasRealQuantityOf(
        line,
        stored.find(one => sameKey(one._key, line.values._key)),
      ),
    )
  )
    return 0;
  const left = stored.filter(one => !knownKeys.some(key => sameKey(key, one._key)));
  /**
   * Looks for a stored line with the same product and quantity, which then counts only once. False if there is none.
   */
  const takeStoredLine = (line: CompletionLine): boolean => {
    const at = left.findIndex(
      one => sameKey(one._key_scf_stokkart, line.values._key_scf_stokkart) && hasRealQuantityOf(line, one),
    );
    if (at >= 0) left.splice(at, 1);
    return at >= 0;
  };
  let times = 0;
  while (fresh!.length && fresh!.every(takeStoredLine)) times++;
  return fresh!.length ? times : 1;
}

/** Fields for the real quantity. They only make sense together: three boxes aren't three pieces. */
const REAL_FIELDS: readonly Field[] = [
  'miktar_gercek',
  'anamiktar_gercek',
  '_key_scf_stokkart_birimleri_gercek',
  ...DIMENSION_NUMBERS.map(n => `ozelalan${n}_gercek` as const),
];

/**
 * Returns the line as it is stored now, with what the user has changed on the screen (`values`) since it was last read.
 * If he has changed any part of the real quantity, all of it is his: quantity, unit and dimensions.
 */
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
    // The line that was read before has the factors of its units.
    [unit]: withSelectedKey(lastRead[unit], selectedKey(stored[unit])),
    ...Object.fromEntries(kept.map(name => [name, values[name]])),
  };
}

/**
 * Returns the shown lines as they are stored now, with the user's changes. Lines that others have added aren't among
 * them, and deleted ones stay. A quantity that only followed from the plan gives way to a stored one.
 * `changedByOthers`: stored lines whose quantity is another one than before and than here.
 */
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
    // Somebody has counted it in the meantime, which is better than the plan.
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
