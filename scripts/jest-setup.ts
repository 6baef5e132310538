import { versionSettings } from '../config/version';

Object.assign(process.env, versionSettings);

jest.mock('@react-native-async-storage/async-storage', () =>
  require('@react-native-async-storage/async-storage/jest/async-storage-mock'),
);
jest.mock('react-native-pdf-renderer', () => require('react-native-pdf-renderer/dist/mock'));
jest.mock('react-native-webview', () => ({ WebView: () => null }));

jest.mock('@/platform/sound', () => ({ beep: async () => {}, missSound: async () => {} }));
