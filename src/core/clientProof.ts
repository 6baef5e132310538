import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { appinfo } from './appinfo';

/**
 * Returns the proof that the server expects from its own client: a hash of the server's id and two secrets of the
 * build.
 */
export const clientProof = (serverId: string): string =>
  bytesToHex(sha256(utf8ToBytes(appinfo.proofPrefix + serverId + appinfo.proofSuffix)));
