import { storage } from '@/platform/storage';
import { isSameCode } from './spelling';

/**
 * Returns under which name the device stores something that belongs to a user. `name` contains his login name as he has
 * typed it now. If nothing is stored under it, but something under another spelling of it, such as "SATIS" for "satis",
 * returns that one.
 */
export async function storageNameOfUser(name: string): Promise<string> {
  const names = await storage.keys();
  if (names.includes(name)) return name;
  return names.find(one => isSameCode(one, name)) ?? name;
}
