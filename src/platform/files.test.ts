import { Platform } from 'react-native';
import { files } from './files.web';

const share = jest.fn();
beforeAll(async () => {
  Object.assign(navigator, { canShare: () => true, share });
  await files.write('/cache/a.pdf', btoa('a'));
});

test('in a browser, closing the share sheet is no failure; one that does not open is', async () => {
  share.mockRejectedValueOnce(new DOMException('', 'AbortError'));
  await expect(files.share('/cache/a.pdf')).resolves.toBeUndefined();
  share.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  await expect(files.share('/cache/a.pdf')).rejects.toThrow();
});

test('from Android 10 on, what the user keeps goes to the media store, which may name it otherwise', async () => {
  const keep = jest.fn().mockResolvedValue('fiş (1).pdf');
  jest.doMock('expo', () => ({
    ...jest.requireActual('expo'),
    requireOptionalNativeModule: () => ({ keep }),
  }));
  Object.defineProperties(Platform, { OS: { value: 'android' }, Version: { value: 29 } });
  const device = require('./files').files;
  const path = `${device.folders.externalStorage}/Download/fiş.pdf`;
  expect(await device.keep(path, 'AAAA')).toBe('/storage/emulated/0/Download/fiş (1).pdf');
  expect(keep).toHaveBeenCalledWith('fiş.pdf', 'AAAA');
});
