const LIMIT_MS = 15_000;
let loading: Promise<any> | undefined;

/**
 * Loads the map service's script into the page and returns its `google.maps`. Rejects if that fails or takes longer
 * than 15 seconds; the next call tries again. No other code is loaded from outside, and this only if the build has a
 * key.
 */
export function loadGoogleMaps(key: string): Promise<any> {
  loading ??= new Promise<any>((resolve, reject) => {
    const query = new URLSearchParams({
      key,
      v: 'weekly',
      loading: 'async',
      language: 'tr',
      callback: '__maps',
    });
    const script = document.createElement('script');
    /** Removes the script, so that the next call can try again. */
    const fail = () => {
      script.remove();
      reject(new Error('maps'));
    };
    const timer = setTimeout(fail, LIMIT_MS);
    Object.assign(globalThis, {
      __maps() {
        clearTimeout(timer);
        resolve((globalThis as any).google.maps);
      },
    });
    script.onerror = fail;
    script.src = `https://maps.googleapis.com/maps/api/js?${query}`;
    document.head.append(script);
  }).catch(error => {
    loading = undefined;
    throw error;
  });
  return loading;
}
