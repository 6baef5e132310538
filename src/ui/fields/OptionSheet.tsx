/*
 * Lets the user narrow a list of options by typing and pick from it. The translated labels go
 * through the search filter, and the result feeds the list, its row heights and the "select all"
 * button. Picks are held in local state that the search doesn't touch, so an option stays ticked
 * while it is filtered out. With `onChooseMany` the ticks are handed over only by the confirming
 * button; otherwise a tap reports its key straight away. Closing the sheet is left to the parent
 * in both cases.
 */
import { useState } from 'react';
import { FlatList, Pressable, StyleSheet, Text, useWindowDimensions } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '../buttons/NuvButton';
import { DialogBox } from '../dialogs/DialogBox';
import { NuvTextInput } from './NuvTextInput';
import { filterOptions, isSameOption, type Option, type OptionKey } from './options';
import { Tick } from './Tick';

/**
 * The least height of a row. A one-line label needs 21 + 14 = 35 at normal font size, so this
 * minimum decides there.
 */
const ROW_HEIGHT = 52;
/**
 * Used both for drawing the labels and for estimating row heights, so the two stay in step.
 */
const LINE_HEIGHT = 21;
/** Average width of a letter. */
const LETTER_WIDTH = fonts.FONTSIZETEXT * 0.56;
/**
 * At least 70 of this lies in the row itself: twice 16 padding, the 26 wide tick and a gap of 12.
 * Raise it if those grow, or long labels get too few lines.
 */
const WIDTH_BESIDE_TEXT = 100;
/** With so many options there is a search field. */
const MIN_OPTIONS_FOR_SEARCH = 12;

interface Props<K extends OptionKey> {
  title: string;
  options: readonly Option<K>[];
  /**
   * May contain keys that no option has; these are dropped when the sheet opens.
   */
  initialKeys: readonly unknown[];
  /**
   * Called with the option that is tapped. Give either this or `onChooseMany`, which is called when the user confirms
   * all that he has ticked.
   */
  onChoose?: (key: K) => void;
  /**
   * Its presence alone switches the sheet to checkboxes, and `onChoose` is then not called.
   */
  onChooseMany?: (keys: K[]) => void;
  onLeave: () => void;
}

/** Draws the content of the sheet in which the user picks one or several options. */
export function OptionSheet<K extends OptionKey>({
  title,
  options,
  initialKeys,
  onChoose,
  onChooseMany,
  onLeave,
}: Props<K>) {
  const { width, height, fontScale } = useWindowDimensions();
  const [search, setSearch] = useState('');
  // Runs on the first render only, so later changes of `initialKeys` have no effect. It stores the
  // key as the option has it, not the one passed in.
  const [selected, setSelected] = useState<K[]>(() =>
    initialKeys.flatMap(key =>
      options.filter(option => isSameOption(option[0], key)).map(option => option[0]),
    ),
  );
  const isMultiple = !!onChooseMany;
  const translatedOptions = options.map(([key, label]) => [key, translate._(label)] as const);
  const shown = filterOptions(translatedOptions, search);
  // The heights are estimated before drawing, so that the list can open at the selected option.
  const lettersPerLine = Math.floor((Math.min(width, 512) - WIDTH_BESIDE_TEXT) / (LETTER_WIDTH * fontScale));
  // With 30 letters per line, a label of 70 letters takes 3 lines: 3 × 21 + 14 = 77 at font scale
  // 1. One of 35 letters takes 2 lines, which gives 56.
  const heightOf = ([, label]: readonly [K, string]) =>
    Math.max(ROW_HEIGHT, Math.ceil(label.length / lettersPerLine) * LINE_HEIGHT * fontScale + 14);
  // Each row is drawn with exactly this height. `getItemLayout` reports the same numbers, so both
  // must keep using this array or scrolling lands in the wrong place.
  const heights = shown.map(heightOf);
  const fullHeight = translatedOptions.reduce((sum, option) => sum + heightOf(option), 0);
  // Running sums: heights 52, 77, 52 give offsets 0, 52, 129, 181. The last entry is the end of
  // the list and belongs to no row.
  const offsets = [0];
  for (const one of heights) offsets.push(offsets.at(-1)! + one);
  const isSelected = (key: K) => selected.some(other => isSameOption(other, key));
  // Is -1 if nothing shown is selected. The list starts at the top for indexes up to 4; index 7
  // opens it at 5, leaving two rows visible above.
  const firstSelected = shown.findIndex(([key]) => isSelected(key));
  // "Select all" only concerns the options that the search shows.
  const areAllSelected = shown.every(([key]) => isSelected(key));
  // Kept by both actions of the "select all" button. With A and B selected and a search showing B
  // and C, selecting all gives A, B, C; removing all then leaves A.
  const selectedButNotShown = selected.filter(key => !shown.some(([other]) => isSameOption(other, key)));

  /** Reports the option that was tapped, or selects or deselects it if several can be picked. */
  function press(key: K) {
    if (!isMultiple) return onChoose?.(key);
    // New keys go to the end, so `onChooseMany` gets them in the order of ticking, not of the
    // list.
    setSelected(isSelected(key) ? selected.filter(other => !isSameOption(other, key)) : [...selected, key]);
  }

  return (
    <DialogBox
      title={title}
      scroll={false}
      maxHeight={height * 0.85}
      buttons={
        isMultiple
          ? [
              { text: 'TAMAM', color: colors.MULTIPICKERSUCCESS, onPress: () => onChooseMany(selected) },
              { text: 'KAPAT', color: colors.MULTIPICKERDANGER, onPress: onLeave },
            ]
          : [{ text: 'Kapat', color: colors.LISTGRAYDARK, onPress: onLeave }]
      }
    >
      {options.length >= MIN_OPTIONS_FOR_SEARCH ? (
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
        initialScrollIndex={firstSelected > 4 ? firstSelected - 2 : undefined}
        keyboardShouldPersistTaps="handled"
        // As high as all options, so that the sheet keeps its height during a search.
        style={[styles.list, { height: Math.max(ROW_HEIGHT, fullHeight) }]}
        role={isMultiple ? 'group' : 'radiogroup'}
        accessibilityLabel={translate._(title)}
        ListEmptyComponent={<Text style={styles.none}>{translate._('Kayıt bulunamadı.')}</Text>}
        renderItem={({ item: [key, label], index }) => (
          <Pressable
            role={isMultiple ? 'checkbox' : 'radio'}
            aria-checked={isSelected(key)}
            accessibilityLabel={label}
            onPress={() => press(key)}
            style={({ pressed }) => [styles.row, { height: heights[index] }, pressed && styles.pressed]}
          >
            <Tick isOn={isSelected(key)} isRound={!isMultiple} />
            <Text style={[styles.label, isSelected(key) && styles.chosen]}>{label}</Text>
          </Pressable>
        )}
      />
      {isMultiple && shown.length ? (
        <NuvButton
          text={translate._(areAllSelected ? 'Hepsini kaldır' : 'Hepsini seç')}
          color={colors.ACTIONBUTTONCOLOR}
          onPress={() =>
            setSelected(
              areAllSelected ? selectedButNotShown : [...selectedButNotShown, ...shown.map(([key]) => key)],
            )
          }
          style={styles.all}
        />
      ) : null}
    </DialogBox>
  );
}

/**
 * `list` may shrink but not grow: it gives up its full height once the dialog reaches its maximum,
 * and scrolls instead.
 */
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
  label: { flex: 1, fontSize: fonts.FONTSIZETEXT, lineHeight: LINE_HEIGHT, color: colors.TEXTDARK },
  chosen: { fontWeight: 'bold' },
  all: { margin: 12, marginBottom: 4 },
});
