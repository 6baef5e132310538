import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { hmac } from '@noble/hashes/hmac.js';
import { pbkdf2Async } from '@noble/hashes/pbkdf2.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { data } from '@/core/data';

const ROUNDS = 20_000;
const NONCE = 24;

let known: { login: string; key: Promise<Uint8Array> } | undefined;

/** Made from what the user logs in with, so that nothing on the device opens what is sealed. */
function keyOf(login: string): Promise<Uint8Array> {
  if (known?.login !== login)
    known = { login, key: pbkdf2Async(sha256, login, 'unsaved', { c: ROUNDS, dkLen: 32 }) };
  return known.key;
}

const whoIs = () => [data.datalogin.uye_kodu.trim(), data.datalogin.user_name.trim()];

/** Text that only the same login can read again, on this device or after the app was killed. */
export class Seal {
  private readonly who = toText(whoIs());
  private login = '';

  /** After a logout the last state still has to be sealed, for the same user; a changed password counts at once. */
  private key(): Promise<Uint8Array> {
    const password = data.datalogin.password.trim();
    if (password && toText(whoIs()) === this.who) this.login = toText([...whoIs(), password]);
    return keyOf(this.login);
  }

  constructor() {
    // The key takes a while to make: whatever comes first shall not wait for it.
    void this.key();
  }

  async close(text: string): Promise<string> {
    const key = await this.key();
    const plain = utf8ToBytes(text);
    // From the text itself: phones bring no random numbers of their own, and no two texts share one.
    const nonce = hmac(sha256, key, plain).slice(0, NONCE);
    return bytesToHex(concatBytes(nonce, xchacha20poly1305(key, nonce).encrypt(plain)));
  }

  /** Undefined for what another password has sealed, or what is damaged. */
  async open(sealed: string): Promise<string | undefined> {
    const key = await this.key();
    try {
      const bytes = hexToBytes(sealed);
      const cipher = xchacha20poly1305(key, bytes.slice(0, NONCE));
      return new TextDecoder().decode(cipher.decrypt(bytes.slice(NONCE)));
    } catch {
      return undefined;
    }
  }
}

const toText = (parts: string[]) => JSON.stringify(parts);
