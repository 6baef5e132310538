import { type ReactNode, useContext } from 'react';
import { ScrollView, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '../buttons/NuvButton';
import { ConfirmBlocker, useConfirmBlocker } from '../fields/editing';
import { SheetDragHandlers } from './Sheet';

export interface DialogButton {
  text: string;
  onPress?: () => void;
  color?: string;
  textColor?: string;
  disabled?: boolean;
  testID?: string;
}

/** Test id of the row of buttons. The return key presses the first of them. */
export const BUTTONS_TEST_ID = 'dialog-buttons';

interface Props {
  title?: string;
  /** Read aloud in place of the title. */
  titleForScreenReader?: string;
  /** Colour of the title's background and of the border. */
  color?: string;
  titleColor?: string;
  buttons?: DialogButton[];
  /** False if the content scrolls by itself. */
  scroll?: boolean;
  maxWidth?: number;
  maxHeight?: number;
  testID?: string;
  children?: ReactNode;
}

/**
 * Draws the frame of a dialog or sheet: title, content, and buttons of equal width. With several buttons, the first one
 * is disabled while a field inside has a problem.
 */
export function DialogBox({
  title,
  titleForScreenReader,
  color = colors.BUTTONDARK,
  titleColor = colors.TEXTLIGHT,
  buttons = [],
  scroll = true,
  maxWidth = 480,
  maxHeight,
  testID,
  children,
}: Props) {
  const dragHandlers = useContext(SheetDragHandlers);
  const { isBlocked, block } = useConfirmBlocker();
  const content = <ConfirmBlocker value={block}>{children}</ConfirmBlocker>;
  return (
    <View
      style={[styles.box, { borderColor: color, maxWidth, maxHeight: maxHeight ?? '100%' }]}
      testID={testID}
    >
      {title ? (
        <View
          {...dragHandlers}
          style={[styles.title, { backgroundColor: color }, dragHandlers && styles.grip]}
        >
          {dragHandlers ? <View style={styles.bar} /> : null}
          <Text
            role="heading"
            accessibilityLabel={titleForScreenReader}
            numberOfLines={2}
            style={[styles.titleText, { color: titleColor }]}
          >
            {translate._(title)}
          </Text>
        </View>
      ) : null}
      {scroll ? (
        <ScrollView
          style={styles.scroll}
          contentContainerStyle={styles.body}
          keyboardShouldPersistTaps="handled"
        >
          {content}
        </ScrollView>
      ) : (
        content
      )}
      {buttons.length ? (
        <View testID={BUTTONS_TEST_ID} style={styles.buttons}>
          {buttons.map((button, at) => (
            <NuvButton
              {...button}
              key={at}
              // The first button confirms. The others stay enabled, so that the user can leave with an invalid entry.
              disabled={button.disabled || (isBlocked && at === 0 && buttons.length > 1)}
              text={translate._(button.text)}
              testID={button.testID ?? button.text}
              style={styles.button}
            />
          ))}
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    width: '100%',
    // The keyboard leaves less room than a sheet asks for.
    flexShrink: 1,
    borderWidth: 1,
    borderRadius: 12,
    overflow: 'hidden',
    backgroundColor: colors.PICKERBACKGROUND,
  },
  title: { minHeight: 48, paddingHorizontal: 16, paddingVertical: 10, justifyContent: 'center' },
  // The browser would take the drag for a scroll of the page or for a selection.
  grip: { paddingTop: 14, touchAction: 'none', userSelect: 'none' } as ViewStyle,
  bar: {
    position: 'absolute',
    top: 5,
    alignSelf: 'center',
    width: 40,
    height: 4,
    borderRadius: 2,
    backgroundColor: 'rgba(255, 255, 255, 0.6)',
  },
  titleText: { fontSize: fonts.FONTSIZEHEADERTEXTMODAL, fontWeight: 'bold', textAlign: 'center' },
  scroll: { flexGrow: 0, flexShrink: 1 },
  body: { padding: 16 },
  buttons: { flexDirection: 'row', gap: 8, padding: 12, paddingTop: 4 },
  button: { flex: 1, paddingHorizontal: 6 },
});
