import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { uuid } from 'expo';
import * as SecureStore from 'expo-secure-store';

const SECRET_NAME = 'nuv.device';

let secret: Promise<string> | undefined;

async function readOrCreateSecret(): Promise<string> {
  // A busy store rejects. An empty result means that there is no secret, or that nobody will ever be able to read it
  // again.
  const stored = await SecureStore.getItemAsync(SECRET_NAME);
  if (stored) return stored;
  const created = uuid.v4() + uuid.v4();
  await SecureStore.setItemAsync(SECRET_NAME, created, {
    keychainAccessible: SecureStore.AFTER_FIRST_UNLOCK,
  });
  return created;
}

/**
 * Returns an encryption key for a purpose: always the same on this device, different on every other. Rejects if the
 * device's secret can't be read at the moment.
 */
export async function deriveDeviceKey(purpose: string): Promise<Uint8Array> {
  secret ??= readOrCreateSecret().catch(error => {
    secret = undefined;
    throw error;
  });
  return hmac(sha256, utf8ToBytes(await secret), utf8ToBytes(purpose));
}
