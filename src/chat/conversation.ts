import { chat } from '@/core/chat';
import { data } from '@/core/data';
import { currentTime, dayOf, formatTimeWithSeconds } from '@/core/days';
import { type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import { escapeMarkup } from '@/core/text';
import { listArguments, resultOf, webservice } from '@/core/webservice';
import { waitForConnection } from '@/framework/sending/waitForConnection';
import type { PickedFile } from '@/platform/files';
import { conversationParams, refreshConversations } from '@/shell/chat';
import { toPlainText } from '@/shell/messageText';
import {
  type ChatMessageItem,
  convertChatMessage,
  isContentLost,
  mergeMessages,
  NOT_LOADED,
  newestStoredKey,
  sortMessages,
} from './messages';
import { unsentMessages } from './unsent';

export interface ConversationProps {
  selfKey: Key;
  selfName: string;
  aliciKey: Key;
  convoKey: Key;
  channelName: string;
  isGroup?: boolean;
  turu?: string;
  kullanicikeys?: Key[];
}

interface NewMessage {
  text: string;
  file?: PickedFile;
  answeredMessage?: ChatMessageItem;
}

export const PAGE_SIZE = 25;

/** Texts are small: what isn't answered by then has met a bad line, and is looked for and sent again. */
const TEXT_TIMEOUT_MS = 15_000;
/** The server can be reached and still doesn't take it: those behind it go first. */
const MAX_TRIES = 3;

export const messagesInMemory = (id: string): readonly ChatMessageItem[] =>
  chat.messagesOf(id) as ChatMessageItem[];

let serial = 0;

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/**
 * By conversation, whichever time it was opened: one after the other, so that messages arrive in the order in which they
 * were written. A file can take minutes: what is written after it waits for it as long as for a text.
 */
const queues = new Map<string, { next?: Promise<unknown>; files?: Promise<unknown> }>();

/** What an earlier run of the app has left goes out now, unless somebody has to do something about it first. */
const messageOfEarlierRun = (message: ChatMessageItem): ChatMessageItem => ({
  ...message,
  state: message.reason || isContentLost(message) ? 'failed' : 'waiting',
});

/** The calls of one conversation. What it knows outlives the screen. */
export function createConversation(props: ConversationProps) {
  const { convoKey, selfKey } = props;
  const conversationId = chat.conversationId(convoKey, props.isGroup);
  const partner = props.isGroup
    ? { grupkey: convoKey, grupadi: props.channelName }
    : { alicikey: props.aliciKey };
  /** All that is older has been read. Undefined: nothing has been read yet. */
  let newestFetchedKey: Key | undefined;
  /** An answer that was under way may still bring them. */
  const removedIds = new Set<string>();
  /** Something has come that nobody has looked at yet. */
  let hasNewMessages = false;

  /** It ends with its login: what is still under way then changes nothing for the next one, and sends nothing. */
  const login = data.loginNumber;
  const isLoggedOut = () => login !== data.loginNumber;
  const queueName = `${login} ${conversationId}`;

  const currentMessages = () => (isLoggedOut() ? [] : messagesInMemory(conversationId));
  /** Done when the device has what isn't sent: always all of it, so whichever is written last is right. */
  const setMessages = async (newestFirst: readonly ChatMessageItem[]): Promise<void> => {
    if (isLoggedOut()) return;
    const messages = newestFirst.filter(({ _id }) => !removedIds.has(keyText(_id)));
    const waited = currentMessages().some(({ sent }) => !sent);
    chat.setMessages(conversationId, messages);
    if (waited || messages.some(({ sent }) => !sent))
      await unsentMessages.write(conversationId, currentMessages());
  };
  const findMessage = (id: Key) => currentMessages().find(message => sameKey(message._id, id));
  const changeMessage = (id: Key, by: Partial<ChatMessageItem>) =>
    setMessages(
      currentMessages().map(message => (sameKey(message._id, id) ? { ...message, ...by } : message)),
    );

  /** The messages behind a key, newest first, from the given place on. */
  async function fetchPage(key: Key, start: number): Promise<ChatMessageItem[] | undefined> {
    const outcome = await webservice.call<Record<string, any>[]>(
      'sis_chatekran_guncelle',
      listArguments({
        filters: [],
        sorts: [],
        limit: PAGE_SIZE,
        offset: 0,
        params: {
          lastKey: keyText(key) || '0',
          kullanicikey: selfKey,
          start,
          end: start + PAGE_SIZE,
          update: true,
          ...partner,
        },
      }),
      { silent: true, ms: TEXT_TIMEOUT_MS },
    );
    if (outcome.state !== 'done') return undefined;
    return (outcome.reply.result ?? []).map(row => convertChatMessage(row, selfKey));
  }

  const sendRead = () =>
    webservice.call(
      'sis_okundu_isaretle',
      { params: { kullanicikey: selfKey, ...partner } },
      { silent: true },
    );

  /** Brings back unsent messages of an earlier run of the app. */
  async function sendUnsentOfEarlierRun(): Promise<void> {
    const left = (await unsentMessages.read(conversationId)).filter(message => !findMessage(message._id));
    if (left.length) setMessages([...currentMessages(), ...left.map(messageOfEarlierRun)]);
    // What was written first goes out first.
    for (const { _id, state } of left.map(messageOfEarlierRun).reverse())
      if (state === 'waiting') void sendInTurn(_id);
  }

  /** The latest page takes the place of what was held: others may have removed some of it. */
  async function fetchLatestPage(): Promise<boolean> {
    await sendUnsentOfEarlierRun();
    const rows = await fetchPage(0, 0);
    if (!rows) return false;
    const there = new Set(rows.map(row => keyText(row._id)));
    setMessages(
      mergeMessages(
        currentMessages().filter(({ _id, sent }) => !sent || there.has(keyText(_id))),
        rows,
      ),
    );
    newestFetchedKey = newestStoredKey(rows);
    hasNewMessages = true;
    return true;
  }

  /** Everything since the last look, however much it is: all of it or nothing. */
  async function fetchNewOnce(): Promise<boolean> {
    if (newestFetchedKey === undefined) return fetchLatestPage();
    const rows: ChatMessageItem[] = [];
    for (let full = true; full; ) {
      const page = await fetchPage(newestFetchedKey, rows.length);
      if (!page) return false;
      const fresh = page.filter(row => !rows.some(other => sameKey(other._id, row._id)));
      rows.push(...fresh);
      full = page.length >= PAGE_SIZE && fresh.length > 0 && keyText(newestFetchedKey) !== '';
    }
    if (!rows.length) return true;
    newestFetchedKey = newestStoredKey(rows, newestFetchedKey);
    setMessages(mergeMessages(currentMessages(), rows));
    hasNewMessages ||= rows.some(row => !row.own);
    return true;
  }

  let runningFetch: Promise<boolean> = Promise.resolve(true);
  /** One look after the other: each begins when it is asked for, so it sees what was stored until then. */
  const fetchNew = (): Promise<boolean> => {
    runningFetch = runningFetch.then(fetchNewOnce);
    return runningFetch;
  };

  const createRequest = (message: ChatMessageItem) => ({
    tablo: 'sis_chat_mesaj',
    _key_sis_kullanici_gonderici: keyNumber(selfKey),
    plainMessage: message.dosya ? message.text : toPlainText(message.text, { oneLine: false }),
    gondericiadi: props.selfName,
    mesaj: message.text,
    fromMobile: 'true',
    _key_sis_chat_mesaj_yanit: keyNumber(message.yanitMesajkey),
    cevaplananmesaj: message.cevaplananMesaj,
    ...(message.dosya && {
      dosya: true,
      fileName: message.text,
      datatipi: message.dataType,
      dosyaboyutu: message.dosyaboyutu,
      data: message.image!.slice(message.image!.indexOf(',') + 1),
    }),
    ...(props.isGroup
      ? {
          turu: props.turu,
          grupadi: props.channelName,
          kullanicikeys: props.kullanicikeys,
          _key_sis_chat_grup: keyNumber(convoKey),
        }
      : {
          _key_sis_kullanici_alici: keyNumber(props.aliciKey),
          ...(!currentMessages().some(({ sent }) => sent) && { gorusulenEkle: true }),
        }),
  });

  /** 'over': it has arrived, was refused or taken back. 'missing': the server answers, and doesn't have it. */
  async function trySending(id: Key): Promise<'over' | 'missing' | 'unreached'> {
    const doubtful = findMessage(id)?.after !== undefined;
    // Without knowing what is there, a lost answer could not be told from a lost message.
    if ((doubtful || newestFetchedKey === undefined) && !(await fetchNew())) return 'unreached';
    const message = findMessage(id);
    if (!message) return 'over';
    await changeMessage(id, {
      state: 'sending',
      ...(!doubtful && { after: newestStoredKey(currentMessages(), newestFetchedKey) }),
    });
    const outcome = await webservice.call<Key>(
      'sis_mesaj_gonder',
      { params: createRequest(message) },
      { callerShowsRefusal: true, silent: true, ...(!message.dosya && { ms: TEXT_TIMEOUT_MS }) },
    );
    if (outcome.state === 'done') {
      const key = outcome.reply.result;
      if (!keyText(key)) await fetchNew();
      else if (findMessage(key!)) setMessages(currentMessages().filter(other => !sameKey(other._id, id)));
      else {
        changeMessage(id, { _id: key, sent: true, state: undefined, after: undefined });
        setMessages(sortMessages(currentMessages()));
      }
      return 'over';
    }
    if (outcome.state === 'refused' && !outcome.isLoginLost) {
      changeMessage(id, {
        state: 'failed',
        reason: outcome.reasons.join('\n'),
        ...(!doubtful && { after: undefined }),
      });
      return 'over';
    }
    if (outcome.state === 'refused' || outcome.unsent) {
      if (!doubtful) changeMessage(id, { after: undefined });
      return 'unreached';
    }
    return (await fetchNew()) ? (findMessage(id) ? 'missing' : 'over') : 'unreached';
  }

  /** Until it has arrived or was refused: those written after it wait, and come in their order. */
  async function sendUntilDone(id: Key): Promise<void> {
    for (let missing = 0; findMessage(id); ) {
      const fate = await trySending(id);
      if (fate === 'over') return;
      if (fate === 'missing' && ++missing === MAX_TRIES) return changeMessage(id, { state: 'failed' });
      changeMessage(id, { state: 'waiting' });
      if (!(await waitForConnection(() => !!findMessage(id)))) return;
    }
  }

  const sendInTurn = (id: Key, isReady?: Promise<void>): Promise<void> => {
    const { next, files } = queues.get(queueName) ?? {};
    const isFile = !!findMessage(id)?.dosya;
    const sent = Promise.all([next, isFile && files, isReady]).then(() => sendUntilDone(id));
    const inPatience = () => Promise.all([next, Promise.race([sent, wait(TEXT_TIMEOUT_MS)])]);
    queues.set(queueName, isFile ? { next: inPatience(), files: sent } : { next: sent, files });
    return sent;
  };

  return {
    /** Called when somebody looks at the conversation: what has come counts as read. */
    async fetchNewAndMarkRead(): Promise<boolean> {
      const isThere = await fetchNew();
      if (isThere && hasNewMessages) void sendRead();
      if (isThere) hasNewMessages = false;
      return isThere;
    },
    sendUnsent: sendUnsentOfEarlierRun,

    /** What lies before the oldest message held; false when there is nothing more, undefined when nobody knows. */
    async fetchOlder(): Promise<boolean | undefined> {
      const before = currentMessages().filter(({ sent }) => sent).length;
      // Messages may have been removed meanwhile: the pages have to touch.
      for (let start = Math.max(0, before - 1); ; start = Math.max(0, start - PAGE_SIZE + 1)) {
        const rows = await fetchPage(0, start);
        if (!rows) return undefined;
        const touches = start === 0 || rows.some(row => findMessage(row._id));
        if (!touches) continue;
        const next = mergeMessages(currentMessages(), rows);
        const grown = next.length > currentMessages().length;
        setMessages(next);
        return grown && rows.length >= PAGE_SIZE;
      }
    },

    send({ text, file, answeredMessage }: NewMessage): Promise<void> {
      const now = currentTime();
      const id = `yeni-${now.getTime()}-${++serial}`;
      const message: ChatMessageItem = {
        _id: id,
        // Messages are markup: what looks like a tag is somebody's text.
        text: file ? file.name : escapeMarkup(text),
        createdAt: `${dayOf(now)} ${formatTimeWithSeconds(now)}`,
        own: true,
        name: props.selfName,
        dosya: !!file,
        ...(file && {
          image: `data:${file.type};base64,${file.base64}`,
          dataType: file.type,
          dosyaboyutu: file.size / 1024,
        }),
        yanitMesajkey: answeredMessage?._id ?? 0,
        cevaplananMesaj: answeredMessage?.text ?? '',
        system: false,
        sent: false,
        state: file ? 'new' : 'sending',
      };
      const isKept = setMessages([message, ...currentMessages()]);
      return sendInTurn(id, file && isKept.then(() => changeMessage(id, { state: 'sending' })));
    },

    async sendAgain(id: Key): Promise<void> {
      const message = findMessage(id);
      if (!message || isContentLost(message)) return;
      changeMessage(id, { state: 'sending' });
      await sendInTurn(id);
    },

    /** Takes a message away once the server has done so; one that never got there, at once. */
    async removeMessage(message: ChatMessageItem): Promise<void> {
      const drop = () => {
        removedIds.add(keyText(message._id));
        setMessages(currentMessages());
      };
      if (!message.sent) return drop();
      const outcome = await webservice.call('sis_mesaj_sil', {
        params: {
          _key_sis_kullanici_gonderici: selfKey,
          _key_sis_kullanici_alici: props.aliciKey,
          _key: message._id,
        },
      });
      if (outcome.state === 'done') drop();
    },

    /** Fetches the content of a file and keeps it with its message. */
    async fetchContent(message: ChatMessageItem): Promise<{ image: string; dataType: string } | undefined> {
      if (message.image && message.image !== NOT_LOADED)
        return { image: message.image, dataType: message.dataType ?? '' };
      const outcome = await webservice.call<{ dataType?: string; data?: string }>(
        'sis_chatdosya_getir',
        listArguments({
          filters: [],
          sorts: [],
          limit: PAGE_SIZE,
          offset: 0,
          params: { fileKey: message._id },
        }),
        { silent: true },
      );
      const { dataType: given = '', data } = resultOf(outcome) || {};
      if (!data) return undefined;
      const dataType = given.startsWith('video/') ? 'video/mp4' : given;
      const image = `data:${dataType};base64,${data}`;
      changeMessage(message._id, { image, dataType });
      return { image, dataType };
    },
  };
}

export type OpenConversation = ReturnType<typeof createConversation>;

/** After a login: what earlier ones have left unsent, in all conversations. */
export async function sendAllUnsent(): Promise<void> {
  const login = data.loginNumber;
  const left = (await unsentMessages.lockForThisTab()) ? await unsentMessages.conversationIds() : [];
  if (!left.length) return;
  while ((await refreshConversations()).state === 'unknown') {
    await wait(TEXT_TIMEOUT_MS);
    if (login !== data.loginNumber) return;
  }
  const rows = chat.state.get().conversations ?? [];
  for (const name of left) {
    const row = rows.find(({ _key, turu }) => chat.conversationId(_key, turu) === name);
    if (row) await createConversation(conversationParams(row)).sendUnsent();
  }
}
