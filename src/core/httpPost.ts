import { Observable } from './observable';

export interface HttpAnswer {
  status: number;
  text: string;
  /** Why there is no answer. */
  error?: unknown;
}

const noAnswerIn = (ms: number): string => `${ms / 1000} saniyede yanıt gelmedi.`;

/** From this length on a body takes its time on a slow line, and the user is told how far it is. */
const LARGE = 100_000;
/** What the slowest line takes in a millisecond on which something large still has to arrive. */
const SLOWEST = 10;

/** How much of all that is large and on its way out has gone, from 0 to 1; undefined while there is nothing. */
export const uploadProgress = new Observable<number | undefined>(undefined);

const parts = new Map<XMLHttpRequest, { gone: number; all: number }>();
function tell(): void {
  const sum = (name: 'gone' | 'all') => [...parts.values()].reduce((all, part) => all + part[name], 0);
  uploadProgress.set(parts.size ? sum('gone') / sum('all') : undefined);
}

const HEADERS = { Accept: 'application/json', 'Content-Type': 'application/json' };

async function fetched(address: string, body: string, signal: AbortSignal): Promise<HttpAnswer> {
  // Passwords and data are for this server only.
  const response = await fetch(address, {
    method: 'POST',
    headers: HEADERS,
    body,
    redirect: 'error',
    signal,
  });
  return { status: response.status, text: await response.text() };
}

/** `fetch` doesn't say how much has gone. Nothing large is sent before the login, which follows no redirection. */
function uploaded(
  address: string,
  body: string,
  signal: AbortSignal,
  onGone: () => void,
): Promise<HttpAnswer> {
  const request = new XMLHttpRequest();
  parts.set(request, { gone: 0, all: body.length });
  tell();
  return new Promise<HttpAnswer>((resolve, reject) => {
    request.open('POST', address);
    for (const [name, value] of Object.entries(HEADERS)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => {
      parts.set(request, { gone: loaded, all: total || body.length });
      tell();
      if (total && loaded >= total) onGone();
    };
    request.onload = () => resolve({ status: request.status, text: request.responseText });
    request.onerror = reject;
    request.onabort = reject;
    signal.addEventListener('abort', () => request.abort());
    request.send(body);
  }).finally(() => {
    parts.delete(request);
    tell();
  });
}

/** A browser breaks a page's calls off when it is left, and lets it run on for a moment: nothing may follow from that. */
let shown: Promise<unknown> | undefined;
globalThis.addEventListener?.('pagehide', () => {
  shown = new Promise(back => globalThis.addEventListener('pageshow', back, { once: true }));
});

/**
 * Any answer counts, whatever its status; a refused or cut connection ends the wait at once.
 * @param ms for the answer; what is large has as much more as a slow line needs for it, until it has gone
 * @param asks it only reads: the user isn't told how much of it has gone, however long the query is
 */
export async function postJson(address: string, body: string, ms: number, asks = false): Promise<HttpAnswer> {
  const cancel = new AbortController();
  let limit = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waitFor = (time: number) => {
    clearTimeout(timer);
    limit = time;
    timer = setTimeout(() => cancel.abort(), time);
  };
  waitFor(ms + Math.round(body.length / SLOWEST));
  try {
    return await (asks || body.length < LARGE
      ? fetched(address, body, cancel.signal)
      : uploaded(address, body, cancel.signal, () => waitFor(ms)));
  } catch (error) {
    await shown;
    return { status: 0, text: '', error: cancel.signal.aborted ? noAnswerIn(limit) : error };
  } finally {
    clearTimeout(timer);
  }
}
