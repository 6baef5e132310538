/*
 * Puts what other parts of the app publish into one row: the last message, the upload progress,
 * the connection state and the unread chat count. These live in observables outside the component,
 * so a change draws the bar again without new props. The route decides the look: login style, chat
 * button or exit button. Pressing the message opens the settings; pressing the chat button
 * navigates, and the changed route then swaps the button's icon and label. The bar keeps no state
 * of its own.
 */
import { Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { chat, isChatRoute } from '@/core/chat';
import { colors } from '@/core/colors';
import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { uploadProgress } from '@/core/httpPost';
import { infoPanel } from '@/core/infoPanel';
import { navigation, route } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { useBottomBarContent } from '@/ui/buttons/BottomBarButton';
import { Icon } from '@/ui/buttons/Icon';
import { UpdateWhenSafe } from './AppUpdate';
import { openSettings } from './settingsActions';

/**
 * Compared with the number of characters times the system's font scale. At scale 1 a message of 40
 * characters keeps the normal size and one of 41 gets small; at scale 1.3, 31 characters (40.3)
 * are enough.
 */
const LONG_MESSAGE = 40;
/**
 * On these routes the bar has round corners and centred text, and shows neither the logo nor the
 * chat button.
 */
const LOGIN_ROUTES = ['', 'erp', 'Sis2102', 'Sis2101'];

/** The bar at the foot of every screen: the last message, which opens settings and log, and the button for the chat. */
export function NuvInfoBar({ bottom }: { bottom: number }) {
  // This component stays after a logout, and a compiled one would never read `data` again.
  'use no memo';
  const { msg, bgColor } = useObservable(infoPanel.state);
  // Besides choosing the look, this subscription makes the bar read `data` and the rights again on
  // navigation, so removing it would leave `mayChat` out of date.
  const currentRoute = useObservable(route);
  const lost = useObservable(connection, state => state.connectionLostFlag);
  // A count of 0 shows no badge, 99 is shown as it is, and from 100 on the badge says 99+, which
  // keeps it narrow.
  const unread = useObservable(chat.state, state => state.unread);
  // Changes of `data` don't draw the bar again, but each new screen does.
  const mayChat =
    data.loginInfo &&
    (hasRight('gen.sis.sis5500.01') || hasRight('gen.sis.sis5500.00')) &&
    navigation.isRegistered('Sis5500');
  const content = useBottomBarContent();
  // Long messages get smaller letters, as their end can be the most important part.
  const { width, fontScale } = useWindowDimensions();
  // Either condition is enough. A window 400 wide at font scale 1.2 counts as 333, below 360, so
  // even a short message gets small letters there.
  const isSmall = width / fontScale < 360 || msg.length * fontScale > LONG_MESSAGE;
  const atLogin = LOGIN_ROUTES.includes(currentRoute);
  const inChat = isChatRoute(currentRoute);

  // One button goes both ways: inside the chat it leaves, elsewhere it opens. It is drawn if
  // `mayChat` holds, which includes that the chat screen is registered, so the push has a target.
  function openChat() {
    if (inChat) navigation.pop();
    else navigation.pushIndependent('Sis5500');
  }

  // The sign for a lost connection takes the place of the chat button, so the two never appear
  // together. The buttons of the current screen follow after either.
  return (
    <View
      style={[
        styles.bar,
        atLogin && styles.login,
        { backgroundColor: bgColor || colors.INFOPANELBACKGROUND, paddingBottom: bottom },
      ]}
    >
      <Pressable
        role="button"
        accessibilityLabel={msg.trim() ? undefined : translate._('Ayarlar')}
        accessibilityHint={translate._('Ayarlar')}
        testID="info-panel"
        onPress={openSettings}
        style={({ pressed }) => [styles.message, pressed && styles.pressed]}
      >
        {atLogin ? null : <Icon name="nuv-logo" size={30} />}
        <View style={styles.texts}>
          <UploadProgress />
          <Text
            role="status"
            aria-live="polite"
            numberOfLines={fontScale > 1 ? 5 : 3}
            style={[styles.text, isSmall && styles.small, atLogin && styles.centered]}
          >
            {msg.trim()}
          </Text>
        </View>
      </Pressable>
      {lost ? (
        <View style={styles.lost} role="img" accessibilityLabel={translate._('Bağlantı yok!')}>
          <Icon name="cloud-off" size={26} color="crimson" />
        </View>
      ) : mayChat && !atLogin ? (
        <Pressable
          role="button"
          accessibilityLabel={translate._(inChat ? 'Sohbetten Çık' : 'Sohbet')}
          onPress={openChat}
          style={({ pressed }) => [styles.chat, pressed && styles.pressed]}
        >
          <Icon name={inChat ? 'exit' : 'chat'} size={30} color={colors.BUTTONLIGHT} />
          {unread && !inChat ? (
            <View style={styles.badge}>
              <Text style={styles.count}>{unread < 100 ? unread : '99+'}</Text>
            </View>
          ) : null}
        </Pressable>
      ) : null}
      {content}
      <UpdateWhenSafe />
    </View>
  );
}

/** Shows how much of a photo or file has been sent, whatever screen sends it. */
function UploadProgress() {
  const share = useObservable(uploadProgress);
  // Compares with undefined because a share of 0 is an upload that has just begun and must show an
  // empty bar.
  if (share === undefined) return null;
  // Rounds down, so 0.999 gives 99 and 100 appears no sooner than the share reaches 1. Text,
  // accessibility value and bar width use this same number and can't disagree.
  const percent = Math.floor(share * 100);
  return (
    <View
      role="progressbar"
      accessibilityLabel={translate._('Gönderiliyor')}
      aria-valuenow={percent}
      style={styles.sending}
    >
      <Text style={styles.text}>{`${translate._('Gönderiliyor')} %${percent}`}</Text>
      <View style={styles.way}>
        <View style={[styles.gone, { width: `${percent}%` }]} />
      </View>
    </View>
  );
}

/**
 * `message` takes the width that the fixed-size buttons leave. `way` clips `gone`, which has
 * square ends, to its own round ones.
 */
const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', minHeight: 48 },
  // The round corners cover the page's edge.
  login: { borderTopLeftRadius: 24, borderTopRightRadius: 24, marginTop: -24, minHeight: 56 },
  message: {
    flex: 1,
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 12,
  },
  pressed: { opacity: 0.7 },
  texts: { flex: 1 },
  sending: { gap: 4, paddingVertical: 6 },
  way: { height: 4, borderRadius: 2, overflow: 'hidden', backgroundColor: 'rgba(255, 255, 255, 0.35)' },
  gone: { height: 4, backgroundColor: colors.TEXTLIGHT },
  text: { color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZETEXT },
  // Three lines fit the bar's height.
  small: { fontSize: 14, lineHeight: 16 },
  centered: { textAlign: 'center' },
  lost: {
    width: 38,
    height: 38,
    marginRight: 10,
    borderRadius: 19,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.BUTTONLIGHT,
  },
  chat: { width: 56, height: 48, alignItems: 'center', justifyContent: 'center' },
  badge: {
    position: 'absolute',
    top: 2,
    right: 4,
    minWidth: 20,
    height: 20,
    paddingHorizontal: 4,
    borderRadius: 10,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.ALERTERRORBACKGROUND,
  },
  count: { color: colors.TEXTLIGHT, fontSize: 12, fontWeight: 'bold' },
});
