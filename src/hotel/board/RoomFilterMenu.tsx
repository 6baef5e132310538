import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { pickers, plain, restrict, type Selection, valueIn } from './selection';

interface Props {
  selection: Selection;
  /** What the server's records offer, by field. */
  choices: Record<string, readonly string[]>;
  onSelect: (selection: Selection) => void;
}

const ROOM = 'odano';

/** Beside the board or above it: nothing happens until one of its buttons is pressed. */
export function RoomFilterMenu({ selection, choices, onSelect }: Props) {
  const [draft, setDraft] = useState(selection);
  const [known, setKnown] = useState(selection);
  // It was changed beside this menu, or couldn't be applied.
  if (known !== selection) {
    setKnown(selection);
    setDraft(selection);
  }
  return (
    <View style={styles.menu}>
      <Text role="heading" style={styles.title}>
        {translate._('FİLTRELER')}
      </Text>
      <ScrollView style={styles.scroll} keyboardShouldPersistTaps="handled">
        <NuvTextInput
          label="Oda No"
          value={valueIn(draft, ROOM)}
          onChange={text => setDraft(now => restrict(now, ROOM, text?.trim() ?? ''))}
        />
        {pickers.map(({ field, none, choices: own }) => (
          <NuvCombo
            key={field}
            label={none.replace(' Seçiniz', '')}
            options={[['', none] as const, ...(own ?? plain(choices[field] ?? []))]}
            value={valueIn(draft, field)}
            onChange={value => setDraft(now => restrict(now, field, value))}
          />
        ))}
      </ScrollView>
      <View style={styles.buttons}>
        <NuvButton
          text={translate._('FİLTRELE')}
          color={colors.ACTIONPOSITIVE}
          style={styles.button}
          onPress={() => onSelect(draft)}
        />
        <NuvButton
          text={translate._('SIFIRLA')}
          color={colors.ACTIONNEGATIVE}
          style={styles.button}
          onPress={() => {
            setDraft([]);
            onSelect([]);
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
