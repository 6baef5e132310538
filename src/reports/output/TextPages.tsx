import { useRef, useState } from 'react';
import { Platform, ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { VirtualList } from '@/ui/page/VirtualList';
import { isPinch, limitBrowserGestures, touchIn } from '@/ui/photos/touches';

const SMALLEST = 5;
const LARGEST = 20;
/** Of a letter in a font where all are equally wide. */
const LETTER = 0.61;
const MARGIN = 12;

const fits = (size: number): number => Math.max(SMALLEST, Math.min(LARGEST, size));

/** Control characters are for printers; a page's end becomes an empty line with a rule. */
export const linesOf = (text: string): string[] =>
  text
    .replace(/\f\n?/g, '\n\f\n')
    .replace(/(?![\n\f])\p{Cc}/gu, '')
    .replace(/\n\f\n\s*$/, '')
    .split('\n');

const longestOf = (lines: readonly string[]): number =>
  lines.reduce((most, line) => Math.max(most, line.length), 0);

/** As large as the lines leave room for, but no larger than other text. */
const filling = (lines: readonly string[], width: number, usual: number): number =>
  Math.min(usual, (width - 2 * MARGIN) / (longestOf(lines) * LETTER));

/** The size at which a page stands on the screen as it would on paper; a note may be larger. */
export function useFontSize(note?: readonly string[]): [number, (size: number) => void] {
  const { width, height, fontScale } = useWindowDimensions();
  const [size, setSize] = useState<number>();
  const paper = (height > width ? height / 90 : width / 70) * fontScale;
  const first = note ? Math.max(paper, filling(note, width, 16 * fontScale)) : paper;
  return [size ?? fits(first), next => setSize(fits(next))];
}

interface Props {
  lines: readonly string[];
  size: number;
  onSize?: (size: number) => void;
}

/** Text as a character printer sets it. Only the lines in view are drawn, so that long reports open at once. */
export function TextPages({ lines, size, onSize }: Props) {
  const [room, setRoom] = useState(0);
  const pinch = useRef<{ spread: number; size: number }>(undefined);
  const height = Math.ceil(size * 1.3);
  return (
    <View
      style={[styles.page, limitBrowserGestures('pan-x pan-y')]}
      onLayout={event => setRoom(event.nativeEvent.layout.width)}
      onStartShouldSetResponderCapture={event => !!onSize && isPinch(event)}
      onMoveShouldSetResponderCapture={event => !!onSize && isPinch(event)}
      onResponderMove={event => {
        const { spread } = touchIn(event);
        if (!spread) return;
        pinch.current ??= { spread, size };
        onSize?.((pinch.current.size * spread) / pinch.current.spread);
      }}
      onResponderRelease={() => {
        pinch.current = undefined;
      }}
      onResponderTerminate={() => {
        pinch.current = undefined;
      }}
    >
      <ScrollView
        horizontal
        contentContainerStyle={{ width: Math.max(room, longestOf(lines) * size * LETTER + 2 * MARGIN) }}
      >
        <VirtualList
          data={lines}
          keyOf={(_, at) => String(at)}
          extraData={size}
          rowHeight={height}
          style={styles.list}
          renderItem={line =>
            line === '\f' ? (
              <View style={{ height, justifyContent: 'center' }}>
                <View style={styles.end} />
              </View>
            ) : (
              // Its size has the user's own letters in it: enlarged once more, the amounts at the end would be cut off.
              <Text
                numberOfLines={1}
                allowFontScaling={false}
                style={[styles.line, { fontSize: size, height, lineHeight: height }]}
              >
                {line}
              </Text>
            )
          }
        />
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  list: { flex: 1, paddingHorizontal: MARGIN },
  line: {
    fontFamily: Platform.OS === 'ios' ? 'Courier New' : 'monospace',
    fontWeight: 'bold',
    color: colors.TEXTDARK,
    // Blanks hold the columns in their places.
    whiteSpace: 'pre',
  } as object,
  end: { height: 1, backgroundColor: colors.TEXTINPUTBORDER },
});
