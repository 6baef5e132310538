import * as SecureStore from 'expo-secure-store';

const KEY = 'nuv.password';

/** The remembered password, in the device's protected store. */
export const credentials = {
  async get(): Promise<string | undefined> {
    try {
      return (await SecureStore.getItemAsync(KEY)) ?? undefined;
    } catch {
      return undefined;
    }
  },
  set: (password: string): Promise<void> => SecureStore.setItemAsync(KEY, password),
  remove: (): Promise<void> => SecureStore.deleteItemAsync(KEY),
};
