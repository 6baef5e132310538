import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { uuid } from 'expo';
import * as SecureStore from 'expo-secure-store';

const PASSWORD = 'nuv.password';
const SESSION = 'nuv.session';
const SECRET = 'nuv.device';

let secret: Promise<string> | undefined;

async function readSecret(): Promise<string> {
  // A store that is busy rejects. Nothing there means that there is none, or that nobody will ever read it again.
  const known = await SecureStore.getItemAsync(SECRET);
  if (known) return known;
  const made = uuid.v4() + uuid.v4();
  await SecureStore.setItemAsync(SECRET, made, { keychainAccessible: SecureStore.AFTER_FIRST_UNLOCK });
  return made;
}

/** The device's protected store. */
export const credentials = {
  /** The remembered password. */
  async get(): Promise<string | undefined> {
    try {
      return (await SecureStore.getItemAsync(PASSWORD)) ?? undefined;
    } catch {
      return undefined;
    }
  },
  set: (password: string): Promise<void> => SecureStore.setItemAsync(PASSWORD, password),
  remove: (): Promise<void> => SecureStore.deleteItemAsync(PASSWORD),

  /** The latest session, for the app that is started after this one was killed. */
  session: {
    get: (): Promise<string | null> => SecureStore.getItemAsync(SESSION),
    set: (text: string): Promise<void> => SecureStore.setItemAsync(SESSION, text),
    /** Its user has left. Here nobody else can read it. */
    hide(): void {},
  },

  /** A key for a purpose: always the same on this device, and another one on every other. Rejects when it can't be had now. */
  async keyFor(purpose: string): Promise<Uint8Array> {
    secret ??= readSecret().catch(error => {
      secret = undefined;
      throw error;
    });
    return hmac(sha256, utf8ToBytes(await secret), utf8ToBytes(purpose));
  },
};
