import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import type { PendingRequest } from './sendOnce';

/** Older requests no longer count, whatever has become of them. */
const MONTH_MS = 31 * 24 * 60 * 60 * 1000;
const FILE_NAME = 'sent';

/**
 * Requests without an answer, for one kind of change that has no draft of its own. The device stores them. `kind`, and
 * the name given to each request, must stay the same in later releases: they are stored under these.
 */
export class PendingRequests<S extends PendingRequest> {
  private lastWrite: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly kind: string,
    private readonly title: string,
    private readonly maxAge = MONTH_MS,
  ) {}

  /** Returns all requests of this user by name, without those older than `maxAge`. */
  async readAll(folder = new EncryptedFolder(this.kind, this.title)): Promise<Record<string, S>> {
    const all = (await folder.read<Record<string, S>>(FILE_NAME)) ?? {};
    return Object.fromEntries(Object.entries(all).filter(([, { at }]) => Date.now() - at < this.maxAge));
  }

  /** Returns the request that was stored under this name. Undefined if there is none. */
  read = async (name: string): Promise<S | undefined> => (await this.readAll())[name];

  /**
   * Stores a request on the device under this name, in place of the one that is there; without `sent` deletes that one.
   * Sends nothing. Returns true once that is done; false, without a message, if the device has no room.
   */
  set(name: string, sent?: S): Promise<boolean> {
    const folder = new EncryptedFolder(this.kind, this.title);
    const written = this.lastWrite.then(async () => {
      const { [name]: _, ...others } = await this.readAll(folder);
      const all = sent ? { ...others, [name]: sent } : others;
      if (Object.keys(all).length) return folder.write(FILE_NAME, all);
      await folder.remove(FILE_NAME);
      return true;
    });
    this.lastWrite = written.catch(() => {});
    return written;
  }
}
