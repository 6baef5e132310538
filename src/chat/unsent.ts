import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { nameLocks } from '@/platform/nameLocks';
import type { ChatMessageItem } from './messages';

/** Colleagues write to each other whichever company they work in. */
const textFolder = () => new EncryptedFolder('chat text', 'Mesaj', '');

let current: EncryptedFolder | undefined;
/** The folder of unsent messages, one for a whole login: it knows which photos it has written already. */
function messageFolder(): EncryptedFolder {
  const folder = new EncryptedFolder('chat message', 'Mesaj', '');
  if (current?.namePrefix !== folder.namePrefix) current = folder;
  return current;
}

/** What was written and hasn't reached the server outlives the app. */
export const textDrafts = {
  read: (id: string) => textFolder().read<string>(id),
  write: (id: string, text: string) => (text ? textFolder().write(id, text) : textFolder().remove(id)),
};

const lockedFolders = new Set<string>();

export const unsentMessages = {
  /** The ids of the conversations that have some. */
  conversationIds: () => messageFolder().names(),
  /** The first tab of a login sends what earlier ones have left. */
  async lockForThisTab(): Promise<boolean> {
    const { namePrefix } = messageFolder();
    if (!lockedFolders.has(namePrefix) && (await nameLocks.tryLock(namePrefix)))
      lockedFolders.add(namePrefix);
    return lockedFolders.has(namePrefix);
  },
  read: async (id: string) => (await messageFolder().read<ChatMessageItem[]>(id)) ?? [],
  async write(id: string, all: readonly ChatMessageItem[]): Promise<void> {
    const waiting = all.filter(({ sent }) => !sent);
    // A photo without room takes no text with it: its name stays.
    const names = waiting.map(({ image, ...message }) => message);
    await (waiting.length ? messageFolder().write(id, waiting, names) : messageFolder().remove(id));
  },
};
