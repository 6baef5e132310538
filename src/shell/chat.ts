import { MAY_NOT_LIST_USERS, userRecord } from '@/core/backgroundData';
import { type Conversation, chat, isChatRoute } from '@/core/chat';
import { data, userKeys } from '@/core/data';
import { sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { navigation, route } from '@/core/navigation';
import { translate } from '@/core/translate';
import { type CallOutcome, listArguments, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { onPushMessage } from '@/platform/push';
import { notifications } from './notifications';

/** People know each other by their names; the server's messages bring logins. */
export const personName = (login = ''): string =>
  data.kullaniciList.find(user => user.kullaniciadi === login)?.gercekadi || login;

/** How many messages wait for the user. Only phones are told of each as it comes. */
export async function countUnread(): Promise<void> {
  if (!data.loginInfo || !data.session_id || !zxcommon.getAuth('gen.sis.sis5500.01')) return;
  const login = data.loginNumber;
  const outcome = await webservice.call<number>(methods.okunmayanMesaj, {}, { silent: true });
  if (outcome.state === 'done' && login === data.loginNumber)
    chat.setUnread(Number(outcome.reply.result) || 0);
}

/** All people and groups the user may write to, with what was said last. */
export async function loadConversations(silent = true): Promise<CallOutcome<Conversation[]>> {
  // Without it nobody could tell one's own messages from others'.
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
        grupYetki: zxcommon.getAuth('gen.sis.sis5500.00'),
        bireyselYetki: zxcommon.getAuth('gen.sis.sis5500.01'),
        fromMobile: 'True',
      },
    }),
    { silent },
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

/** Who writes to whom. */
export const talkOf = (row: Conversation) => ({
  selfKey: data.kullaniciKey!,
  selfName: data.user_name,
  aliciKey: row._key,
  convoKey: row._key,
  channelName: (row.turu ? row.grupadi : row.gercekadi || row.kullaniciadi) as string,
  isGroup: !!row.turu,
  turu: row.turu || undefined,
  kullanicikeys: row.kullanicikeys,
});

export const openConversation = (row: Conversation): void =>
  navigation.push('Sis5501', {
    ...talkOf(row),
    channelPhoto: row.aws_url || undefined,
    status: row.durum ?? '',
    readOnly: row.readonly || undefined,
    yoneticiler: row.yoneticiler || undefined,
    chat_durum: row.chat_durum,
  });

/** A message names its sender also when it was written to a group. */
const conversationOf = (
  rows: readonly Conversation[],
  { gonderici, grupadi }: { gonderici?: unknown; grupadi?: string },
): Conversation | undefined =>
  rows.find(row =>
    grupadi ? row.turu && row.grupadi === grupadi : !row.turu && sameKey(row._key, gonderici),
  );

async function openAnnounced(message: { gonderici?: unknown; grupadi?: string }): Promise<void> {
  const find = () => conversationOf(chat.state.get().conversations ?? [], message);
  if (!find()) await loadConversations();
  const row = find();
  if (row) openConversation(row);
  else navigation.push('Sis5500');
}

/** Messages that arrive while the app is in use: counted, and announced where the user isn't busy. */
export function listenToChat(): void {
  let wasInChat = false;
  route.watch(() => {
    const isInChat = isChatRoute(route.get());
    // What was read there waits no longer.
    if (wasInChat && !isInChat) void countUnread();
    wasInChat = isInChat;
  });
  onPushMessage(message => {
    const { gondericiadi = '', grupadi, mesaj, dosya } = message;
    if (!data.loginInfo || !zxcommon.getAuth('gen.sis.sis5500.01')) return;
    if (!isChatRoute(route.get())) chat.setUnread(chat.state.get().unread + 1);
    if (route.get() === 'Sis2100')
      notifications.show({
        title: [personName(gondericiadi), grupadi].filter(Boolean).join(' - '),
        text: mesaj,
        file: Boolean(dosya),
        onPress: () => void openAnnounced(message),
      });
  });
}
