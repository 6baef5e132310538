import { type Key, keyText } from '@/core/keys';
import { Folder } from '@/framework/kept/folder';
import type { ChatMessageItem } from './messages';

const texts = () => new Folder('chat text');
const messages = () => new Folder('chat message');

async function put(folder: Folder, convoKey: Key, value: string | readonly ChatMessageItem[]): Promise<void> {
  await (value.length ? folder.write(keyText(convoKey), value) : folder.remove(keyText(convoKey)));
}

/**
 * What was written and hasn't reached the server outlives the app. Files are too large for this: their names stay, so
 * that nobody takes them for sent.
 */
export const draft = {
  read: (convoKey: Key) => texts().read<string>(keyText(convoKey)),
  write: (convoKey: Key, text: string) => put(texts(), convoKey, text),
};

export const unsent = {
  read: async (convoKey: Key) => (await messages().read<ChatMessageItem[]>(keyText(convoKey))) ?? [],
  write: (convoKey: Key, all: readonly ChatMessageItem[]) =>
    put(
      messages(),
      convoKey,
      all.filter(({ sent }) => !sent).map(({ image, ...message }) => message),
    ),
};
