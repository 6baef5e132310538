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
  constructor(private readonly kind: string) {}

  /** Each login has its own. */
  private get folder(): Folder {
    return new Folder(this.kind);
  }

  async all(): Promise<Record<string, S>> {
    const all = (await this.folder.read<Record<string, S>>(NAME)) ?? {};
    return Object.fromEntries(Object.entries(all).filter(([, { at }]) => Date.now() - at < LASTS));
  }

  get = async (name: string): Promise<S | undefined> => (await this.all())[name];

  async set(name: string, sent?: S): Promise<void> {
    const { [name]: _, ...others } = await this.all();
    const all = sent ? { ...others, [name]: sent } : others;
    await (Object.keys(all).length ? this.folder.write(NAME, all) : this.folder.remove(NAME));
  }
}
