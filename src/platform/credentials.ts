import * as SecureStore from 'expo-secure-store';

const PASSWORD = 'nuv.password';
const SESSION = 'nuv.session';

/** The device's protected store. */
export const credentials = {
  /** The remembered password. */
  async get(): Promise<string | undefined> {
    try {
      return (await SecureStore.getItemAsync(PASSWORD)) ?? undefined;
    } catch {
      return undefined;
    }
  },
  set: (password: string): Promise<void> => SecureStore.setItemAsync(PASSWORD, password),
  remove: (): Promise<void> => SecureStore.deleteItemAsync(PASSWORD),

  /** The latest session, for the app that is started after this one was killed. */
  session: {
    get: (): Promise<string | null> => SecureStore.getItemAsync(SESSION),
    set: (text: string): Promise<void> => SecureStore.setItemAsync(SESSION, text),
    /** Its user has left. Here nobody else can read it. */
    hide(): void {},
  },
};
