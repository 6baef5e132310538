import { loginAndPeriodId } from '@/core/backgroundData';
import { data } from '@/core/data';
import { infoPanel, showWhileSending } from '@/core/infoPanel';
import { hasKey, keyText } from '@/core/keys';
import { savedChanges } from '@/core/savedChanges';
import type { CallOutcome } from '@/core/webservice';
import { isSameValue } from '@/framework/sending/compare';
import { type SendResult, savedMessage, sendOnce } from '@/framework/sending/sendOnce';
import type { Params, Row } from './types';

/** How a record shows that a change was done: it has what was sent or, where that was no record, it is gone. */
export const createDoneCheck =
  ({ kart }: Params) =>
  (now: Row | null): boolean => {
    if (!kart) return !now;
    const sent = Object.entries(kart).filter(([name]) => name !== '_key' && now && name in now);
    return sent.length > 0 && sent.every(([name, value]) => isSameValue(value, now![name]));
  };

const STOPPED: SendResult = { state: 'stopped' };

/** The latest change of each row. */
const lastChanges = new Map<string, Promise<unknown>>();

/**
 * What is chosen for a row first is done first: on a slow line the first choice could arrive last, and stay. What still
 * waits when its user leaves isn't done in the next one's name, and the next one hears nothing of it.
 */
async function sendInTurn(row: Row, send: () => Promise<SendResult>): Promise<SendResult> {
  const key = keyText(row._key);
  const [login, fiscalPeriod] = [data.loginNumber, loginAndPeriodId()];
  const own = async () => (fiscalPeriod === loginAndPeriodId() ? send() : STOPPED);
  const change = (lastChanges.get(key) ?? Promise.resolve()).then(own, own);
  lastChanges.set(key, change);
  const result = await change;
  return login === data.loginNumber ? result : STOPPED;
}

interface RowChange {
  /** The row as the list shows it. */
  row: Row;
  send(): Promise<CallOutcome>;
  /** The row as the server has it by now; null: it is gone, undefined: nobody can say. */
  fetchRow(): Promise<Row | null | undefined>;
  isDone(now: Row | null): boolean;
  /** Whose row it is: it stands before what the server says. */
  rowName: string;
  /** What has happened to it, for servers that only say that a record was stored. */
  successText?: string;
  /** Reads the list again. */
  reload(): Promise<void>;
}

/**
 * Sends a change of a listed row, and tells the user what came of it; false when it isn't known to be done. Without an
 * answer the row itself tells whether it was done; nothing is sent again.
 */
export async function sendRowChange({
  row,
  send,
  fetchRow,
  isDone,
  rowName,
  successText,
  reload,
}: RowChange): Promise<boolean> {
  const result = await showWhileSending(
    sendInTurn(row, () =>
      sendOnce({
        prepare: () => ({}),
        notePending: async () => {},
        send,
        find: async () => {
          const now = isDone(row) ? undefined : await fetchRow();
          return { matches: now !== undefined && isDone(now) ? [now ?? {}] : [] };
        },
        askWhichRecord: async () => undefined,
      }),
    ),
  );
  if (result.state === 'stopped') return false;
  if (result.state === 'unsent') {
    infoPanel.updatePanel('Bağlantı yok, değişiklik yapılmadı. Tekrar deneyin.', 'Warning');
    return false;
  }
  const isStored = result.state === 'stored';
  if (isStored) {
    const { recoveredRecord, reply } = result;
    const said = recoveredRecord
      ? hasKey(recoveredRecord._key)
        ? 'Kayıt güncellendi.'
        : 'Kayıt silindi.'
      : reply.msg;
    const news = savedMessage(said, successText);
    const isAbout = rowName && news && news !== successText;
    const whole = isAbout ? `${rowName}: ${news.replace(/^Kayıt |\.$/g, '')}` : news;
    if (whole) infoPanel.updatePanel(whole, 'Success');
    savedChanges.reloadLists();
  }
  await reload();
  if (result.state === 'unknown') {
    // On a dead line this comes a minute and a half later, when its user is at work on something else. A
    // narrow bar cuts off the end.
    const lost = 'Yanıt gelmedi: yapıldı mı, listeye bakın.';
    infoPanel.updatePanel(rowName ? [lost, rowName] : lost, 'Error');
  }
  return isStored;
}
