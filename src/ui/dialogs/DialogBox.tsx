import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '../buttons/NuvButton';

export interface DialogButton {
  text: string;
  onPress?: () => void;
  color?: string;
  textColor?: string;
  disabled?: boolean;
  testID?: string;
}

interface Props {
  title?: string;
  /** Title band and border, and the title on it. */
  color?: string;
  titleColor?: string;
  buttons?: DialogButton[];
  /** false: the content scrolls by itself. */
  scroll?: boolean;
  maxWidth?: number;
  maxHeight?: number;
  testID?: string;
  children?: ReactNode;
}

/** The one frame of all dialogs and sheets: title band, content, buttons of equal width. */
export function DialogBox({
  title,
  color = colors.BUTTONDARK,
  titleColor = colors.TEXTLIGHT,
  buttons = [],
  scroll = true,
  maxWidth = 480,
  maxHeight,
  testID,
  children,
}: Props) {
  return (
    <View
      style={[styles.box, { borderColor: color, maxWidth, maxHeight: maxHeight ?? '100%' }]}
      testID={testID}
    >
      {title ? (
        <View style={[styles.title, { backgroundColor: color }]}>
          <Text role="heading" numberOfLines={2} style={[styles.titleText, { color: titleColor }]}>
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
          {children}
        </ScrollView>
      ) : (
        children
      )}
      {buttons.length ? (
        <View style={styles.buttons}>
          {buttons.map((button, at) => (
            <NuvButton
              {...button}
              key={at}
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
    borderWidth: 1,
    borderRadius: 12,
    overflow: 'hidden',
    backgroundColor: colors.PICKERBACKGROUND,
  },
  title: { minHeight: 48, paddingHorizontal: 16, paddingVertical: 10, justifyContent: 'center' },
  titleText: { fontSize: fonts.FONTSIZEHEADERTEXTMODAL, fontWeight: 'bold', textAlign: 'center' },
  scroll: { flexGrow: 0, flexShrink: 1 },
  body: { padding: 16 },
  buttons: { flexDirection: 'row', gap: 8, padding: 12, paddingTop: 4 },
  button: { flex: 1, paddingHorizontal: 6 },
});
