import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { uuid } from 'expo';
import * as SecureStore from 'expo-secure-store';

const SECRET_NAME = 'nuv.device';

let secret: Promise<string> | undefined;

async function readOrCreateSecret(): Promise<string> {
  // A store that is busy rejects. Nothing there means that there is none, or that nobody will ever read it again.
  const stored = await SecureStore.getItemAsync(SECRET_NAME);
  if (stored) return stored;
  const created = uuid.v4() + uuid.v4();
  await SecureStore.setItemAsync(SECRET_NAME, created, {
    keychainAccessible: SecureStore.AFTER_FIRST_UNLOCK,
  });
  return created;
}

/** A key for a purpose: always the same on this device, and another one on every other. Rejects when it can't be had now. */
export async function deriveDeviceKey(purpose: string): Promise<Uint8Array> {
  secret ??= readOrCreateSecret().catch(error => {
    secret = undefined;
    throw error;
  });
  return hmac(sha256, utf8ToBytes(await secret), utf8ToBytes(purpose));
}
