import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { nameLocks } from '@/platform/nameLocks';
import type { ChatMessageItem } from './messages';

/**
 * Returns the folder for texts that are being written. It is the same for all companies, as colleagues write to each
 * other whichever company they work in.
 */
const textFolder = () => new EncryptedFolder('chat text', 'Mesaj', '');

let current: EncryptedFolder | undefined;
/**
 * Returns the folder for unsent messages. It is the same object for a whole login, because it knows which photos are
 * stored already.
 */
function messageFolder(): EncryptedFolder {
  const folder = new EncryptedFolder('chat message', 'Mesaj', '');
  if (current?.namePrefix !== folder.namePrefix) current = folder;
  return current;
}

/** The text that is being written in each conversation, stored encrypted on the device. Writing "" deletes it. */
export const textDrafts = {
  read: (id: string) => textFolder().read<string>(id),
  write: (id: string, text: string) => (text ? textFolder().write(id, text) : textFolder().remove(id)),
};

/** Folders that this browser tab has locked for itself. */
const lockedFolders = new Set<string>();

/** The messages that haven't reached the server, stored encrypted on the device. */
export const unsentMessages = {
  /** Returns the ids of the conversations that have some. */
  conversationIds: () => messageFolder().names(),
  /**
   * Returns whether this browser tab shall send what earlier logins have left: the first tab does. Always true in the
   * app.
   */
  async lockForThisTab(): Promise<boolean> {
    const { namePrefix } = messageFolder();
    if (!lockedFolders.has(namePrefix) && (await nameLocks.tryLock(namePrefix)))
      lockedFolders.add(namePrefix);
    return lockedFolders.has(namePrefix);
  },
  read: async (id: string) => (await messageFolder().read<ChatMessageItem[]>(id)) ?? [],
  async write(id: string, all: readonly ChatMessageItem[]): Promise<void> {
    const waiting = all.filter(({ sent }) => !sent);
    // If the device is too full for photos, the texts and the photos' names are still stored.
    const names = waiting.map(({ image, ...message }) => message);
    await (waiting.length ? messageFolder().write(id, waiting, names) : messageFolder().remove(id));
  },
};
