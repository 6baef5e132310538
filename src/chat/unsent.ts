import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { nameLocks } from '@/platform/nameLocks';
import type { ChatMessageItem } from './messages';

/** Colleagues write to each other whichever company they work in. */
const texts = () => new EncryptedFolder('chat text', 'Mesaj', '');

let current: EncryptedFolder | undefined;
/** The folder of unsent messages, one for a whole login: it knows which photos it has written already. */
function messages(): EncryptedFolder {
  const folder = new EncryptedFolder('chat message', 'Mesaj', '');
  if (current?.namePrefix !== folder.namePrefix) current = folder;
  return current;
}

/** What was written and hasn't reached the server outlives the app. */
export const draft = {
  read: (id: string) => texts().read<string>(id),
  write: (id: string, text: string) => (text ? texts().write(id, text) : texts().remove(id)),
};

const mine = new Set<string>();

export const unsent = {
  /** The ids of the conversations that have some. */
  conversations: () => messages().names(),
  /** The first tab of a login sends what earlier ones have left. */
  async isMine(): Promise<boolean> {
    const { namePrefix } = messages();
    if (!mine.has(namePrefix) && (await nameLocks.tryLock(namePrefix))) mine.add(namePrefix);
    return mine.has(namePrefix);
  },
  read: async (id: string) => (await messages().read<ChatMessageItem[]>(id)) ?? [],
  async write(id: string, all: readonly ChatMessageItem[]): Promise<void> {
    const waiting = all.filter(({ sent }) => !sent);
    // A photo without room takes no text with it: its name stays.
    const names = waiting.map(({ image, ...message }) => message);
    await (waiting.length ? messages().write(id, waiting, names) : messages().remove(id));
  },
};
