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
import { Icon } from '@/ui/buttons/Icon';
import { columnWidth, isDesk } from '@/ui/page/columns';
import { textWidth } from '@/ui/page/textWidth';
import { type CellStyle, linesOf, NONE, type RowDesign, type RowDesignCell, SLOTS } from './design';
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
  /** Wherever the window is wide enough all lines of the design stand side by side. */
  table?: boolean;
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
  table = false,
}: DesignedRowProps) {
  const window = useWindowDimensions().width;
  const flat = table && isDesk(window);
  const lines = flat ? [sideBySide(linesOf(design))] : linesOf(design);
  const paddingVertical = Math.max(0, 10 - 2 * lines.length);
  const hasPicture = (!!picture || 'aws_url' in row) && !plain;
  const width =
    (flat ? window - lines[0]!.length * APART : columnWidth(window)) - taken - (hasPicture ? 80 : 16);
  return (
    <View style={[styles.row, style]}>
      {hasPicture ? (picture ?? <Picture url={row.aws_url} onPress={onPicture} />) : null}
      <View style={styles.lines}>
        {lines.map((cells, r) => (
          <View key={r} style={[styles.line, { paddingVertical }, flat && styles.table]}>
            {drawn(cells, item => cellText(item, row, types, { line, currency }), width, flat).map(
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

/** Each line of a design shares out the same width; so do all together when they stand in one. */
function sideBySide(lines: RowDesignCell[][]): RowDesignCell[] {
  return lines.flatMap(cells => {
    const shares = cells.map(({ style }) => Number(style.flex) || 1);
    const all = shares.reduce((sum, share) => sum + share, 0);
    return cells
      .map((cell, at) => ({ ...cell, style: { ...cell.style, flex: shares[at]! / all } }))
      .filter(({ field }) => SLOTS.some(slot => field[`label${slot}`] !== NONE));
  });
}

/** The cells of one line with their texts and widths. */
function drawn(
  cells: RowDesignCell[],
  textOf: (item: RowDesignCell) => string,
  width: number,
  flat: boolean,
) {
  let result = cells.map(item => ({
    text: unbroken(textOf(item).trim()),
    style: textStyle(item.style),
    lines: 1,
  }));
  if (cells.some(item => item.style.flex === undefined)) return result;
  const widthOf = ({ style }: (typeof result)[number], text: string) =>
    text ? textWidth(text, style.fontSize!, style.fontWeight === 'bold') + GAP : 0;
  const longestWord = (one: (typeof result)[number]) =>
    Math.max(...one.text.split(' ').map(word => widthOf(one, word)));
  // Smaller letters are easier to read than a number that goes on below.
  const room = width / result.reduce((sum, one) => sum + longestWord(one), 0);
  if (room < 1)
    result = result.map(({ style, ...one }) => ({
      ...one,
      style: { ...style, fontSize: style.fontSize! * Math.max(LEAST, room) },
    }));
  const needs = result.map(one => widthOf(one, one.text));
  const words = result.map(longestWord);
  const shares = shareOut(
    cells.map(item => Number(item.style.flex) || 0),
    // A name may go on below before it moves the columns of a table.
    needs.map((need, at) => (flat && /\p{L} /u.test(result[at]!.text) ? need * 0.6 : need)),
    width,
    words,
  );
  return result.map((cell, at) => ({
    ...cell,
    style: { ...cell.style, flexGrow: shares[at] },
    // A long name goes on below, and a code is never cut.
    lines: words[at]! > shares[at]! ? 3 : needs[at]! > shares[at]! ? 2 : 1,
  }));
}

const GAP = 6;
const LEAST = 0.8;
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
  picture: { width: 60, height: 60, borderRadius: 30, margin: 2, alignSelf: 'center' },
  empty: { backgroundColor: colors.LISTGRAYDARK, alignItems: 'center', justifyContent: 'center' },
  center: { justifyContent: 'center' },
});
