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

/** The designs' own colours, in a shade that can be read on a row. What is stored keeps its colour. */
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

/** Designs go down to size 9, which nobody reads at arm's length. What is stored keeps its size. */
const MIN_FONT_SIZE = 13;

export const textStyle = ({ color = 'black', fontSize = 14, flex, ...style }: CellStyle): TextStyle => ({
  ...style,
  color: LEGIBLE_COLORS[color] ?? color,
  fontSize: Math.max(MIN_FONT_SIZE, Number(fontSize) || 14),
  // Without a share of its own a cell is as wide as its text.
  ...(flex === undefined ? { flexShrink: 1 } : { flexGrow: flex, flexShrink: 1, flexBasis: 0, minWidth: 0 }),
});

interface DesignedRowProps extends CellOptions {
  design: RowDesign;
  row: Record<string, any>;
  types?: FieldTypeMap;
  style?: ViewStyle;
  onPicture?: () => void;
  /** In place of the one whose address the row brings. */
  picture?: ReactNode;
  /** Without its picture. */
  hidesPicture?: boolean;
  /** Width that something else takes beside the row. */
  widthTaken?: number;
  /** All lines of the design stand side by side, in columns of these widths (see tableColumns). */
  columns?: readonly number[];
}

/** A row as its design lays it out: of a list, of a form's line tab, or of the designer's preview. */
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
  // In large letters a small phone needs its place for the words.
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

/** "Fiş:" names the value behind it. "(B):" says more than that. */
const VALUE_NAME = /^([^(]*?)\s*:\s*$/;

/** A cell of a table: what names its value stands above the column, once. */
function moveNameToTitle(cell: RowDesignCell): RowDesignCell & { name?: string } {
  const { field } = cell;
  const name =
    field.labelOne === FIXED_TEXT && field.labelTwo !== NO_FIELD && VALUE_NAME.exec(field.fieldOne)?.[1];
  return name ? { ...cell, name, field: { ...field, labelOne: NO_FIELD, fieldOne: '' } } : cell;
}

/** Each line of a design shares out the same width; so do all together when they stand in one. */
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

/** What stands in the columns of a table, by the titles of their fields. */
export const columnTitles = (design: RowDesign, titleOf: (field: string) => string): string[] =>
  toSingleLine(cellsByLine(design)).map(
    ({ field, name = '' }) =>
      SLOTS.map(slot => titleOf(field[`label${slot}`])).find(Boolean) ?? translate._(name),
  );

/** Above a table. */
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

/** What each cell needs: for its whole text, and for its longest word, which can't go on below. */
const measureCells = (cells: readonly { text: string; style: TextStyle }[]) => {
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

const titleWidth = (text = '') =>
  text ? estimateTextWidth(text, fonts.FONTSIZESMALLTEXT, true) + CELL_GAP : 0;

/**
 * The columns of a table, wide enough for all of these rows: dates and amounts stand below one another, whatever else
 * a row holds.
 */
export function columnWidths(
  design: RowDesign,
  rows: readonly Record<string, any>[],
  textOf: (item: RowDesignCell, row: Record<string, any>) => string,
  availableWidth: number,
  hasPicture: boolean,
  titles: readonly string[],
): number[] {
  const cells = toSingleLine(cellsByLine(design));
  const rooms = rows.map(row =>
    measureCells(
      cells.map(item => ({
        text: keepNumbersTogether(textOf(item, row).trim()),
        style: textStyle(item.style),
      })),
    ),
  );
  // The name that the rows left to the head still has its room.
  const most = (kind: 'widths' | 'wordWidths') =>
    cells.map(({ name }, at) => {
      const room = Math.max(0, ...rooms.map(room => room[kind][at]!));
      return room && Math.max(room, titleWidth(name));
    });
  const width = availableWidth - cells.length * COLUMN_GAP - widthBesideText(hasPicture);
  // A title is shown whole where that takes no room from the rows.
  const needs = most('widths');
  let free = width - needs.reduce((sum, need) => sum + need, 0);
  const titled = needs.map((need, at) => {
    const more = Math.max(0, titleWidth(titles[at]) - need);
    if (more > free) return need;
    free -= more;
    return need + more;
  });
  return distributeWidth(widthShares(cells), titled, width, most('wordWidths')).map(Math.round);
}

/** The cells of one line with their texts and widths. */
function fitCells(
  cells: RowDesignCell[],
  textOf: (item: RowDesignCell) => string,
  width: number,
  columns?: readonly number[],
) {
  let result = cells.map(item => ({
    text: keepNumbersTogether(textOf(item).trim()),
    style: textStyle(item.style),
    lines: 1,
  }));
  if (cells.some(item => item.style.flex === undefined)) return result;
  const roomOf = (cells: typeof result) => {
    const words = measureCells(cells).wordWidths.filter(Boolean);
    const gaps = CELL_GAP * words.length;
    return (width - gaps) / (words.reduce((sum, word) => sum + word, 0) - gaps);
  };
  // "Fiş: FT000001" stays on one line where letters that are hardly smaller make room for it.
  const whole = result.map(one => ({ ...one, text: one.text.replace(SPACE_BEFORE_NUMBER, ':\u00a0') }));
  if (roomOf(whole) > NEARLY_FULL_SCALE) result = whole;
  // Smaller letters are easier to read than a number that goes on below.
  const room = roomOf(result);
  if (room < 1)
    result = result.map(({ style, ...one }) => ({
      ...one,
      style: { ...style, fontSize: style.fontSize! * Math.max(MIN_SCALE, room) },
    }));
  const { widths, wordWidths } = measureCells(result);
  const fits = columns && wordWidths.every((word, at) => word <= columns[at]! + 1);
  const shares: readonly number[] = fits
    ? columns
    : distributeWidth(columns ?? widthShares(cells), widths, width, wordWidths);
  return result.map((cell, at) => ({
    ...cell,
    style: { ...cell.style, flexGrow: shares[at], paddingRight: rightPadding(at, result.length) },
    // A long name goes on below, also in large letters, and a code is never cut.
    lines: widths[at]! > shares[at]! + 1 ? 3 : 1,
  }));
}

/** The picture or the row's edges. */
const widthBesideText = (hasPicture: boolean) => (hasPicture ? 80 : 16);
const MIN_WIDTH_WITH_PICTURE = 240;
const CELL_GAP = 6;
/** A text that just fits would touch the next one. */
const rightPadding = (at: number, count: number) => (at < count - 1 ? CELL_GAP - 2 : 0);
const MIN_SCALE = 0.8;
const NEARLY_FULL_SCALE = 0.9;
/** What names a number stands before it. */
const SPACE_BEFORE_NUMBER = /: (?=\S*\d)/g;
/** A column that holds nothing in any row has no room to say so. */
const MIN_TITLE_WIDTH = 30;
/** Between the columns of a table. */
const COLUMN_GAP = 14;

function Picture({ url, onPress }: { url: unknown; onPress?: () => void }) {
  const picture = url ? (
    <Image source={{ uri: String(url) }} style={styles.picture} accessibilityIgnoresInvertColors />
  ) : (
    <View style={[styles.picture, styles.empty]}>
      <Icon name="ico_list_img_default_white" size={32} color={colors.TEXTLIGHT} />
    </View>
  );
  if (!onPress) return picture;
  // A shortcut inside the row's own button; the row's menu holds the same under its name.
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
