/**
 * A page has no protected store, and a password never goes into an open one: the browser's own password
 * manager fills the login form instead.
 */
export const credentials = {
  get: async (): Promise<string | undefined> => undefined,
  set: async (_password: string): Promise<void> => {},
  remove: async (): Promise<void> => {},
};
