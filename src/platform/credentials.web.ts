const LOGIN_KEY = 'session';
const RELOAD_KEY = 'reload';

/**
 * Returns whether this page continues an earlier one of the same tab: it was reloaded, or the browser had put the tab to
 * sleep. False for a closed tab that is opened again, which anybody could do, and for a copy of a tab.
 */
function isSameTab(): boolean {
  const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return start?.type === 'reload' || Boolean((document as { wasDiscarded?: boolean }).wasDiscarded);
}

/** The last login after its user has logged out: the next user of the tab must not find it in the tab's storage. */
let hiddenLogin: string | null = null;

/**
 * Stores no password: a page has no protected storage, and the browser's password manager fills in the login form
 * instead.
 */
export const credentials = {
  getPassword: async (): Promise<string | undefined> => undefined,
  savePassword: async (_password: string): Promise<void> => {},
  deletePassword: async (): Promise<void> => {},

  /**
   * Server URL and session id of this tab's last login, separated by a blank. Survives a reload, and is gone when the
   * tab is closed.
   */
  lastLogin: {
    get: async (): Promise<string | null> => sessionStorage.getItem(LOGIN_KEY) ?? hiddenLogin,
    save: async (text: string): Promise<void> => sessionStorage.setItem(LOGIN_KEY, text),
    /**
     * Takes the login and the reload state out of the tab's storage. `get` still returns the login until the page is
     * reloaded.
     */
    hideFromTab(): void {
      hiddenLogin = sessionStorage.getItem(LOGIN_KEY);
      sessionStorage.removeItem(LOGIN_KEY);
      sessionStorage.removeItem(RELOAD_KEY);
    },
  },

  /** What the page needs to continue in the last login after it was reloaded. Contains no password. */
  reloadState: {
    /** Returns the stored state, null if there is none. Deletes it if this page doesn't continue an earlier one. */
    get(): string | null {
      try {
        if (!isSameTab()) sessionStorage.removeItem(RELOAD_KEY);
        return sessionStorage.getItem(RELOAD_KEY);
      } catch {
        // The browser may forbid the page to store anything.
        return null;
      }
    },
    /** Throws if the browser has no room. */
    save: (text: string): void => sessionStorage.setItem(RELOAD_KEY, text),
  },
};
