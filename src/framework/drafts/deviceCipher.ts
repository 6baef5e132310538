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
 * Encrypts texts for one owner with a key that never leaves the device. The password isn't part of the key: otherwise
 * passwords could be tried on a stolen text, and a new one would lock its user out. Both functions fail with an error
 * if the device's protected storage can't be read at the moment.
 */
export class DeviceCipher {
  constructor(private readonly owner: string) {}

  /** Returns the encrypted text, which is different each time. Only this device can decrypt it, for the same owner. */
  async encrypt(text: string): Promise<string> {
    const key = await deriveDeviceKey(this.owner);
    // Made without a random generator, which phones lack. A nonce only has to be different each time.
    const nonce = hmac(sha256, key, utf8ToBytes(`${Date.now()} ${++serial} ${Math.random()}`)).slice(
      0,
      NONCE,
    );
    return toBase64(concatBytes(nonce, xchacha20poly1305(key, nonce).encrypt(utf8ToBytes(text))));
  }

  /**
   * Returns the decrypted text; undefined if it is damaged, or was encrypted for another owner or on another device.
   */
  async decrypt(encrypted: string): Promise<string | undefined> {
    const key = await deriveDeviceKey(this.owner);
    try {
      return decryptBytes(key, fromBase64(encrypted));
    } catch {
      return undefined;
    }
  }
}
