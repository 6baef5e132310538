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
import { textWidth } from '@/ui/page/textWidth';
import { type CellStyle, LITERAL, linesOf, NONE, type RowDesign, type RowDesignCell, SLOTS } from './design';
import type { FieldTypeMap } from './fields';
import { shareOut } from './shares';
import { type CellOptions, cellText, unbroken } from './text';

/** The designs' own colours, in a shade that can be read on a row. What is stored keeps its colour. */
const LEGIBLE: Record<string, string> = {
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
const SMALLEST = 13;

export const textStyle = ({ color = 'black', fontSize = 14, flex, ...style }: CellStyle): TextStyle => ({
  ...style,
  color: LEGIBLE[color] ?? color,
  fontSize: Math.max(SMALLEST, Number(fontSize) || 14),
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
  plain?: boolean;
  /** Width that something else takes beside the row. */
  taken?: number;
  /** All lines of the design stand side by side, in columns of these widths (see tableColumns). */
  columns?: readonly number[];
}

/** A row as its design lays it out: of a list, of a form's line tab, or of the designer's preview. */
export function DesignedRow({
  design,
  row,
  types = {},
  style,
  line,
  currency,
  onPicture,
  picture,
  plain,
  taken = 0,
  columns,
}: DesignedRowProps) {
  const { width: window, fontScale } = useWindowDimensions();
  const lines = columns ? [sideBySide(linesOf(design))] : linesOf(design);
  const paddingVertical = Math.max(0, 10 - 2 * lines.length);
  // In large letters a small phone needs its place for the words.
  const isSeen = (columnWidth(window) - taken) / fontScale > ROOM_FOR_PICTURE;
  const hasPicture = (!!picture || 'aws_url' in row) && !plain && isSeen;
  const width =
    (columns ? window - lines[0]!.length * APART : columnWidth(window)) - taken - besides(hasPicture);
  return (
    <View style={[styles.row, style]}>
      {hasPicture ? (picture ?? <Picture url={row.aws_url} onPress={onPicture} />) : null}
      <View style={styles.lines}>
        {lines.map((cells, r) => (
          <View key={r} style={[styles.line, { paddingVertical }, columns && styles.table]}>
            {drawn(cells, item => cellText(item, row, types, { line, currency }), width, columns).map(
              ({ text, style, lines }, c) => (
                <Text key={c} numberOfLines={lines} style={style}>
                  {text}
                </Text>
              ),
            )}
          </View>
        ))}
      </View>
    </View>
  );
}

/** "Fiş:" names the value behind it. "(B):" says more than that. */
const NAME = /^([^(]*?)\s*:\s*$/;

/** A cell of a table: what names its value stands above the column, once. */
function withoutName(cell: RowDesignCell): RowDesignCell & { name?: string } {
  const { field } = cell;
  const name = field.labelOne === LITERAL && field.labelTwo !== NONE && NAME.exec(field.fieldOne)?.[1];
  return name ? { ...cell, name, field: { ...field, labelOne: NONE, fieldOne: '' } } : cell;
}

/** Each line of a design shares out the same width; so do all together when they stand in one. */
function sideBySide(lines: RowDesignCell[][]): ReturnType<typeof withoutName>[] {
  return lines.flatMap(cells => {
    const shares = cells.map(({ style }) => Number(style.flex) || 1);
    const all = shares.reduce((sum, share) => sum + share, 0);
    return cells
      .map((cell, at) => ({ ...cell, style: { ...cell.style, flex: shares[at]! / all } }))
      .filter(({ field }) => SLOTS.some(slot => field[`label${slot}`] !== NONE))
      .map(withoutName);
  });
}

/** What stands in the columns of a table, by the titles of their fields. */
export const headsOf = (design: RowDesign, titleOf: (field: string) => string): string[] =>
  sideBySide(linesOf(design)).map(
    ({ field, name = '' }) =>
      SLOTS.map(slot => titleOf(field[`label${slot}`])).find(Boolean) ?? translate._(name),
  );

/** Above a table. */
export function TableHead(p: {
  design: RowDesign;
  columns: readonly number[];
  heads: readonly string[];
  hasPicture: boolean;
  style?: ViewStyle;
}) {
  if (!p.heads.some(Boolean)) return null;
  return (
    <View style={[styles.head, p.style]}>
      {p.hasPicture ? <View style={styles.noPicture} /> : null}
      <View style={[styles.lines, styles.line, styles.table]}>
        {sideBySide(linesOf(p.design)).map(({ style: { textAlign } }, at, { length }) => (
          <Text
            key={at}
            numberOfLines={1}
            style={[styles.headText, { textAlign, flexGrow: p.columns[at], paddingRight: edge(at, length) }]}
          >
            {p.columns[at]! < LETTERS ? '' : p.heads[at]}
          </Text>
        ))}
      </View>
    </View>
  );
}

/** What each cell needs: for its whole text, and for its longest word, which can't go on below. */
const roomFor = (cells: readonly { text: string; style: TextStyle }[]) => {
  const widthOf = (text: string, { fontSize, fontWeight }: TextStyle) =>
    text ? textWidth(text, fontSize!, fontWeight === 'bold') + GAP : 0;
  return {
    needs: cells.map(({ text, style }) => widthOf(text, style)),
    words: cells.map(({ text, style }) => Math.max(...text.split(' ').map(word => widthOf(word, style)))),
  };
};

const sharesOf = (cells: readonly RowDesignCell[]) => cells.map(({ style }) => Number(style.flex) || 0);

const headWidth = (text = '') => (text ? textWidth(text, fonts.FONTSIZESMALLTEXT, true) + GAP : 0);

/**
 * The columns of a table, wide enough for all of these rows: dates and amounts stand below one another, whatever else
 * a row holds.
 */
export function tableColumns(
  design: RowDesign,
  rows: readonly Record<string, any>[],
  textOf: (item: RowDesignCell, row: Record<string, any>) => string,
  window: number,
  hasPicture: boolean,
  heads: readonly string[],
): number[] {
  const cells = sideBySide(linesOf(design));
  const rooms = rows.map(row =>
    roomFor(cells.map(item => ({ text: unbroken(textOf(item, row).trim()), style: textStyle(item.style) }))),
  );
  // The name that the rows left to the head still has its room.
  const most = (kind: 'needs' | 'words') =>
    cells.map(({ name }, at) => {
      const room = Math.max(0, ...rooms.map(room => room[kind][at]!));
      return room && Math.max(room, headWidth(name));
    });
  const width = window - cells.length * APART - besides(hasPicture);
  // A title is shown whole where that takes no room from the rows.
  const needs = most('needs');
  let free = width - needs.reduce((sum, need) => sum + need, 0);
  const titled = needs.map((need, at) => {
    const more = Math.max(0, headWidth(heads[at]) - need);
    if (more > free) return need;
    free -= more;
    return need + more;
  });
  return shareOut(sharesOf(cells), titled, width, most('words')).map(Math.round);
}

/** The cells of one line with their texts and widths. */
function drawn(
  cells: RowDesignCell[],
  textOf: (item: RowDesignCell) => string,
  width: number,
  columns?: readonly number[],
) {
  let result = cells.map(item => ({
    text: unbroken(textOf(item).trim()),
    style: textStyle(item.style),
    lines: 1,
  }));
  if (cells.some(item => item.style.flex === undefined)) return result;
  const roomOf = (cells: typeof result) => {
    const words = roomFor(cells).words.filter(Boolean);
    const gaps = GAP * words.length;
    return (width - gaps) / (words.reduce((sum, word) => sum + word, 0) - gaps);
  };
  // "Fiş: FT000001" stays on one line where letters that are hardly smaller make room for it.
  const whole = result.map(one => ({ ...one, text: one.text.replace(NUMBER, ':\u00a0') }));
  if (roomOf(whole) > HARDLY) result = whole;
  // Smaller letters are easier to read than a number that goes on below.
  const room = roomOf(result);
  if (room < 1)
    result = result.map(({ style, ...one }) => ({
      ...one,
      style: { ...style, fontSize: style.fontSize! * Math.max(LEAST, room) },
    }));
  const { needs, words } = roomFor(result);
  const fits = columns && words.every((word, at) => word <= columns[at]! + 1);
  const shares: readonly number[] = fits
    ? columns
    : shareOut(columns ?? sharesOf(cells), needs, width, words);
  return result.map((cell, at) => ({
    ...cell,
    style: { ...cell.style, flexGrow: shares[at], paddingRight: edge(at, result.length) },
    // A long name goes on below, also in large letters, and a code is never cut.
    lines: needs[at]! > shares[at]! + 1 ? 3 : 1,
  }));
}

/** The picture or the row's edges. */
const besides = (hasPicture: boolean) => (hasPicture ? 80 : 16);
const ROOM_FOR_PICTURE = 240;
const GAP = 6;
/** A text that just fits would touch the next one. */
const edge = (at: number, count: number) => (at < count - 1 ? GAP - 2 : 0);
const LEAST = 0.8;
const HARDLY = 0.9;
/** What names a number stands before it. */
const NUMBER = /: (?=\S*\d)/g;
/** A column that holds nothing in any row has no room to say so. */
const LETTERS = 30;
/** Between the columns of a table. */
const APART = 14;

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
  table: { columnGap: APART, alignItems: 'center' },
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
