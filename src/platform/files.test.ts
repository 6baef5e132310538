/*
 * Checks the browser's file functions directly and the device's through a faked native module. The
 * browser tests share one file in memory and one mocked `navigator.share`; the Android test
 * changes `Platform` before it loads the device's code.
 */
import { Platform } from 'react-native';
import { canShowPdf, files } from './files.web';

const share = jest.fn();
beforeAll(async () => {
  Object.assign(navigator, { canShare: () => true, share });
  // `files.share` reads the file first and would reject for a path never written.
  await files.writeBase64('/cache/a.pdf', btoa('a'));
});

test('in a browser, closing the share dialog is no failure, but a dialog that does not open is', async () => {
  share.mockRejectedValueOnce(new DOMException('', 'AbortError'));
  await expect(files.share('/cache/a.pdf')).resolves.toBeUndefined();
  share.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  await expect(files.share('/cache/a.pdf')).rejects.toThrow();
});

/**
 * iPad and Mac send this same text, so only the touch points, 5 or 0, decide.
 */
const MAC = 'Macintosh; Intel Mac OS X 10_15_7';
test.each([
  ['an iPhone: as a file', 'iPhone; CPU iPhone OS 18_5 like Mac OS X', 5, false],
  ['an iPad: as a file', MAC, 5, false],
  ['a Mac: within the page', MAC, 0, true],
])('how a PDF is shown on %s', (_, userAgent, maxTouchPoints, shows) => {
  Object.defineProperty(navigator, 'userAgent', { value: userAgent, configurable: true });
  Object.assign(navigator, { maxTouchPoints });
  expect(canShowPdf()).toBe(shows);
});

test('from Android 10 on, a file saved for the user may get another name, which is returned', async () => {
  const keep = jest.fn().mockResolvedValue('fiş (1).pdf');
  jest.doMock('expo', () => ({
    ...jest.requireActual('expo'),
    requireOptionalNativeModule: () => ({ keep }),
  }));
  Object.defineProperties(Platform, { OS: { value: 'android' }, Version: { value: 29 } });
  // Loaded only now, because `./files` reads `Platform.OS` and fetches the native module once,
  // while loading.
  const device = (require('./files') as typeof import('./files')).files;
  expect(await device.saveForUser('fiş.pdf', 'AAAA')).toBe('/storage/emulated/0/Download/fiş (1).pdf');
  expect(keep).toHaveBeenCalledWith('fiş.pdf', 'AAAA');
});
