import preset from 'jest-expo/jest-preset.js';

// Whoever runs the tests, wherever and in whichever year: they begin at one moment in their users' zone, and the clock goes on
// from there. The demo company is founded on its first day, so what a test books on a day it names lies in the books.
process.env.TZ = 'Europe/Istanbul';
const now = Date.parse('2026-12-15T08:00:00+03:00');

const SCRIPTS = '\\.[jt]sx?$';
const [babel, options] = preset.transform[SCRIPTS];

export default {
  preset: 'jest-expo',
  // A day at random takes seconds, and many times that on a busy machine.
  testTimeout: 90_000,
  testMatch: [
    '<rootDir>/src/**/*.test.ts?(x)',
    '<rootDir>/config/**/*.test.ts',
    '<rootDir>/demo-server/**/*.test.ts',
  ],
  setupFiles: ['<rootDir>/scripts/jest-setup.ts'],
  setupFilesAfterEnv: ['<rootDir>/scripts/jest-timers.ts'],
  // After days at random a process has a gigabyte to give back, which takes it a second.
  workerGracefulExitTimeout: 10_000,
  globals: { testsBegin: now },
  // What a false clock shows unless the test says otherwise.
  fakeTimers: { now },
  // Compiled as for the phones' engine. For older ones, which is what the preset assumes, it runs slower.
  transform: { [SCRIPTS]: [babel, { ...options, caller: { ...options.caller, engine: 'hermes' } }] },
  transformIgnorePatterns: [
    '/node_modules/(?!(\\.pnpm/)?((jest-)?react-native|@react-native|expo|@expo|@react-navigation|native-base|react-navigation|standard-navigation|@noble|@legendapp|lossless-json|big.js))',
  ],
};
