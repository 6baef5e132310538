const LOGIN_KEY = 'session';

/** Of a session whose user has left: nobody else shall find it in the tab. */
let hiddenLogin: string | null = null;

/**
 * A page has no protected store, and a password never goes into an open one: the browser's own password
 * manager fills the login form instead.
 */
export const credentials = {
  getPassword: async (): Promise<string | undefined> => undefined,
  savePassword: async (_password: string): Promise<void> => {},
  deletePassword: async (): Promise<void> => {},

  /** Outlives a reload, and is gone with its tab: another tab's session may be in use. */
  lastLogin: {
    get: async (): Promise<string | null> => sessionStorage.getItem(LOGIN_KEY) ?? hiddenLogin,
    save: async (text: string): Promise<void> => sessionStorage.setItem(LOGIN_KEY, text),
    hideFromTab(): void {
      hiddenLogin = sessionStorage.getItem(LOGIN_KEY);
      sessionStorage.removeItem(LOGIN_KEY);
    },
  },
};
