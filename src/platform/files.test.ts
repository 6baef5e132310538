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
