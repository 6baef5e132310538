/*
 * Builds the settings dialog and decides which rows it offers on which screen. `openSettings`
 * opens it, and `Settings` looks up the rows by the current route. A switch changes its option at
 * once and the dialog stays open. A button instead closes the dialog and hands over its function,
 * which `openSettings` calls afterwards. A second tab shows the log kept by the info bar's state.
 */
import { useState } from 'react';
import { FlatList, Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import type { OptionName } from '@/core/data';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation, route } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { TabBar } from '@/ui/page/TabBar';
import type { IconName } from '@/utils/images/icons';
import { withLeaveQuestion } from './confirmLeave';
import { toggleOption, useOption } from './options';
import { userActions } from './settingsActions';

/**
 * A row has either an `option`, which makes it a switch, or a `run`, which makes it a button. The
 * list tells them apart by whether `option` is present, so a row must not have both.
 */
type Row = { text: string; icon: IconName } & ({ option: OptionName } | { run: () => unknown });

/**
 * `satisfies` checks the rows but keeps their exact keys, so a misspelt `rows.x` below fails to
 * compile. The question about leaving is wrapped around the main menu step here, once, and is
 * asked when the row is chosen.
 */
const rows = {
  anaMenuyeDon: {
    text: 'Ana Menüye Dön',
    icon: 'home',
    run: withLeaveQuestion(() => navigation.setRoot('Sis2100')),
  },
  favoriler: { text: 'Favoriler Menüsü Açık Gelsin', icon: 'star', option: 'isFavMenuDefaultEnabled' },
  listeGorunumu: { text: 'Liste Görünümü', icon: 'list', option: 'isListMenuDesignDefaultEnabled' },
  detayGorunumu: {
    text: 'Detay Ekran Görünümü (Dikey)',
    icon: 'reader',
    option: 'isDynamicViewDesignVertical',
  },
  barkodDepoMiktar: {
    text: 'Barkod Depo Miktarları Ekranı',
    icon: 'warehouse',
    option: 'isDepoMiktarScreenDefaultEnabled',
  },
  stokBilgiModu: { text: 'Stok Bilgi Gösterme Modu', icon: 'info', option: 'isStokBilgiGöstermeModu' },
  upcModu: { text: 'UPC Barkod Modu', icon: 'barcode-scan', option: 'isUpcBarcodeMode' },
} satisfies Record<string, Row>;

/**
 * Shared by the screens below, so a change here reaches them all. The texts within one list must
 * differ, as they serve as keys.
 */
const SCANNING_SETTINGS = [rows.upcModu, userActions.logout, rows.anaMenuyeDon];
/** The settings offered on a screen. All others offer logging out and the main menu. */
const rowsOfScreen: Record<string, Row[]> = {
  '': [],
  Sis2102: [],
  Sis2101: [userActions.logout],
  Sis2100: [
    rows.favoriler,
    rows.listeGorunumu,
    rows.detayGorunumu,
    userActions.password,
    userActions.company,
    userActions.logout,
  ],
  Scf2201: [rows.barkodDepoMiktar, rows.stokBilgiModu, ...SCANNING_SETTINGS],
  Scf2300: SCANNING_SETTINGS,
  Scf7000: SCANNING_SETTINGS,
  Scf7100: SCANNING_SETTINGS,
  Scf7101: SCANNING_SETTINGS,
  Scf2361: SCANNING_SETTINGS,
  Scf2361KalemDuzenle: SCANNING_SETTINGS,
  Scf2361SayimFisiEkle: SCANNING_SETTINGS,
};

/** Opens the dialog with the settings and the log. Waits until it is closed, then runs what the user has chosen. */
export const openSettings = (): Promise<void> =>
  openDialog<() => unknown>('Ayarlar', close => <Settings close={close} />, {
    closesOnOutsideTap: true,
  }).then(run => {
    // Undefined if the dialog was closed without choosing a button row, and then nothing happens.
    run?.();
  });

/**
 * `as const` keeps the names as literal types, from which the type of the selected tab is derived.
 */
const TABS = (['Ayarlar', 'Log Kayıtları'] as const).map(name => ({ key: name, label: name }));

/**
 * `close` takes the function to run later, not its result. Calling `item.run` inside the dialog
 * would start the action while the dialog is still open.
 */
function Settings({ close }: { close: (run?: () => unknown) => void }) {
  const currentRoute = useObservable(route);
  // The log is copied before it is reversed, since `reverse` changes the array itself and this one
  // is shared state. Keys count from the end: three entries get 3, 2, 1 from the top. One appended
  // to the log gets 4, and the others keep theirs.
  const { logList } = useObservable(infoPanel.state);
  // The fallback is for screens without an entry. An empty list is an entry, so `??` keeps it and
  // such a screen offers no settings.
  const offered = rowsOfScreen[currentRoute] ?? [userActions.logout, rows.anaMenuyeDon];
  // Starts with the log where there is nothing to set. This is read once, when the dialog opens;
  // later the user's choice counts.
  const [tab, setTab] = useState<(typeof TABS)[number]['key']>(offered.length ? 'Ayarlar' : 'Log Kayıtları');
  // Limits the dialog to 80 percent of the window, for example 640 of 800. The dialog's own
  // scrolling is off because the lists scroll themselves.
  const { height } = useWindowDimensions();
  return (
    <DialogBox
      scroll={false}
      maxHeight={height * 0.8}
      buttons={[{ text: 'KAPAT', color: colors.INFOPANELBUTTONDANGER, onPress: () => close() }]}
    >
      <TabBar tabs={TABS} selected={tab} onSelect={setTab} />
      {tab === 'Ayarlar' ? (
        <FlatList
          key="settings"
          data={offered}
          keyExtractor={row => row.text}
          renderItem={({ item }) =>
            'option' in item ? (
              <SwitchRow {...item} />
            ) : (
              <ButtonRow {...item} onPress={() => close(item.run)} />
            )
          }
          style={styles.list}
        />
      ) : (
        <FlatList
          key="log"
          data={[...logList].reverse()}
          keyExtractor={(_, at) => String(logList.length - at)}
          renderItem={({ item }) => (
            <View style={styles.row}>
              <View style={[styles.dot, { backgroundColor: item.iconColor }]} />
              <Text selectable style={styles.text}>
                {item.msg}
              </Text>
            </View>
          )}
          style={styles.list}
        />
      )}
    </DialogBox>
  );
}

function SwitchRow({ text, icon, option }: { text: string; icon: IconName; option: OptionName }) {
  // The value comes from the stored option instead of local state. The switch's handler ignores
  // the value it is given and flips the option.
  const on = useOption(option);
  return (
    <View style={styles.row}>
      <Icon name={icon} color={colors.BUTTONDARK} />
      <NuvSwitch
        label={text}
        value={on}
        onChange={() => toggleOption(option)}
        style={styles.text}
        styleText={styles.word}
      />
    </View>
  );
}

function ButtonRow({ text, icon, onPress }: { text: string; icon: IconName; onPress: () => void }) {
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Icon name={icon} color={colors.BUTTONDARK} />
      <Text style={styles.text}>{translate._(text)}</Text>
    </Pressable>
  );
}

/**
 * `list` is as high as its rows but may shrink, so a long one scrolls inside the dialog's limit
 * and the closing button stays in view. `minWidth: 0` lets long texts wrap within the row.
 */
const styles = StyleSheet.create({
  list: { flexGrow: 0, flexShrink: 1, minHeight: 120 },
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  text: { flex: 1, minWidth: 0, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  word: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'normal' },
  dot: { width: 16, height: 16, borderRadius: 8 },
});
