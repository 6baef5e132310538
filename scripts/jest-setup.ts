/** Runs before each test file: sets the clock, and replaces what only a device has. */
import { versionSettings } from '../config/version';

Object.assign(process.env, versionSettings);

/** The time begins at `testsBegin` (jest.config.mjs) and goes on from there. */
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
jest.mock('react-native-maps', () => ({ __esModule: true, default: () => null, Marker: () => null }));
jest.mock('expo-notifications', () => ({
  requestPermissionsAsync: async () => ({ granted: false }),
  addNotificationReceivedListener: () => {},
}));

jest.mock('@/platform/sound', () => ({ playBeep: async () => {}, playErrorSound: async () => {} }));

/** Its contents outlive the modules: a test that restarts the app loads all of them again. */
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
