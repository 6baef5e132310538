import { hasKey, keyOf, sameKey } from '@/core/keys';
import type {
  OperatorMovement,
  OperatorMovementRow,
  OrderToCompleteLine,
  WorkOrderLine,
  WorkOrderOperatorEntry,
} from '@/core/records/production';
import { zxcommon } from '@/core/zxcommon';
import { selectedEntry, selectedKey } from '@/framework/form/optionEntries';
import { field, type Page, valueName } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';
import { type MovementKind, movementKinds, PRODUCT_FIELDS } from './movementKinds';

/** A movement as the server sends it: by itself, in a list, or with its work order. */
export type AnyMovement = OperatorMovement | OperatorMovementRow | WorkOrderOperatorEntry;
/** What a movement says of its product. */
export type MovementGoods = Pick<OperatorMovement, 'turu' | (typeof PRODUCT_FIELDS)[number]>;
/** A line of a work order, as sent with the order or for its completion. */
export type AnyOrderLine = WorkOrderLine | OrderToCompleteLine;

const TIME_FIELDS = ['saat', 'baslangicsaati'] as const;

const kindOfMovement = (movement: Pick<AnyMovement, 'turu'>): MovementKind | undefined =>
  movementKinds.find(({ turu }) => String(turu) === String(selectedKey(movement.turu)));

/**
 * Returns the line of the work order that a movement belongs to: the first one of its kind (made, used, waste,
 * by-product) with its product. Undefined if there is none, or if the movement's kind is unknown.
 */
export function lineOfMovement<L extends AnyOrderLine>(
  movement: MovementGoods,
  lines: readonly L[],
): L | undefined {
  const kind = kindOfMovement(movement);
  const material = kind?.productField && keyOf(movement[kind.productField]);
  return lines.find(
    one =>
      String(selectedKey(one.kalemturu)) === kind?.lineKind &&
      (!hasKey(material) || sameKey(keyOf(one._key_scf_stokkart), material)),
  );
}

/**
 * Returns a copy of a movement with texts for its kind, its product and its quantity with unit, "12 Adet": `$tur`,
 * `$malzeme` and `$miktar`. Texts that aren't known are "". Its times lose their seconds. `lines`: those of its work
 * order, because the movement itself has only keys.
 */
export function withTexts(movement: AnyMovement, lines: readonly WorkOrderLine[]): Values {
  const line = lineOfMovement(movement, lines);
  const unit = selectedEntry(line?._key_scf_stokkart_birimleri_gercek)?.[1];
  return {
    ...movement,
    ...Object.fromEntries(TIME_FIELDS.map(name => [name, String(movement[name] ?? '').slice(0, 5)])),
    $tur: kindOfMovement(movement)?.title ?? '',
    $malzeme:
      line?._key_scf_stokkart?.aciklama ?? (('stokaciklama' in movement && movement.stokaciklama) || ''),
    $miktar: [zxcommon.zxNumericEdit(movement.miktar, 'miktar').trim(), unit].filter(Boolean).join(' '),
  };
}

/** Fields in place of which `showTextFields` shows texts. */
const REPLACED_FIELDS = new Set([
  'turu',
  'miktar',
  'stokaciklama',
  '__private.stokaciklama',
  ...PRODUCT_FIELDS,
]);

/**
 * Changes the form's first page in place: kind, product and quantity with unit come first, as texts that nobody can
 * change, instead of the server's fields for them.
 */
export function showTextFields([first]: Page[]): void {
  if (!first) return;
  const textField = (name: string, title: string) => field(`ure_is_emri_operator_hareket.${name}`, title);
  first.alanlar = [
    textField('$tur', 'Türü'),
    textField('$malzeme', 'Malzeme'),
    textField('$miktar', 'Miktar'),
    ...first.alanlar.filter(({ fieldname }) => !REPLACED_FIELDS.has(valueName(fieldname))),
  ];
}
