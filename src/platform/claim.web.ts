const held = new Map<string, () => void>();

/** Takes a name among all tabs of the browser, which frees it when the tab is closed or killed. */
export const claim = {
  take(name: string): Promise<boolean> {
    if (held.has(name)) return Promise.resolve(false);
    held.set(name, () => {});
    // Pages without a secure address have no locks; there each tab knows its own names only.
    if (!navigator.locks) return Promise.resolve(true);
    return new Promise(resolve => {
      void navigator.locks.request(name, { ifAvailable: true }, lock => {
        resolve(!!lock);
        if (lock) return new Promise<void>(free => held.set(name, free));
        held.delete(name);
        return undefined;
      });
    });
  },
  release(name: string): void {
    held.get(name)?.();
    held.delete(name);
  },
};
