import * as SecureStore from 'expo-secure-store';

const PASSWORD_KEY = 'nuv.password';
const LOGIN_KEY = 'nuv.session';

/** The password and the last login, in the device's protected storage. */
export const credentials = {
  /** Returns the remembered password. Undefined also if the storage can't be read. */
  async getPassword(): Promise<string | undefined> {
    try {
      return (await SecureStore.getItemAsync(PASSWORD_KEY)) ?? undefined;
    } catch {
      return undefined;
    }
  },
  /** Stores the password. Rejects if that fails. */
  savePassword: (password: string): Promise<void> => SecureStore.setItemAsync(PASSWORD_KEY, password),
  deletePassword: (): Promise<void> => SecureStore.deleteItemAsync(PASSWORD_KEY),

  /**
   * Server URL and session id of the last login, separated by a blank. An app that was killed ends that session at its
   * next login.
   */
  lastLogin: {
    get: (): Promise<string | null> => SecureStore.getItemAsync(LOGIN_KEY),
    save: (text: string): Promise<void> => SecureStore.setItemAsync(LOGIN_KEY, text),
    /** Does nothing on a device, where nobody else can read the storage. */
    hideFromTab(): void {},
  },

  /** Only for browsers: an app on a device isn't reloaded. */
  reloadState: {
    get: (): string | null => null,
    save(_text: string): void {},
  },
};
