import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { data } from '@/core/data';
import { formatCurrentTime } from '@/core/days';
import { parseStored, toJson } from '@/core/json';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/io';
import { deriveDeviceKey } from '@/platform/deviceKey';
import { largeTexts } from '@/platform/largeTexts';
import { storage } from '@/platform/storage';
import { Seal } from './sealed';

/** Steps run one after the other: so the newest state is written last, and read. */
let last: Promise<unknown> = Promise.resolve();
function inTurn<T>(step: () => Promise<T>): Promise<T> {
  const done = last.then(step);
  last = done.catch(() => {});
  return done;
}

/**
 * The format of all that is kept. `src/releases.test.ts` fails as soon as copies of an earlier release don't come back, also
 * where only the name has changed under which they lie. Who can't have them read all the same counts this up, and takes their
 * file from the test: then people are told what they have lost.
 */
const FORMAT = 1;
/** Stands in the line before a copy, in whichever format that is. `about`: by what its user knows it again, and from when. */
type Label = [format: number, about: string];

/** A copy that is only marked keeps its moment, and so its length: where there is no room, the mark must still have some. */
const MOMENT = /\d{4} \d\d:\d\d/;

function labelOf(value: unknown): Label {
  const about = (value as { head?: { about?: string } } | null)?.head?.about ?? '';
  return [FORMAT, MOMENT.test(about) ? about : `${about}\n${formatCurrentTime()}`.trim()];
}

/** The first copies had no label. */
function unlabelled(text: string): [text: string, Label] {
  const end = text.indexOf('\n');
  return [text.slice(end + 1), parseStored<Label>(text.slice(0, Math.max(0, end))) ?? [FORMAT, '']];
}

const LOST = 'Cihazda saklanan girdileriniz artık okunamıyor. Kaydedilmemişse yeniden girin:';
/** Copies in another format, until their user has read what they were. */
const lost = new Map<string, Promise<boolean>>();

/**
 * Texts longer than this, such as photos, are stored apart: so they are written once, however often the rest changes.
 */
const LARGE = 50_000;
const PIECE = /.{1,50000}/gsu;
/** Marks the place of a large text, followed by its number. No keyboard writes this character. */
const MARK = '\u0002';
const MARKED = /"\\u0002(\w+)"/g;

interface Split {
  text: string;
  /** By their numbers. */
  large: ReadonlyMap<string, string>;
}
let serial = 0;

const largeName = (path: string, no: string) => `${path}-${no}`;
const largeNames = async (path: string): Promise<string[]> =>
  (await largeTexts.listNames()).filter(name => name.startsWith(largeName(path, '')));

async function removeAll(paths: readonly string[]): Promise<void> {
  for (const path of paths) {
    await storage.remove(path);
    for (const name of await largeNames(path)) await largeTexts.remove(name);
  }
}

const NO_KEY =
  'Cihazın korumalı alanı açılamadı: kaydedilmemiş veriler okunamıyor ve saklanamıyor. Uygulamayı yeniden başlatın.';
const TRIES = 3;

let device: Promise<string | undefined> | undefined;

/**
 * Part of the names under which this device stores. What another device has sealed, or this one before it lost its
 * key, has another name and so is never overwritten.
 */
const deviceName = (): Promise<string | undefined> => {
  device ??= (async () => {
    for (let tries = 0; tries < TRIES; tries++) {
      const key = await deriveDeviceKey('name').catch(() => undefined);
      if (key) return bytesToHex(key).slice(0, 8);
      await new Promise(resolve => setTimeout(resolve, 300));
    }
    appServices.showMessage(NO_KEY, 'Error');
    return undefined;
  })();
  return device;
};

const DAMAGED = 'Cihazda saklanan bir kayıt bozulmuş, okunamıyor.';
const SHUT =
  'Bu cihazda kaydedilmemiş verileriniz var, ancak açılamıyor: parolanız başka bir yerde değiştirilmiş ya da cihaz yenilenmiş olabilir. Silinsin mi?';

const shut = new Set<string>();

/** Asks the user whether to delete what this device can't open. Until he agrees it stays. */
async function tellShut(names: readonly string[]): Promise<void> {
  const isAsked = shut.size > 0;
  for (const name of names) shut.add(name);
  if (isAsked || !shut.size) return;
  const answer = await appServices.askUser('Uyarı!', SHUT, ['Sakla', 'Sil'], 'Warning');
  const all = [...shut];
  shut.clear();
  if (answer === 'Sil') await inTurn(() => removeAll(all));
}

/** With capitals or without, it is the same user of the same company; "ayse" and "ayşe" can be two. */
const user = () =>
  [data.datalogin.uye_kodu, data.datalogin.user_name].map(name =>
    name.trim().replace(/[İIı]/g, 'i').toLowerCase(),
  );

/** Places that were looked through in this login. */
const seen = new Set<string>();

/**
 * Keeps on the device what the server doesn't have yet, of one kind. It outlives the app and the login. Only the same
 * user of the same company can read it, or see what it is.
 */
export class Folder {
  readonly place: string;
  private readonly user = toJson(user());
  private readonly seal = new Seal(this.user);
  /** The large texts that are stored, by what they say. */
  private readonly large = new Map<string, string>();

  /**
   * @param what lies there, in its user's words, where it doesn't say so itself
   * @param company none for what its user has in all of them
   */
  constructor(
    kind: string,
    private readonly what = '',
    company: number | '' = data.firma_kodu,
  ) {
    const owner = toJson([...user(), String(company), kind]);
    this.place = `kept.${bytesToHex(sha256(utf8ToBytes(owner))).slice(0, 24)}.`;
  }

  /**
   * Runs a step when the earlier ones are done; `path` gives the name in the storage. Without the device's key
   * nothing is read or written.
   */
  private at<T>(otherwise: T, step: (path: (name: string) => string) => Promise<T>): Promise<T> {
    return inTurn(async () => {
      const device = await deviceName();
      if (!device) return otherwise;
      const path = (name: string) => `${this.place}${device}.${name}`;
      await this.lookThrough(path);
      return step(path);
    });
  }

  private async lookThrough(path: (name: string) => string): Promise<void> {
    const mine = `${this.place}${data.loginNumber}`;
    // After a logout nothing can be opened, and there is nobody to ask.
    if (seen.has(mine) || !data.datalogin.password || toJson(user()) !== this.user) return;
    seen.add(mine);
    const names = await storage.keys();
    const others = names.filter(name => name.startsWith(this.place) && !name.startsWith(path('')));
    void tellShut(others);
  }

  names = (): Promise<string[]> =>
    this.at<string[]>([], async path => {
      const place = path('');
      return (await storage.keys())
        .filter(name => name.startsWith(place))
        .map(name => name.slice(place.length));
    });

  read = <T>(name: string): Promise<T | undefined> =>
    this.at<T | undefined>(undefined, async path => {
      const sealed = await storage.get(path(name));
      const opened = sealed && (await this.seal.open(sealed));
      if (sealed && !opened) appServices.showMessage(DAMAGED, 'Warning');
      if (!opened) return undefined;
      const [text, [format, about]] = unlabelled(opened);
      if (format !== FORMAT) {
        this.tellLost(name, path(name), sealed, about);
        return undefined;
      }
      const parts = new Map<string, string>();
      for (const [, no] of text.matchAll(MARKED)) {
        const part = await largeTexts.get(largeName(path(name), no!));
        const content = part && (await this.openLarge(part));
        if (!content) continue;
        this.large.set(content, no!);
        parts.set(no!, toJson(content));
      }
      return parseStored<T>(text.replace(MARKED, (_, no) => parts.get(no) ?? 'null'));
    });

  /** For whoever has just read: set where it was a copy in another format. Answers whether that is gone. */
  lost = (name: string): Promise<boolean> | undefined => lost.get(this.place + name);

  /** It goes once its user has read of it. What was written in its place since stays. */
  private tellLost(name: string, path: string, sealed: string, about: string): void {
    if (this.lost(name)) return;
    const text = [translate._(LOST), translate._(this.what), about].filter(Boolean).join('\n');
    const goes = appServices.askUser('Uyarı!', text, ['Tamam'], 'Warning').then(answer =>
      inTurn(async () => {
        lost.delete(this.place + name);
        const isRead = answer === 'Tamam' && (await storage.get(path)) === sealed;
        if (isRead) await removeAll([path]);
        return isRead;
      }),
    );
    lost.set(this.place + name, goes);
  }

  /** Seals a large text in pieces: on a slow phone a whole photo would block the screen for a second. */
  private async closeLarge(text: string): Promise<string> {
    const sealed: string[] = [];
    for (const [piece] of text.matchAll(PIECE)) {
      sealed.push(await this.seal.close(piece));
      await new Promise(resolve => setTimeout(resolve));
    }
    return sealed.join(' ');
  }
  private async openLarge(sealed: string): Promise<string | undefined> {
    const pieces = await Promise.all(sealed.split(' ').map(piece => this.seal.open(piece)));
    return pieces.includes(undefined) ? undefined : pieces.join('');
  }

  private split(value: unknown): Split {
    const large = new Map<string, string>();
    const text = toJson(value, (_, one) => {
      if (typeof one !== 'string' || one.length < LARGE) return one;
      const no = this.large.get(one) ?? `${Date.now().toString(36)}${++serial}`;
      this.large.set(one, no);
      large.set(no, one);
      return MARK + no;
    });
    return { text: `${toJson(labelOf(value))}\n${text}`, large };
  }

  private async store(path: string, { text, large }: Split): Promise<boolean> {
    try {
      const there = this.large.size ? await largeNames(path) : [];
      const wanted = [...large.keys()].map(no => largeName(path, no));
      for (const [no, one] of large)
        if (!there.includes(largeName(path, no)))
          await largeTexts.set(largeName(path, no), await this.closeLarge(one));
      await storage.set(path, await this.seal.close(text));
      for (const name of there) if (!wanted.includes(name)) await largeTexts.remove(name);
      return true;
    } catch {
      return false;
    }
  }

  /** Writes the first of these values that the device has room for; false: there is room for none. */
  write(name: string, ...values: unknown[]): Promise<boolean> {
    const all = values.map(value => this.split(value));
    return this.at(false, async path => {
      for (const one of all) if (await this.store(path(name), one)) return true;
      return false;
    });
  }

  remove = (name: string): Promise<void> =>
    this.at<void>(undefined, path => removeAll([path(name)]).catch(() => {}));
}
