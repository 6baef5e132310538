/*
 * Shows a pad of digits, a decimal mark and a delete key for a text that the caller holds. It
 * keeps no text itself, so the caller must pass the new text back in for the next press to build
 * on it.
 */
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { decimalMark } from '@/core/numbers';
import { translate } from '@/core/translate';
import { useTooLowForDialog } from '../page/columns';
import { NuvButton } from './NuvButton';

/**
 * '.' and 'Sil' are compared as written here; only what is shown is translated or replaced by the
 * decimal mark. 'Sil' on an empty text gives an empty text again.
 */
const keys = [
  ['7', '8', '9'],
  ['4', '5', '6'],
  ['1', '2', '3'],
  ['0', '.', 'Sil'],
];

/** Shows large digit keys. Each press calls `onChange` with the whole text after it. */
export function KeyPad({ text, onChange }: { text: string; onChange: (text: string) => void }) {
  const isLow = useTooLowForDialog();
  return (
    <View style={[styles.pad, isLow && styles.lowPad]}>
      {keys.map(row => (
        <View key={row[0]} style={styles.row}>
          {row.map(key => (
            <NuvButton
              key={key}
              testID={key}
              text={key === '.' ? decimalMark() : translate._(key)}
              color={colors.BUTTONDARK}
              style={[styles.key, isLow && styles.lowKey]}
              styleText={styles.label}
              onPress={() =>
                onChange(key === 'Sil' ? text.slice(0, -1) : text + (key === '.' ? decimalMark() : key))
              }
            />
          ))}
        </View>
      ))}
    </View>
  );
}

/**
 * The low styles reduce the least height of the four rows from 232 to 188.
 */
const styles = StyleSheet.create({
  pad: { gap: 8 },
  row: { flexDirection: 'row', gap: 8 },
  key: { flex: 1, minHeight: 52 },
  lowPad: { gap: 4 },
  lowKey: { minHeight: 44 },
  label: { fontSize: 22 },
});
