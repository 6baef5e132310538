import { createContext, type ReactNode, useContext } from 'react';
import { Pressable, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import type { IconName } from '@/utils/images/icons';
import { Icon } from '../buttons/Icon';
import { useLabelsFitBeside } from '../page/columns';

/**
 * Props that all fields share.
 *
 * - A field only reports what the user changes, never a new `value` from outside: opening a record changes nothing.
 * - `onChange` is called first: at each key for texts and numbers, once for all other fields.
 * - `onDone` is called when the user is through with the change: for texts and numbers when he leaves the field, presses
 *   the return key or a button; for all others directly after `onChange`. It isn't called without a change. Whatever
 *   asks the server or fills other fields belongs there.
 */
export interface FieldProps<Value, NewValue = Value> {
  /** Translated by the field. Also its accessible name. */
  label: string;
  value: Value;
  onChange: (value: NewValue) => void;
  onDone?: (value: NewValue) => void;
  /**
   * Called with the reason when the typed text is invalid, in place of `onDone`, and without one when it is valid
   * again. Nothing may be saved as long as a field has a problem.
   */
  onProblemChange?: (reason?: string) => void;
  mandatory?: boolean;
  readonly?: boolean;
  /** Shown below the field in red. */
  error?: string;
  placeholder?: string;
  /** "-readonly" is appended when the field is read-only. */
  testID?: string;
  /** Doesn't show the label, as in a table; it stays the accessible name. */
  hideLabel?: boolean;
  /** Puts the label at the left of the field if there is room. */
  labelAtLeft?: boolean;
  /** Makes the label a button, for quick actions. */
  onLabelPress?: () => void;
  style?: StyleProp<ViewStyle>;
}

export interface FieldAction {
  icon: IconName;
  label: string;
  onPress: () => void;
  testID?: string;
  /** Also shown in a read-only field, because it changes nothing. */
  worksWhenReadOnly?: true;
  /** The Tab key passes it by, because keys in the field's text do the same. */
  isSkippedByTab?: true;
}

type ShellProps = Pick<
  FieldProps<unknown>,
  'label' | 'mandatory' | 'readonly' | 'error' | 'hideLabel' | 'labelAtLeft' | 'onLabelPress' | 'style'
> & {
  focused?: boolean;
  actions?: FieldAction[];
  /** Shown below the frame, such as the name that belongs to a code. */
  detail?: string;
  children: ReactNode;
};

/** Returns the test id, with "-readonly" appended if the field is read-only. */
export const fieldTestID = (testID: string | undefined, readonly?: boolean): string | undefined =>
  testID && readonly ? `${testID}-readonly` : testID;

/**
 * Makes the fields inside show their values as plain text without frames: 'lead' in large letters, 'code' in small grey
 * ones, 'amount' and 'leadAmount' at the right edge. False: they are drawn as fields.
 */
export const ReadOnlyStyle = createContext<false | 'text' | 'lead' | 'code' | 'amount' | 'leadAmount'>(false);

/** Draws what all fields share: label, frame and action buttons, with the detail and the error below. */
export function FieldShell(p: ShellProps) {
  const readOnlyStyle = useContext(ReadOnlyStyle);
  const hasRoomForLabel = useLabelsFitBeside();
  const isAmount = readOnlyStyle === 'amount' || readOnlyStyle === 'leadAmount';
  const isLabelAtLeft =
    isAmount || (p.labelAtLeft && readOnlyStyle !== 'lead' && (readOnlyStyle || hasRoomForLabel));
  const labelWidth = readOnlyStyle ? styles.readAside : styles.aside;
  const label = p.hideLabel ? null : (
    <Text
      style={[
        styles.label,
        readOnlyStyle && styles.labelRead,
        p.onLabelPress
          ? styles.labelLink
          : isLabelAtLeft && [labelWidth, !readOnlyStyle && styles.labelBeside],
      ]}
    >
      {p.mandatory && !readOnlyStyle ? <Text style={styles.star}>* </Text> : null}
      {translate._(p.label)}
    </Text>
  );
  return (
    <View style={[isLabelAtLeft ? styles.rowBeside : styles.field, p.style, readOnlyStyle && styles.read]}>
      {label && p.onLabelPress ? (
        <Pressable
          role="button"
          onPress={p.onLabelPress}
          style={[styles.labelButton, isLabelAtLeft && labelWidth, readOnlyStyle && styles.inText]}
        >
          {label}
        </Pressable>
      ) : (
        label
      )}
      <View style={isLabelAtLeft && [styles.besideBody, isAmount && styles.amount]}>
        {readOnlyStyle && p.detail ? <ReadOnlyText text={p.detail} /> : null}
        <View
          style={
            readOnlyStyle
              ? styles.plain
              : [
                  styles.frame,
                  p.readonly && styles.readonly,
                  p.focused && styles.focused,
                  p.error ? styles.wrong : null,
                ]
          }
        >
          {readOnlyStyle && p.detail ? <ReadOnlyStyle value="code">{p.children}</ReadOnlyStyle> : p.children}
          {p.actions
            ?.filter(action => action.worksWhenReadOnly || !p.readonly)
            .map(action => (
              <ActionButton key={action.icon} {...action} style={readOnlyStyle && styles.inText} />
            ))}
        </View>
        {p.detail && !readOnlyStyle ? <Text style={styles.detail}>{p.detail}</Text> : null}
        {p.error ? (
          <Text style={styles.error} role="alert">
            {translate._(p.error)}
          </Text>
        ) : null}
      </View>
    </View>
  );
}

/** Draws a value as plain text in the surrounding `ReadOnlyStyle`. */
export function ReadOnlyText({ text, testID }: { text: string; testID?: string }) {
  const readOnlyStyle = useContext(ReadOnlyStyle);
  return (
    <Text
      selectable
      testID={fieldTestID(testID, true)}
      style={[
        styles.text,
        (readOnlyStyle === 'lead' || readOnlyStyle === 'leadAmount') && styles.lead,
        readOnlyStyle === 'code' && styles.code,
      ]}
    >
      {text}
    </Text>
  );
}

function ActionButton({
  icon,
  label,
  onPress,
  testID,
  isSkippedByTab,
  style,
}: FieldAction & { style?: StyleProp<ViewStyle> }) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={translate._(label)}
      testID={testID}
      tabIndex={isSkippedByTab ? -1 : undefined}
      onPress={onPress}
      style={({ pressed }) => [styles.action, style, pressed && styles.pressed]}
    >
      <Icon name={icon} size={22} color={colors.BUTTONDARK} />
    </Pressable>
  );
}

/** Draws the value of a field that opens something when it is tapped, such as a list. */
export function FieldButton(p: {
  label: string;
  text: string;
  placeholder?: string;
  readonly?: boolean;
  testID?: string;
  icon?: IconName;
  onPress: () => void;
}) {
  if (useContext(ReadOnlyStyle)) return <ReadOnlyText {...p} />;
  return (
    <Pressable
      role="combobox"
      aria-expanded={false}
      accessibilityLabel={translate._(p.label)}
      accessibilityValue={{ text: p.text }}
      aria-disabled={p.readonly}
      disabled={p.readonly}
      testID={fieldTestID(p.testID, p.readonly)}
      onPress={p.onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Text style={[styles.text, !p.text && styles.placeholder]}>
        {p.text || (p.placeholder ? translate._(p.placeholder) : '')}
      </Text>
      {p.icon ? (
        <Icon name={p.icon} size={22} color={p.readonly ? colors.LISTGRAYDARK : colors.BUTTONDARK} />
      ) : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  field: { gap: 4, marginBottom: 12 },
  rowBeside: { flexDirection: 'row', alignItems: 'flex-start', gap: 8, marginBottom: 12 },
  besideBody: { flex: 3 },
  amount: { alignItems: 'flex-end' },
  label: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK, fontWeight: '600' },
  // A document's number of 16 places fits beside it on a phone of 360.
  aside: { flex: 1.5 },
  readAside: { flex: 2 },
  labelBeside: { paddingTop: 14 },
  read: {
    flexGrow: 1,
    alignItems: 'baseline',
    marginBottom: 0,
    paddingVertical: 9,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  // As big for a thumb as ever, without making its line higher.
  inText: { marginVertical: -13 },
  labelRead: { color: colors.LISTGRAYDARK, fontWeight: 'normal' },
  plain: { flexDirection: 'row', alignItems: 'center', minHeight: 20 },
  labelButton: { minHeight: 44, justifyContent: 'center' },
  labelLink: { color: colors.TEXTINFO, textDecorationLine: 'underline' },
  star: { color: colors.TEXTERROR },
  frame: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    borderWidth: 1,
    borderColor: colors.TEXTINPUTBORDER,
    borderRadius: 8,
    backgroundColor: colors.TEXTINPUTBACKGROUND,
  },
  readonly: { backgroundColor: colors.DISABLEDBACKGROUND, borderColor: colors.BORDERCOLOR },
  focused: { borderColor: colors.TEXTINFO, boxShadow: `0px 0px 0px 1px ${colors.TEXTINFO}` },
  wrong: { borderColor: colors.TEXTERROR },
  detail: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, paddingTop: 2 },
  error: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTERROR, paddingTop: 2 },
  action: { width: 44, minHeight: 46, alignItems: 'center', justifyContent: 'center' },
  button: {
    flex: 1,
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 6,
  },
  pressed: { opacity: 0.6 },
  text: { flex: 1, minWidth: 0, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTINPUTTEXT },
  lead: { fontSize: 22, fontWeight: 'bold' },
  code: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  placeholder: { color: colors.TEXTINPUTPPLACEHOLDER },
});
