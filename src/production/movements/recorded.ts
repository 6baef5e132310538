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
import { COLUMNS, type Movement, movements } from './kinds';

/** A movement as the server sends it: by itself, in a list, or with its work order. */
export type AnyMovement = OperatorMovement | OperatorMovementRow | WorkOrderOperatorEntry;
/** What a movement says of its product. */
export type MovementGoods = Pick<OperatorMovement, 'turu' | (typeof COLUMNS)[number]>;
/** A line of a work order, as sent with the order or for its completion. */
export type AnyOrderLine = WorkOrderLine | OrderToCompleteLine;

const HOURS = ['saat', 'baslangicsaati'] as const;

const movementKind = (move: Pick<AnyMovement, 'turu'>): Movement | undefined =>
  movements.find(({ turu }) => String(turu) === String(selectedKey(move.turu)));

/** The line of its work order that a movement counts on. */
export function lineOf<L extends AnyOrderLine>(move: MovementGoods, lines: readonly L[]): L | undefined {
  const kind = movementKind(move);
  const material = kind?.column && keyOf(move[kind.column]);
  return lines.find(
    one =>
      String(selectedKey(one.kalemturu)) === kind?.line &&
      (!hasKey(material) || sameKey(keyOf(one._key_scf_stokkart), material)),
  );
}

/** A movement says by a letter what it was and by keys of what. Its work order's lines have the names. */
export function recorded(move: AnyMovement, lines: readonly WorkOrderLine[]): Values {
  const line = lineOf(move, lines);
  const unit = selectedEntry(line?._key_scf_stokkart_birimleri_gercek)?.[1];
  return {
    ...move,
    ...Object.fromEntries(HOURS.map(name => [name, String(move[name] ?? '').slice(0, 5)])),
    $tur: movementKind(move)?.text ?? '',
    $malzeme: line?._key_scf_stokkart?.aciklama ?? (('stokaciklama' in move && move.stokaciklama) || ''),
    $miktar: [zxcommon.zxNumericEdit(move.miktar, 'miktar').trim(), unit].filter(Boolean).join(' '),
  };
}

const SAID = new Set(['turu', 'miktar', 'stokaciklama', '__private.stokaciklama', ...COLUMNS]);

/** Kind, material and quantity stand first, in place of the columns that they were made of. */
export function withWords([first]: Page[]): void {
  if (!first) return;
  const own = (name: string, title: string) => field(`ure_is_emri_operator_hareket.${name}`, title);
  first.alanlar = [
    own('$tur', 'Türü'),
    own('$malzeme', 'Malzeme'),
    own('$miktar', 'Miktar'),
    ...first.alanlar.filter(({ fieldname }) => !SAID.has(valueName(fieldname))),
  ];
}
