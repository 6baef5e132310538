import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { runInDatabase } from './browserDatabase';

const SECRET_NAME = 'secret';

/**
 * A key that can be used but not read. Plain bytes in pages without https, and where the browser can't store such keys.
 */
type Secret = CryptoKey | Uint8Array<ArrayBuffer>;
let secret: Promise<Secret> | undefined;

const readStoredSecret = () => runInDatabase<Secret | undefined>(store => store.get(SECRET_NAME));
/** Stores a secret, unless another tab has stored one in the meantime. */
const storeIfAbsent = (created: Secret) =>
  runInDatabase(store => store.add(created, SECRET_NAME)).catch(() => {});

async function readOrCreateSecret(): Promise<Secret> {
  const stored = await readStoredSecret();
  if (stored) return stored;
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  if (crypto.subtle)
    await storeIfAbsent(
      await crypto.subtle.importKey('raw', bytes, { name: 'HMAC', hash: 'SHA-256' }, false, ['sign']),
    );
  // Some browsers can't store such keys in a private window.
  if (!(await readStoredSecret())) await storeIfAbsent(bytes);
  const created = await readStoredSecret();
  if (!created) throw new Error('the browser stores nothing');
  return created;
}

/**
 * Returns an encryption key for a purpose: always the same in this browser, different in every other. Rejects if the
 * browser stores nothing.
 */
export async function deriveDeviceKey(purpose: string): Promise<Uint8Array> {
  secret ??= readOrCreateSecret().catch(error => {
    secret = undefined;
    throw error;
  });
  const currentSecret = await secret;
  const text = utf8ToBytes(purpose) as Uint8Array<ArrayBuffer>;
  return currentSecret instanceof Uint8Array
    ? hmac(sha256, currentSecret, text)
    : new Uint8Array(await crypto.subtle.sign('HMAC', currentSecret, text));
}
