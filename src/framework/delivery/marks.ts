import { Folder } from '../kept/folder';
import type { Sent } from './deliver';

/** Tomorrow the same is done again, and is another one. */
const LASTS = 12 * 60 * 60 * 1000;
const NAME = 'sent';

/**
 * What went out and hasn't been answered, of one kind of things that have no copy of their own on the device: it outlives
 * the app.
 */
export class Marks<S extends Sent> {
  constructor(
    private readonly kind: string,
    private readonly lasts = LASTS,
  ) {}

  /** Each login has its own. */
  private get folder(): Folder {
    return new Folder(this.kind);
  }

  async all(): Promise<Record<string, S>> {
    const all = (await this.folder.read<Record<string, S>>(NAME)) ?? {};
    return Object.fromEntries(Object.entries(all).filter(([, { at }]) => Date.now() - at < this.lasts));
  }

  get = async (name: string): Promise<S | undefined> => (await this.all())[name];

  /** False: the device has no room for it. */
  async set(name: string, sent?: S): Promise<boolean> {
    const { [name]: _, ...others } = await this.all();
    const all = sent ? { ...others, [name]: sent } : others;
    if (Object.keys(all).length) return this.folder.write(NAME, all);
    await this.folder.remove(NAME);
    return true;
  }
}
