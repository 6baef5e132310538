/** A page is as new as its host was when it was opened. */
export const installUpdate = async (
  _channel: string | undefined,
  _onDownload: () => void,
  _beforeRestart: () => Promise<unknown>,
): Promise<void> => {};

const CHECK_INTERVAL_MS = 10 * 60_000;
/** The build's main file: its name changes with everything in the build. */
const MAIN_SCRIPT = /src="([^"]+\/index-\w+\.js)"/;
const mainScriptIn = (html: string) => MAIN_SCRIPT.exec(html)?.[1];

/** Tells once the host has another build than this page: now and then, when one comes back to it, and when a file is gone. */
export function watchForNewBuild(onNewBuild: () => void): () => void {
  const currentScript = mainScriptIn(document.documentElement.outerHTML);
  // A page that is being developed reloads by itself.
  if (!currentScript) return () => {};
  const checkHost = async () => {
    if (document.hidden) return;
    const page = await fetch(location.pathname, { cache: 'no-cache' }).then(
      answer => answer.text(),
      () => '',
    );
    // What a guest network answers in the host's place names no build.
    const hostScript = mainScriptIn(page);
    if (hostScript && hostScript !== currentScript) onNewBuild();
  };
  const onError = ({ target }: Event) => {
    if (target === window || target instanceof HTMLScriptElement) void checkHost();
  };
  const timer = setInterval(checkHost, CHECK_INTERVAL_MS);
  document.addEventListener('visibilitychange', checkHost);
  // A script that can't be loaded says so on the way down only.
  window.addEventListener('error', onError, true);
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', checkHost);
    window.removeEventListener('error', onError, true);
  };
}

export const reloadPage = (): void => location.reload();
