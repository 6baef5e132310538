import { useState } from 'react';
import { FlatList, Pressable, StyleSheet, Text, useWindowDimensions } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '../buttons/NuvButton';
import { DialogBox } from '../dialogs/DialogBox';
import { NuvTextInput } from './NuvTextInput';
import { type Option, type OptionKey, sameOption, searchOptions } from './options';
import { Tick } from './Tick';

const ROW = 52;
const LINE = 21;
/** A letter's usual width, and what a row holds beside its text. */
const LETTER = fonts.FONTSIZETEXT * 0.56;
const BESIDE = 100;
/** From here on, finding by eye takes longer than typing. */
const SEARCH_FROM = 12;

interface Props<K extends OptionKey> {
  title: string;
  options: readonly Option<K>[];
  chosen: readonly unknown[];
  /** One of the two: a tap chooses, or it ticks and a button confirms. */
  onChoose?: (key: K) => void;
  onChooseMany?: (keys: K[]) => void;
  onLeave: () => void;
}

/** Chooses one or many of a list of [key, label]; all pickers of the app open this one. */
export function OptionSheet<K extends OptionKey>({
  title,
  options,
  chosen,
  onChoose,
  onChooseMany,
  onLeave,
}: Props<K>) {
  const { width, height, fontScale } = useWindowDimensions();
  const [search, setSearch] = useState('');
  const [ticked, setTicked] = useState<K[]>(() =>
    chosen.flatMap(key => options.filter(option => sameOption(option[0], key)).map(option => option[0])),
  );
  const many = !!onChooseMany;
  const labelled = options.map(([key, label]) => [key, translate._(label)] as const);
  const shown = searchOptions(labelled, search);
  // Known before they are drawn, so that the list opens at the chosen one; long labels take the lines they need.
  const letters = Math.floor((Math.min(width, 512) - BESIDE) / (LETTER * fontScale));
  const heightOf = ([, label]: readonly [K, string]) =>
    Math.max(ROW, Math.ceil(label.length / letters) * LINE * fontScale + 14);
  const heights = shown.map(heightOf);
  const tall = labelled.reduce((sum, option) => sum + heightOf(option), 0);
  const offsets = [0];
  for (const one of heights) offsets.push(offsets.at(-1)! + one);
  const isTicked = (key: K) => ticked.some(other => sameOption(other, key));
  const first = shown.findIndex(([key]) => isTicked(key));
  // One button for what is shown: after a search the rest stays as it is.
  const all = shown.every(([key]) => isTicked(key));
  const rest = ticked.filter(key => !shown.some(([other]) => sameOption(other, key)));

  function press(key: K) {
    if (!many) return onChoose?.(key);
    setTicked(isTicked(key) ? ticked.filter(other => !sameOption(other, key)) : [...ticked, key]);
  }

  return (
    <DialogBox
      title={title}
      scroll={false}
      maxHeight={height * 0.85}
      buttons={
        many
          ? [
              { text: 'TAMAM', color: colors.MULTIPICKERSUCCESS, onPress: () => onChooseMany(ticked) },
              { text: 'KAPAT', color: colors.MULTIPICKERDANGER, onPress: onLeave },
            ]
          : [{ text: 'Kapat', color: colors.LISTGRAYDARK, onPress: onLeave }]
      }
    >
      {options.length >= SEARCH_FROM ? (
        <NuvTextInput
          label="Ara"
          placeholder="Ara"
          hideLabel
          upper={false}
          value={search}
          onChange={text => setSearch(text ?? '')}
          style={styles.search}
        />
      ) : null}
      <FlatList
        data={shown}
        keyExtractor={([key]) => String(key)}
        getItemLayout={(_, index) => ({ length: heights[index]!, offset: offsets[index]!, index })}
        initialScrollIndex={first > 4 ? first - 2 : undefined}
        keyboardShouldPersistTaps="handled"
        // As high as all options, so that the sheet stands still while the search narrows them.
        style={[styles.list, { height: Math.max(ROW, tall) }]}
        role={many ? 'group' : 'radiogroup'}
        accessibilityLabel={translate._(title)}
        ListEmptyComponent={<Text style={styles.none}>{translate._('Kayıt bulunamadı.')}</Text>}
        renderItem={({ item: [key, label], index }) => (
          <Pressable
            role={many ? 'checkbox' : 'radio'}
            aria-checked={isTicked(key)}
            accessibilityLabel={label}
            onPress={() => press(key)}
            style={({ pressed }) => [styles.row, { height: heights[index] }, pressed && styles.pressed]}
          >
            <Tick on={isTicked(key)} round={!many} />
            <Text style={[styles.label, isTicked(key) && styles.chosen]}>{label}</Text>
          </Pressable>
        )}
      />
      {many && shown.length ? (
        <NuvButton
          text={translate._(all ? 'Hepsini kaldır' : 'Hepsini seç')}
          color={colors.ACTIONBUTTONCOLOR}
          onPress={() => setTicked(all ? rest : [...rest, ...shown.map(([key]) => key)])}
          style={styles.all}
        />
      ) : null}
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  search: { margin: 12, marginBottom: 4 },
  list: { flexGrow: 0, flexShrink: 1 },
  none: { padding: 20, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  label: { flex: 1, fontSize: fonts.FONTSIZETEXT, lineHeight: LINE, color: colors.TEXTDARK },
  chosen: { fontWeight: 'bold' },
  all: { margin: 12, marginBottom: 4 },
});
