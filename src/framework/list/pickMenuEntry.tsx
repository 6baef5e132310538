/*
 * Shows a list's menu in a dialog and hands the chosen entry back to the caller as a promise. The
 * dialog gets the promise's `close` function as `onChoose`, so a tap on an entry settles the
 * promise with that entry, and the close button settles it with nothing. Nothing is run here:
 * callers such as `openRowMenu` run the entry's action themselves once the promise has settled.
 */
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import type { IconName } from '@/utils/images/icons';

interface MenuEntry {
  /**
   * Decides whether the entry becomes a button or a row. Must be unique within a menu, since React
   * also tells the elements apart by it.
   */
  key: string;
  /**
   * Untranslated: a row translates it for display but uses it as it stands for its `testID`.
   */
  text: string;
  icon?: IconName;
}

/**
 * Entries with these keys are buttons above the others, in this order and with these texts, whatever the list calls
 * them.
 */
const BAR_BUTTONS: Record<string, { text: string; icon: IconName; testID?: string }> = {
  duzenle: { text: 'Düzenle', icon: 'create' },
  incele: { text: 'İncele', icon: 'eye', testID: 'list-incele-btn' },
  kopyala: { text: 'Kopyala', icon: 'copy', testID: 'list-kopyala-btn' },
  sil: { text: 'Sil', icon: 'trash', testID: 'list-sil-btn' },
};

/** Shows a menu and returns the entry that the user chooses; undefined if he closes the menu. */
export const pickMenuEntry = <E extends MenuEntry>(title: string, entries: E[]): Promise<E | undefined> =>
  openDialog<E>(title, close => <MenuDialog title={title} entries={entries} onChoose={close} />, {
    isSheet: true,
    closesOnOutsideTap: true,
  });

/**
 * Generic so that the caller gets back the very object it passed in, with its own fields such as
 * `run`.
 */
function MenuDialog<E extends MenuEntry>({
  title,
  entries,
  onChoose,
}: {
  title: string;
  entries: E[];
  onChoose: (entry?: E) => void;
}) {
  // Going through the fixed keys, not the entries, gives the fixed order: entries `sil`,
  // `raporlar`, `duzenle` give the buttons `duzenle`, `sil`. A key without an entry yields `[]`,
  // which `flatMap` drops.
  const bar = Object.keys(BAR_BUTTONS).flatMap(key => entries.find(entry => entry.key === key) ?? []);
  // The rest keep the caller's order; in that example only `raporlar` is left.
  const others = entries.filter(entry => !BAR_BUTTONS[entry.key]);
  return (
    <DialogBox
      title={title}
      scroll={false}
      buttons={[{ text: 'Kapat', onPress: () => onChoose(), color: colors.LISTGRAYDARK }]}
    >
      {bar.length ? (
        <View style={styles.bar}>
          {bar.map(entry => {
            // Can't be undefined, because `bar` holds only entries found by a key of
            // `BAR_BUTTONS`.
            const { text, icon, testID } = BAR_BUTTONS[entry.key]!;
            return (
              <Pressable
                key={entry.key}
                role="button"
                testID={testID}
                onPress={() => onChoose(entry)}
                style={({ pressed }) => [styles.button, pressed && styles.pressed]}
              >
                <Icon name={icon} size={26} color={colors.BUTTONDARK} />
                <Text style={styles.caption}>{translate._(text)}</Text>
              </Pressable>
            );
          })}
        </View>
      ) : null}
      <ScrollView testID="list-modal-scroll" style={styles.list}>
        {others.map(entry => (
          <Pressable
            key={entry.key}
            role="button"
            testID={entry.text}
            onPress={() => onChoose(entry)}
            style={({ pressed }) => [styles.row, pressed && styles.pressed]}
          >
            {entry.icon ? <Icon name={entry.icon} size={24} color={colors.BUTTONDARK} /> : null}
            <Text style={styles.text}>{translate._(entry.text)}</Text>
          </Pressable>
        ))}
      </ScrollView>
    </DialogBox>
  );
}

/**
 * The `list` style lets the rows take only the height they need and shrink when space is short, so
 * that they scroll beneath the buttons.
 */
const styles = StyleSheet.create({
  bar: { flexDirection: 'row', borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  button: { flex: 1, minHeight: 64, alignItems: 'center', justifyContent: 'center', gap: 4 },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  caption: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  list: { flexGrow: 0, flexShrink: 1 },
  row: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.BORDERCOLOR,
  },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
