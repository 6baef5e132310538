/*
 * Checks the choice of a viewer, the decoding of texts and the details of an image to upload.
 */
import { readImageForUpload } from '@/platform/images';
import { decodeText, viewerOf } from './attachments';

test('the MIME type decides how a file is shown, in capitals too', () => {
  const shown = {
    'application/pdf': 'pdf',
    'IMAGE/PNG ': 'image',
    'application/vnd.ms-excel.sheet.macroEnabled.12': 'office',
    'application/msword': 'office',
    'text/xml': 'xml',
    'application/x-sh': undefined,
    '': undefined,
  };
  expect(Object.fromEntries(Object.keys(shown).map(type => [type, viewerOf(type)]))).toEqual(shown);
});

// The bytes C5 9F are "ş" in UTF-8. 9F alone is invalid there, so the decoder throws and code page
// 857 is used.
test('texts in UTF-8 and in code page 857 are readable', () => {
  expect(decodeText(btoa(String.fromCharCode(0xc5, 0x9f)))).toBe('ş');
  expect(decodeText(btoa(String.fromCharCode(0x9f)))).toBe('ş');
});

test.each([
  ['a.b.png', undefined, 'image/png'],
  ['IMG.JPEG', undefined, 'image/jpeg'],
  ['IMG.HEIC', 'image/heic', 'image/heic'],
])('%s is stored with its own type', async (fileName, mimeType, type) => {
  // The URI names no type, so it has to come from elsewhere. The 1536 bytes take 2048 characters
  // in Base64, so the size can't be the text's length.
  const uri = `data:;base64,${btoa('x'.repeat(1536))}`;
  expect(await readImageForUpload({ uri, fileName, mimeType })).toMatchObject({
    name: fileName,
    type,
    size: 1536,
  });
});
