/** Scanned codes that aren't in the record yet when it is saved. None is left out unless the user agrees, and none is added twice. */

import { methods } from '@/core/methods';
import { formatNumber } from '@/core/numbers';
import { isDoneWithin } from '@/core/timeout';
import { translate } from '@/core/translate';
import { checkConnection, resultOf } from '@/core/webservice';
import { codeTextOf, type QueuedCode } from '@/framework/barcode/scanQueue';
import { isUnanswered } from '@/framework/barcode/sendCodesOnce';
import type { Row } from './editingSession';
import type { ScannableRecord } from './scanLog';

const SAVE_WITHOUT = 'Onlarsız Kaydet';
const ADD_NOW = 'Şimdi Ekle';
/** How long the user waits at most until he is asked. */
const MAX_READ_MS = 3000;

type RecordBeingSaved = ScannableRecord & {
  missingCodesText: string;
  lateCodesText: string;
  /** While the record is being rebuilt in a new session codes have to wait. */
  rebuilder: { underWay?: Promise<unknown> };
  waitForEntries(): Promise<void>;
};

/** Returns the text that these products are missing in the record. */
const missingCodesMessage = ({ missingCodesText }: RecordBeingSaved, goods: string[]): string =>
  [translate._(missingCodesText), ...goods].join('\n');

/**
 * Asks the server for the product of a scanned code, and returns "Elma (8690…)", as the user doesn't know it by its
 * code. Returns only the code if there is no such product, or no answer within five seconds. Shows nothing.
 */
async function fetchProductName({ context }: RecordBeingSaved, { entry }: QueuedCode): Promise<string> {
  const code = String(entry.no ?? entry.start);
  const args = { barkodtipi: 'BARKOD', barkodlist: [code] };
  const found = await context.app.callServer<Row[]>(methods.barkodOku, args, { silent: true, ms: 5000 });
  const name = resultOf(found)?.[0]?.stokkart?.aciklama;
  return name ? `${name} (${code})` : code;
}

/**
 * Takes codes that turned out to be in the record out of the queue, so that they aren't sent again. Before that sends
 * the quantities that the user has typed for them, and waits for the answers. Leaves the queue paused.
 */
async function completeFoundCodes(
  { scanQueue }: ScannableRecord,
  found: readonly QueuedCode[],
): Promise<void> {
  for (const { id, unsent } of found) if (unsent) scanQueue.retry(id);
  scanQueue.resume();
  await scanQueue.waitUntilSent();
  scanQueue.pause();
  for (const { id } of found) scanQueue.remove(id);
}

/**
 * Waits for scanned codes before a save, and pauses `scanQueue`, which the caller has to resume. If some codes can't
 * get into the record, asks the user whether to save without them, add them now or go back. Returns false if he goes
 * back or closes the question, true without asking if none is missing.
 */
export async function confirmMissingCodes(record: RecordBeingSaved): Promise<boolean> {
  const { scanQueue, session } = record;
  const { app } = record.context;
  await record.waitForEntries();
  // Paused, so that no code is added after the user has read the total.
  scanQueue.pause();
  const waiting = scanQueue.codes.get();
  if (!waiting.length) return true;
  // Unanswered codes may have been added. Reading the record again tells.
  const mayBeIn = waiting.some(({ entry, unsent }) => unsent || isUnanswered(entry));
  const rereading = mayBeIn ? checkConnection().then(session.rereadRecord) : Promise.resolve(false);
  await isDoneWithin(rereading, MAX_READ_MS);
  const names = new Map(
    await Promise.all(waiting.map(async scan => [scan.id, await fetchProductName(record, scan)] as const)),
  );
  const nameOf = (scan: QueuedCode, storedQuantity = '') => {
    const name = names.get(scan.id) ?? codeTextOf(scan);
    const { corrects, miktar } = scan.entry;
    // The code itself is in the record, with another quantity.
    return corrects ? `${name} (${translate._('Miktar')}: ${formatNumber(miktar)}${storedQuantity})` : name;
  };
  const describeMissing = (scan: QueuedCode) =>
    nameOf(scan, ` ${translate._('yerine')} ${formatNumber(scan.entry.corrects?.amount)}`);
  const found = waiting.filter(({ entry }) => session.wasCarriedOut(entry));
  if (found.length) {
    await completeFoundCodes(record, found);
    app.showMessage(
      `${translate._('Yanıt gelmedi, ama eklenmiş:')} ${found.map(one => nameOf(one)).join(', ')}`,
      'Success',
    );
  }
  const missing = scanQueue.codes.get();
  if (!missing.length) return true;
  // Codes can be added now if the record could be read again. While it is rebuilt, the queue waits for that.
  const canSend = ((await isDoneWithin(rereading, 0)) && (await rereading)) || !!record.rebuilder.underWay;
  const sendable = canSend ? missing.filter(({ unsent }) => unsent) : [];
  const text = [
    missingCodesMessage(record, missing.map(describeMissing)),
    translate._('Bunlar olmadan kaydedilsin mi?'),
    ...(sendable.length && record.lateCodesText ? [translate._(record.lateCodesText)] : []),
  ];
  const choices = [...(sendable.length ? [ADD_NOW] : []), 'Geri Dön', SAVE_WITHOUT];
  const answer = await app.askUser('Uyarı!', text.join('\n'), choices, 'Warning');
  if (answer === SAVE_WITHOUT) scanQueue.leaveOut(missing);
  if (answer !== ADD_NOW) return answer === SAVE_WITHOUT;
  for (const { id } of sendable) scanQueue.retry(id);
  scanQueue.resume();
  return confirmMissingCodes(record);
}

/** Tells the user after a save which codes aren't in the record, and waits until he has read it. */
export async function showMissingCodes(
  record: RecordBeingSaved,
  missing: readonly QueuedCode[],
): Promise<void> {
  const goods = await Promise.all(missing.map(scan => fetchProductName(record, scan)));
  await record.context.app.askUser('Uyarı!', missingCodesMessage(record, goods), ['Tamam'], 'Warning');
}
