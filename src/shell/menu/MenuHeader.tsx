/*
 * Draws the bar above the menu in one of two forms: who is logged in, with buttons, or a search
 * field. `MainMenu` decides which one is mounted and owns the search text and the level, so the
 * bar only reports presses and typing. The exception is the middle of the header, which opens the
 * settings by itself. Company, user and period are read from the shared `data` while drawing, not
 * passed in.
 */
import { Pressable, StyleSheet, Text, TextInput, View } from 'react-native';
import { appinfo } from '@/core/appinfo';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { turkishToUpperCase } from '@/core/text';
import { translate } from '@/core/translate';
import { openSettings } from '@/shell/settingsActions';
import { Icon } from '@/ui/buttons/Icon';
import type { IconName } from '@/utils/images/icons';

interface MenuHeaderProps {
  /** Missing at the top level, where there is no button for it. */
  onBack: (() => void) | undefined;
  /**
   * With 0 the calendar button has no badge.
   */
  todaysEntryCount: number;
  onOpenCalendar: () => void;
  onOpenSearch: () => void;
}

/** Shows company, user and fiscal period, which open the settings, and the buttons for calendar and search. */
export function MenuHeader({ onBack, todaysEntryCount, onOpenCalendar, onOpenSearch }: MenuHeaderProps) {
  // Only the part before the first colon is shown: 'abc:12' gives 'abc'. Without a colon it is the
  // whole text.
  const [member] = data.uye_kodu.split(':');
  // The back button and the logo exclude each other, which leaves more room for the company name
  // on lower levels and during a search.
  return (
    <View style={styles.header}>
      {onBack ? <BarButton icon="arrow-back" label="Geri" onPress={onBack} /> : null}
      <Pressable
        role="button"
        accessibilityHint={translate._('Ayarlar')}
        testID="who-am-i"
        onPress={openSettings}
        style={({ pressed }) => [styles.login, pressed && styles.pressed]}
      >
        {onBack ? null : (
          <View style={styles.logo}>
            <Icon name="nuv-logo" size={48} />
          </View>
        )}
        <View style={styles.texts}>
          <Text numberOfLines={2} style={styles.company}>
            {data.firma_adi}
          </Text>
          <Text numberOfLines={1} style={styles.session}>
            {`${data.user_name} @ ${member}  ·  ${appinfo.VERSION}`}
          </Text>
          <Text numberOfLines={1} style={styles.session}>
            {data.donem_adi}
          </Text>
        </View>
      </Pressable>
      <BarButton icon="calendar" label="Takvim" onPress={onOpenCalendar} badge={todaysEntryCount} />
      <BarButton icon="search" label="Ara" testID="homepage-search" onPress={onOpenSearch} />
    </View>
  );
}

/** Shows the search field in place of the header. */
export function MenuSearchBar(p: {
  text: string;
  /**
   * Called for each change, and with an empty text by the button that clears the field. That
   * button is there only while there is something to clear.
   */
  onChange: (text: string) => void;
  /**
   * Ends the search altogether: `MainMenu` passes `goUp`, which also empties the text.
   */
  onLeaveLevel: () => void;
  /**
   * Only puts the header back. The text stays, so the results remain below, and the header then
   * offers its back button to end the search.
   */
  onClose: () => void;
}) {
  // Serves as placeholder and as spoken label, because the placeholder is gone once something is
  // typed.
  const hint = turkishToUpperCase(translate._('arama yap'), 'firstletter');
  // The last button has the same `testID` as the one that opens the search. The two are never
  // mounted together, so a test finds whichever is there and can use it to switch back and forth.
  return (
    <View style={styles.header}>
      <BarButton icon="arrow-back" label="Geri" onPress={p.onLeaveLevel} />
      <TextInput
        autoFocus
        accessibilityLabel={hint}
        role="searchbox"
        placeholder={hint}
        placeholderTextColor={colors.TEXTINPUTPPLACEHOLDER}
        autoCapitalize="none"
        returnKeyType="search"
        value={p.text}
        onChangeText={p.onChange}
        style={styles.search}
      />
      {p.text ? <BarButton icon="close" label="Temizle" onPress={() => p.onChange('')} /> : null}
      <BarButton icon="chevron-up" label="Kapat" testID="homepage-search" onPress={p.onClose} />
    </View>
  );
}

/** Shows a button of the header, with a number on it if `badge` isn't 0. */
function BarButton(p: {
  icon: IconName;
  /**
   * The text before translation: the button translates it itself, so callers pass the plain
   * Turkish word. It is spoken, not drawn.
   */
  label: string;
  onPress: () => void;
  /**
   * Left out by buttons that count nothing, which has the same effect as 0.
   */
  badge?: number;
  testID?: string;
}) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={translate._(p.label)}
      testID={p.testID}
      onPress={p.onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Icon name={p.icon} size={28} color={colors.BUTTONDARK} />
      {p.badge ? (
        <View style={styles.badge}>
          <Text style={styles.badgeText}>{p.badge}</Text>
        </View>
      ) : null}
    </Pressable>
  );
}

/**
 * The badge is a circle of 22 for a single digit; for longer numbers `minWidth` lets it grow into
 * a pill, with the radius of 11 still rounding its ends. Its position is absolute, so the icon
 * doesn't move when a number appears. `minWidth: 0` lets the search field shrink on the web, so
 * that the buttons beside it keep their room.
 */
const styles = StyleSheet.create({
  header: {
    minHeight: 76,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 4,
    backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  login: { flex: 1, minHeight: 56, flexDirection: 'row', alignItems: 'center', borderRadius: 12 },
  logo: { width: 64, alignItems: 'center' },
  texts: { flex: 1, paddingHorizontal: 4, paddingVertical: 6 },
  company: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.BUTTONDARK },
  session: { fontSize: 13, color: colors.LISTGRAYDARK },
  search: {
    flex: 1,
    minWidth: 0,
    minHeight: 48,
    paddingHorizontal: 14,
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTINPUTTEXT,
    backgroundColor: colors.TEXTINPUTBACKGROUND,
    borderWidth: 1,
    borderColor: colors.TEXTINPUTBORDER,
    borderRadius: 24,
    outlineColor: colors.TEXTINFO,
  },
  button: { width: 52, minHeight: 56, alignItems: 'center', justifyContent: 'center', borderRadius: 12 },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  badge: {
    position: 'absolute',
    top: 4,
    right: 2,
    minWidth: 22,
    height: 22,
    paddingHorizontal: 4,
    borderRadius: 11,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: '#008000',
  },
  badgeText: { color: colors.TEXTLIGHT, fontSize: 14, fontWeight: 'bold' },
});
