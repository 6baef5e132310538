const SESSION = 'session';

/** Of a session whose user has left: nobody else shall find it in the tab. */
let left: string | null = null;

/**
 * A page has no protected store, and a password never goes into an open one: the browser's own password
 * manager fills the login form instead.
 */
export const credentials = {
  get: async (): Promise<string | undefined> => undefined,
  set: async (_password: string): Promise<void> => {},
  remove: async (): Promise<void> => {},

  /** Outlives a reload, and is gone with its tab: another tab's session may be in use. */
  session: {
    get: async (): Promise<string | null> => sessionStorage.getItem(SESSION) ?? left,
    set: async (text: string): Promise<void> => sessionStorage.setItem(SESSION, text),
    hide(): void {
      left = sessionStorage.getItem(SESSION);
      sessionStorage.removeItem(SESSION);
    },
  },
};
