import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { inDatabase } from './database';

const SECRET = 'secret';

/** One that can be used and not read, where the browser has such: pages without a secure address get plain bytes. */
type Secret = CryptoKey | Uint8Array<ArrayBuffer>;
let secret: Promise<Secret> | undefined;

const known = () => inDatabase<Secret | undefined>(store => store.get(SECRET));
/** Of two tabs that begin at once, the first one's counts. */
const offer = (made: Secret) => inDatabase(store => store.add(made, SECRET)).catch(() => {});

async function readSecret(): Promise<Secret> {
  const before = await known();
  if (before) return before;
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  if (crypto.subtle)
    await offer(
      await crypto.subtle.importKey('raw', bytes, { name: 'HMAC', hash: 'SHA-256' }, false, ['sign']),
    );
  // Some browsers store no keys of this kind in a private window.
  if (!(await known())) await offer(bytes);
  const made = await known();
  if (!made) throw new Error('the browser stores nothing');
  return made;
}

export async function keyFor(purpose: string): Promise<Uint8Array> {
  secret ??= readSecret().catch(error => {
    secret = undefined;
    throw error;
  });
  const own = await secret;
  const text = utf8ToBytes(purpose) as Uint8Array<ArrayBuffer>;
  return own instanceof Uint8Array
    ? hmac(sha256, own, text)
    : new Uint8Array(await crypto.subtle.sign('HMAC', own, text));
}
