import AsyncStorage from '@react-native-async-storage/async-storage';

/** Key-value storage of the device or browser. If it can't be read it counts as empty; a write that fails rejects. */
export const storage = {
  async get(key: string): Promise<string | undefined> {
    try {
      return (await AsyncStorage.getItem(key)) ?? undefined;
    } catch {
      return undefined;
    }
  },
  set: (key: string, text: string): Promise<void> => AsyncStorage.setItem(key, text),
  /** Deletes a stored text. Does nothing if there is none. */
  remove: (key: string): Promise<void> => AsyncStorage.removeItem(key),
  async keys(): Promise<readonly string[]> {
    try {
      return await AsyncStorage.getAllKeys();
    } catch {
      return [];
    }
  },
};
