import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { concatBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { fromBase64, toBase64 } from '@/platform/codePages';
import { deriveDeviceKey } from '@/platform/deviceKey';

const NONCE = 24;
let serial = 0;

function decryptBytes(key: Uint8Array, bytes: Uint8Array): string | undefined {
  try {
    const cipher = xchacha20poly1305(key, bytes.slice(0, NONCE));
    return new TextDecoder().decode(cipher.decrypt(bytes.slice(NONCE)));
  } catch {
    return undefined;
  }
}

/**
 * Text that only this device can open, for whom it was sealed. The password has no part in it: whoever got hold of the
 * text could try passwords on it, and a new password would lock its own user out.
 */
export class DeviceCipher {
  constructor(private readonly owner: string) {}

  async encrypt(text: string): Promise<string> {
    const key = await deriveDeviceKey(this.owner);
    // Phones bring no random numbers of their own; it need only be another one each time.
    const nonce = hmac(sha256, key, utf8ToBytes(`${Date.now()} ${++serial} ${Math.random()}`)).slice(
      0,
      NONCE,
    );
    return toBase64(concatBytes(nonce, xchacha20poly1305(key, nonce).encrypt(utf8ToBytes(text))));
  }

  /** Undefined for what is damaged. */
  async decrypt(encrypted: string): Promise<string | undefined> {
    const key = await deriveDeviceKey(this.owner);
    try {
      return decryptBytes(key, fromBase64(encrypted));
    } catch {
      return undefined;
    }
  }
}
