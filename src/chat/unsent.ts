import { type Key, keyText } from '@/core/keys';
import { Folder } from '@/framework/kept/folder';
import { claim } from '@/platform/claim';
import type { ChatMessageItem } from './messages';

const texts = () => new Folder('chat text');

let current: Folder | undefined;
/** One for a whole login: it knows which photos it has written already. */
function messages(): Folder {
  const folder = new Folder('chat message');
  if (current?.place !== folder.place) current = folder;
  return current;
}

async function put(folder: Folder, convoKey: Key, value: string | readonly ChatMessageItem[]): Promise<void> {
  await (value.length ? folder.write(keyText(convoKey), value) : folder.remove(keyText(convoKey)));
}

/** What was written and hasn't reached the server outlives the app. */
export const draft = {
  read: (convoKey: Key) => texts().read<string>(keyText(convoKey)),
  write: (convoKey: Key, text: string) => put(texts(), convoKey, text),
};

const mine = new Set<string>();

export const unsent = {
  /** Keys of the conversations that have some. */
  conversations: () => messages().names(),
  /** The first tab of a login sends what earlier ones have left. */
  async isMine(): Promise<boolean> {
    const { place } = messages();
    if (!mine.has(place) && (await claim.take(place))) mine.add(place);
    return mine.has(place);
  },
  read: async (convoKey: Key) => (await messages().read<ChatMessageItem[]>(keyText(convoKey))) ?? [],
  write: (convoKey: Key, all: readonly ChatMessageItem[]) =>
    put(
      messages(),
      convoKey,
      all.filter(({ sent }) => !sent),
    ),
};
