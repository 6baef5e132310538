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
type FieldsInCell<Words extends string> = Words extends `"${string}"${infer Rest}`
  ? Rest extends `+${infer More}`
    ? FieldsInCell<More>
    : never
  : Words extends `${infer First}+${infer More}`
    ? First extends `${infer Name} ${string}`
      ? FieldName<Name>
      : FieldName<First> | FieldsInCell<More>
    : Words extends `${infer Name} ${string}`
      ? FieldName<Name>
      : FieldName<Words>;
type FieldName<Name extends string> = string extends Name
  ? never
  : Name extends 'yok' | ''
    ? never
    : Name extends `${infer Record}.${string}`
      ? Record
      : Name;

export const NO_FIELD = 'yok';
export const FIXED_TEXT = 'yaziekle';
export const SLOTS = ['One', 'Two', 'Three'] as const;
export type Slot = (typeof SLOTS)[number];

const NUMBER_KINDS: readonly string[] = ['para', 'yerelpara', 'dövizkuru', 'miktar', 'sayi', 'gün'];
const STYLE_WORDS: Record<string, CellStyle> = {
  left: { textAlign: 'left' },
  center: { textAlign: 'center' },
  right: { textAlign: 'right' },
  bold: { fontWeight: 'bold' },
  italic: { fontStyle: 'italic' },
};

const allMoney = (): CellNumeric => ({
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
  field: {
    labelOne: NO_FIELD,
    labelTwo: NO_FIELD,
    labelThree: NO_FIELD,
    fieldOne: '',
    fieldTwo: '',
    fieldThree: '',
  },
  numeric: allMoney(),
});

/**
 * One cell in words: the fields joined by "+", then colour, size, alignment, width share, "bold", "italic" or a
 * number kind in any order; the first number is the size. A literal text stands in quotes:
 * cell(`"Fatura No:"+faturano #FF6D00 14 left 1`).
 */
export function parseCell(text: string): RowDesignCell {
  const [, slots = NO_FIELD, rest = ''] = /^((?:"[^"]*"|[^\s"])+)\s*(.*)$/.exec(text.trim()) ?? [];
  const result = emptyDesignCell();
  result.style = { ...result.style, textAlign: 'left' };
  const parts = slots.match(/"[^"]*"|[^+"]+/g) ?? [];
  for (const [i, part] of parts.slice(0, 3).entries()) {
    const literal = part.startsWith('"');
    result.field[`label${SLOTS[i]!}`] = literal ? FIXED_TEXT : part;
    result.field[`field${SLOTS[i]!}`] = literal ? part.slice(1, -1) : '';
  }
  let sized = false;
  for (const word of rest.split(/\s+/).filter(Boolean)) {
    if (NUMBER_KINDS.includes(word))
      for (const slot of SLOTS) result.numeric![`numericPicker${slot}`] = word as NumberKind;
    else if (STYLE_WORDS[word]) Object.assign(result.style, STYLE_WORDS[word]);
    else if (!Number.isNaN(Number(word))) {
      result.style[sized ? 'flex' : 'fontSize'] = Number(word);
      sized = true;
    } else result.style.color = word;
  }
  return result;
}

/** A default design, one argument per line of the row: design(['kod #FF6D00 14 left', 'tarih 12 right'], ['ad']). */
export function rowDesign<const Line extends readonly string[]>(
  ...lines: Line[]
): RowDesign<FieldsInCell<Line[number]>> {
  const columnSize = Math.max(...lines.map(line => line.length));
  const items = lines.flatMap(line =>
    Array.from({ length: columnSize }, (_, i) => parseCell(line[i] ?? NO_FIELD)),
  );
  return { rowSize: lines.length, columnSize, items };
}

/** A design with one more line above its own. */
export function withTopLine(topCells: readonly string[], design: RowDesign): RowDesign {
  const columnSize = Math.max(topCells.length, Number(design.columnSize) || 0);
  const lines = [topCells.map(parseCell), ...cellsByLine(design)];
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
    item.field.labelOne = String((Array.isArray(field) ? field[0] : field) ?? NO_FIELD);
    return item;
  });
  return { rowSize: 3, columnSize: 3, items };
}

export const isColumnEmpty = (cell: RowDesignCell | undefined): boolean =>
  !cell || SLOTS.every(slot => cell.field[`label${slot}`] === NO_FIELD);

/** The cells that are drawn, line by line. */
export function cellsByLine(design: RowDesign): RowDesignCell[][] {
  const rows = Number(design.rowSize) || 0;
  const columns = Number(design.columnSize) || 0;
  return Array.from({ length: rows }, (_, r) =>
    design.items.slice(r * columns, (r + 1) * columns).filter(item => !isColumnEmpty(item)),
  );
}

/** The fields a design names, for lists whose search fields nobody chose. */
export const fieldsInDesign = (design: RowDesign): string[] => [
  ...new Set(
    cellsByLine(design)
      .flat()
      .flatMap(item => SLOTS.map(slot => item.field[`label${slot}`]))
      .filter(label => label && label !== NO_FIELD && label !== FIXED_TEXT && !label.includes('.')),
  ),
];
