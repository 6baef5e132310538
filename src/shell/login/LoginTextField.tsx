/*
 * Draws one labelled input of the login form. The caller owns the text: what is typed goes out
 * through `onChange` and has to come back as `value`. Only the focus and whether a password is
 * readable are kept here, so both start afresh when the field is mounted again. The focus is
 * handed to `FieldShell`, which draws the frame and the reveal button around the input.
 */
import { type ComponentRef, type Ref, useState } from 'react';
import { StyleSheet, Text, TextInput, type TextInputProps, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { Icon } from '@/ui/buttons/Icon';
import { type FieldAction, FieldShell } from '@/ui/fields/Field';
import type { IconName } from '@/utils/images/icons';

export type TextBox = ComponentRef<typeof TextInput>;

interface LoginTextFieldProps
  extends Pick<TextInputProps, 'autoComplete' | 'textContentType' | 'returnKeyType'> {
  /**
   * Isn't taken out by name below, so it reaches the `TextInput` through `...input`, together with
   * `value` and the picked props.
   */
  ref?: Ref<TextBox>;
  label: string;
  icon: IconName;
  value: string;
  onChange: (text: string) => void;
  onSubmit: () => void;
  onLeave?: () => void;
  /**
   * Labels of the button that shows a password, and of the one that hides it again. Makes the field a password field.
   */
  revealLabels?: [show: string, hide: string];
  readonly: boolean;
  /** Shown below the field. */
  warning?: string;
}

/** Shows a text field of the login form. Unlike those of other forms, password managers can fill it. */
export function LoginTextField({
  label,
  icon,
  onChange,
  onSubmit,
  onLeave,
  revealLabels,
  readonly,
  warning,
  ...input
}: LoginTextFieldProps) {
  const [focused, setFocused] = useState(false);
  const [revealed, setRevealed] = useState(false);
  // Without labels there is no button, and `secureTextEntry` below stays false whatever `revealed`
  // says. With them the field starts hidden: slashed eye and `revealLabels[0]`; after one press,
  // open eye and `revealLabels[1]`.
  const actions: FieldAction[] = revealLabels
    ? [
        {
          icon: revealed ? 'eye' : 'eye-slash',
          label: revealLabels[revealed ? 1 : 0],
          onPress: () => setRevealed(!revealed),
        },
      ]
    : [];
  return (
    <>
      <FieldShell label={label} focused={focused} actions={actions}>
        <View style={styles.icon}>
          <Icon name={icon} color={colors.ACTIONBUTTONCOLOR} />
        </View>
        <TextInput
          {...input}
          accessibilityLabel={label}
          editable={!readonly}
          secureTextEntry={Boolean(revealLabels) && !revealed}
          autoCapitalize="none"
          autoCorrect={false}
          spellCheck={false}
          submitBehavior="submit"
          onChangeText={onChange}
          onSubmitEditing={onSubmit}
          onFocus={() => setFocused(true)}
          onBlur={() => {
            // Runs on each loss of focus, whether or not the text was changed.
            setFocused(false);
            onLeave?.();
          }}
          style={styles.input}
        />
      </FieldShell>
      {warning ? (
        <Text role="alert" style={styles.warning}>
          {warning}
        </Text>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  warning: {
    marginTop: -8,
    marginBottom: 12,
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.TEXTORANGE,
  },
  icon: { width: 44, alignItems: 'center' },
  input: {
    flex: 1,
    minWidth: 0,
    minHeight: 46,
    paddingRight: 12,
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTINPUTTEXT,
    outlineWidth: 0,
    outlineStyle: 'solid',
  },
});
