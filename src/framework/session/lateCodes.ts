/** Codes that aren't in yet when their record is saved: none is left out without its user's word, and none comes in twice. */
import { inTime } from '@/core/inTime';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import { connectionIsBack, resultOf } from '@/core/webservice';
import { isUnheard } from '../barcode/enterCodes';
import { codeOf, type Scan } from '../barcode/queue';
import type { Row } from './editingSession';
import type { Scanned } from './reads';

const WITHOUT = 'Onlarsız Kaydet';
const ADD = 'Şimdi Ekle';
/** The user waits for his question. */
const READ_MS = 3000;

/** A record at its save. */
type Saving = Scanned & {
  withoutCodes: string;
  ifAdded: string;
  /** While it is built up again codes wait for that. */
  restoring?: Promise<unknown>;
  entered(): Promise<void>;
};

const without = ({ withoutCodes }: Saving, goods: string[]): string =>
  [translate._(withoutCodes), ...goods].join('\n');

/** The user knows the goods by their name, not by the code that he has scanned. */
async function goodsOf({ road }: Saving, { entry }: Scan): Promise<string> {
  const code = String(entry.no ?? entry.start);
  const args = { barkodtipi: 'BARKOD', barkodlist: [code] };
  const found = await road.io.call<Row[]>(methods.barkodOku, args, { silent: true, ms: 5000 });
  const name = resultOf(found)?.[0]?.stokkart?.aciklama;
  return name ? `${name} (${code})` : code;
}

/** Sent again they aren't added twice, but bring what was typed for them. */
async function completeFound({ scans }: Scanned, found: readonly Scan[]): Promise<void> {
  for (const { id, unsent } of found) if (unsent) scans.retry(id);
  scans.start();
  await scans.settled();
  scans.stop();
  for (const { id } of found) scans.drop(id);
}

/** Codes still on their way belong to the record; those that failed may stay out only if the user says so. */
export async function allScanned(record: Saving): Promise<boolean> {
  const { scans, session } = record;
  const { io } = record.road;
  await record.entered();
  // With the connection they would go by themselves, into a record of which the user has read another total.
  scans.stop();
  const waiting = scans.scans.get();
  if (!waiting.length) return true;
  // Codes without an answer can be in all the same. What the server has refused is no reason to wait.
  const mayBeIn = waiting.some(({ entry, unsent }) => unsent || isUnheard(entry));
  const reading = mayBeIn ? connectionIsBack().then(session.refresh) : Promise.resolve(false);
  await inTime(reading, READ_MS);
  const names = new Map(
    await Promise.all(waiting.map(async scan => [scan.id, await goodsOf(record, scan)] as const)),
  );
  const nameOf = (scan: Scan) => names.get(scan.id) ?? codeOf(scan);
  const found = waiting.filter(({ entry }) => session.wasDone(entry));
  if (found.length) {
    await completeFound(record, found);
    io.say(`${translate._('Yanıt gelmedi, ama eklenmiş:')} ${found.map(nameOf).join(', ')}`, 'Success');
  }
  const missing = scans.scans.get();
  if (!missing.length) return true;
  // On a slow line the record is read by the time that they are named. After a new login it is being built up again, and codes
  // wait for that.
  const isBack = ((await inTime(reading, 0)) && (await reading)) || !!record.restoring;
  const late = isBack ? missing.filter(({ unsent }) => unsent) : [];
  const text = [
    without(record, missing.map(nameOf)),
    translate._('Bunlar olmadan kaydedilsin mi?'),
    ...(late.length && record.ifAdded ? [translate._(record.ifAdded)] : []),
  ];
  const choices = [...(late.length ? [ADD] : []), 'Geri Dön', WITHOUT];
  const answer = await io.ask('Uyarı!', text.join('\n'), choices, 'Warning');
  if (answer === WITHOUT) scans.leaveOut(missing);
  if (answer !== ADD) return answer === WITHOUT;
  for (const { id } of late) scans.retry(id);
  scans.start();
  return allScanned(record);
}

/** The record is stored without them. */
export async function tellMissing(record: Saving, late: readonly Scan[]): Promise<void> {
  const goods = await Promise.all(late.map(scan => goodsOf(record, scan)));
  await record.road.io.ask('Uyarı!', without(record, goods), ['Tamam'], 'Warning');
}
