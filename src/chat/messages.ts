import type { ChatMessage } from '@/core/chat';
import { isYes } from '@/core/flags';
import { type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import type { ChatMessageRow } from '@/core/records/system';
import { toPlainText } from '@/shell/messageText';

/** Stands in `image` for the content of a file that hasn't been fetched. */
export const NOT_LOADED = 'tempImageData';

/** Devices store it, so its fields keep their names. */
export interface ChatMessageItem extends ChatMessage {
  /** The server's key, or a text of the app until the message is stored there. */
  _id: Key;
  text: string;
  /** "2026-03-01 09:05:00", local time */
  createdAt: string;
  /** The user has written it, here or on another device. */
  own: boolean;
  /** Login name of who has written it. */
  name: string;
  /** The message is a file, whose name is `text`. */
  dosya: boolean;
  /** The file as a data address. */
  image?: string;
  dataType?: string;
  /** In kilobytes. */
  dosyaboyutu?: number | string;
  /** Key of the message that it answers, 0 if none. */
  yanitMesajkey: Key;
  /** Text of that message. */
  cevaplananMesaj: string;
  /** A notice of the server, such as that somebody has left the group. */
  system: boolean;
  /** The server has it. */
  sent: boolean;
  /**
   * State of a message that the server hasn't confirmed. 'new': isn't stored on the device yet, and so isn't shown;
   * 'waiting': is sent as soon as there is a connection; 'failed': the user has to send it again.
   */
  state?: 'new' | 'sending' | 'waiting' | 'failed';
  /** Why the server has refused it. */
  reason?: string;
  /** Only if the message may have reached the server: the newest message there before it was sent. */
  after?: Key;
}

/**
 * Returns a message of the server as the app has it. The content of a file isn't fetched yet. `selfKey`: key of the
 * user; messages that he has sent from another device count as his own, too.
 */
export function convertChatMessage(row: ChatMessageRow, selfKey: unknown): ChatMessageItem {
  const dosya = !!row.dosya && isYes(row.dosya, true);
  return {
    _id: row._key,
    text: row.mesaj ?? '',
    createdAt: row.tarih ?? '',
    own: sameKey(row._key_sis_kullanici_gonderici, selfKey),
    name: row.gonderici ?? '',
    dosya,
    image: dosya ? NOT_LOADED : undefined,
    dosyaboyutu: row.dosyaboyutu,
    yanitMesajkey: row._key_sis_chat_mesaj_yanit || 0,
    cevaplananMesaj: row.cevaplananmesaj ?? '',
    system: row.gonderici === null || row.gonderici === undefined,
    sent: true,
  };
}

/** Whether only the name is left of a file that was to be sent, because the device was full. */
export const isContentLost = ({ sent, dosya, image }: ChatMessageItem): boolean => dosya && !sent && !image;

/** Messages with a higher key were sent later. */
const isNewer = (a: Key, b: Key): boolean => keyNumber(a) > keyNumber(b);

/** Returns the highest key of the messages that the server has; `fallback` if there is none, or if that is higher. */
export const newestStoredKey = (messages: readonly ChatMessageItem[], fallback: Key = 0): Key =>
  messages.reduce<Key>((key, { _id, sent }) => (sent && isNewer(_id, key) ? _id : key), fallback);

/**
 * Returns a new list of the messages: first those that the server hasn't confirmed, refused ones included, in their
 * present order; then the others by the server's key, the newest first.
 */
export const sortMessages = (messages: readonly ChatMessageItem[]): ChatMessageItem[] => [
  ...messages.filter(message => !message.sent),
  ...messages
    .filter(message => message.sent)
    .sort((a, b) => (isNewer(a._id, b._id) ? -1 : isNewer(b._id, a._id) ? 1 : 0)),
];

/**
 * Whether a message of the server is the one that was sent without an answer: it is newer than the try, and has the
 * same content.
 */
const isSameMessage = (unsent: ChatMessageItem, stored: ChatMessageItem) =>
  !unsent.sent &&
  unsent.after !== undefined &&
  isNewer(stored._id, unsent.after) &&
  unsent.dosya === stored.dosya &&
  toPlainText(unsent.text) === toPlainText(stored.text);

/**
 * Returns all messages with those that have arrived from the server, unsent ones first, then the newest. An own message
 * whose answer was lost is recognised, so that it is neither shown nor sent twice. Fetched contents of files stay.
 */
export function mergeMessages(
  present: readonly ChatMessageItem[],
  arrived: readonly ChatMessageItem[],
): ChatMessageItem[] {
  const all = [...present];
  const places = new Map(present.map(({ _id }, at) => [keyText(_id), at]));
  for (const message of sortMessages(arrived).reverse()) {
    const at =
      places.get(keyText(message._id)) ??
      (message.own ? all.findLastIndex(mine => isSameMessage(mine, message)) : -1);
    // Time and order are the server's.
    const { image, dataType } = all[at] ?? message;
    const place = at < 0 ? all.length : at;
    all[place] = { ...message, image, dataType };
    places.set(keyText(message._id), place);
  }
  return sortMessages(all);
}

const MINUTE = 60_000;

/**
 * Whether the user may delete a message: his own for five minutes, if he has the right to (`mayOwn`); administrators of
 * a private group any message of it.
 */
export function mayDelete(
  message: ChatMessageItem,
  of: { selfKey: unknown; turu?: string; yoneticiler?: readonly unknown[]; mayOwn: boolean; now: Date },
): boolean {
  if (of.turu === 'O' && of.yoneticiler?.some(key => sameKey(key, of.selfKey))) return true;
  const age = Math.abs(of.now.getTime() - new Date(message.createdAt.replace(' ', 'T')).getTime());
  return message.own && of.mayOwn && age < 5 * MINUTE;
}

/** In some groups only administrators may write. */
export const mayWrite = (of: {
  selfKey: unknown;
  readOnly?: unknown;
  yoneticiler?: readonly unknown[];
}): boolean =>
  !['true', 'e', 't', '1'].includes(String(of.readOnly ?? '').toLowerCase()) ||
  !!of.yoneticiler?.some(key => sameKey(key, of.selfKey));
