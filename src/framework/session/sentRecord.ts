import { keyText } from '@/core/keys';
import { resultOf } from '@/core/webservice';
import { servicesForPeriod } from '@/framework/appServices';
import type { SentForm } from '@/framework/form/sentForm';
import { findSentRecord } from '@/framework/sending/findSentRecord';
import type { PendingRequest, SearchResult } from '@/framework/sending/sendOnce';
import type { Row } from './editingSession';
import {
  changesSince,
  findChangesIn,
  productAndQuantity,
  productQuantityAndPrices,
  type RecordChanges,
} from './recordChanges';
import type { SessionRecord } from './sessionRecord';

/**
 * What the device notes of a record before it is sent, to find out later whether it was stored. Devices have stored its
 * field names.
 */
export interface SentRecord extends PendingRequest {
  /** The fiscal period that it was sent to. */
  period: number;
  /** Key of its editing session. */
  session: string;
  /** For a new record: the values by which it is searched on the server. */
  body?: Row;
  /** For a stored record: its `versionStampOf` before, and what was changed. */
  stamp?: string;
  changed?: RecordChanges;
  /** The form's own values, for kinds of records that hold more in the form than in the session. */
  form?: Omit<SentForm, 'at'>;
}

/** What an open record tells about itself, to be recognised on the server later. */
type RecognisableRecord = Pick<
  SessionRecord<any, any, any>,
  | 'app'
  | 'session'
  | 'fiscalPeriod'
  | 'storedKey'
  | 'versionStampOf'
  | 'listMethod'
  | 'searchValues'
  | 'changedValues'
>;

/**
 * Returns what is needed to find the record on the server later, if the save gets no answer: for a new record the
 * values and lines by which it is searched, for a stored one what was changed. `prepared`: what is sent with the save.
 * Neither sends nor stores anything.
 */
export function describeSentRecord(
  record: RecognisableRecord,
  prepared: Row,
): Omit<SentRecord, 'at' | 'form'> {
  const { document, documentAtOpen, lines, footers, protocol } = record.session;
  const sentTo = { period: record.fiscalPeriod, session: keyText(document?._key) };
  if (!record.storedKey)
    return {
      ...sentTo,
      body: { ...record.searchValues(), [protocol.linesField]: lines.map(productAndQuantity) },
    };
  const sentValues = {
    ...record.changedValues(prepared),
    [protocol.linesField]: lines.map(productQuantityAndPrices),
    ...(protocol.footersField && { [protocol.footersField]: footers.map(productQuantityAndPrices) }),
  };
  return {
    ...sentTo,
    stamp: record.versionStampOf(documentAtOpen!),
    changed: changesSince(documentAtOpen!, sentValues),
  };
}

/**
 * Looks on the server whether a save that got no answer is stored, without asking or telling the user. Returns the
 * record in `matches`; in `candidates` if only he can tell; `{ matches: [] }` if it isn't stored. Undefined if that
 * can't be found out now.
 */
export async function fetchSentRecord(
  record: RecognisableRecord,
  sent: SentRecord,
): Promise<SearchResult | undefined> {
  const { session, listMethod } = record;
  // A save ends the session. If the session is still open, nothing was stored.
  if (sent.session === keyText(session.document?._key) && !session.state.ended) {
    if (await session.rereadRecord()) return { matches: [] };
    if (!session.state.ended) return undefined;
  }
  const { stamp, changed, body = {}, period } = sent;
  const read = async ({ _key }: Row) => resultOf(await session.fetchStoredRecord(_key, period));
  if (!changed) {
    const { callServer } = servicesForPeriod(record.app, period);
    return findSentRecord(callServer, { listMethod, read }, { ...sent, body });
  }
  const current = resultOf(await session.fetchStoredRecord());
  if (!current || record.versionStampOf(current) === stamp) return current && { matches: [] };
  // A change that a colleague has overwritten counts as missing: it is sent again, and the user decides whose value
  // counts. The session's key is replaced by the record's own.
  return findChangesIn({ ...current, _key: record.storedKey }, changed);
}
