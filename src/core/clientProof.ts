import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { appinfo } from './appinfo';

/** What only the server's own client can answer to the server's id. */
export const clientProof = (serverId: string): string =>
  bytesToHex(sha256(utf8ToBytes(appinfo.proofPrefix + serverId + appinfo.proofSuffix)));
