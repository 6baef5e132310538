import { pbkdf2Async } from '@noble/hashes/pbkdf2.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { data } from '@/core/data';
import { readStored, toJson } from '@/core/json';
import { claim } from '@/platform/claim';
import { storage } from '@/platform/storage';
import { decrypt, Seal } from './sealed';

/**
 * Earlier releases sealed what waits on the device by its user's login, as it was typed. Whoever has such a text can try
 * passwords on it: the device seals each once more, and leaves the password out where it fits.
 */
const OLD = 'unsaved.';
const TAKEN = 'earlier.';
const OPENED = '+';

const device = new Seal('earlier');

const keys = new Map<string, Promise<Uint8Array>>();
function keyOf(login: string): Promise<Uint8Array> {
  const key = keys.get(login) ?? pbkdf2Async(sha256, login, 'unsaved', { c: 20_000, dkLen: 32 });
  keys.set(login, key);
  return key;
}

async function openBy(login: readonly string[], text: string): Promise<string | undefined> {
  const key = await keyOf(toJson([...login, data.datalogin.password.trim()]));
  const isHex = text.length % 2 === 0 && /^[\da-f]+$/.test(text);
  return isHex ? decrypt(key, hexToBytes(text)) : undefined;
}

/** How people type one name. The member code is filled in by the device, from the last login. */
const spellings = (name: string): string[] => {
  const lower = name.toLowerCase();
  return [...new Set([name, lower, lower.charAt(0).toUpperCase() + lower.slice(1), name.toUpperCase()])];
};

const logins = (): [member: string, user: string][] => {
  const member = data.datalogin.uye_kodu.trim();
  const members = new Set([member, member.toLowerCase()]);
  return spellings(data.datalogin.user_name.trim()).flatMap(user =>
    [...members].map(one => [one, user] as [string, string]),
  );
};

/** A tab that still runs the earlier release goes on with its own. */
async function isFree(name: string): Promise<boolean> {
  const isIt = await claim.take(name);
  if (isIt) claim.release(name);
  return isIt;
}

async function takeOver(): Promise<void> {
  const free = new Map<string, boolean>();
  for (const name of await storage.keys()) {
    if (!name.startsWith(OLD)) continue;
    const record = name.split('.').slice(0, 3).join('.');
    for (const one of [name, record]) if (!free.has(one)) free.set(one, await isFree(one));
    const text = free.get(name) && free.get(record) && (await storage.get(name));
    if (!text) continue;
    let opened: string | undefined;
    for (const login of logins()) opened ??= await openBy(login, text);
    const sealed = await device.close(opened === undefined ? text : OPENED + opened);
    await storage.set(TAKEN + name.slice(OLD.length), sealed).then(
      () => storage.remove(name),
      () => {},
    );
  }
}

let taken: { login: number; over: Promise<void> } | undefined;

/** Once for each login, before its password can change. */
export function takeEarlier(): Promise<void> {
  const login = data.loginSerial;
  if (taken?.login !== login) taken = { login, over: takeOver() };
  return taken.over;
}

/**
 * Hands over what is left of one kind; `take` says whether it has found its new place. Answers the names of what this
 * login can't open: another password has sealed it.
 */
export async function bringEarlier(
  kind: string,
  take: (name: string, value: unknown) => Promise<boolean>,
): Promise<string[]> {
  await takeEarlier();
  // The head of a record comes last: it is there as a whole, or not yet.
  const names = (await storage.keys())
    .filter(name => name.startsWith(TAKEN))
    .sort()
    .reverse();
  const shut: string[] = [];
  for (const [member, user] of names.length ? logins() : []) {
    // They trimmed the kind, and that of a new document ends in blanks.
    const owner = toJson([member, String(data.firma_kodu), user, kind.trim()]);
    const place = `${TAKEN}${bytesToHex(sha256(utf8ToBytes(owner))).slice(0, 24)}.`;
    for (const name of names.filter(one => one.startsWith(place))) {
      const text = (await device.open((await storage.get(name)) ?? '')) ?? '';
      const isOpened = text.startsWith(OPENED);
      const value = readStored(isOpened ? text.slice(1) : await openBy([member, user], text));
      if (value === undefined) shut.push(name);
      else if (await take(name.slice(place.length), value)) await storage.remove(name);
    }
  }
  return shut;
}
