const LIMIT_MS = 15_000;
let loading: Promise<any> | undefined;

/**
 * The map service's own script: the only code that the app takes from outside, and only where the build has a key
 * for it. Rejects when it can't be had; the next call tries again.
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
