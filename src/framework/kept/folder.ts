import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { data } from '@/core/data';
import { readStored, toJson } from '@/core/json';
import { storage } from '@/platform/storage';
import { Seal } from './sealed';

/** One after the other: the newest state is the one that stays, and the one that is read. */
let last: Promise<unknown> = Promise.resolve();
function inTurn<T>(step: () => Promise<T>): Promise<T> {
  const turn = last.then(step);
  last = turn.catch(() => {});
  return turn;
}

/**
 * What the server hasn't heard of yet, of one kind. It outlives the app and the login. Nobody but the same user of the
 * same company can read it, or tell what it is.
 */
export class Folder {
  readonly place: string;
  private readonly seal = new Seal();

  constructor(kind: string) {
    const { uye_kodu, user_name } = data.datalogin;
    const owner = [uye_kodu, data.firma_kodu, user_name, kind].map(one => String(one).trim());
    this.place = `unsaved.${bytesToHex(sha256(utf8ToBytes(toJson(owner)))).slice(0, 24)}.`;
  }

  names = (): Promise<string[]> =>
    inTurn(async () =>
      (await storage.keys())
        .filter(name => name.startsWith(this.place))
        .map(name => name.slice(this.place.length)),
    );

  read = <T>(name: string): Promise<T | undefined> =>
    inTurn(async () => {
      const text = await storage.get(this.place + name);
      return text ? readStored<T>(await this.seal.open(text)) : undefined;
    });

  /** False: the device has no room for it. */
  write(name: string, value: unknown): Promise<boolean> {
    const text = toJson(value);
    return inTurn(async () => {
      const sealed = await this.seal.close(text);
      return storage.set(this.place + name, sealed).then(
        () => true,
        () => false,
      );
    });
  }

  remove = (name: string): Promise<void> => inTurn(() => storage.remove(this.place + name).catch(() => {}));
}
