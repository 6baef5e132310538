import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import type { PendingRequest } from './sendOnce';

/** After so long a mark no longer counts, whatever has become of it. */
const LASTS = 31 * 24 * 60 * 60 * 1000;
const NAME = 'sent';

/**
 * What went out and hasn't been answered, of one kind of things that have no copy of their own on the device: it outlives
 * the app.
 */
export class Marks<S extends PendingRequest> {
  private writing: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly kind: string,
    private readonly what: string,
    private readonly lasts = LASTS,
  ) {}

  /** Each login has its own. */
  async all(folder = new EncryptedFolder(this.kind, this.what)): Promise<Record<string, S>> {
    const all = (await folder.read<Record<string, S>>(NAME)) ?? {};
    return Object.fromEntries(Object.entries(all).filter(([, { at }]) => Date.now() - at < this.lasts));
  }

  get = async (name: string): Promise<S | undefined> => (await this.all())[name];

  /** False: the device has no room for it. One after the other, as each writes all of them. */
  set(name: string, sent?: S): Promise<boolean> {
    const folder = new EncryptedFolder(this.kind, this.what);
    const written = this.writing.then(async () => {
      const { [name]: _, ...others } = await this.all(folder);
      const all = sent ? { ...others, [name]: sent } : others;
      if (Object.keys(all).length) return folder.write(NAME, all);
      await folder.remove(NAME);
      return true;
    });
    this.writing = written.catch(() => {});
    return written;
  }
}
