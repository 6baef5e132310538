import { type ComponentRef, type ReactNode, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { FieldChain } from '../fields/FieldChain';
import { NuvQuantityInput } from '../fields/NuvQuantityInput';
import type { NuvNumberInputProps } from '../fields/NuvTextInput';
import { estimateTextWidth } from './textWidth';

interface TableColumn {
  key: string;
  /** Translated here, as are the titles of the rows. */
  title: string;
  width?: number;
}
interface TableRow {
  key: string;
  title: string;
}

interface Props<R, C> {
  rows: readonly R[];
  columns: readonly C[];
  /**
   * Draws an input or a text. `order` is the cell's place in the order in which the return key goes through the inputs.
   */
  renderCell: (row: R, column: C, order: number) => ReactNode;
  /** Title above those of the rows. */
  cornerTitle?: string;
  testID?: string;
}

const COLUMN_WIDTH = 84;
/** Shows four digits. Columns become as narrow as this if all of them then fit. */
const MIN_COLUMN_WIDTH = 60;
/** Returns about how wide a title is on one line. */
const titleWidth = (text: string) => estimateTextWidth(text, fonts.FONTSIZESMALLTEXT, true);

/** Shows inputs in rows and columns, such as sizes and colours. Scrolls both ways, while the titles stay in view. */
export function InputTable<R extends TableRow, C extends TableColumn>(p: Props<R, C>) {
  const { rows, columns } = p;
  const titles = useRef<ComponentRef<typeof ScrollView>>(null);
  const isNamed = rows.some(row => row.title);
  const fontScale = useWindowDimensions().fontScale;
  // What the longest title needs, up to two lines of it.
  const names = [p.cornerTitle ?? '', ...rows.map(row => row.title)];
  const longest = Math.max(...names.map(name => titleWidth(translate._(name))));
  const left = { width: Math.min(120 * fontScale, Math.max(48, 16 + longest)) };
  const [room, setRoom] = useState(0);
  const share = Math.floor((room - (isNamed ? left.width : 0)) / columns.length);
  const words = columns.flatMap(({ title }) => translate._(title).split(' '));
  const least = Math.max(MIN_COLUMN_WIDTH, ...words.map(word => 14 + titleWidth(word)));
  /** Returns a column's width as a style: its own, or an equal share of the room if all columns fit. */
  const widthOf = (column: C) => ({
    width:
      column.width ?? (share >= least ? Math.min(COLUMN_WIDTH * fontScale, share) : COLUMN_WIDTH * fontScale),
  });
  return (
    <FieldChain>
      <ScrollView
        testID={p.testID}
        stickyHeaderIndices={[0]}
        keyboardShouldPersistTaps="handled"
        automaticallyAdjustKeyboardInsets
        onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.width)}
        style={styles.table}
      >
        <View style={styles.top}>
          {isNamed ? (
            <Text style={[styles.title, styles.rowTitle, left]}>{translate._(p.cornerTitle ?? '')}</Text>
          ) : null}
          <ScrollView
            ref={titles}
            horizontal
            scrollEnabled={false}
            showsHorizontalScrollIndicator={false}
            style={styles.fill}
          >
            {columns.map(column => (
              <Text key={column.key} numberOfLines={2} style={[styles.title, widthOf(column)]}>
                {translate._(column.title)}
              </Text>
            ))}
          </ScrollView>
        </View>
        <View style={styles.line}>
          {isNamed ? (
            <View>
              {rows.map(row => (
                <View key={row.key} style={[styles.row, styles.rowTitle, left]}>
                  <Text numberOfLines={2} style={styles.rowText}>
                    {translate._(row.title)}
                  </Text>
                </View>
              ))}
            </View>
          ) : null}
          <ScrollView
            horizontal
            keyboardShouldPersistTaps="handled"
            scrollEventThrottle={16}
            onScroll={({ nativeEvent }) =>
              titles.current?.scrollTo({ x: nativeEvent.contentOffset.x, animated: false })
            }
            style={styles.fill}
          >
            <View>
              {rows.map((row, at) => (
                <View key={row.key} style={styles.row}>
                  {columns.map((column, place) => (
                    <View key={column.key} style={[styles.cell, widthOf(column)]}>
                      {p.renderCell(row, column, at * columns.length + place)}
                    </View>
                  ))}
                </View>
              ))}
            </View>
          </ScrollView>
        </View>
      </ScrollView>
    </FieldChain>
  );
}

/** Shows an input for a quantity. Only screen readers use its label, such as "Kırmızı 38". */
export const NumberCell = (p: NuvNumberInputProps) => (
  <NuvQuantityInput {...p} hideLabel style={styles.input} />
);

/** Shows a computed value, such as a total. */
export const TextCell = ({ text }: { text: string }) => (
  <Text numberOfLines={1} style={styles.text}>
    {text}
  </Text>
);

const styles = StyleSheet.create({
  table: { flex: 1 },
  fill: { flex: 1 },
  line: { flexDirection: 'row' },
  top: {
    flexDirection: 'row',
    backgroundColor: colors.TEXTLIGHT,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  title: {
    paddingHorizontal: 6,
    paddingVertical: 10,
    textAlign: 'center',
    fontSize: fonts.FONTSIZESMALLTEXT,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
  },
  rowTitle: { textAlign: 'left', paddingLeft: 10, paddingRight: 4 },
  rowText: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  row: { height: 56, flexDirection: 'row', alignItems: 'center' },
  cell: { paddingHorizontal: 3 },
  input: { marginBottom: 0 },
  text: {
    textAlign: 'right',
    paddingHorizontal: 8,
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTDARK,
  },
});
