import type { SifType } from '@/core/documentKinds';
import { type Key, sameKey } from '@/core/keys';
import { Draft } from './draft';
import type { DraftInfo } from './offerDrafts';

/**
 * Returns the name under which the device stores drafts of documents. New ones of the same kind share it, changes to a
 * stored document (`storedKey`) have their own. With other names, nobody would find his drafts after an update.
 */
export const documentDraftKind = (
  type: SifType,
  turu: string,
  { isCashInvoice = false, storedKey = '' as Key } = {},
): string => [type, turu, isCashInvoice, storedKey].join(' ');

/**
 * Returns the new sales orders that the user has begun and not saved, of one account or, without `accountKey`, of all:
 * "Yılmaz Ltd", and below it "3 kalem · 17:30". One that was sent without an answer is among them. All stay on the
 * device.
 */
export async function findUnsavedOrders(accountKey?: Key): Promise<string[]> {
  const found = await Draft.findUnused<DraftInfo & { account?: string }>(documentDraftKind('SIP', '2'));
  for (const { draft } of found) draft.release();
  return found
    .filter(({ head }) => head.about && (accountKey === undefined || sameKey(head.account, accountKey)))
    .map(({ head }) => head.about);
}
