/*
 * Checks the file names made from a title, a kind and a fixed time.
 */
import { Platform } from 'react-native';
import { createFileName } from './printouts';

beforeEach(() => {
  // On iOS the Turkish letters would be replaced.
  jest.replaceProperty(Platform, 'OS', 'android' as 'ios');
});

/**
 * Months count from 0, so 2 is March.
 */
const at = new Date(2024, 2, 7, 9, 5, 3);

test.each([
  ['Satış Faturası', 'pdf', 'SatışFaturası7-3-2024_09-05-03.pdf'],
  ['Ekstre 01/2024', 'text', 'Ekstre01-2024_7-3-2024_09-05-03.txt'],
  ['../../gizli', 'pdf', '..-..-gizli7-3-2024_09-05-03.pdf'],
] as const)('%s is saved under a name of its own, in its own folder', (title, kind, name) => {
  expect(createFileName({ title, kind }, at)).toBe(name);
});
