/*
 * Lists the user's conversations with a search field, and gives each row a menu to mark it as
 * read, see its details, mute a person or leave a group. The rows are drawn from chat.state, and
 * refreshConversations is called on opening, on coming back and by polling; its own result is used
 * only to tell of a failure. Changes made in the menu go to the server first, and the screen
 * follows only after a success. A row with a turu is a group, one without is a person, and most
 * choices depend on that.
 */
import { useEffect, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { type Conversation, chat } from '@/core/chat';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { today } from '@/core/days';
import { isYes } from '@/core/flags';
import { infoPanel, showWhileSending } from '@/core/infoPanel';
import { navigation, useOnReappear } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { normalizeForSearch } from '@/core/text';
import { translate } from '@/core/translate';
import { failureReason, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';
import { ChatText } from '@/shell/ChatText';
import { openConversation, personName, refreshConversations } from '@/shell/chat';
import { Icon } from '@/ui/buttons/Icon';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser, pickOption } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { VirtualList } from '@/ui/page/VirtualList';
import { formatMessageTime } from './messageTimes';
import { Portrait } from './Portrait';

const REFRESH_MS = 10_000;
const NONE: readonly Conversation[] = [];

/**
 * Used to compare rows, as the key in the list and to find a row's messages in chat.state. These
 * have to agree, so the id should not be built in another way anywhere here.
 */
const conversationIdOf = ({ _key, turu }: Conversation) => chat.conversationId(_key, turu);
/** Returns the name of a group, or the real name of a person. The login name if that isn't known. */
const conversationName = (row: Conversation): string =>
  (row.turu ? row.grupadi : row.gercekadi || row.kullaniciadi) ?? '';
/** Returns the login name to show behind the name. "" for groups, and if it is the name already. */
const loginNameBesideName = (row: Conversation): string =>
  row.turu || row.kullaniciadi === conversationName(row) ? '' : (row.kullaniciadi ?? '');

/**
 * Sets the unread messages of one conversation to 0 in the list on this device. Tells the server nothing: the caller
 * has done that. The number of all unread messages on the info bar stays.
 */
function showAsRead(row: Conversation): void {
  // Builds a new list with a new object for the one row and leaves the stored objects unchanged.
  // Rows are compared by id and not as objects, because polling may have replaced the list since
  // this row was drawn.
  const rows = chat.state.get().conversations ?? NONE;
  chat.setConversations(
    rows.map(
      (other): Conversation =>
        conversationIdOf(other) === conversationIdOf(row) ? { ...other, okunmayanmesaj: 0 } : other,
    ),
  );
}

/**
 * Sends a change while the user sees that something is going on. True only for the state 'done';
 * after any other outcome the callers leave the list and the messages to the user as they are.
 */
async function sendChange(method: string, args: Record<string, unknown>): Promise<boolean> {
  return (await showWhileSending(webservice.call(method, args))).state === 'done';
}

/**
 * Asks the server whether the user has muted this person, so that he gets no notifications of his messages. Null
 * without an answer, which the user isn't told.
 */
async function fetchIsMuted({ kullaniciadi }: Conversation): Promise<boolean | null> {
  // The menu opens only after this has ended, so a long time limit would hold it back for a choice
  // that it can do without.
  const outcome = await webservice.call(
    'sis_bildirim_tercihi_getir',
    {
      params: {
        tercihKodu: kullaniciadi,
        kullaniciKey: data.kullaniciKey,
      },
    },
    { silent: true, ms: SHORT_TIMEOUT_MS },
  );
  // Null must stay apart from false: false offers to mute the person, null leaves the choice out.
  return outcome.state === 'done' ? isYes(outcome.reply.result) : null;
}

/**
 * Opens the menu of a conversation and does what the user chooses: mark it as read, show who it is, mute a person or
 * end that, or leave a group, for which he is asked once more.
 */
async function openConversationMenu(row: Conversation): Promise<void> {
  const group = !!row.turu;
  // Groups can't be muted here, so for them the server isn't asked and null stands at once.
  const muted = group ? null : await waitWithProgress('Sohbet Ayarları Yükleniyor', fetchIsMuted(row));
  // Undefined isn't null: null still opens the menu, only without the choice to mute, while
  // undefined ends here without a menu.
  if (muted === undefined) return;
  // A muted person gets 'Sesi Aç', one who isn't gets 'Sessize Al'. A group gets neither, and it
  // can be left unless its turu is 'G'.
  const chosen = await pickOption({
    title: 'Sohbet Ayarları',
    options: [
      ['read', 'Tümünü Okundu Yap'],
      ['info', group ? 'Grup Bilgisi' : 'Sohbet Bilgisi'],
      ...(muted === null ? [] : [['mute', muted ? 'Sesi Aç' : 'Sessize Al'] as const]),
      ...(group && row.turu !== 'G' ? [['leave', 'Gruptan Ayrıl'] as const] : []),
    ],
  });
  const kullanicikey = data.kullaniciKey;
  if (chosen === 'read') {
    // The server is told of a group by its name and key, of a person by the key alone, under
    // another parameter name.
    const whose = group ? { grupadi: row.grupadi, grupkey: row._key } : { alicikey: row._key };
    // Only after the server has accepted it. Otherwise the number would vanish and come back with
    // the next refresh.
    if (await sendChange('sis_okundu_isaretle', { params: { kullanicikey, ...whose } })) showAsRead(row);
  } else if (chosen === 'info')
    navigation.push(group ? 'Sis5500GrupDetay' : 'Sis5500Detay', {
      channelInfo: row,
      ...(group && { selfKey: kullanicikey }),
    });
  else if (chosen === 'mute') {
    // Here tercih is the new setting, so it is the opposite of the present one: 'H' for a person
    // who is muted now, 'E' for one who isn't.
    const kart = {
      tercihkodu: `sis5500.muteuser.${row.kullaniciadi}`,
      tercih: muted ? 'H' : 'E',
      _key_sis_kullanici: kullanicikey,
    };
    // Nothing is kept on the device. The next time the menu opens, fetchIsMuted asks the server
    // again.
    if (await sendChange('sis_bildirim_tercihi_degistir', { kart }))
      infoPanel.updatePanel(
        `${conversationName(row)}: ${translate._(muted ? 'Bildirimler açıldı.' : 'Sessize alındı.')}`,
        'Success',
      );
  } else if (chosen === 'leave') {
    const choices = ['Evet', 'Hayır'] as const;
    // Only 'Evet' goes on. Another answer, or none, leaves the user in the group.
    if ((await askUser({ type: 'Warning', title: 'Gruptan Ayrıl', text: 'sis01031', choices })) !== 'Evet')
      return;
    const params = {
      grupAyril: 'ayrildi',
      grupkey: row._key,
      groupData: row,
      kullaniciadi: data.user_name,
      kullanicikey,
    };
    // The row isn't taken out by hand: the list is fetched again and then shows what the server
    // has.
    if (await sendChange('sis_grup_sil', { params })) await refreshConversations();
  }
}

/** All people and groups that the user can write to, the latest conversation first. */
export function ConversationsScreen({ componentId }: { componentId: string }) {
  // Not set until conversations have been fetched. If they are in the state already, they show at
  // once while the first fetch of this screen is still running.
  const rows = useObservable(chat.state, state => state.conversations);
  const [text, setText] = useState('');
  // Why the latest fetch failed; the next success clears it. It is drawn only while rows is
  // missing, so a failed poll doesn't replace a list that is already there.
  const [problem, setProblem] = useState<string>();
  /** Fetches the conversations. A failure is only shown while there are none. */
  async function fetchAndShow() {
    const outcome = await refreshConversations();
    setProblem(outcome.state === 'done' ? undefined : failureReason(outcome));
  }
  useEffect(() => void fetchAndShow(), []);
  useOnReappear(componentId, () => void fetchAndShow());
  usePolling(fetchAndShow, REFRESH_MS);

  // The search text and the names are normalized in the same way, or includes would miss matches.
  // Spaces at the ends are dropped, so 'depo ' finds the same rows as 'depo'.
  const wanted = normalizeForSearch(text.trim());
  // A person is found by the real name as well as by the login name, a group only by its name.
  const shown = (rows ?? NONE).filter(row =>
    normalizeForSearch(`${conversationName(row)} ${loginNameBesideName(row)}`).includes(wanted),
  );
  return (
    <View style={styles.page}>
      <NuvNavbar
        title="Sohbetler"
        onBack={() => navigation.pop(componentId)}
        actions={[{ icon: 'person', label: 'Durumum', onPress: () => navigation.push('NuvSideMenu') }]}
      />
      {rows ? (
        <>
          <View style={styles.search}>
            <NuvTextInput
              label="Ara"
              hideLabel
              placeholder="Ara"
              upper={false}
              value={text}
              onChange={setText}
              actions={text ? [{ icon: 'close', label: 'Temizle', onPress: () => setText('') }] : []}
            />
          </View>
          {shown.length ? (
            <VirtualList
              data={shown}
              keyOf={conversationIdOf}
              renderItem={row => <ChatConversationRow row={row} />}
              rowHeight={70}
            />
          ) : (
            <Text style={styles.none}>{translate._(text ? 'Sonuç bulunamadı.' : 'Henüz sohbet yok.')}</Text>
          )}
        </>
      ) : problem ? (
        <View style={styles.problem}>
          <Text style={styles.none}>{problem}</Text>
          <NuvButton text={translate._('Tekrar Dene')} onPress={() => void fetchAndShow()} />
        </View>
      ) : (
        <NuvSpinnerWithoutModal _text="Sohbetler" />
      )}
    </View>
  );
}

/** One conversation with its last message, the number of unread ones, and a clock if something isn't sent yet. */
function ChatConversationRow({ row }: { row: Conversation }) {
  const name = conversationName(row);
  // A missing or unreadable number becomes NaN and then 0, which draws no badge. 120 unread
  // messages show as '99+', while the accessibility label still says 120.
  const unread = Number(row.okunmayanmesaj) || 0;
  // True while a message is unsent, whether it is waiting, being sent or failed. Those in the
  // state 'new' don't count, just as ConversationScreen doesn't show them. Without stored messages
  // the result is undefined, and there is no clock.
  const isWaiting = useObservable(chat.state, ({ messages }) =>
    messages[conversationIdOf(row)]?.some(({ sent, state }) => !sent && state !== 'new'),
  );
  return (
    <View style={styles.row}>
      <Pressable
        role="button"
        onPress={() => {
          // Clears the badge on the device at once, before the conversation opens and without
          // waiting for a fetch.
          showAsRead(row);
          openConversation(row);
        }}
        onLongPress={() => void openConversationMenu(row)}
        style={({ pressed }) => [styles.main, pressed && styles.pressed]}
      >
        <Portrait address={row.aws_url} isGroup={!!row.turu} size={50} />
        <View style={styles.texts}>
          <Text numberOfLines={2} style={styles.name}>
            {name}
            <Text style={styles.login}>{`  ${loginNameBesideName(row)}`}</Text>
          </Text>
          {row.lastmessage ? (
            <View style={styles.last}>
              {row.turu && row.lastmessagesender ? (
                <Text numberOfLines={1} style={styles.sender}>{`${personName(row.lastmessagesender)}:`}</Text>
              ) : null}
              <ChatText text={row.lastmessage} lines={1} style={styles.message} />
            </View>
          ) : null}
        </View>
        <View style={styles.side}>
          {row.lastmessage ? (
            <Text style={styles.time}>{translate._(formatMessageTime(row.lastmessagetime, today()))}</Text>
          ) : null}
          {isWaiting ? (
            <View role="img" accessibilityLabel={translate._('Gönderilmeyen mesaj var')}>
              <Icon name="clock" size={18} color={colors.TEXTORANGE} />
            </View>
          ) : null}
          {unread ? (
            <View style={styles.badge} accessibilityLabel={`${unread} ${translate._('okunmamış mesaj')}`}>
              <Text style={styles.count}>{unread > 99 ? '99+' : unread}</Text>
            </View>
          ) : null}
        </View>
      </Pressable>
      <MoreButton rowName={name} onPress={() => void openConversationMenu(row)} />
    </View>
  );
}

/**
 * The minHeight of 70 in main equals the rowHeight that ConversationsScreen gives to VirtualList,
 * so change the two together. It is a minimum: a name on two lines with a message below may need
 * more.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  search: { padding: 8 },
  problem: { padding: 24, gap: 16 },
  none: { padding: 24, textAlign: 'center', color: colors.LISTGRAYDARK, fontSize: 16 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    borderBottomWidth: 1,
    borderColor: colors.ITEMSEPERATORBACKROUND,
  },
  main: {
    flex: 1,
    minHeight: 70,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingLeft: 12,
    paddingVertical: 4,
  },
  pressed: { backgroundColor: colors.LISTBACKGROUND },
  texts: { flex: 1, gap: 2 },
  name: { fontSize: 16, fontWeight: 'bold', color: colors.TEXTDARK },
  login: { fontWeight: 'normal', color: colors.LISTGRAYDARK },
  last: { flexDirection: 'row', gap: 4 },
  sender: { maxWidth: '45%', fontSize: 14, fontWeight: 'bold', color: colors.LISTGRAYDARK },
  message: { flex: 1, fontSize: 14, color: colors.LISTGRAYDARK },
  side: { alignItems: 'flex-end', gap: 4 },
  time: { fontSize: 13, color: colors.LISTGRAYDARK },
  badge: {
    minWidth: 22,
    height: 22,
    paddingHorizontal: 6,
    borderRadius: 11,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.ALERTERRORBACKGROUND,
  },
  count: { color: colors.TEXTLIGHT, fontSize: 13, fontWeight: 'bold' },
});
