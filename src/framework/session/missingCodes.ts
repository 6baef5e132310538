/** Codes that aren't in yet when their record is saved: none is left out without its user's word, and none comes in twice. */

import { methods } from '@/core/methods';
import { isDoneWithin } from '@/core/timeout';
import { translate } from '@/core/translate';
import { checkConnection, resultOf } from '@/core/webservice';
import { codeTextOf, type QueuedCode } from '@/framework/barcode/scanQueue';
import { isUnanswered } from '@/framework/barcode/sendCodesOnce';
import type { Row } from './editingSession';
import type { ScannableRecord } from './scanLog';

const SAVE_WITHOUT = 'Onlarsız Kaydet';
const ADD_NOW = 'Şimdi Ekle';
/** The user waits for his question. */
const MAX_READ_MS = 3000;

/** A record at its save. */
type RecordBeingSaved = ScannableRecord & {
  missingCodesText: string;
  lateCodesText: string;
  /** While it is built up again codes wait for that. */
  rebuilding?: Promise<unknown>;
  waitForEntries(): Promise<void>;
};

const missingCodesMessage = ({ missingCodesText }: RecordBeingSaved, goods: string[]): string =>
  [translate._(missingCodesText), ...goods].join('\n');

/** The user knows the goods by their name, not by the code that he has scanned. */
async function fetchProductName({ context }: RecordBeingSaved, { entry }: QueuedCode): Promise<string> {
  const code = String(entry.no ?? entry.start);
  const args = { barkodtipi: 'BARKOD', barkodlist: [code] };
  const found = await context.app.callServer<Row[]>(methods.barkodOku, args, { silent: true, ms: 5000 });
  const name = resultOf(found)?.[0]?.stokkart?.aciklama;
  return name ? `${name} (${code})` : code;
}

/** Sent again they aren't added twice, but bring what was typed for them. */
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

/** Codes still on their way belong to the record; those that failed may stay out only if the user says so. */
export async function confirmMissingCodes(record: RecordBeingSaved): Promise<boolean> {
  const { scanQueue, session } = record;
  const { app } = record.context;
  await record.waitForEntries();
  // With the connection they would go by themselves, into a record of which the user has read another total.
  scanQueue.pause();
  const waiting = scanQueue.codes.get();
  if (!waiting.length) return true;
  // Codes without an answer can be in all the same. What the server has refused is no reason to wait.
  const mayBeIn = waiting.some(({ entry, unsent }) => unsent || isUnanswered(entry));
  const rereading = mayBeIn ? checkConnection().then(session.rereadRecord) : Promise.resolve(false);
  await isDoneWithin(rereading, MAX_READ_MS);
  const names = new Map(
    await Promise.all(waiting.map(async scan => [scan.id, await fetchProductName(record, scan)] as const)),
  );
  const nameOf = (scan: QueuedCode) => names.get(scan.id) ?? codeTextOf(scan);
  const found = waiting.filter(({ entry }) => session.wasCarriedOut(entry));
  if (found.length) {
    await completeFoundCodes(record, found);
    app.showMessage(
      `${translate._('Yanıt gelmedi, ama eklenmiş:')} ${found.map(nameOf).join(', ')}`,
      'Success',
    );
  }
  const missing = scanQueue.codes.get();
  if (!missing.length) return true;
  // On a slow line the record is read by the time that they are named. After a new login it is being built up again, and codes
  // wait for that.
  const canSend = ((await isDoneWithin(rereading, 0)) && (await rereading)) || !!record.rebuilding;
  const sendable = canSend ? missing.filter(({ unsent }) => unsent) : [];
  const text = [
    missingCodesMessage(record, missing.map(nameOf)),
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

/** The record is stored without them. */
export async function showMissingCodes(
  record: RecordBeingSaved,
  missing: readonly QueuedCode[],
): Promise<void> {
  const goods = await Promise.all(missing.map(scan => fetchProductName(record, scan)));
  await record.context.app.askUser('Uyarı!', missingCodesMessage(record, goods), ['Tamam'], 'Warning');
}
