import { hasKey, keyOf, sameKey } from '@/core/keys';
import { zxcommon } from '@/core/zxcommon';
import { selectedEntry, selectedKey } from '@/framework/form/optionEntries';
import { field, type Page, valueName } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';
import { COLUMNS, type Movement, movements } from './kinds';

const HOURS = ['saat', 'baslangicsaati'];

const movementKind = (move: Values): Movement | undefined =>
  movements.find(({ turu }) => String(turu) === String(selectedKey(move.turu)));

/** The line of its work order that a movement counts on. */
export function lineOf(move: Values, lines: readonly Values[]): Values | undefined {
  const kind = movementKind(move);
  const material = kind?.column && keyOf(move[kind.column]);
  return lines.find(
    one =>
      String(selectedKey(one.kalemturu)) === kind?.line &&
      (!hasKey(material) || sameKey(keyOf(one._key_scf_stokkart), material)),
  );
}

/** A movement says by a letter what it was and by keys of what. Its work order's lines have the names. */
export function recorded(move: Values, lines: readonly Values[]): Values {
  const line = lineOf(move, lines);
  const unit = selectedEntry(line?._key_scf_stokkart_birimleri_gercek)?.[1];
  return {
    ...move,
    ...Object.fromEntries(HOURS.map(name => [name, String(move[name] ?? '').slice(0, 5)])),
    $tur: movementKind(move)?.text ?? '',
    $malzeme: line?._key_scf_stokkart?.aciklama ?? move.stokaciklama ?? '',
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
