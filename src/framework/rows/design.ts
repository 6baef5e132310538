export type NumberKind = 'para' | 'yerelpara' | 'dövizkuru' | 'miktar' | 'sayi' | 'gün';

export interface CellStyle {
  color?: string;
  fontSize?: number;
  fontWeight?: 'normal' | 'bold';
  fontStyle?: 'normal' | 'italic';
  textAlign?: 'left' | 'center' | 'right';
  flex?: number;
}
interface CellField {
  labelOne: string;
  labelTwo: string;
  labelThree: string;
  fieldOne: string;
  fieldTwo: string;
  fieldThree: string;
}
interface CellNumeric {
  numericPickerOne: NumberKind;
  numericPickerTwo: NumberKind;
  numericPickerThree: NumberKind;
}
export interface RowDesignCell {
  style: CellStyle;
  field: CellField;
  numeric?: CellNumeric;
}
/** How one row is laid out, as the server keeps it for each user. Sizes picked by a user arrive as text. */
export interface RowDesign<Fields extends string = string> {
  rowSize: number | string;
  columnSize: number | string;
  items: RowDesignCell[];
  /** For the compiler only: a list that knows its fields refuses a design that names others. */
  fields?: Fields;
}

/** The fields that a cell's words name: 'ilce+" "+sehir black 14' are ilce and sehir. */
type FieldsIn<Words extends string> = Words extends `"${string}"${infer Rest}`
  ? Rest extends `+${infer More}`
    ? FieldsIn<More>
    : never
  : Words extends `${infer First}+${infer More}`
    ? First extends `${infer Name} ${string}`
      ? Field<Name>
      : Field<First> | FieldsIn<More>
    : Words extends `${infer Name} ${string}`
      ? Field<Name>
      : Field<Words>;
type Field<Name extends string> = string extends Name
  ? never
  : Name extends 'yok' | ''
    ? never
    : Name extends `${infer Record}.${string}`
      ? Record
      : Name;

export const NONE = 'yok';
export const LITERAL = 'yaziekle';
export const SLOTS = ['One', 'Two', 'Three'] as const;
export type Slot = (typeof SLOTS)[number];

const KINDS: readonly string[] = ['para', 'yerelpara', 'dövizkuru', 'miktar', 'sayi', 'gün'];
const WORDS: Record<string, CellStyle> = {
  left: { textAlign: 'left' },
  center: { textAlign: 'center' },
  right: { textAlign: 'right' },
  bold: { fontWeight: 'bold' },
  italic: { fontStyle: 'italic' },
};

const money = (): CellNumeric => ({
  numericPickerOne: 'para',
  numericPickerTwo: 'para',
  numericPickerThree: 'para',
});

export const emptyDesignCell = (): RowDesignCell => ({
  style: {
    color: 'black',
    fontSize: 14,
    fontWeight: 'normal',
    fontStyle: 'normal',
    textAlign: 'center',
    flex: 1,
  },
  field: { labelOne: NONE, labelTwo: NONE, labelThree: NONE, fieldOne: '', fieldTwo: '', fieldThree: '' },
  numeric: money(),
});

/**
 * One cell in words: the fields joined by "+", then colour, size, alignment, width share, "bold", "italic" or a
 * number kind in any order; the first number is the size. A literal text stands in quotes:
 * cell(`"Fatura No:"+faturano #FF6D00 14 left 1`).
 */
export function cell(words: string): RowDesignCell {
  const [, slots = NONE, rest = ''] = /^((?:"[^"]*"|[^\s"])+)\s*(.*)$/.exec(words.trim()) ?? [];
  const result = emptyDesignCell();
  result.style = { ...result.style, textAlign: 'left' };
  const parts = slots.match(/"[^"]*"|[^+"]+/g) ?? [];
  for (const [i, part] of parts.slice(0, 3).entries()) {
    const literal = part.startsWith('"');
    result.field[`label${SLOTS[i]!}`] = literal ? LITERAL : part;
    result.field[`field${SLOTS[i]!}`] = literal ? part.slice(1, -1) : '';
  }
  let sized = false;
  for (const word of rest.split(/\s+/).filter(Boolean)) {
    if (KINDS.includes(word))
      for (const slot of SLOTS) result.numeric![`numericPicker${slot}`] = word as NumberKind;
    else if (WORDS[word]) Object.assign(result.style, WORDS[word]);
    else if (!Number.isNaN(Number(word))) {
      result.style[sized ? 'flex' : 'fontSize'] = Number(word);
      sized = true;
    } else result.style.color = word;
  }
  return result;
}

/** A default design, one argument per line of the row: design(['kod #FF6D00 14 left', 'tarih 12 right'], ['ad']). */
export function design<const Line extends readonly string[]>(
  ...lines: Line[]
): RowDesign<FieldsIn<Line[number]>> {
  const columnSize = Math.max(...lines.map(line => line.length));
  const items = lines.flatMap(line => Array.from({ length: columnSize }, (_, i) => cell(line[i] ?? NONE)));
  return { rowSize: lines.length, columnSize, items };
}

/** A design with one more line above its own. */
export function below(top: readonly string[], own: RowDesign): RowDesign {
  const columnSize = Math.max(top.length, Number(own.columnSize) || 0);
  const lines = [top.map(cell), ...linesOf(own)];
  const items = lines.flatMap(line =>
    Array.from({ length: columnSize }, (_, i) => line[i] ?? emptyDesignCell()),
  );
  return { rowSize: lines.length, columnSize, items };
}

const FRAME_COLORS = ['#FF6D00', 'black', '#1E8CCC'];
const FRAME_ALIGN = ['left', 'center', 'right'] as const;

/** The frame of a line tab's rows: up to nine fields, three to a line. */
export function defaultDetailDesign(fields: (string | unknown[] | undefined)[] = []): RowDesign {
  const items = Array.from({ length: 9 }, (_, i) => {
    const item = emptyDesignCell();
    item.style = { ...item.style, color: i < 3 ? FRAME_COLORS[i] : 'black', textAlign: FRAME_ALIGN[i % 3] };
    const field = fields[i];
    item.field.labelOne = String((Array.isArray(field) ? field[0] : field) ?? NONE);
    return item;
  });
  return { rowSize: 3, columnSize: 3, items };
}

export const isColumnEmpty = (item: RowDesignCell | undefined): boolean =>
  !item || SLOTS.every(slot => item.field[`label${slot}`] === NONE);

/** The cells that are drawn, line by line. */
export function linesOf(value: RowDesign): RowDesignCell[][] {
  const rows = Number(value.rowSize) || 0;
  const columns = Number(value.columnSize) || 0;
  return Array.from({ length: rows }, (_, r) =>
    value.items.slice(r * columns, (r + 1) * columns).filter(item => !isColumnEmpty(item)),
  );
}

/** The fields a design names, for lists whose search fields nobody chose. */
export const fieldsOf = (value: RowDesign): string[] => [
  ...new Set(
    linesOf(value)
      .flat()
      .flatMap(item => SLOTS.map(slot => item.field[`label${slot}`]))
      .filter(label => label && label !== NONE && label !== LITERAL && !label.includes('.')),
  ),
];
