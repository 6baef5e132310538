import { useRef, useState } from 'react';
import { Platform, ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { VirtualList } from '@/ui/page/VirtualList';
import { isPinch, limitBrowserGestures, touchIn } from '@/ui/photos/touches';

const MIN_SIZE = 5;
const MAX_SIZE = 20;
/** Width of each letter in a monospaced font, as a part of the font size. */
const LETTER_WIDTH = 0.61;
const MARGIN = 12;

const limitSize = (size: number): number => Math.max(MIN_SIZE, Math.min(MAX_SIZE, size));

/**
 * Returns a report's lines, without control characters for printers. "\f" stands for the end of a page that another
 * page follows.
 */
export const splitIntoLines = (text: string): string[] =>
  text
    .replace(/\f\n?/g, '\n\f\n')
    .replace(/(?![\n\f])\p{Cc}/gu, '')
    .replace(/\n\f\n\s*$/, '')
    .split('\n');

const longestLineLength = (lines: readonly string[]): number =>
  lines.reduce((most, line) => Math.max(most, line.length), 0);

/** Returns the font size at which the longest line fills the width, at most `maxSize`. */
const sizeToFillWidth = (lines: readonly string[], width: number, maxSize: number): number =>
  Math.min(maxSize, (width - 2 * MARGIN) / (longestLineLength(lines) * LETTER_WIDTH));

/**
 * Returns the font size for a text, and a function that changes it. At first a report's page is as large as the screen.
 * `fileLines`: the lines of a stored text file, which may be larger if they are short. Sizes stay between 5 and 20.
 */
export function useFontSize(fileLines?: readonly string[]): [number, (size: number) => void] {
  const { width, height, fontScale } = useWindowDimensions();
  const [size, setSize] = useState<number>();
  const sizeOfPaper = (height > width ? height / 90 : width / 70) * fontScale;
  const initialSize = fileLines
    ? Math.max(sizeOfPaper, sizeToFillWidth(fileLines, width, 16 * fontScale))
    : sizeOfPaper;
  return [size ?? limitSize(initialSize), next => setSize(limitSize(next))];
}

interface Props {
  lines: readonly string[];
  size: number;
  onSize?: (size: number) => void;
}

/**
 * Shows a report's lines in a monospaced font, with a rule between pages. Draws only the lines in view, because reports
 * can be long. `onSize`: called with a new font size while the user pinches; without it he can't change the size.
 */
export function TextPages({ lines, size, onSize }: Props) {
  const [availableWidth, setAvailableWidth] = useState(0);
  const pinch = useRef<{ spread: number; size: number }>(undefined);
  const height = Math.ceil(size * 1.3);
  return (
    <View
      style={[styles.page, limitBrowserGestures('pan-x pan-y')]}
      onLayout={event => setAvailableWidth(event.nativeEvent.layout.width)}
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
        contentContainerStyle={{
          width: Math.max(availableWidth, longestLineLength(lines) * size * LETTER_WIDTH + 2 * MARGIN),
        }}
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
              // `size` already includes the device's text size. Scaled once more, the amounts at the lines' ends would
              // be cut off.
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
    // Keeps the blanks that align the columns.
    whiteSpace: 'pre',
  } as object,
  end: { height: 1, backgroundColor: colors.TEXTINPUTBORDER },
});
