import { chat } from '@/core/chat';
import { data } from '@/core/data';
import { currentTime, dayOf, formatTimeWithSeconds } from '@/core/days';
import { type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import type { ChatMessageRow } from '@/core/records/system';
import { escapeMarkup } from '@/core/text';
import { wait } from '@/core/timeout';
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

/** Whom the user writes to. */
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
  /** The message that it answers. */
  answeredMessage?: ChatMessageItem;
}

/** How many messages the server sends at once. */
export const PAGE_SIZE = 25;

/** Texts are small: without an answer by then the connection is bad, and the message is looked for and sent again. */
const TEXT_TIMEOUT_MS = 15_000;
/** After so many tries that the server can't find a message, it counts as failed, and later ones are sent. */
const MAX_TRIES = 3;

/** The newest message comes first. */
export const messagesInMemory = (id: string): readonly ChatMessageItem[] =>
  chat.messagesOf(id) as ChatMessageItem[];

let serial = 0;

/**
 * What is being sent, by login and conversation, so that messages arrive in the order in which they were written. Later
 * texts don't wait longer for a file than for a text.
 */
const queues = new Map<string, { next?: Promise<unknown>; files?: Promise<unknown> }>();

/**
 * Returns a message that was left unsent when the app was closed, as waiting to be sent; as failed if the user has to
 * do something about it.
 */
const messageOfEarlierRun = (message: ChatMessageItem): ChatMessageItem => ({
  ...message,
  state: message.reason || isContentLost(message) ? 'failed' : 'waiting',
});

/**
 * Creates the object that fetches, sends and deletes the messages of one conversation. The messages stay in memory and
 * on the device after the screen is closed.
 */
export function createConversation(props: ConversationProps) {
  const { convoKey, selfKey } = props;
  const conversationId = chat.conversationId(convoKey, props.isGroup);
  const partner = props.isGroup
    ? { grupkey: convoKey, grupadi: props.channelName }
    : { alicikey: props.aliciKey };
  /** All messages up to this one have been fetched. Undefined: none yet. */
  let newestFetchedKey: Key | undefined;
  /** Removed messages, which an answer that is still on its way could bring back. */
  const removedIds = new Set<string>();
  /** Messages have arrived that the user hasn't seen. */
  let hasNewMessages = false;

  /** After another login nothing is changed or sent any more. */
  const login = data.loginNumber;
  const isLoggedOut = () => login !== data.loginNumber;
  const queueName = `${login} ${conversationId}`;

  /** Returns the messages in memory, the newest first; [] after the login has ended. */
  const currentMessages = () => (isLoggedOut() ? [] : messagesInMemory(conversationId));
  /**
   * Replaces the messages in memory, and those on the device that aren't sent yet. The promise resolves when they are
   * stored there.
   */
  const setMessages = async (newestFirst: readonly ChatMessageItem[]): Promise<void> => {
    if (isLoggedOut()) return;
    const messages = newestFirst.filter(({ _id }) => !removedIds.has(keyText(_id)));
    const waited = currentMessages().some(({ sent }) => !sent);
    chat.setMessages(conversationId, messages);
    if (waited || messages.some(({ sent }) => !sent))
      await unsentMessages.write(conversationId, currentMessages());
  };
  const findMessage = (id: Key) => currentMessages().find(message => sameKey(message._id, id));
  /** Changes some fields of a message, also on the device. */
  const changeMessage = (id: Key, by: Partial<ChatMessageItem>) =>
    setMessages(
      currentMessages().map(message => (sameKey(message._id, id) ? { ...message, ...by } : message)),
    );

  /**
   * Fetches up to 25 messages that are newer than `key`, the newest first, leaving out the first `start`. The user
   * isn't told of failures.
   */
  async function fetchPage(key: Key, start: number): Promise<ChatMessageItem[] | undefined> {
    const outcome = await webservice.call<ChatMessageRow[]>(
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

  /** Tells the server that the user has read the conversation. */
  const sendRead = () =>
    webservice.call(
      'sis_okundu_isaretle',
      { params: { kullanicikey: selfKey, ...partner } },
      { silent: true },
    );

  /**
   * Takes messages that were left unsent when the app was closed back into the conversation, and sends them. Doesn't
   * wait until they have arrived.
   */
  async function sendUnsentOfEarlierRun(): Promise<void> {
    const left = (await unsentMessages.read(conversationId)).filter(message => !findMessage(message._id));
    if (left.length) setMessages([...currentMessages(), ...left.map(messageOfEarlierRun)]);
    // The oldest is sent first.
    for (const { _id, state } of left.map(messageOfEarlierRun).reverse())
      if (state === 'waiting') void sendInTurn(_id);
  }

  /**
   * Fetches the latest messages in place of those in memory, because others may have deleted some. Unsent ones stay.
   * Returns false without an answer.
   */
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

  /**
   * Fetches all messages since the last time, or the latest page the first time. Returns false without an answer; then
   * none of them is shown.
   */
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
  /** Fetches new messages after all fetches before have ended. Returns false without an answer. */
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

  /**
   * Sends a message once, if it hasn't arrived by an earlier try. Returns 'over' if it has arrived, was refused or
   * deleted, 'missing' if the server answers but doesn't have it, 'unreached' without a connection.
   */
  async function trySending(id: Key): Promise<'over' | 'missing' | 'unreached'> {
    const mayHaveArrived = findMessage(id)?.after !== undefined;
    // Only the present messages tell whether an earlier try has arrived.
    if ((mayHaveArrived || newestFetchedKey === undefined) && !(await fetchNew())) return 'unreached';
    const message = findMessage(id);
    if (!message) return 'over';
    await changeMessage(id, {
      state: 'sending',
      ...(!mayHaveArrived && { after: newestStoredKey(currentMessages(), newestFetchedKey) }),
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
        ...(!mayHaveArrived && { after: undefined }),
      });
      return 'over';
    }
    if (outcome.state === 'refused' || outcome.unsent) {
      if (!mayHaveArrived) changeMessage(id, { after: undefined });
      return 'unreached';
    }
    return (await fetchNew()) ? (findMessage(id) ? 'missing' : 'over') : 'unreached';
  }

  /**
   * Sends a message again and again until it has arrived or was refused, or the server has lost it three times; then it
   * counts as failed. Waits while there is no connection. Later messages wait for it.
   */
  async function sendUntilDone(id: Key): Promise<void> {
    for (let missing = 0; findMessage(id); ) {
      const result = await trySending(id);
      if (result === 'over') return;
      if (result === 'missing' && ++missing === MAX_TRIES) return changeMessage(id, { state: 'failed' });
      changeMessage(id, { state: 'waiting' });
      if (!(await waitForConnection(() => !!findMessage(id)))) return;
    }
  }

  /**
   * Sends a message after all that were written before it. `isReady`: when it may be sent at the earliest. Resolves
   * when it has arrived or failed.
   */
  const sendInTurn = (id: Key, isReady?: Promise<void>): Promise<void> => {
    const { next, files } = queues.get(queueName) ?? {};
    const isFile = !!findMessage(id)?.dosya;
    const sent = Promise.all([next, isFile && files, isReady]).then(() => sendUntilDone(id));
    /** Resolves when the next text may be sent: it waits for a file only as long as for another text. */
    const waitAsForText = () => Promise.all([next, Promise.race([sent, wait(TEXT_TIMEOUT_MS)])]);
    queues.set(queueName, isFile ? { next: waitAsForText(), files: sent } : { next: sent, files });
    return sent;
  };

  return {
    /**
     * For an open conversation: fetches new messages and tells the server that they are read. Returns false without an
     * answer.
     */
    async fetchNewAndMarkRead(): Promise<boolean> {
      const isThere = await fetchNew();
      if (isThere && hasNewMessages) void sendRead();
      if (isThere) hasNewMessages = false;
      return isThere;
    },
    sendUnsent: sendUnsentOfEarlierRun,

    /**
     * Fetches messages before the oldest in memory. Returns false if there are no more, undefined without an answer.
     */
    async fetchOlder(): Promise<boolean | undefined> {
      const before = currentMessages().filter(({ sent }) => sent).length;
      // Messages may have been deleted meanwhile, so the pages have to overlap.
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

    /**
     * Shows a new message, stores it on the device and sends it. With a `file` the text is ignored. Resolves when it
     * has arrived or failed; the message then says so itself.
     */
    send({ text, file, answeredMessage }: NewMessage): Promise<void> {
      const now = currentTime();
      const id = `yeni-${now.getTime()}-${++serial}`;
      const message: ChatMessageItem = {
        _id: id,
        // Messages are markup, so what looks like a tag in a text is escaped.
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

    /** Sends a failed message again. Does nothing for a file whose content is lost. */
    async sendAgain(id: Key): Promise<void> {
      const message = findMessage(id);
      if (!message || isContentLost(message)) return;
      changeMessage(id, { state: 'sending' });
      await sendInTurn(id);
    },

    /**
     * Deletes a message on the server and then here. If the server refuses, it stays and the user is told. One that
     * wasn't sent is deleted at once.
     */
    async removeMessage(message: ChatMessageItem): Promise<void> {
      /** Removes the message here and on the device, for good. */
      const forget = () => {
        removedIds.add(keyText(message._id));
        setMessages(currentMessages());
      };
      if (!message.sent) return forget();
      const outcome = await webservice.call('sis_mesaj_sil', {
        params: {
          _key_sis_kullanici_gonderici: selfKey,
          _key_sis_kullanici_alici: props.aliciKey,
          _key: message._id,
        },
      });
      if (outcome.state === 'done') forget();
    },

    /**
     * Returns the content of a file as a data address, fetched if it isn't here yet. Undefined without an answer; the
     * caller tells the user.
     */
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

/**
 * Sends what earlier logins have left unsent, in all conversations, without asking the user. Call it after a login.
 * Without a connection it tries again every 15 seconds until he logs out. In browsers only the first tab does it.
 * Doesn't wait until the messages have arrived.
 */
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
