import { data } from '@/core/data';
import { parseJson, toJson } from '@/core/json';
import { type Key, keyText } from '@/core/keys';
import { storage } from '@/platform/storage';
import type { ChatMessageItem } from './messages';

/**
 * What was written and hasn't reached the server outlives the app. Files are too large for this: their names stay, so
 * that nobody takes them for sent.
 */
const nameOf = (what: 'metin' | 'mesajlar', convoKey: Key) =>
  `sohbet/${what}/${data.datalogin.uye_kodu}/${keyText(data.kullaniciKey)}/${keyText(convoKey)}`;

const put = (name: string, text: string) =>
  (text ? storage.set(name, text) : storage.remove(name)).catch(() => {});

export const draft = {
  read: (convoKey: Key) => storage.get(nameOf('metin', convoKey)),
  write: (convoKey: Key, text: string) => put(nameOf('metin', convoKey), text),
};

export const unsent = {
  async read(convoKey: Key): Promise<ChatMessageItem[]> {
    const text = await storage.get(nameOf('mesajlar', convoKey));
    return text ? (parseJson(text) as ChatMessageItem[]) : [];
  },
  write(convoKey: Key, messages: readonly ChatMessageItem[]) {
    const left = messages.filter(({ sent }) => !sent).map(({ image, ...message }) => message);
    return put(nameOf('mesajlar', convoKey), left.length ? toJson(left) : '');
  },
};
