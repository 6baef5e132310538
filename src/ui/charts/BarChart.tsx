import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import Svg, { Line, Rect, Text } from 'react-native-svg';
import { colors } from '@/core/colors';
import { type BarScales, computeBars, computeScales } from './bars';

interface Props<R> {
  rows: readonly R[];
  /** Text under a row's bars. */
  labelOf: (row: R) => string;
  /** Fields with the values, each with its own colour. */
  valueFields: readonly (keyof R & string)[];
  colors: readonly string[];
  /** A row's bars are side by side and not stacked. */
  grouped?: boolean;
  height?: number;
  /** The scale reaches at least up to this value. */
  minTop?: number;
  /** What screen readers say for the chart. */
  title: string;
  /** Draws more over the bars, such as numbers. */
  children?: (scales: BarScales) => ReactNode;
}

const LABEL_HEIGHT = 24;
/** If the rows need more width than there is, the chart scrolls sideways. */
const MIN_ROW_WIDTH = 44;

export function BarChart<R extends object>(p: Props<R>) {
  const { rows, height = 280 } = p;
  const [room, setRoom] = useState(0);
  const width = Math.max(room, rows.length * MIN_ROW_WIDTH);
  const scales = computeScales(rows, p.valueFields, {
    width,
    height: height - LABEL_HEIGHT,
    grouped: p.grouped,
    top: p.minTop,
  });
  return (
    <View role="img" accessibilityLabel={p.title} onLayout={event => setRoom(event.nativeEvent.layout.width)}>
      {room ? (
        <ScrollView horizontal scrollEnabled={width > room} contentContainerStyle={styles.content}>
          <Svg width={width} height={height}>
            {scales.ticks.map(value => (
              <Line
                key={value}
                x1={0}
                x2={width}
                y1={scales.yOf(value)}
                y2={scales.yOf(value)}
                stroke={colors.BORDERCOLOR}
              />
            ))}
            {computeBars(rows, p.valueFields, scales, p.grouped).map(bar => (
              <Rect
                key={`${bar.rowIndex} ${bar.fieldIndex}`}
                x={bar.x}
                y={bar.y}
                width={bar.width}
                height={bar.height}
                fill={p.colors[bar.fieldIndex]}
              />
            ))}
            {rows.map((row, at) => (
              <Text
                key={at}
                x={scales.centreOf(at)}
                y={height - 7}
                fontSize={12}
                fontFamily="sans-serif"
                textAnchor="middle"
                fill={colors.TEXTDARK}
              >
                {p.labelOf(row)}
              </Text>
            ))}
            {p.children?.(scales)}
          </Svg>
        </ScrollView>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ content: { flexGrow: 1 } });
