/** Does nothing: a page is always as new as its host was when it was opened. */
export const installUpdate = async (
  _channel: string | undefined,
  _onDownload: () => void,
  _beforeRestart: () => Promise<unknown>,
): Promise<void> => {};

const CHECK_INTERVAL_MS = 10 * 60_000;
/** The build's main script. Its name changes with everything in the build. */
const MAIN_SCRIPT = /src="([^"]+\/index-\w+\.js)"/;
const mainScriptIn = (html: string) => MAIN_SCRIPT.exec(html)?.[1];

/**
 * Calls `onNewBuild` each time it finds that the host has a newer build than this page; reloads nothing. Looks every 10
 * minutes, when the user comes back to the tab, and when a file can't be loaded. Returns a function that ends the
 * watch.
 */
export function watchForNewBuild(onNewBuild: () => void): () => void {
  const currentScript = mainScriptIn(document.documentElement.outerHTML);
  // A page from the development server reloads by itself.
  if (!currentScript) return () => {};
  /** Fetches the host's page and calls `onNewBuild` if it names another build. Does nothing in a hidden tab. */
  const checkHost = async () => {
    if (document.hidden) return;
    const page = await fetch(location.pathname, { cache: 'no-cache' }).then(
      answer => answer.text(),
      () => '',
    );
    // A guest network's login page, which may answer in the host's place, names no build.
    const hostScript = mainScriptIn(page);
    if (hostScript && hostScript !== currentScript) onNewBuild();
  };
  const onError = ({ target }: Event) => {
    if (target === window || target instanceof HTMLScriptElement) void checkHost();
  };
  const timer = setInterval(checkHost, CHECK_INTERVAL_MS);
  document.addEventListener('visibilitychange', checkHost);
  // The error of a script that can't be loaded only reaches listeners of the capture phase.
  window.addEventListener('error', onError, true);
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', checkHost);
    window.removeEventListener('error', onError, true);
  };
}

/** Reloads the page, which then uses the newest build. */
export const reloadPage = (): void => location.reload();
