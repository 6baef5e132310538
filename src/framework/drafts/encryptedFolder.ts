import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { data } from '@/core/data';
import { formatCurrentTime } from '@/core/days';
import { parseStored, toJson } from '@/core/json';
import { normalizeSpelling } from '@/core/spelling';
import { wait } from '@/core/timeout';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { deriveDeviceKey } from '@/platform/deviceKey';
import { largeTexts } from '@/platform/largeTexts';
import { storage } from '@/platform/storage';
import { DeviceCipher } from './deviceCipher';

let lastStep: Promise<unknown> = Promise.resolve();
/** Runs a step after all earlier ones, so that the newest state is written last. */
function runInTurn<T>(step: () => Promise<T>): Promise<T> {
  const done = lastStep.then(step);
  lastStep = done.catch(() => {});
  return done;
}

/**
 * Format of everything stored here. Count it up if an earlier release's values can't be read any more, and take their
 * file out of `src/releases.test.ts`, which fails then: the user is told what he has lost.
 */
const FORMAT = 1;
/** Stands before each stored value. `about`: what the user knows the value by, and when it was stored. */
type FormatLabel = [format: number, about: string];

/**
 * A value that has a timestamp keeps it, and so its length: it can be marked as incomplete even if the device has no
 * room.
 */
const TIMESTAMP = /\d{4} \d\d:\d\d/;

/** Returns the label for a value, with the description in its `head` and a timestamp. */
function createLabel(value: unknown): FormatLabel {
  const about = (value as { head?: { about?: string } } | null)?.head?.about ?? '';
  return [FORMAT, TIMESTAMP.test(about) ? about : `${about}\n${formatCurrentTime()}`.trim()];
}

/** Divides a stored text into value and label. The first releases wrote no label; theirs has the present format. */
function splitLabel(text: string): [text: string, FormatLabel] {
  const end = text.indexOf('\n');
  return [text.slice(end + 1), parseStored<FormatLabel>(text.slice(0, Math.max(0, end))) ?? [FORMAT, '']];
}

const UNREADABLE_FORMAT = 'Cihazda saklanan girdileriniz artık okunamıyor. Kaydedilmemişse yeniden girin:';
/**
 * Notices that a value in another format can't be read, while they wait for the user. Each promise says whether the
 * value was deleted.
 */
const openNotices = new Map<string, Promise<boolean>>();

/** Longer texts, such as photos, are stored apart, so that they are written only once. */
const LARGE_TEXT_LENGTH = 50_000;
const TEXT_PIECES = /.{1,50000}/gsu;
/** Stands in a value for a large text, followed by its id. No keyboard writes this character. */
const PLACEHOLDER = '\u0002';
const PLACEHOLDERS = /"\\u0002(\w+)"/g;

/** A value as text, without its large texts. */
interface SplitValue {
  text: string;
  /** The large texts by their ids. */
  largeParts: ReadonlyMap<string, string>;
}
let serial = 0;

const largeTextName = (path: string, id: string) => `${path}-${id}`;
const largeTextNames = async (path: string): Promise<string[]> =>
  (await largeTexts.listNames()).filter(name => name.startsWith(largeTextName(path, '')));

/**
 * Deletes values from the device, with their large texts, without asking. `paths`: their names in the storage. Does
 * nothing for those that aren't there.
 */
async function removeWithLargeTexts(paths: readonly string[]): Promise<void> {
  for (const path of paths) {
    await storage.remove(path);
    for (const name of await largeTextNames(path)) await largeTexts.remove(name);
  }
}

const NO_KEY =
  'Cihazın korumalı alanı açılamadı: kaydedilmemiş veriler okunamıyor ve saklanamıyor. Uygulamayı yeniden başlatın.';
const MAX_TRIES = 3;

let deviceNamePromise: Promise<string | undefined> | undefined;

/**
 * Returns a part of all storage names that stands for the device's key, always the same on one device. What was
 * encrypted with another key has other names, and is never overwritten. Returns undefined, after telling the user, if
 * the key can't be read after three tries.
 */
const deviceName = (): Promise<string | undefined> => {
  deviceNamePromise ??= (async () => {
    for (let tries = 0; tries < MAX_TRIES; tries++) {
      const key = await deriveDeviceKey('name').catch(() => undefined);
      if (key) return bytesToHex(key).slice(0, 8);
      await wait(300);
    }
    appServices.showMessage(NO_KEY, 'Error');
    return undefined;
  })();
  return deviceNamePromise;
};

const DAMAGED = 'Cihazda saklanan bir kayıt bozulmuş, okunamıyor.';
const OTHER_KEY =
  'Bu cihazda kaydedilmemiş verileriniz var, ancak açılamıyor: parolanız başka bir yerde değiştirilmiş ya da cihaz yenilenmiş olabilir. Silinsin mi?';

const undecryptable = new Set<string>();

/**
 * Asks the user once, for all values that are found while the question is open, whether to delete those that this
 * device can't decrypt, and deletes them if he agrees. They stay if he says no or closes the question. Asks nothing for
 * an empty list.
 */
async function askToDeleteUndecryptable(names: readonly string[]): Promise<void> {
  const isAsked = undecryptable.size > 0;
  for (const name of names) undecryptable.add(name);
  if (isAsked || !undecryptable.size) return;
  const answer = await appServices.askUser('Uyarı!', OTHER_KEY, ['Sakla', 'Sil'], 'Warning');
  const all = [...undecryptable];
  undecryptable.clear();
  if (answer === 'Sil') await runInTurn(() => removeWithLargeTexts(all));
}

/** Returns company and user name in one spelling, as it is the same user however he has typed them. */
const normalizedUser = () => [data.datalogin.uye_kodu, data.datalogin.user_name].map(normalizeSpelling);

/** Folders that were searched for undecryptable values since the last login. */
const checkedPlaces = new Set<string>();

/**
 * Stores values of one kind on the device until the server has them: drafts, unsent messages. They survive logout and
 * updates. Only the same user of the same company can read them.
 */
export class EncryptedFolder {
  /** Begins all its names in the storage. */
  readonly namePrefix: string;
  private readonly user = toJson(normalizedUser());
  private readonly cipher = new DeviceCipher(this.user);
  /** Ids of the stored large texts, by the text. */
  private readonly largeTextIds = new Map<string, string>();

  /**
   * `description` says to the user what is stored here, if the values don't. `company`: "" for what belongs to the user
   * in all companies.
   */
  constructor(
    kind: string,
    private readonly description = '',
    company: number | '' = data.firma_kodu,
  ) {
    const owner = toJson([...normalizedUser(), String(company), kind]);
    this.namePrefix = `kept.${bytesToHex(sha256(utf8ToBytes(owner))).slice(0, 24)}.`;
  }

  /**
   * Runs a step after all earlier ones, and returns its result; `pathOf` gives the storage name of a value. If the
   * device's key can't be read, runs nothing, tells the user the first time, and returns `resultWithoutKey`.
   */
  private withPath<T>(
    resultWithoutKey: T,
    step: (pathOf: (name: string) => string) => Promise<T>,
  ): Promise<T> {
    return runInTurn(async () => {
      const device = await deviceName();
      if (!device) return resultWithoutKey;
      const pathOf = (name: string) => `${this.namePrefix}${device}.${name}`;
      await this.checkForUndecryptable(pathOf);
      return step(pathOf);
    });
  }

  /**
   * Once after each login, looks for values of this folder that the device can't decrypt, and asks the user whether to
   * delete them. Doesn't wait for his answer. Asks nothing if there are none.
   */
  private async checkForUndecryptable(pathOf: (name: string) => string): Promise<void> {
    const mine = `${this.namePrefix}${data.loginNumber}`;
    // After a logout nothing can be decrypted, and there is nobody to ask.
    if (checkedPlaces.has(mine) || !data.session_id || toJson(normalizedUser()) !== this.user) return;
    checkedPlaces.add(mine);
    const names = await storage.keys();
    const others = names.filter(name => name.startsWith(this.namePrefix) && !name.startsWith(pathOf('')));
    void askToDeleteUndecryptable(others);
  }

  /**
   * Returns the names of all stored values, as they were given to `write`. [] if there are none, or if the device's key
   * can't be read.
   */
  names = (): Promise<string[]> =>
    this.withPath<string[]>([], async pathOf => {
      const place = pathOf('');
      return (await storage.keys())
        .filter(name => name.startsWith(place))
        .map(name => name.slice(place.length));
    });

  /**
   * Reads a stored value from the device and decrypts it. Undefined if there is none, or if it can't be read; the user
   * is told only then. Large texts in it, such as photos, that can't be read are null.
   */
  read = <T>(name: string): Promise<T | undefined> =>
    this.withPath<T | undefined>(undefined, async pathOf => {
      const sealed = await storage.get(pathOf(name));
      const opened = sealed && (await this.cipher.decrypt(sealed));
      if (sealed && !opened) appServices.showMessage(DAMAGED, 'Warning');
      if (!opened) return undefined;
      const [text, [format, about]] = splitLabel(opened);
      if (format !== FORMAT) {
        this.showUnreadable(name, pathOf(name), sealed, about);
        return undefined;
      }
      const parts = new Map<string, string>();
      for (const [, no] of text.matchAll(PLACEHOLDERS)) {
        const part = await largeTexts.get(largeTextName(pathOf(name), no!));
        const content = part && (await this.decryptLarge(part));
        if (!content) continue;
        this.largeTextIds.set(content, no!);
        parts.set(no!, toJson(content));
      }
      return parseStored<T>(text.replace(PLACEHOLDERS, (_, no) => parts.get(no) ?? 'null'));
    });

  /**
   * For after `read`: undefined unless the value has the format of another release. Then a promise, true once the user
   * has read the notice and the value is deleted.
   */
  unreadableDeleted = (name: string): Promise<boolean> | undefined => openNotices.get(this.namePrefix + name);

  /**
   * Tells the user that a value in another release's format can't be read, and deletes it once he has pressed "Tamam".
   * Returns at once. A new value that was stored under the name meanwhile stays. Doesn't tell him twice at the same
   * time.
   */
  private showUnreadable(name: string, path: string, encrypted: string, about: string): void {
    if (this.unreadableDeleted(name)) return;
    const text = [translate._(UNREADABLE_FORMAT), translate._(this.description), about]
      .filter(Boolean)
      .join('\n');
    const notice = appServices.askUser('Uyarı!', text, ['Tamam'], 'Warning').then(answer =>
      runInTurn(async () => {
        openNotices.delete(this.namePrefix + name);
        const isRead = answer === 'Tamam' && (await storage.get(path)) === encrypted;
        if (isRead) await removeWithLargeTexts([path]);
        return isRead;
      }),
    );
    openNotices.set(this.namePrefix + name, notice);
  }

  /**
   * Returns a large text encrypted in pieces, with blanks between, because a whole photo would block a slow phone for a
   * second. Stores nothing.
   */
  private async encryptLarge(text: string): Promise<string> {
    const sealed: string[] = [];
    for (const [piece] of text.matchAll(TEXT_PIECES)) {
      sealed.push(await this.cipher.encrypt(piece));
      await new Promise(resolve => setTimeout(resolve));
    }
    return sealed.join(' ');
  }
  /** Returns the decrypted text; undefined if a piece is damaged. */
  private async decryptLarge(encrypted: string): Promise<string | undefined> {
    const pieces = await Promise.all(encrypted.split(' ').map(piece => this.cipher.decrypt(piece)));
    return pieces.includes(undefined) ? undefined : pieces.join('');
  }

  /**
   * Returns a value as text, with placeholders for texts of 50,000 characters and more, such as photos, and these by
   * their ids. Neither encrypts nor stores anything.
   */
  private splitLargeTexts(value: unknown): SplitValue {
    const largeParts = new Map<string, string>();
    const text = toJson(value, (_, one) => {
      if (typeof one !== 'string' || one.length < LARGE_TEXT_LENGTH) return one;
      const no = this.largeTextIds.get(one) ?? `${Date.now().toString(36)}${++serial}`;
      this.largeTextIds.set(one, no);
      largeParts.set(no, one);
      return PLACEHOLDER + no;
    });
    return { text: `${toJson(createLabel(value))}\n${text}`, largeParts };
  }

  /**
   * Encrypts a value with its large texts and stores it on the device, in place of the old one. Returns false, without
   * a message, if there is no room or storing fails.
   */
  private async tryToStore(path: string, { text, largeParts }: SplitValue): Promise<boolean> {
    try {
      const storedNames = this.largeTextIds.size ? await largeTextNames(path) : [];
      const neededNames = [...largeParts.keys()].map(no => largeTextName(path, no));
      for (const [no, one] of largeParts)
        if (!storedNames.includes(largeTextName(path, no)))
          await largeTexts.set(largeTextName(path, no), await this.encryptLarge(one));
      await storage.set(path, await this.cipher.encrypt(text));
      for (const name of storedNames) if (!neededNames.includes(name)) await largeTexts.remove(name);
      return true;
    } catch {
      return false;
    }
  }

  /**
   * Stores a value on the device in place of the old one. Of several `values` stores the first for which there is room.
   * Returns false, without a message, if none fits; the old one stays then.
   */
  write(name: string, ...values: unknown[]): Promise<boolean> {
    const all = values.map(value => this.splitLargeTexts(value));
    return this.withPath(false, async pathOf => {
      for (const one of all) if (await this.tryToStore(pathOf(name), one)) return true;
      return false;
    });
  }

  /** Deletes a stored value. Does nothing if there is none. */
  remove = (name: string): Promise<void> =>
    this.withPath<void>(undefined, pathOf => removeWithLargeTexts([pathOf(name)]).catch(() => {}));
}
