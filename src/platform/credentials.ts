import * as SecureStore from 'expo-secure-store';

const PASSWORD_KEY = 'nuv.password';
const LOGIN_KEY = 'nuv.session';

/** The device's protected store. */
export const credentials = {
  /** The remembered password. */
  async getPassword(): Promise<string | undefined> {
    try {
      return (await SecureStore.getItemAsync(PASSWORD_KEY)) ?? undefined;
    } catch {
      return undefined;
    }
  },
  savePassword: (password: string): Promise<void> => SecureStore.setItemAsync(PASSWORD_KEY, password),
  deletePassword: (): Promise<void> => SecureStore.deleteItemAsync(PASSWORD_KEY),

  /** The latest session, for the app that is started after this one was killed. */
  lastLogin: {
    get: (): Promise<string | null> => SecureStore.getItemAsync(LOGIN_KEY),
    save: (text: string): Promise<void> => SecureStore.setItemAsync(LOGIN_KEY, text),
    /** Its user has left. Here nobody else can read it. */
    hideFromTab(): void {},
  },
};
