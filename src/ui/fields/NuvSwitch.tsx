/*
 * Draws yes/no values as a switch or a checkbox, both through one shared row that handles the tap,
 * label, mark for mandatory fields and error. No state is kept here: a tap reports the opposite of
 * `p.value`, and the control only changes its look when the parent passes the new value. Inside a
 * `ReadOnlyStyle` the switch gives way to plain text, but the checkbox keeps its row.
 */
import { type ReactNode, useContext } from 'react';
import { Pressable, type StyleProp, StyleSheet, Text, type TextStyle, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { type FieldProps, FieldShell, fieldTestID, ReadOnlyStyle, ReadOnlyText } from './Field';
import { Tick } from './Tick';

/**
 * The label is part of the tappable line, so a tap on it toggles the value and needs no handler of
 * its own.
 */
type SwitchProps = Omit<FieldProps<boolean>, 'placeholder' | 'onLabelPress'> & {
  styleText?: StyleProp<TextStyle>;
};

/** Draws a switch or a checkbox with its label. The whole line can be tapped. */
function SwitchRow({
  role,
  control,
  ...p
}: SwitchProps & { role: 'switch' | 'checkbox'; control: ReactNode }) {
  return (
    <Pressable
      role={role}
      aria-checked={p.value}
      aria-disabled={p.readonly}
      accessibilityLabel={translate._(p.label)}
      disabled={p.readonly}
      testID={fieldTestID(p.testID, p.readonly)}
      onPress={() => {
        // Both calls get the same value, as `p` stays that of this drawing: if it was true, both
        // report false, whatever `onChange` sets.
        p.onChange(!p.value);
        p.onDone?.(!p.value);
      }}
      style={({ pressed }) => [
        styles.row,
        role === 'switch' && styles.apart,
        pressed && styles.pressed,
        p.style,
      ]}
    >
      {role === 'checkbox' ? control : null}
      {p.hideLabel ? null : (
        <View style={styles.texts}>
          <Text
            style={[styles.label, role === 'switch' && styles.title, p.styleText, p.readonly && styles.pale]}
          >
            {p.mandatory ? <Text style={styles.red}>* </Text> : null}
            {translate._(p.label)}
          </Text>
          {p.error ? <Text style={[styles.small, styles.red]}>{translate._(p.error)}</Text> : null}
        </View>
      )}
      {role === 'switch' ? control : null}
    </Pressable>
  );
}

export function NuvSwitch(p: SwitchProps) {
  if (useContext(ReadOnlyStyle))
    return (
      <FieldShell {...p}>
        <ReadOnlyText text={translate._(p.value ? 'Evet' : 'Hayır')} testID={p.testID} />
      </FieldShell>
    );
  // With `readonly` alone the switch is still drawn, at half opacity and without reacting to taps.
  return (
    <SwitchRow
      {...p}
      role="switch"
      control={
        <View style={[styles.track, p.value && styles.on, p.readonly && styles.off]}>
          <View style={[styles.thumb, p.value && styles.thumbOn]} />
        </View>
      }
    />
  );
}

export function NuvCheckBox(p: SwitchProps) {
  return <SwitchRow {...p} role="checkbox" control={<Tick isOn={p.value} isDisabled={p.readonly} />} />;
}

/**
 * The sizes of track and thumb depend on each other: 52 wide less 3 padding on both sides leaves
 * 46, and less the thumb's 24 that gives the 22 by which `thumbOn` moves it to the right end.
 */
const styles = StyleSheet.create({
  row: { minHeight: 48, minWidth: 48, flexDirection: 'row', alignItems: 'center', gap: 12 },
  apart: { justifyContent: 'space-between' },
  pressed: { opacity: 0.7 },
  texts: { flexShrink: 1 },
  label: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  // As above any other field.
  title: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: '600' },
  pale: { color: colors.LISTGRAYDARK },
  small: { fontSize: fonts.FONTSIZESMALLTEXT },
  red: { color: colors.TEXTERROR },
  track: { width: 52, height: 30, borderRadius: 15, padding: 3, backgroundColor: colors.TOGGLETINTCOLOR },
  thumb: { width: 24, height: 24, borderRadius: 12, backgroundColor: colors.TOGGLETHUMBTINTCOLOR },
  thumbOn: { marginLeft: 22 },
  on: { backgroundColor: colors.TOGGLEONTINTCOLOR, borderColor: colors.TOGGLEONTINTCOLOR },
  off: { opacity: 0.5 },
});
