import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { uuid } from 'expo';
import * as SecureStore from 'expo-secure-store';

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

/** A key for a purpose: always the same on this device, and another one on every other. Rejects when it can't be had now. */
export async function keyFor(purpose: string): Promise<Uint8Array> {
  secret ??= readSecret().catch(error => {
    secret = undefined;
    throw error;
  });
  return hmac(sha256, utf8ToBytes(await secret), utf8ToBytes(purpose));
}
