const LOGIN_KEY = 'session';

/** The last login after its user has logged out: the next user of the tab must not find it in the tab's storage. */
let hiddenLogin: string | null = null;

/**
 * Stores no password: a page has no protected storage, and the browser's password manager fills in the login form
 * instead.
 */
export const credentials = {
  /** Returns undefined: no password is stored. */
  getPassword: async (): Promise<string | undefined> => undefined,
  /** Does nothing. */
  savePassword: async (_password: string): Promise<void> => {},
  /** Does nothing. */
  deletePassword: async (): Promise<void> => {},

  /**
   * Server URL and session id of this tab's last login, separated by a blank. Survives a reload, and is gone when the
   * tab is closed.
   */
  lastLogin: {
    /** Returns the last login, null if there is none. */
    get: async (): Promise<string | null> => sessionStorage.getItem(LOGIN_KEY) ?? hiddenLogin,
    /** Stores the last login, replacing the one before. */
    save: async (text: string): Promise<void> => sessionStorage.setItem(LOGIN_KEY, text),
    /** Takes the login out of the tab's storage. `get` still returns it until the page is reloaded. */
    hideFromTab(): void {
      hiddenLogin = sessionStorage.getItem(LOGIN_KEY);
      sessionStorage.removeItem(LOGIN_KEY);
    },
  },
};
