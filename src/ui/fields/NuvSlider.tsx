/*
 * Draws a labelled slider bar with its current number as text beside it. The number itself belongs
 * to the parent: changes go straight to `p.onChange`, while `p.onDone` is only reached through a
 * check against the number reported last.
 */
import { useRef } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { type FieldProps, FieldShell, fieldTestID } from './Field';
import { SliderBar } from './SliderBar';

interface NuvSliderProps extends Omit<FieldProps<number>, 'placeholder'> {
  min?: number;
  max: number;
  step?: number;
}

/** Lets the user drag a number within a range. Calls `onDone` when he lets go. */
export function NuvSlider({ min = 0, max, step = 1, ...p }: NuvSliderProps) {
  // A ref outlasts each drawing, and writing to it causes no new one.
  const lastReported = useRef(p.value);
  return (
    <FieldShell {...p}>
      <SliderBar
        label={translate._(p.label)}
        value={p.value}
        min={min}
        max={max}
        step={step}
        disabled={p.readonly}
        testID={fieldTestID(p.testID, p.readonly)}
        onChange={p.onChange}
        onDone={value => {
          // Starting at 5, a release at 8 is reported, a second one at 8 isn't.
          if (value === lastReported.current) return;
          lastReported.current = value;
          p.onDone?.(value);
        }}
      />
      <Text style={styles.value}>{p.value}</Text>
    </FieldShell>
  );
}

const styles = StyleSheet.create({
  value: {
    minWidth: 56,
    paddingHorizontal: 8,
    textAlign: 'right',
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTINPUTTEXT,
  },
});
