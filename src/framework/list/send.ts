import { loginAndPeriodId } from '@/core/behind';
import { savedChanges } from '@/core/changes';
import { data } from '@/core/data';
import { infoPanel, showWhileSending } from '@/core/info';
import { hasKey, keyText } from '@/core/keys';
import type { CallOutcome } from '@/core/webservice';
import { isSameValue } from '@/framework/sending/compare';
import { newsOf, type SendResult, sendOnce } from '@/framework/sending/sendOnce';
import type { Params, Row } from './types';

/** How a record shows that a change was done: it has what was sent or, where that was no record, it is gone. */
export const doneBy =
  ({ kart }: Params) =>
  (now: Row | null): boolean => {
    if (!kart) return !now;
    const sent = Object.entries(kart).filter(([name]) => name !== '_key' && now && name in now);
    return sent.length > 0 && sent.every(([name, value]) => isSameValue(value, now![name]));
  };

const LEFT: SendResult = { state: 'stopped' };

/** The latest change of each row. */
const latest = new Map<string, Promise<unknown>>();

/**
 * What is chosen for a row first is done first: on a slow line the first choice could arrive last, and stay. What still
 * waits when its user leaves isn't done in the next one's name, and the next one hears nothing of it.
 */
async function inTurn(row: Row, does: () => Promise<SendResult>): Promise<SendResult> {
  const key = keyText(row._key);
  const [login, books] = [data.loginNumber, loginAndPeriodId()];
  const own = async () => (books === loginAndPeriodId() ? does() : LEFT);
  const change = (latest.get(key) ?? Promise.resolve()).then(own, own);
  latest.set(key, change);
  const fate = await change;
  return login === data.loginNumber ? fate : LEFT;
}

interface Change {
  /** The row as the list shows it. */
  row: Row;
  send(): Promise<CallOutcome>;
  /** The row as the server has it by now; null: it is gone, undefined: nobody can say. */
  read(): Promise<Row | null | undefined>;
  isDone(now: Row | null): boolean;
  /** Whose row it is: it stands before what the server says. */
  about: string;
  /** What has happened to it, for servers that only say that a record was stored. */
  told?: string;
  /** Reads the list again. */
  reload(): Promise<void>;
}

/**
 * Sends a change of a listed row, and tells the user what came of it; false when it isn't known to be done. Without an
 * answer the row itself tells whether it was done; nothing is sent again.
 */
export async function sendChange({ row, send, read, isDone, about, told, reload }: Change): Promise<boolean> {
  const fate = await showWhileSending(
    inTurn(row, () =>
      sendOnce({
        prepare: () => ({}),
        notePending: async () => {},
        send,
        find: async () => {
          const now = isDone(row) ? undefined : await read();
          return { matches: now !== undefined && isDone(now) ? [now ?? {}] : [] };
        },
        askWhichRecord: async () => undefined,
      }),
    ),
  );
  if (fate.state === 'stopped') return false;
  if (fate.state === 'unsent') {
    infoPanel.updatePanel('Bağlantı yok, değişiklik yapılmadı. Tekrar deneyin.', 'Warning');
    return false;
  }
  const isStored = fate.state === 'stored';
  if (isStored) {
    const { recoveredRecord, reply } = fate;
    const said = recoveredRecord
      ? hasKey(recoveredRecord._key)
        ? 'Kayıt güncellendi.'
        : 'Kayıt silindi.'
      : reply.msg;
    const news = newsOf(said, told);
    const isAbout = about && news && news !== told;
    const whole = isAbout ? `${about}: ${news.replace(/^Kayıt |\.$/g, '')}` : news;
    if (whole) infoPanel.updatePanel(whole, 'Success');
    savedChanges.reloadLists();
  }
  await reload();
  if (fate.state === 'unknown') {
    // On a dead line this comes a minute and a half later, when its user is at work on something else. A
    // narrow bar cuts off the end.
    const lost = 'Yanıt gelmedi: yapıldı mı, listeye bakın.';
    infoPanel.updatePanel(about ? [lost, about] : lost, 'Error');
  }
  return isStored;
}
