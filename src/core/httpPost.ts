import { Observable } from './observable';

export interface HttpAnswer {
  status: number;
  text: string;
  /** Why there is no answer. `status` is 0 then. */
  error?: unknown;
}

/** Returns the text that says that no answer came in this time. */
const timeoutText = (ms: number): string => `${ms / 1000} saniyede yanıt gelmedi.`;

/** Longer bodies take long on a slow line: the user sees how much has been sent. */
const LARGE_BODY = 100_000;
/** The slowest connection on which a large body still has to arrive. */
const MIN_BYTES_PER_MS = 10;

/** The sent part of all large requests under way, from 0 to 1. Undefined if there are none. */
export const uploadProgress = new Observable<number | undefined>(undefined);

const uploads = new Map<XMLHttpRequest, { sentBytes: number; totalBytes: number }>();
/** Computes `uploadProgress` from all requests under way. */
function updateProgress(): void {
  const sum = (name: 'sentBytes' | 'totalBytes') =>
    [...uploads.values()].reduce((all, part) => all + part[name], 0);
  uploadProgress.set(uploads.size ? sum('sentBytes') / sum('totalBytes') : undefined);
}

const HEADERS = { Accept: 'application/json', 'Content-Type': 'application/json' };

/** Sends a request without progress. Rejects without an answer, or if it is redirected. */
async function postWithFetch(address: string, body: string, signal: AbortSignal): Promise<HttpAnswer> {
  // Redirections are refused: passwords and data are for this server only.
  const response = await fetch(address, {
    method: 'POST',
    headers: HEADERS,
    body,
    redirect: 'error',
    signal,
  });
  return { status: response.status, text: await response.text() };
}

/**
 * Sends a large request and updates `uploadProgress`. Calls `onBodySent` when everything is sent and only the answer is
 * missing. Rejects if none comes.
 */
function postWithProgress(
  address: string,
  body: string,
  signal: AbortSignal,
  onBodySent: () => void,
): Promise<HttpAnswer> {
  const request = new XMLHttpRequest();
  uploads.set(request, { sentBytes: 0, totalBytes: body.length });
  updateProgress();
  return new Promise<HttpAnswer>((resolve, reject) => {
    request.open('POST', address);
    for (const [name, value] of Object.entries(HEADERS)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => {
      uploads.set(request, { sentBytes: loaded, totalBytes: total || body.length });
      updateProgress();
      if (total && loaded >= total) onBodySent();
    };
    request.onload = () => resolve({ status: request.status, text: request.responseText });
    request.onerror = reject;
    request.onabort = reject;
    signal.addEventListener('abort', () => request.abort());
    request.send(body);
  }).finally(() => {
    uploads.delete(request);
    updateProgress();
  });
}

/**
 * Fulfilled when the browser shows the page again. A browser cancels requests as the user leaves the page, and nothing
 * may follow from that.
 */
let pageShownAgain: Promise<unknown> | undefined;
globalThis.addEventListener?.('pagehide', () => {
  pageShownAgain = new Promise(back => globalThis.addEventListener('pageshow', back, { once: true }));
});

/**
 * Sends a JSON text and returns the answer with any status; never rejects. Without an answer the status is 0 and
 * `error` says why. `ms` limits the wait for the answer; sending a large body may take longer, and the user sees its
 * progress unless `onlyReads`.
 */
export async function postJson(
  address: string,
  body: string,
  ms: number,
  { onlyReads = false } = {},
): Promise<HttpAnswer> {
  const cancel = new AbortController();
  let limit = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const restartTimer = (time: number) => {
    clearTimeout(timer);
    limit = time;
    timer = setTimeout(() => cancel.abort(), time);
  };
  restartTimer(ms + Math.round(body.length / MIN_BYTES_PER_MS));
  try {
    return await (onlyReads || body.length < LARGE_BODY
      ? postWithFetch(address, body, cancel.signal)
      : postWithProgress(address, body, cancel.signal, () => restartTimer(ms)));
  } catch (error) {
    await pageShownAgain;
    return { status: 0, text: '', error: cancel.signal.aborted ? timeoutText(limit) : error };
  } finally {
    clearTimeout(timer);
  }
}
