import type { ReactNode } from 'react';
import {
  Image,
  Pressable,
  StyleSheet,
  Text,
  type TextStyle,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { columnWidth } from '@/ui/page/columns';
import { estimateTextWidth } from '@/ui/page/textWidth';
import { type CellOptions, cellText, keepNumbersTogether } from './cellText';
import { distributeWidth } from './distributeWidth';
import type { FieldTypeMap } from './listFields';
import {
  type CellStyle,
  cellsByLine,
  FIXED_TEXT,
  NO_FIELD,
  type RowDesign,
  type RowDesignCell,
  SLOTS,
} from './rowDesign';

/** Darker shades for the colours in designs, which couldn't be read on a row. The stored design keeps its colour. */
const LEGIBLE_COLORS: Record<string, string> = {
  '#FF6D00': '#9C4100',
  '#1E8CCC': '#14598F',
  '#F9B43A': '#755400',
  '#6361A7': '#4F4D93',
  '#00994C': '#0C6237',
  [colors.TEXTSUCCESS]: '#0C6237',
  [colors.PERSONELORANGE]: '#9C4100',
  [colors.LISTTEMPLATECELLINFOMIN]: '#A8322A',
  [colors.NUVLOGOYELLOW]: '#6E5000',
  '#D01E4E': '#A8153C',
  '#1F6FB2': '#14598F',
  red: '#B3261E',
  black: colors.TEXTDARK,
};

const MIN_FONT_SIZE = 13;

/**
 * Returns the style of a cell's text. Colours that are hard to read are replaced by darker ones, and letters are never
 * smaller than 13.
 */
export const textStyle = ({ color = 'black', fontSize = 14, flex, ...style }: CellStyle): TextStyle => ({
  ...style,
  color: LEGIBLE_COLORS[color] ?? color,
  fontSize: Math.max(MIN_FONT_SIZE, Number(fontSize) || 14),
  // Without a share of the width a cell is as wide as its text.
  ...(flex === undefined ? { flexShrink: 1 } : { flexGrow: flex, flexShrink: 1, flexBasis: 0, minWidth: 0 }),
});

interface DesignedRowProps extends CellOptions {
  design: RowDesign;
  row: Record<string, any>;
  types?: FieldTypeMap;
  style?: ViewStyle;
  onPicture?: () => void;
  /** Shown in place of the picture in the row's `aws_url`. */
  picture?: ReactNode;
  /** Leaves the picture out. */
  hidesPicture?: boolean;
  /** Width that something else needs beside the row. */
  widthTaken?: number;
  /**
   * Widths of the columns, if the row is part of a table (see `columnWidths`). All lines of the design are then side by
   * side.
   */
  columns?: readonly number[];
}

/** Draws a row in the layout of its design: in lists, in a form's line tab, and in the designer. */
export function DesignedRow({
  design,
  row,
  types = {},
  style,
  isFormLine,
  currencyOf,
  onPicture,
  picture,
  hidesPicture,
  widthTaken = 0,
  columns,
}: DesignedRowProps) {
  const { width: window, fontScale } = useWindowDimensions();
  const lines = columns ? [toSingleLine(cellsByLine(design))] : cellsByLine(design);
  const paddingVertical = Math.max(0, 10 - 2 * lines.length);
  // With large letters on a small phone the text needs the picture's place.
  const isSeen = (columnWidth(window) - widthTaken) / fontScale > MIN_WIDTH_WITH_PICTURE;
  const hasPicture = (!!picture || 'aws_url' in row) && !hidesPicture && isSeen;
  const width =
    (columns ? window - lines[0]!.length * COLUMN_GAP : columnWidth(window)) -
    widthTaken -
    widthBesideText(hasPicture);
  return (
    <View style={[styles.row, style]}>
      {hasPicture ? (picture ?? <Picture url={row.aws_url} onPress={onPicture} />) : null}
      <View style={styles.lines}>
        {lines.map((cells, r) => (
          <View key={r} style={[styles.line, { paddingVertical }, columns && styles.table]}>
            {fitCells(
              cells,
              item => cellText(item, row, types, { isFormLine, currencyOf }),
              width,
              columns,
            ).map(({ text, style, lines }, c) => (
              <Text key={c} numberOfLines={lines} style={style}>
                {text}
              </Text>
            ))}
          </View>
        ))}
      </View>
    </View>
  );
}

/** A fixed text that only names the value after it, such as "Fiş:". */
const VALUE_NAME = /^([^(]*?)\s*:\s*$/;

/**
 * Returns the cell without the fixed text before its value, and that text as `name`: a table shows it once, above the
 * column. Cells without such a text are returned as they are.
 */
function moveNameToTitle(cell: RowDesignCell): RowDesignCell & { name?: string } {
  const { field } = cell;
  const name =
    field.labelOne === FIXED_TEXT && field.labelTwo !== NO_FIELD && VALUE_NAME.exec(field.fieldOne)?.[1];
  return name ? { ...cell, name, field: { ...field, labelOne: NO_FIELD, fieldOne: '' } } : cell;
}

/**
 * Returns the cells of all lines as one line, without the empty ones. Each former line gets the same part of the width.
 */
function toSingleLine(lines: RowDesignCell[][]): ReturnType<typeof moveNameToTitle>[] {
  return lines.flatMap(cells => {
    const shares = cells.map(({ style }) => Number(style.flex) || 1);
    const all = shares.reduce((sum, share) => sum + share, 0);
    return cells
      .map((cell, at) => ({ ...cell, style: { ...cell.style, flex: shares[at]! / all } }))
      .filter(({ field }) => SLOTS.some(slot => field[`label${slot}`] !== NO_FIELD))
      .map(moveNameToTitle);
  });
}

/** Returns the title of each column of a table: that of its field or, if it has none, the text that names the value. */
export const columnTitles = (design: RowDesign, titleOf: (field: string) => string): string[] =>
  toSingleLine(cellsByLine(design)).map(
    ({ field, name = '' }) =>
      SLOTS.map(slot => titleOf(field[`label${slot}`])).find(Boolean) ?? translate._(name),
  );

/** Draws the titles above a table. Nothing if there are none. */
export function TableHeader(p: {
  design: RowDesign;
  columns: readonly number[];
  titles: readonly string[];
  hasPicture: boolean;
  style?: ViewStyle;
}) {
  if (!p.titles.some(Boolean)) return null;
  return (
    <View style={[styles.head, p.style]}>
      {p.hasPicture ? <View style={styles.noPicture} /> : null}
      <View style={[styles.lines, styles.line, styles.table]}>
        {toSingleLine(cellsByLine(p.design)).map(({ style: { textAlign } }, at, { length }) => (
          <Text
            key={at}
            numberOfLines={1}
            style={[
              styles.headText,
              { textAlign, flexGrow: p.columns[at], paddingRight: rightPadding(at, length) },
            ]}
          >
            {p.columns[at]! < MIN_TITLE_WIDTH ? '' : p.titles[at]}
          </Text>
        ))}
      </View>
    </View>
  );
}

/** Returns for each cell the estimated width of its whole text, and that of its longest word; 0 for an empty text. */
const measureCells = (
  cells: readonly { text: string; style: TextStyle }[],
): { widths: number[]; wordWidths: number[] } => {
  const widthOf = (text: string, { fontSize, fontWeight }: TextStyle) =>
    text ? estimateTextWidth(text, fontSize!, fontWeight === 'bold') + CELL_GAP : 0;
  return {
    widths: cells.map(({ text, style }) => widthOf(text, style)),
    wordWidths: cells.map(({ text, style }) =>
      Math.max(...text.split(' ').map(word => widthOf(word, style))),
    ),
  };
};

const widthShares = (cells: readonly RowDesignCell[]) => cells.map(({ style }) => Number(style.flex) || 0);

/** Returns the width that a column's title needs. */
const titleWidth = (text = '') =>
  text ? estimateTextWidth(text, fonts.FONTSIZESMALLTEXT, true) + CELL_GAP : 0;

/**
 * Returns the width of each column of a table, wide enough for the texts of all these rows. If there isn't enough room,
 * long texts get less, but at least their longest word. A title only counts if there is room for it.
 */
export function columnWidths<Row extends Record<string, any>>(
  design: RowDesign,
  rows: readonly Row[],
  textOf: (item: RowDesignCell, row: Row) => string,
  availableWidth: number,
  hasPicture: boolean,
  titles: readonly string[],
): number[] {
  const cells = toSingleLine(cellsByLine(design));
  const measures = rows.map(row =>
    measureCells(
      cells.map(item => ({
        text: keepNumbersTogether(textOf(item, row).trim()),
        style: textStyle(item.style),
      })),
    ),
  );
  // The name that was moved to the title needs room, too.
  const widest = (kind: 'widths' | 'wordWidths') =>
    cells.map(({ name }, at) => {
      const room = Math.max(0, ...measures.map(room => room[kind][at]!));
      return room && Math.max(room, titleWidth(name));
    });
  const width = availableWidth - cells.length * COLUMN_GAP - widthBesideText(hasPicture);
  const needs = widest('widths');
  let free = width - needs.reduce((sum, need) => sum + need, 0);
  const withTitles = needs.map((need, at) => {
    const more = Math.max(0, titleWidth(titles[at]) - need);
    if (more > free) return need;
    free -= more;
    return need + more;
  });
  return distributeWidth(widthShares(cells), withTitles, width, widest('wordWidths')).map(Math.round);
}

/**
 * Returns the text and style of each cell in a line, with its share of the width, and how many lines it may take. Makes
 * letters up to a fifth smaller where a long word or number wouldn't fit on one line.
 */
function fitCells(
  cells: RowDesignCell[],
  textOf: (item: RowDesignCell) => string,
  width: number,
  columns?: readonly number[],
): { text: string; style: TextStyle; lines: number }[] {
  let result = cells.map(item => ({
    text: keepNumbersTogether(textOf(item).trim()),
    style: textStyle(item.style),
    lines: 1,
  }));
  if (cells.some(item => item.style.flex === undefined)) return result;
  const scaleFor = (cells: typeof result) => {
    const words = measureCells(cells).wordWidths.filter(Boolean);
    const gaps = CELL_GAP * words.length;
    return (width - gaps) / (words.reduce((sum, word) => sum + word, 0) - gaps);
  };
  // "Fiş: FT000001" stays on one line if that needs only slightly smaller letters.
  const withoutBreaks = result.map(one => ({
    ...one,
    text: one.text.replace(SPACE_BEFORE_NUMBER, ':\u00a0'),
  }));
  if (scaleFor(withoutBreaks) > NEARLY_FULL_SCALE) result = withoutBreaks;
  // A number in smaller letters is easier to read than one on two lines.
  const scale = scaleFor(result);
  if (scale < 1)
    result = result.map(({ style, ...one }) => ({
      ...one,
      style: { ...style, fontSize: style.fontSize! * Math.max(MIN_SCALE, scale) },
    }));
  const { widths, wordWidths } = measureCells(result);
  const fitsColumns = columns && wordWidths.every((word, at) => word <= columns[at]! + 1);
  const shares: readonly number[] = fitsColumns
    ? columns
    : distributeWidth(columns ?? widthShares(cells), widths, width, wordWidths);
  return result.map((cell, at) => ({
    ...cell,
    style: { ...cell.style, flexGrow: shares[at], paddingRight: rightPadding(at, result.length) },
    // A long name may take three lines, and a code is never cut.
    lines: widths[at]! > shares[at]! + 1 ? 3 : 1,
  }));
}

/** Returns the width of the picture, or of the row's edges. */
const widthBesideText = (hasPicture: boolean) => (hasPicture ? 80 : 16);
const MIN_WIDTH_WITH_PICTURE = 240;
const CELL_GAP = 6;
/** Returns the space after a cell, so that its text doesn't touch the next one. */
const rightPadding = (at: number, count: number) => (at < count - 1 ? CELL_GAP - 2 : 0);
/** Letters aren't made smaller than this share of their size. */
const MIN_SCALE = 0.8;
const NEARLY_FULL_SCALE = 0.9;
/** The space between the name of a number and the number. */
const SPACE_BEFORE_NUMBER = /: (?=\S*\d)/g;
/** Narrower columns have no title: they are empty in all rows. */
const MIN_TITLE_WIDTH = 30;
/** Space between the columns of a table. */
const COLUMN_GAP = 14;

/** Draws the row's picture, or an empty frame if it has none. */
function Picture({ url, onPress }: { url: unknown; onPress?: () => void }) {
  const picture = url ? (
    <Image source={{ uri: String(url) }} style={styles.picture} accessibilityIgnoresInvertColors />
  ) : (
    <View style={[styles.picture, styles.empty]}>
      <Icon name="image" size={32} color={colors.TEXTLIGHT} />
    </View>
  );
  if (!onPress) return picture;
  // Left out for screen readers and the keyboard: the row's menu has the same action.
  return (
    <Pressable accessible={false} tabIndex={-1} onPress={onPress} style={styles.center}>
      {picture}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flex: 1, minHeight: 50, padding: 3 },
  lines: { flex: 1, justifyContent: 'center' },
  line: { flexDirection: 'row', paddingHorizontal: 5 },
  table: { columnGap: COLUMN_GAP, alignItems: 'center' },
  head: { flexDirection: 'row', paddingHorizontal: 3, paddingVertical: 6 },
  noPicture: { width: 64 },
  headText: {
    flexBasis: 0,
    minWidth: 0,
    flexShrink: 1,
    fontSize: fonts.FONTSIZESMALLTEXT,
    fontWeight: '600',
    color: colors.TEXTDARK,
  },
  picture: { width: 60, height: 60, borderRadius: 30, margin: 2, alignSelf: 'center' },
  empty: { backgroundColor: colors.LISTGRAYDARK, alignItems: 'center', justifyContent: 'center' },
  center: { justifyContent: 'center' },
});
