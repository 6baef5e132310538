/*
 * Lets the user put together a room filter as a draft and hands it to the parent on a button
 * press. The draft starts as a copy of the parent's selection, and every field edits it through
 * `withFilterValue`. A different filter from the parent replaces the draft, so unapplied choices
 * are then lost.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { filterFields, filterValue, optionsOfTexts, type RoomFilter, withFilterValue } from './roomFilter';

interface Props {
  filter: RoomFilter;
  /** Choices that come from the server, by field. */
  choices: Record<string, readonly string[]>;
  /**
   * Gets the whole selection, not just the changed fields. When the menu is a dialog, this is the
   * function that closes it with that result.
   */
  onApply: (selection: RoomFilter) => void;
}

const ROOM_NUMBER = 'odano';

/** The fields by which rooms can be filtered. Only its two buttons call `onApply`, with the filter or an empty one. */
export function RoomFilterMenu({ filter, choices, onApply }: Props) {
  const [draft, setDraft] = useState(filter);
  // The parent's filter from which the draft was last taken. It is compared by reference, so a
  // parent that built an equal but new array on each render would wipe the user's unapplied
  // choices.
  const [knownFilter, setKnownFilter] = useState(filter);
  // The filter was changed outside of this menu, or couldn't be applied.
  if (knownFilter !== filter) {
    // Must be set along with the draft: if it kept the old filter, the condition would stay true
    // and React would render without end.
    setKnownFilter(filter);
    setDraft(filter);
  }
  // The first option of each combo has the value '', which removes the field from the draft. Fixed
  // choices of a field win over those of the server.
  return (
    <View style={styles.menu}>
      <Text role="heading" style={styles.title}>
        {translate._('FİLTRELER')}
      </Text>
      <ScrollView style={styles.scroll} keyboardShouldPersistTaps="handled">
        <NuvTextInput
          label="Oda No"
          value={filterValue(draft, ROOM_NUMBER)}
          onChange={text => setDraft(now => withFilterValue(now, ROOM_NUMBER, text?.trim() ?? ''))}
        />
        {filterFields.map(({ field, emptyText, choices: own }) => (
          <NuvCombo
            key={field}
            label={emptyText.replace(' Seçiniz', '')}
            options={[['', emptyText] as const, ...(own ?? optionsOfTexts(choices[field] ?? []))]}
            value={filterValue(draft, field)}
            onChange={value => setDraft(now => withFilterValue(now, field, value))}
          />
        ))}
      </ScrollView>
      <View style={styles.buttons}>
        <NuvButton
          text={translate._('FİLTRELE')}
          color={colors.ACTIONPOSITIVE}
          style={styles.button}
          onPress={() => onApply(draft)}
        />
        <NuvButton
          text={translate._('SIFIRLA')}
          color={colors.ACTIONNEGATIVE}
          style={styles.button}
          onPress={() => {
            setDraft([]);
            onApply([]);
          }}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  menu: {
    flexShrink: 1,
    width: '100%',
    maxWidth: 480,
    padding: 12,
    gap: 8,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  title: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK, textAlign: 'center' },
  scroll: { flexShrink: 1 },
  buttons: { flexDirection: 'row', gap: 8 },
  button: { flex: 1 },
});
