/*
 * Shows the text of the current option in a button; a press opens the picker, and the picked key
 * goes to `onChange`. No copy is kept here, so the text changes once the parent passes a new
 * `value`.
 */
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { Icon } from '@/ui/buttons/Icon';
import { pickOption } from '@/ui/dialogs/dialogs';
import { FieldButton, FieldShell } from '@/ui/fields/Field';
import { findOption, type Option, type OptionKey } from '@/ui/fields/options';
import type { IconName } from '@/utils/images/icons';

/** A field with an icon that opens a list of options, for language, company and fiscal period. */
export function ChoiceField<K extends OptionKey>({
  label,
  icon,
  options,
  value,
  onChange,
}: {
  label: string;
  icon: IconName;
  options: readonly Option<K>[];
  value: K | undefined;
  onChange: (key: K) => void;
}) {
  async function open() {
    const key = await pickOption({ title: label, options, value });
    // Compared with undefined, because a falsy key such as 0 would be lost in a plain truth test.
    if (key !== undefined) onChange(key);
  }
  return (
    <FieldShell label={label}>
      <View style={styles.icon}>
        <Icon name={icon} color={colors.ACTIONBUTTONCOLOR} />
      </View>
      <FieldButton
        label={label}
        text={findOption(options, value)?.[1] ?? ''}
        icon="chevron-down"
        onPress={open}
      />
    </FieldShell>
  );
}

/**
 * In a row, the negative margin makes this box count as 44 - 12 = 32 wide.
 */
const styles = StyleSheet.create({ icon: { width: 44, marginRight: -12, alignItems: 'center' } });
