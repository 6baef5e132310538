import { versionSettings } from '../config/version';

Object.assign(process.env, versionSettings);

/** The clock of jest.config.mjs. */
const machine = Date.now.bind(Date);
const ahead = (globalThis as unknown as { testsBegin: number }).testsBegin - machine();
const now = () => machine() + ahead;
Date.now = now;
globalThis.Date = new Proxy(Date, {
  construct: (date, args, made) => Reflect.construct(date, args.length ? args : [now()], made),
});

jest.mock('@react-native-async-storage/async-storage', () =>
  require('@react-native-async-storage/async-storage/jest/async-storage-mock'),
);
jest.mock('react-native-pdf-renderer', () => require('react-native-pdf-renderer/dist/mock'));
jest.mock('react-native-webview', () => ({ WebView: () => null }));
jest.mock('react-native-maps', () => ({}));

jest.mock('@/platform/sound', () => ({ playBeep: async () => {}, playErrorSound: async () => {} }));

/** It outlives the app, as a test ends it by loading all modules anew. */
jest.mock('expo-secure-store', () => {
  const lasting = globalThis as { secureStore?: Map<string, string> };
  lasting.secureStore ??= new Map();
  const stored = lasting.secureStore;
  return {
    getItemAsync: async (name: string) => stored.get(name) ?? null,
    setItemAsync: async (name: string, text: string) => void stored.set(name, text),
    deleteItemAsync: async (name: string) => void stored.delete(name),
  };
});
