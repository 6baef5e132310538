/** A page is as new as its host was when it was opened. */
export const synchronise = async (
  _channel: string | undefined,
  _onDownload: () => void,
  _beforeRestart: () => Promise<unknown>,
): Promise<void> => {};

const LOOK_EVERY_MS = 10 * 60_000;
/** The build's main file: its name changes with everything in the build. */
const MAIN = /src="([^"]+\/index-\w+\.js)"/;
const mainOf = (page: string) => MAIN.exec(page)?.[1];

/** Tells once the host has another build than this page: now and then, when one comes back to it, and when a file is gone. */
export function watchForNewer(tell: () => void): () => void {
  const own = mainOf(document.documentElement.outerHTML);
  // A page that is being developed reloads by itself.
  if (!own) return () => {};
  const look = async () => {
    if (document.hidden) return;
    const page = await fetch(location.pathname, { cache: 'no-cache' }).then(
      answer => answer.text(),
      () => '',
    );
    // What a guest network answers in the host's place names no build.
    const offered = mainOf(page);
    if (offered && offered !== own) tell();
  };
  const onError = ({ target }: Event) => {
    if (target === window || target instanceof HTMLScriptElement) void look();
  };
  const timer = setInterval(look, LOOK_EVERY_MS);
  document.addEventListener('visibilitychange', look);
  // A script that can't be loaded says so on the way down only.
  window.addEventListener('error', onError, true);
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', look);
    window.removeEventListener('error', onError, true);
  };
}

export const restart = (): void => location.reload();
