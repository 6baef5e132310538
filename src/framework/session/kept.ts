import { data } from '@/core/data';
import { readStored, toJson } from '@/core/json';
import { claim } from '@/platform/claim';
import { storage } from '@/platform/storage';
import { loginText, seal, unseal } from './sealed';

const placeOf = (area: string, name: string) =>
  [area, data.uye_kodu, data.firma_kodu, data.user_name, name].map(one => String(one).trim()).join('.');

async function readFrom<T>(place: string): Promise<T | undefined> {
  const text = await storage.get(place);
  return text ? readStored<T>(await unseal(text)) : undefined;
}

/** One after the other: the newest state is the one that stays. A device without room keeps nothing. */
let writing = Promise.resolve();
function inTurn(write: () => Promise<void>): Promise<void> {
  writing = writing.then(write).catch(() => {});
  return writing;
}

/** What the server hasn't heard of yet. It outlives the app, and nobody but the same user can read it. */
export const keptIn = (area: string) => ({
  read: <T>(name: string): Promise<T | undefined> => readFrom<T>(placeOf(area, name)),
  write(name: string, value: unknown): Promise<void> {
    const place = placeOf(area, name);
    const login = loginText();
    return inTurn(async () => storage.set(place, await seal(toJson(value), login)));
  },
  remove(name: string): Promise<void> {
    const place = placeOf(area, name);
    return inTurn(() => storage.remove(place));
  },
  /** All that begins so; what comes after the beginning. */
  async names(start: string): Promise<string[]> {
    await writing;
    const place = placeOf(area, start);
    return (await storage.keys()).filter(key => key.startsWith(place)).map(key => key.slice(place.length));
  },
});

/** Copies whose screen is gone, and whose last call is still on its way. */
const closing = new Map<string, Promise<void>>();

/** The newest state of work that goes on, for when the app is killed. One screen has it at a time. */
export class Backup<T> {
  private readonly place: string;
  private readonly login = loginText();
  private opening?: Promise<T | undefined>;
  private isOpen = false;
  private isWritten = true;
  private next?: () => T | undefined;
  private writing?: Promise<void>;

  constructor(area: string, name: string) {
    this.place = placeOf(area, name);
  }

  /** What was left the last time. */
  open(): Promise<T | undefined> {
    this.opening ??= this.take();
    return this.opening;
  }

  private async take(): Promise<T | undefined> {
    await closing.get(this.place);
    this.isOpen = await claim.take(this.place);
    // The key takes a while to make: the first code shall not wait for it.
    void seal('', this.login);
    return this.isOpen ? readFrom<T>(this.place) : undefined;
  }

  /** False where there is no room, or where another tab has the same work open. */
  get isKept(): boolean {
    return this.isOpen && this.isWritten;
  }

  /** Undefined: there is nothing to keep any more. */
  keep(read: () => T | undefined): void {
    if (!this.isOpen) return;
    this.next = read;
    this.writing ??= this.writeAll();
  }

  private async writeAll(): Promise<void> {
    while (this.next) {
      const value = this.next();
      this.next = undefined;
      this.isWritten = await this.write(value).then(
        () => true,
        () => false,
      );
    }
    this.writing = undefined;
  }

  private async write(value: T | undefined): Promise<void> {
    if (value === undefined) return storage.remove(this.place);
    return storage.set(this.place, await seal(toJson(value), this.login));
  }

  /** Until the newest state is written. */
  settled = async (): Promise<void> => this.writing;

  /** Whoever comes next can take it up, once `last` has been done. */
  close(last: Promise<unknown>): void {
    const free = async () => {
      await this.opening;
      await last;
      await this.writing;
      if (this.isOpen) claim.release(this.place);
      this.isOpen = false;
    };
    closing.set(this.place, free());
  }
}
