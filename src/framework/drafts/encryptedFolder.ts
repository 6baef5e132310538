import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { data } from '@/core/data';
import { formatCurrentTime } from '@/core/days';
import { parseStored, toJson } from '@/core/json';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { deriveDeviceKey } from '@/platform/deviceKey';
import { largeTexts } from '@/platform/largeTexts';
import { storage } from '@/platform/storage';
import { DeviceCipher } from './deviceCipher';

/** Steps run one after the other: so the newest state is written last, and read. */
let lastStep: Promise<unknown> = Promise.resolve();
function runInTurn<T>(step: () => Promise<T>): Promise<T> {
  const done = lastStep.then(step);
  lastStep = done.catch(() => {});
  return done;
}

/**
 * The format of all that is kept. `src/releases.test.ts` fails as soon as copies of an earlier release don't come back, also
 * where only the name has changed under which they lie. Who can't have them read all the same counts this up, and takes their
 * file from the test: then people are told what they have lost.
 */
const FORMAT = 1;
/** Stands in the line before a copy, in whichever format that is. `about`: by what its user knows it again, and from when. */
type FormatLabel = [format: number, about: string];

/** A copy that is only marked keeps its moment, and so its length: where there is no room, the mark must still have some. */
const TIMESTAMP = /\d{4} \d\d:\d\d/;

function createLabel(value: unknown): FormatLabel {
  const about = (value as { head?: { about?: string } } | null)?.head?.about ?? '';
  return [FORMAT, TIMESTAMP.test(about) ? about : `${about}\n${formatCurrentTime()}`.trim()];
}

/** The first copies had no label. */
function splitLabel(text: string): [text: string, FormatLabel] {
  const end = text.indexOf('\n');
  return [text.slice(end + 1), parseStored<FormatLabel>(text.slice(0, Math.max(0, end))) ?? [FORMAT, '']];
}

const UNREADABLE_FORMAT = 'Cihazda saklanan girdileriniz artık okunamıyor. Kaydedilmemişse yeniden girin:';
/** Copies in another format, until their user has read what they were. */
const openNotices = new Map<string, Promise<boolean>>();

/**
 * Texts longer than this, such as photos, are stored apart: so they are written once, however often the rest changes.
 */
const LARGE_TEXT_LENGTH = 50_000;
const TEXT_PIECES = /.{1,50000}/gsu;
/** Marks the place of a large text, followed by its number. No keyboard writes this character. */
const PLACEHOLDER = '\u0002';
const PLACEHOLDERS = /"\\u0002(\w+)"/g;

interface SplitValue {
  text: string;
  /** By their numbers. */
  largeParts: ReadonlyMap<string, string>;
}
let serial = 0;

const largeTextName = (path: string, id: string) => `${path}-${id}`;
const largeTextNames = async (path: string): Promise<string[]> =>
  (await largeTexts.listNames()).filter(name => name.startsWith(largeTextName(path, '')));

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
 * Part of the names under which this device stores. What another device has sealed, or this one before it lost its
 * key, has another name and so is never overwritten.
 */
const deviceName = (): Promise<string | undefined> => {
  deviceNamePromise ??= (async () => {
    for (let tries = 0; tries < MAX_TRIES; tries++) {
      const key = await deriveDeviceKey('name').catch(() => undefined);
      if (key) return bytesToHex(key).slice(0, 8);
      await new Promise(resolve => setTimeout(resolve, 300));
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

/** Asks the user whether to delete what this device can't open. Until he agrees it stays. */
async function askToDeleteUndecryptable(names: readonly string[]): Promise<void> {
  const isAsked = undecryptable.size > 0;
  for (const name of names) undecryptable.add(name);
  if (isAsked || !undecryptable.size) return;
  const answer = await appServices.askUser('Uyarı!', OTHER_KEY, ['Sakla', 'Sil'], 'Warning');
  const all = [...undecryptable];
  undecryptable.clear();
  if (answer === 'Sil') await runInTurn(() => removeWithLargeTexts(all));
}

/** With capitals or without, it is the same user of the same company; "ayse" and "ayşe" can be two. */
const normalizedUser = () =>
  [data.datalogin.uye_kodu, data.datalogin.user_name].map(name =>
    name.trim().replace(/[İIı]/g, 'i').toLowerCase(),
  );

/** Places that were looked through in this login. */
const checkedPlaces = new Set<string>();

/**
 * Keeps on the device what the server doesn't have yet, of one kind. It outlives the app and the login. Only the same
 * user of the same company can read it, or see what it is.
 */
export class EncryptedFolder {
  readonly namePrefix: string;
  private readonly user = toJson(normalizedUser());
  private readonly cipher = new DeviceCipher(this.user);
  /** The large texts that are stored, by what they say. */
  private readonly largeTextIds = new Map<string, string>();

  /**
   * @param description lies there, in its user's words, where it doesn't say so itself
   * @param company none for what its user has in all of them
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
   * Runs a step when the earlier ones are done; `path` gives the name in the storage. Without the device's key
   * nothing is read or written.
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

  private async checkForUndecryptable(pathOf: (name: string) => string): Promise<void> {
    const mine = `${this.namePrefix}${data.loginNumber}`;
    // After a logout nothing can be opened, and there is nobody to ask.
    if (checkedPlaces.has(mine) || !data.datalogin.password || toJson(normalizedUser()) !== this.user) return;
    checkedPlaces.add(mine);
    const names = await storage.keys();
    const others = names.filter(name => name.startsWith(this.namePrefix) && !name.startsWith(pathOf('')));
    void askToDeleteUndecryptable(others);
  }

  names = (): Promise<string[]> =>
    this.withPath<string[]>([], async pathOf => {
      const place = pathOf('');
      return (await storage.keys())
        .filter(name => name.startsWith(place))
        .map(name => name.slice(place.length));
    });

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

  /** For whoever has just read: set where it was a copy in another format. Answers whether that is gone. */
  unreadableDeleted = (name: string): Promise<boolean> | undefined => openNotices.get(this.namePrefix + name);

  /** It goes once its user has read of it. What was written in its place since stays. */
  private showUnreadable(name: string, path: string, encrypted: string, about: string): void {
    if (this.unreadableDeleted(name)) return;
    const text = [translate._(UNREADABLE_FORMAT), translate._(this.description), about]
      .filter(Boolean)
      .join('\n');
    const goes = appServices.askUser('Uyarı!', text, ['Tamam'], 'Warning').then(answer =>
      runInTurn(async () => {
        openNotices.delete(this.namePrefix + name);
        const isRead = answer === 'Tamam' && (await storage.get(path)) === encrypted;
        if (isRead) await removeWithLargeTexts([path]);
        return isRead;
      }),
    );
    openNotices.set(this.namePrefix + name, goes);
  }

  /** Seals a large text in pieces: on a slow phone a whole photo would block the screen for a second. */
  private async encryptLarge(text: string): Promise<string> {
    const sealed: string[] = [];
    for (const [piece] of text.matchAll(TEXT_PIECES)) {
      sealed.push(await this.cipher.encrypt(piece));
      await new Promise(resolve => setTimeout(resolve));
    }
    return sealed.join(' ');
  }
  private async decryptLarge(encrypted: string): Promise<string | undefined> {
    const pieces = await Promise.all(encrypted.split(' ').map(piece => this.cipher.decrypt(piece)));
    return pieces.includes(undefined) ? undefined : pieces.join('');
  }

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

  private async tryToStore(path: string, { text, largeParts }: SplitValue): Promise<boolean> {
    try {
      const there = this.largeTextIds.size ? await largeTextNames(path) : [];
      const wanted = [...largeParts.keys()].map(no => largeTextName(path, no));
      for (const [no, one] of largeParts)
        if (!there.includes(largeTextName(path, no)))
          await largeTexts.set(largeTextName(path, no), await this.encryptLarge(one));
      await storage.set(path, await this.cipher.encrypt(text));
      for (const name of there) if (!wanted.includes(name)) await largeTexts.remove(name);
      return true;
    } catch {
      return false;
    }
  }

  /** Writes the first of these values that the device has room for; false: there is room for none. */
  write(name: string, ...values: unknown[]): Promise<boolean> {
    const all = values.map(value => this.splitLargeTexts(value));
    return this.withPath(false, async pathOf => {
      for (const one of all) if (await this.tryToStore(pathOf(name), one)) return true;
      return false;
    });
  }

  remove = (name: string): Promise<void> =>
    this.withPath<void>(undefined, pathOf => removeWithLargeTexts([pathOf(name)]).catch(() => {}));
}
