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
  inOrder,
  isLost,
  joined,
  NOT_LOADED,
  newestKey,
} from './messages';
import { unsent } from './unsent';

export interface TalkProps {
  selfKey: Key;
  selfName: string;
  aliciKey: Key;
  convoKey: Key;
  channelName: string;
  isGroup?: boolean;
  turu?: string;
  kullanicikeys?: Key[];
}

interface Draft {
  text: string;
  file?: PickedFile;
  answered?: ChatMessageItem;
}

export const PAGE = 25;

/** Texts are small: what isn't answered by then has met a bad line, and is looked for and sent again. */
const TEXT_MS = 15_000;
/** The server can be reached and still doesn't take it: those behind it go first. */
const TRIES = 3;

export const heldMessages = (id: string): readonly ChatMessageItem[] =>
  chat.messagesOf(id) as ChatMessageItem[];

let serial = 0;

const pause = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/**
 * By conversation, whichever time it was opened: one after the other, so that messages arrive in the order in which they
 * were written. A file can take minutes: what is written after it waits for it as long as for a text.
 */
const queues = new Map<string, { next?: Promise<unknown>; files?: Promise<unknown> }>();

/** What an earlier run of the app has left goes out now, unless somebody has to do something about it first. */
const atRest = (message: ChatMessageItem): ChatMessageItem => ({
  ...message,
  state: message.reason || isLost(message) ? 'failed' : 'waiting',
});

/** The calls of one conversation. What it knows outlives the screen. */
export function createTalk(of: TalkProps) {
  const { convoKey, selfKey } = of;
  const conversation = chat.conversationId(convoKey, of.isGroup);
  const partner = of.isGroup ? { grupkey: convoKey, grupadi: of.channelName } : { alicikey: of.aliciKey };
  /** All that is older has been read. Undefined: nothing has been read yet. */
  let lastKey: Key | undefined;
  /** An answer that was under way may still bring them. */
  const removed = new Set<string>();
  /** Something has come that nobody has looked at yet. */
  let isNews = false;

  /** It ends with its login: what is still under way then changes nothing for the next one, and sends nothing. */
  const login = data.loginNumber;
  const isOver = () => login !== data.loginNumber;
  const place = `${login} ${conversation}`;

  const held = () => (isOver() ? [] : heldMessages(conversation));
  /** Done when the device has what isn't sent: always all of it, so whichever is written last is right. */
  const hold = async (newestFirst: readonly ChatMessageItem[]): Promise<void> => {
    if (isOver()) return;
    const messages = newestFirst.filter(({ _id }) => !removed.has(keyText(_id)));
    const waited = held().some(({ sent }) => !sent);
    chat.setMessages(conversation, messages);
    if (waited || messages.some(({ sent }) => !sent)) await unsent.write(conversation, held());
  };
  const find = (id: Key) => held().find(message => sameKey(message._id, id));
  const change = (id: Key, by: Partial<ChatMessageItem>) =>
    hold(held().map(message => (sameKey(message._id, id) ? { ...message, ...by } : message)));

  /** The messages behind a key, newest first, from the given place on. */
  async function read(key: Key, start: number): Promise<ChatMessageItem[] | undefined> {
    const outcome = await webservice.call<Record<string, any>[]>(
      'sis_chatekran_guncelle',
      listArguments({
        filters: [],
        sorts: [],
        limit: PAGE,
        offset: 0,
        params: {
          lastKey: keyText(key) || '0',
          kullanicikey: selfKey,
          start,
          end: start + PAGE,
          update: true,
          ...partner,
        },
      }),
      { silent: true, ms: TEXT_MS },
    );
    if (outcome.state !== 'done') return undefined;
    return (outcome.reply.result ?? []).map(row => convertChatMessage(row, selfKey));
  }

  const markRead = () =>
    webservice.call(
      'sis_okundu_isaretle',
      { params: { kullanicikey: selfKey, ...partner } },
      { silent: true },
    );

  /** Brings back unsent messages of an earlier run of the app. */
  async function bringLeft(): Promise<void> {
    const left = (await unsent.read(conversation)).filter(message => !find(message._id));
    if (left.length) hold([...held(), ...left.map(atRest)]);
    // What was written first goes out first.
    for (const { _id, state } of left.map(atRest).reverse()) if (state === 'waiting') void enqueue(_id);
  }

  /** The latest page takes the place of what was held: others may have removed some of it. */
  async function open(): Promise<boolean> {
    await bringLeft();
    const rows = await read(0, 0);
    if (!rows) return false;
    const there = new Set(rows.map(row => keyText(row._id)));
    hold(
      joined(
        held().filter(({ _id, sent }) => !sent || there.has(keyText(_id))),
        rows,
      ),
    );
    lastKey = newestKey(rows);
    isNews = true;
    return true;
  }

  /** Everything since the last look, however much it is: all of it or nothing. */
  async function lookOnce(): Promise<boolean> {
    if (lastKey === undefined) return open();
    const rows: ChatMessageItem[] = [];
    for (let full = true; full; ) {
      const page = await read(lastKey, rows.length);
      if (!page) return false;
      const fresh = page.filter(row => !rows.some(other => sameKey(other._id, row._id)));
      rows.push(...fresh);
      full = page.length >= PAGE && fresh.length > 0 && keyText(lastKey) !== '';
    }
    if (!rows.length) return true;
    lastKey = newestKey(rows, lastKey);
    hold(joined(held(), rows));
    isNews ||= rows.some(row => !row.own);
    return true;
  }

  let looking: Promise<boolean> = Promise.resolve(true);
  /** One look after the other: each begins when it is asked for, so it sees what was stored until then. */
  const look = (): Promise<boolean> => {
    looking = looking.then(lookOnce);
    return looking;
  };

  const bodyOf = (message: ChatMessageItem) => ({
    tablo: 'sis_chat_mesaj',
    _key_sis_kullanici_gonderici: keyNumber(selfKey),
    plainMessage: message.dosya ? message.text : toPlainText(message.text, { oneLine: false }),
    gondericiadi: of.selfName,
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
    ...(of.isGroup
      ? {
          turu: of.turu,
          grupadi: of.channelName,
          kullanicikeys: of.kullanicikeys,
          _key_sis_chat_grup: keyNumber(convoKey),
        }
      : {
          _key_sis_kullanici_alici: keyNumber(of.aliciKey),
          ...(!held().some(({ sent }) => sent) && { gorusulenEkle: true }),
        }),
  });

  /** 'over': it has arrived, was refused or taken back. 'missing': the server answers, and doesn't have it. */
  async function sendOnce(id: Key): Promise<'over' | 'missing' | 'unreached'> {
    const doubtful = find(id)?.after !== undefined;
    // Without knowing what is there, a lost answer could not be told from a lost message.
    if ((doubtful || lastKey === undefined) && !(await look())) return 'unreached';
    const message = find(id);
    if (!message) return 'over';
    await change(id, { state: 'sending', ...(!doubtful && { after: newestKey(held(), lastKey) }) });
    const outcome = await webservice.call<Key>(
      'sis_mesaj_gonder',
      { params: bodyOf(message) },
      { callerShowsRefusal: true, silent: true, ...(!message.dosya && { ms: TEXT_MS }) },
    );
    if (outcome.state === 'done') {
      const key = outcome.reply.result;
      if (!keyText(key)) await look();
      else if (find(key!)) hold(held().filter(other => !sameKey(other._id, id)));
      else {
        change(id, { _id: key, sent: true, state: undefined, after: undefined });
        hold(inOrder(held()));
      }
      return 'over';
    }
    if (outcome.state === 'refused' && !outcome.isLoginLost) {
      change(id, {
        state: 'failed',
        reason: outcome.reasons.join('\n'),
        ...(!doubtful && { after: undefined }),
      });
      return 'over';
    }
    if (outcome.state === 'refused' || outcome.unsent) {
      if (!doubtful) change(id, { after: undefined });
      return 'unreached';
    }
    return (await look()) ? (find(id) ? 'missing' : 'over') : 'unreached';
  }

  /** Until it has arrived or was refused: those written after it wait, and come in their order. */
  async function deliver(id: Key): Promise<void> {
    for (let missing = 0; find(id); ) {
      const fate = await sendOnce(id);
      if (fate === 'over') return;
      if (fate === 'missing' && ++missing === TRIES) return change(id, { state: 'failed' });
      change(id, { state: 'waiting' });
      if (!(await waitForConnection(() => !!find(id)))) return;
    }
  }

  const enqueue = (id: Key, isReady?: Promise<void>): Promise<void> => {
    const { next, files } = queues.get(place) ?? {};
    const isFile = !!find(id)?.dosya;
    const sent = Promise.all([next, isFile && files, isReady]).then(() => deliver(id));
    const inPatience = () => Promise.all([next, Promise.race([sent, pause(TEXT_MS)])]);
    queues.set(place, isFile ? { next: inPatience(), files: sent } : { next: sent, files });
    return sent;
  };

  return {
    /** Called when somebody looks at the conversation: what has come counts as read. */
    async look(): Promise<boolean> {
      const isThere = await look();
      if (isThere && isNews) void markRead();
      if (isThere) isNews = false;
      return isThere;
    },
    sendLeft: bringLeft,

    /** What lies before the oldest message held; false when there is nothing more, undefined when nobody knows. */
    async older(): Promise<boolean | undefined> {
      const before = held().filter(({ sent }) => sent).length;
      // Messages may have been removed meanwhile: the pages have to touch.
      for (let start = Math.max(0, before - 1); ; start = Math.max(0, start - PAGE + 1)) {
        const rows = await read(0, start);
        if (!rows) return undefined;
        const touches = start === 0 || rows.some(row => find(row._id));
        if (!touches) continue;
        const next = joined(held(), rows);
        const grown = next.length > held().length;
        hold(next);
        return grown && rows.length >= PAGE;
      }
    },

    send({ text, file, answered }: Draft): Promise<void> {
      const now = currentTime();
      const id = `yeni-${now.getTime()}-${++serial}`;
      const message: ChatMessageItem = {
        _id: id,
        // Messages are markup: what looks like a tag is somebody's text.
        text: file ? file.name : escapeMarkup(text),
        createdAt: `${dayOf(now)} ${formatTimeWithSeconds(now)}`,
        own: true,
        name: of.selfName,
        dosya: !!file,
        ...(file && {
          image: `data:${file.type};base64,${file.base64}`,
          dataType: file.type,
          dosyaboyutu: file.size / 1024,
        }),
        yanitMesajkey: answered?._id ?? 0,
        cevaplananMesaj: answered?.text ?? '',
        system: false,
        sent: false,
        state: file ? 'new' : 'sending',
      };
      const isKept = hold([message, ...held()]);
      return enqueue(id, file && isKept.then(() => change(id, { state: 'sending' })));
    },

    async again(id: Key): Promise<void> {
      const message = find(id);
      if (!message || isLost(message)) return;
      change(id, { state: 'sending' });
      await enqueue(id);
    },

    /** Takes a message away once the server has done so; one that never got there, at once. */
    async remove(message: ChatMessageItem): Promise<void> {
      const drop = () => {
        removed.add(keyText(message._id));
        hold(held());
      };
      if (!message.sent) return drop();
      const outcome = await webservice.call('sis_mesaj_sil', {
        params: {
          _key_sis_kullanici_gonderici: selfKey,
          _key_sis_kullanici_alici: of.aliciKey,
          _key: message._id,
        },
      });
      if (outcome.state === 'done') drop();
    },

    /** Fetches the content of a file and keeps it with its message. */
    async content(message: ChatMessageItem): Promise<{ image: string; dataType: string } | undefined> {
      if (message.image && message.image !== NOT_LOADED)
        return { image: message.image, dataType: message.dataType ?? '' };
      const outcome = await webservice.call<{ dataType?: string; data?: string }>(
        'sis_chatdosya_getir',
        listArguments({
          filters: [],
          sorts: [],
          limit: PAGE,
          offset: 0,
          params: { fileKey: message._id },
        }),
        { silent: true },
      );
      const { dataType: given = '', data } = resultOf(outcome) || {};
      if (!data) return undefined;
      const dataType = given.startsWith('video/') ? 'video/mp4' : given;
      const image = `data:${dataType};base64,${data}`;
      change(message._id, { image, dataType });
      return { image, dataType };
    },
  };
}

export type Talk = ReturnType<typeof createTalk>;

/** After a login: what earlier ones have left unsent, in all conversations. */
export async function sendLeft(): Promise<void> {
  const login = data.loginNumber;
  const left = (await unsent.isMine()) ? await unsent.conversations() : [];
  if (!left.length) return;
  while ((await refreshConversations()).state === 'unknown') {
    await pause(TEXT_MS);
    if (login !== data.loginNumber) return;
  }
  const rows = chat.state.get().conversations ?? [];
  for (const name of left) {
    const row = rows.find(({ _key, turu }) => chat.conversationId(_key, turu) === name);
    if (row) await createTalk(conversationParams(row)).sendLeft();
  }
}
