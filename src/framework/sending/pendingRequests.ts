import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import type { PendingRequest } from './sendOnce';

/** After so long a mark no longer counts, whatever has become of it. */
const MONTH_MS = 31 * 24 * 60 * 60 * 1000;
const FILE_NAME = 'sent';

/**
 * What went out and hasn't been answered, of one kind of things that have no copy of their own on the device: it outlives
 * the app.
 */
export class PendingRequests<S extends PendingRequest> {
  private lastWrite: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly kind: string,
    private readonly title: string,
    private readonly maxAge = MONTH_MS,
  ) {}

  /** Each login has its own. */
  async readAll(folder = new EncryptedFolder(this.kind, this.title)): Promise<Record<string, S>> {
    const all = (await folder.read<Record<string, S>>(FILE_NAME)) ?? {};
    return Object.fromEntries(Object.entries(all).filter(([, { at }]) => Date.now() - at < this.maxAge));
  }

  read = async (name: string): Promise<S | undefined> => (await this.readAll())[name];

  /** False: the device has no room for it. One after the other, as each writes all of them. */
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
