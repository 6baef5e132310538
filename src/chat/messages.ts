import type { ChatMessage } from '@/core/chat';
import { isYes } from '@/core/flags';
import { type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import { toPlainText } from '@/shell/messageText';

/** Stands for the content of a file that hasn't been fetched. */
export const NOT_LOADED = 'tempImageData';

export interface ChatMessageItem extends ChatMessage {
  /** A text of our own until the server has stored the message. */
  _id: Key;
  text: string;
  /** "2026-03-01 09:05:00", local time */
  createdAt: string;
  own: boolean;
  name: string;
  /** Carries a file, whose name is the text. */
  dosya: boolean;
  /** The file as a data address. */
  image?: string;
  dataType?: string;
  /** In kilobytes. */
  dosyaboyutu?: number | string;
  yanitMesajkey: Key;
  cevaplananMesaj: string;
  system: boolean;
  sent: boolean;
  /**
   * State of a message that the server hasn't confirmed; 'waiting' goes out by itself when there is a connection. One that is
   * 'new' isn't on the device yet, and so isn't shown: the app may be killed at any moment.
   */
  state?: 'new' | 'sending' | 'waiting' | 'failed';
  /** Why the server didn't take it. */
  reason?: string;
  /** Set if the message may have reached the server: there it is newer than the one with this key. */
  after?: Key;
}

/** What somebody else has written, or we ourselves, here or on another device. */
export function convertChatMessage(row: Record<string, any>, selfKey: unknown): ChatMessageItem {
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

/** A file of which only the name is left, since the device was full. */
export const isContentLost = ({ sent, dosya, image }: ChatMessageItem): boolean => dosya && !sent && !image;

const isNewer = (a: Key, b: Key): boolean => keyNumber(a) > keyNumber(b);

export const newestStoredKey = (messages: readonly ChatMessageItem[], fallback: Key = 0): Key =>
  messages.reduce<Key>((key, { _id, sent }) => (sent && isNewer(_id, key) ? _id : key), fallback);

/** Newest first, and before them what the server hasn't got yet. */
export const sortMessages = (messages: readonly ChatMessageItem[]): ChatMessageItem[] => [
  ...messages.filter(message => !message.sent),
  ...messages
    .filter(message => message.sent)
    .sort((a, b) => (isNewer(a._id, b._id) ? -1 : isNewer(b._id, a._id) ? 1 : 0)),
];

const isSameMessage = (unsent: ChatMessageItem, stored: ChatMessageItem) =>
  !unsent.sent &&
  unsent.after !== undefined &&
  isNewer(stored._id, unsent.after) &&
  unsent.dosya === stored.dosya &&
  toPlainText(unsent.text) === toPlainText(stored.text);

/**
 * Adds what the server has told. A message whose answer was lost on the way is recognised, so that it neither stands
 * there twice nor is sent again.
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
    // The server's own time and order count; only the content of a file needn't come again.
    const { image, dataType } = all[at] ?? message;
    const place = at < 0 ? all.length : at;
    all[place] = { ...message, image, dataType };
    places.set(keyText(message._id), place);
  }
  return sortMessages(all);
}

const MINUTE = 60_000;

/** Own messages for five minutes; who looks after a private group may take away any of it. */
export function mayDelete(
  message: ChatMessageItem,
  of: { selfKey: unknown; turu?: string; yoneticiler?: readonly unknown[]; mayOwn: boolean; now: Date },
): boolean {
  if (of.turu === 'O' && of.yoneticiler?.some(key => sameKey(key, of.selfKey))) return true;
  const age = Math.abs(of.now.getTime() - new Date(message.createdAt.replace(' ', 'T')).getTime());
  return message.own && of.mayOwn && age < 5 * MINUTE;
}

/** In a group that is only read, its administrators write. */
export const mayWrite = (of: {
  selfKey: unknown;
  readOnly?: unknown;
  yoneticiler?: readonly unknown[];
}): boolean =>
  !['true', 'e', 't', '1'].includes(String(of.readOnly ?? '').toLowerCase()) ||
  !!of.yoneticiler?.some(key => sameKey(key, of.selfKey));
