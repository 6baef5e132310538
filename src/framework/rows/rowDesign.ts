/**
 * How a number is written: an amount of money, one in the company's currency, an exchange rate, a quantity, a whole
 * number, or days.
 */
export type NumberKind = 'para' | 'yerelpara' | 'dövizkuru' | 'miktar' | 'sayi' | 'gün';

export interface CellStyle {
  color?: string;
  fontSize?: number;
  fontWeight?: 'normal' | 'bold';
  fontStyle?: 'normal' | 'italic';
  textAlign?: 'left' | 'center' | 'right';
  flex?: number;
}
/**
 * What a cell shows: up to three fields or fixed texts, one after the other. `labelOne` names the field; `fieldOne` is
 * the fixed text.
 */
interface CellField {
  labelOne: string;
  labelTwo: string;
  labelThree: string;
  fieldOne: string;
  fieldTwo: string;
  fieldThree: string;
}
/** How each of the three values is written if it is a number. */
interface CellNumeric {
  numericPickerOne: NumberKind;
  numericPickerTwo: NumberKind;
  numericPickerThree: NumberKind;
}
/** One cell of a row: what it shows and how. */
export interface RowDesignCell {
  style: CellStyle;
  field: CellField;
  numeric?: CellNumeric;
}
/**
 * The layout of a list's rows: `items` has the cells line by line, `columnSize` of them in each. The server stores it
 * for each user, with these names. Sizes that a user has chosen are texts.
 */
export interface RowDesign<Fields extends string = string> {
  rowSize: number | string;
  columnSize: number | string;
  items: RowDesignCell[];
  /** Only for the compiler: a list that knows its fields doesn't accept a design with others. */
  fields?: Fields;
}

/** The fields that a cell's text names: `ilce+" "+sehir black 14` has `ilce` and `sehir`. */
export type FieldsInCell<Words extends string> = Words extends `"${string}"${infer Rest}`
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
/** The field, or the record's field for `record.field`. `never` for an empty cell. */
type FieldName<Name extends string> = string extends Name
  ? never
  : Name extends 'yok' | ''
    ? never
    : Name extends `${infer Record}.${string}`
      ? Record
      : Name;

/** Stands in a cell for "no field". */
export const NO_FIELD = 'yok';
/** Stands in a cell for a fixed text in place of a field. */
export const FIXED_TEXT = 'yaziekle';
/** The three values of a cell. */
export const SLOTS = ['One', 'Two', 'Three'] as const;
export type Slot = (typeof SLOTS)[number];

const NUMBER_KINDS: readonly string[] = ['para', 'yerelpara', 'dövizkuru', 'miktar', 'sayi', 'gün'];
/** Words that a cell's text can have, with the style that each of them means. */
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

/** Returns a new cell that shows nothing, to be changed by the caller. */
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
 * Returns a cell from a text such as `"Fatura No:"+faturano #FF6D00 14 left 1`: up to three fields or quoted fixed
 * texts joined by "+", then colour, font size, alignment, share of the width, "bold", "italic" or a kind of number, in
 * any order. Of two numbers the first is the font size.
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

/**
 * Returns a layout, with a list of cells for each line of the row: `rowDesign(['kod #FF6D00 14 left', 'tarih 12
 * right'], ['aciklama'])`. `parseCell` explains the texts.
 */
export function rowDesign<const Line extends readonly string[]>(
  ...lines: Line[]
): RowDesign<FieldsInCell<Line[number]>> {
  const columnSize = Math.max(...lines.map(line => line.length));
  const items = lines.flatMap(line =>
    Array.from({ length: columnSize }, (_, i) => parseCell(line[i] ?? NO_FIELD)),
  );
  return { rowSize: lines.length, columnSize, items };
}

/**
 * Returns a copy of the layout with one more line above the others: `withTopLine(['tarih 12 right'], design)`. Its
 * cells are written as in `rowDesign`.
 */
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

/**
 * Returns the layout for the lines in a form's tab until the user designs his own: up to nine fields, three in each
 * line. Without fields all cells are empty.
 */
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

/** Whether a cell shows nothing. */
export const isCellEmpty = (cell: RowDesignCell | undefined): boolean =>
  !cell || SLOTS.every(slot => cell.field[`label${slot}`] === NO_FIELD);

/** Returns the cells that show something, line by line; `[]` for a line without any. */
export function cellsByLine(design: RowDesign): RowDesignCell[][] {
  const rows = Number(design.rowSize) || 0;
  const columns = Number(design.columnSize) || 0;
  return Array.from({ length: rows }, (_, r) =>
    design.items.slice(r * columns, (r + 1) * columns).filter(item => !isCellEmpty(item)),
  );
}

/**
 * Returns the names of the fields that a layout shows, each once. Fields of linked records, such as `stok.kod`, are
 * left out.
 */
export const fieldsInDesign = (design: RowDesign): string[] => [
  ...new Set(
    cellsByLine(design)
      .flat()
      .flatMap(item => SLOTS.map(slot => item.field[`label${slot}`]))
      .filter(label => label && label !== NO_FIELD && label !== FIXED_TEXT && !label.includes('.')),
  ),
];
