import { loginAndPeriodId } from '@/core/backgroundData';
import { data } from '@/core/data';
import { infoPanel, showWhileSending } from '@/core/infoPanel';
import { hasKey, keyText } from '@/core/keys';
import { savedChanges } from '@/core/savedChanges';
import type { CallOutcome } from '@/core/webservice';
import { isSameValue } from '@/framework/sending/compare';
import { type SendResult, savedMessage, sendOnce } from '@/framework/sending/sendOnce';
import type { Params, Row } from './types';

/**
 * Returns a function that tells from a record whether a call with these arguments was carried out. The record has the
 * values of `kart` or, if there were none, is deleted.
 */
export const createDoneCheck =
  ({ kart }: Params) =>
  (now: Row | null): boolean => {
    if (!kart) return !now;
    const sent = Object.entries(kart).filter(([name]) => name !== '_key' && now && name in now);
    return sent.length > 0 && sent.every(([name, value]) => isSameValue(value, now![name]));
  };

const STOPPED: SendResult = { state: 'stopped' };

/** The latest change of each row, by key. */
const lastChanges = new Map<string, Promise<unknown>>();

/**
 * Waits for all earlier changes of the same row, then runs `send`, so that an old change can't overwrite a newer one.
 * Returns `stopped`, without sending, if the user has logged out or changed company or period by then; also if he logs
 * out during `send`, as the next user may not hear of it.
 */
async function sendInTurn(row: Row, send: () => Promise<SendResult>): Promise<SendResult> {
  const key = keyText(row._key);
  const [login, loginAndPeriod] = [data.loginNumber, loginAndPeriodId()];
  const sendIfSamePeriod = async () => (loginAndPeriod === loginAndPeriodId() ? send() : STOPPED);
  const change = (lastChanges.get(key) ?? Promise.resolve()).then(sendIfSamePeriod, sendIfSamePeriod);
  lastChanges.set(key, change);
  const result = await change;
  return login === data.loginNumber ? result : STOPPED;
}

interface RowChange {
  /** The row as the list shows it. */
  row: Row;
  send(): Promise<CallOutcome>;
  /** Asks the server for the row as it is now. Null: it is deleted. Undefined: no answer. */
  fetchRow(): Promise<Row | null | undefined>;
  /** Tells from the present row whether the change was carried out. */
  isDone(now: Row | null): boolean;
  /** Whose row it is. Shown before what the server says. */
  rowName: string;
  successText?: string;
  reload(): Promise<void>;
}

/**
 * Sends a change of a listed row once, without asking the user before. Shows him the outcome and reads the list again.
 * Without an answer, looks at the row to find out. Returns true only if the change surely is stored. Without a
 * connection nothing is sent, now or later.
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
    const serverText = recoveredRecord
      ? hasKey(recoveredRecord._key)
        ? 'Kayıt güncellendi.'
        : 'Kayıt silindi.'
      : reply.msg;
    const text = savedMessage(serverText, successText);
    const needsRowName = rowName && text && text !== successText;
    const fullText = needsRowName ? `${rowName}: ${text.replace(/^Kayıt |\.$/g, '')}` : text;
    if (fullText) infoPanel.updatePanel(fullText, 'Success');
    savedChanges.reloadLists();
  }
  await reload();
  if (result.state === 'unknown') {
    // Without a connection this comes a minute and a half later, when the user is doing something else. The name comes
    // last, because narrow screens cut off the end.
    const noAnswerText = 'Yanıt gelmedi: yapıldı mı, listeye bakın.';
    infoPanel.updatePanel(rowName ? [noAnswerText, rowName] : noAnswerText, 'Error');
  }
  return isStored;
}
