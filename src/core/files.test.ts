/*
 * Tests file names, text decoding and saving against a fake device that keeps written files in a
 * map.
 */
import { Platform } from 'react-native';
import { FileHelper, safeFileName } from './files';

/**
 * Jest moves `jest.mock` above the imports and lets its factory use outer variables only if their
 * names begin with "mock". The map is touched only when something is written, by which time it
 * exists.
 */
const mockWritten = new Map<string, string>();
jest.mock('@/platform/files', () => {
  const write = async (path: string, content: string) => {
    // The content 'full' stands for a device without space.
    if (content === 'full') throw new Error('no space');
    mockWritten.set(path, content);
    return path;
  };
  return {
    files: {
      cacheFolder: '/cache',
      saveForUser: write,
      writeBase64: write,
    },
  };
});

const base64 = (bytes: number[]) => Buffer.from(bytes).toString('base64');

test.each([
  ['rapor.pdf', 'rapor.pdf'],
  ['Şubat özeti #2.pdf', 'Şubat özeti #2.pdf'],
  ['../../databases/app.db', 'app.db'],
  ['C:\\fis\\12.pdf', '12.pdf'],
  ['fatura\u202Efdp.exe', 'faturafdp.exe'],
  ['..', 'dosya'],
  ['a/..', 'dosya'],
  ['', 'dosya'],
])('a name from outside stays in its folder and shows its ending: %j', (name, safe) => {
  expect(safeFileName(name)).toBe(safe);
});

test('older texts are read in code page 857', () => {
  // written by hand from the printer's table: İ ı Ş ş Ğ ğ Ç ç Ö ö Ü ü
  const bytes = [0x98, 0x8d, 0x9e, 0x9f, 0xa6, 0xa7, 0x80, 0x87, 0x99, 0x94, 0x9a, 0x81, 0xc4, 0xb3];
  expect(FileHelper.decodeText(base64(bytes))).toBe('İıŞşĞğÇçÖöÜü─│');
});

// A run of form feeds takes the next character with it, and each character becomes one blank:
// "\f\f\n" gives three. At the end of the text, a lone "\f" gives two.
test.each([
  ['a\f\nb', 'a  b'],
  ['a\f', 'a  '],
  ['a\f\f\nb', 'a   b'],
])('form feeds become blanks on iOS only: %j', (text, ios) => {
  const encoded = btoa(text);
  const { OS } = Platform;
  try {
    Platform.OS = 'android';
    expect(FileHelper.decodeText(encoded)).toBe(text);
    Platform.OS = 'ios';
    expect(FileHelper.decodeText(encoded)).toBe(ios);
  } finally {
    // Restored even if an expectation fails, as `Platform` is shared with the other tests.
    Platform.OS = OS;
  }
});

test('saving returns a path only if the file was written', async () => {
  jest.spyOn(console, 'debug').mockImplementation(() => {});
  for (const save of [FileHelper.saveFile, FileHelper.saveFilePdfViewer]) {
    const path = await save('AAAA', '../temp1pdf.pdf');
    expect(mockWritten.get(path as string)).toBe('AAAA');
    expect(await save('full', 'temp1pdf.pdf')).toBeFalsy();
  }
  // Failed writes leave no entry, and "../" is gone from both paths.
  expect([...mockWritten.keys()]).toEqual(['temp1pdf.pdf', '/cache/temp1pdf.pdf']);
});
