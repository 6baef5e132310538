import { MAY_NOT_LIST_USERS, userRecord } from '@/core/backgroundData';
import { type Conversation, chat, isChatRoute } from '@/core/chat';
import { data, findUserByName, userKeys } from '@/core/data';
import { sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { navigation, route } from '@/core/navigation';
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { type CallOutcome, listArguments, webservice } from '@/core/webservice';
import { onPushMessage } from '@/platform/push';
import { notifications } from './notifications';

/** Returns the real name of a user, or his login name if it isn't known. */
export const personName = (login = ''): string => findUserByName(login)?.gercekadi || login;

/**
 * Fetches the number of unread messages and shows it on the info bar. Does nothing if the user may not chat; without an
 * answer the number stays, and he isn't told.
 */
export async function refreshUnreadCount(): Promise<void> {
  if (!data.loginInfo || !data.session_id || !hasRight('gen.sis.sis5500.01')) return;
  const login = data.loginNumber;
  const outcome = await webservice.call<number>(methods.okunmayanMesaj, {}, { silent: true });
  if (outcome.state === 'done' && login === data.loginNumber)
    chat.setUnread(Number(outcome.reply.result) || 0);
}

/**
 * Fetches all people and groups that the user can write to, with their last messages, puts them into `chat` and returns
 * the outcome. After a failure `chat` stays as it is, and the caller tells the user. If he may not read the list of
 * users, the outcome is a refusal that says so.
 */
export async function refreshConversations(): Promise<CallOutcome<Conversation[]>> {
  // Without the user's own record his messages can't be told from others'.
  if (!(await userRecord.ensureLoaded())) return { state: 'unknown' };
  if (!userKeys().length)
    return { state: 'refused', reply: { code: 401 }, reasons: [translate._(MAY_NOT_LIST_USERS)] };
  const outcome = await webservice.call<Conversation[]>(
    'sis_sohbet_listele',
    listArguments({
      filters: [],
      sorts: [],
      limit: 0,
      offset: 0,
      params: {
        kullanicikey: data.kullaniciKey,
        kullaniciList: data.kullaniciList,
        grupYetki: hasRight('gen.sis.sis5500.00'),
        bireyselYetki: hasRight('gen.sis.sis5500.01'),
        fromMobile: 'True',
      },
    }),
    { silent: true },
  );
  if (outcome.state === 'done')
    chat.setConversations(
      (outcome.reply.result ?? []).map(row => ({
        ...row,
        lastmessagetime: row.lastmessagetime || '1900-01-01 00:00:00',
      })),
    );
  return outcome;
}

/**
 * Returns the props with which the chat's screens open a conversation: the keys and names of the user and of the other
 * person or group. Opens nothing.
 */
export const conversationParams = (row: Conversation) => ({
  selfKey: data.kullaniciKey!,
  selfName: data.user_name,
  aliciKey: row._key,
  convoKey: row._key,
  channelName: (row.turu ? row.grupadi : row.gercekadi || row.kullaniciadi) as string,
  isGroup: !!row.turu,
  turu: row.turu || undefined,
  kullanicikeys: row.kullanicikeys,
});

/** Opens the screen of a conversation, and doesn't wait until it is closed. */
export const openConversation = (row: Conversation): void =>
  navigation.push('Sis5501', {
    ...conversationParams(row),
    channelPhoto: row.aws_url || undefined,
    status: row.durum ?? '',
    readOnly: row.readonly || undefined,
    yoneticiler: row.yoneticiler || undefined,
    chat_durum: row.chat_durum,
  });

/** Finds the conversation of a push message: the group's, or else the sender's. Undefined if it isn't loaded. */
const findConversation = (
  rows: readonly Conversation[],
  { gonderici, grupadi }: { gonderici?: unknown; grupadi?: string },
): Conversation | undefined =>
  rows.find(row =>
    grupadi ? row.turu && row.grupadi === grupadi : !row.turu && sameKey(row._key, gonderici),
  );

/**
 * Opens the conversation of a push message, and doesn't wait until it is closed. If it isn't in memory, fetches all
 * conversations first; if it isn't among them either, opens their list.
 */
async function openConversationOfMessage(message: { gonderici?: unknown; grupadi?: string }): Promise<void> {
  const find = () => findConversation(chat.state.get().conversations ?? [], message);
  if (!find()) await refreshConversations();
  const row = find();
  if (row) openConversation(row);
  else navigation.push('Sis5500');
}

/**
 * Starts to count messages that arrive while the app is open and the user isn't in the chat; at the main menu each also
 * shows a notification. When he leaves the chat, the number is fetched anew. Call it once.
 */
export function startChatNotifications(): void {
  let wasInChat = false;
  route.watch(() => {
    const isInChat = isChatRoute(route.get());
    // Messages read in the chat no longer count as unread.
    if (wasInChat && !isInChat) void refreshUnreadCount();
    wasInChat = isInChat;
  });
  onPushMessage(message => {
    const { gondericiadi = '', grupadi, mesaj, dosya } = message;
    if (!data.loginInfo || !hasRight('gen.sis.sis5500.01')) return;
    if (!isChatRoute(route.get())) chat.setUnread(chat.state.get().unread + 1);
    if (route.get() === 'Sis2100')
      notifications.show({
        title: [personName(gondericiadi), grupadi].filter(Boolean).join(' - '),
        text: mesaj,
        file: Boolean(dosya),
        onPress: () => void openConversationOfMessage(message),
      });
  });
}
