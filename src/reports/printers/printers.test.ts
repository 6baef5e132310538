/*
 * Checks the steps between a report and the paper: the commands for each kind of printer, the
 * choice of pages, the packets with their retries, and the typed address. No device is needed:
 * streams are decoded and compared as text, and packets go to a function that fails a set number
 * of times.
 */
import { decodeBytes, encodeBytes, toBase64 } from '@/platform/codePages';
import { createPrinterBytes, createReceiptBytes, type PrinterKind, splitIntoPackets } from './printerBytes';
import { parseAddress, sendPackets } from './printQueue';
import { CONDENSED_PRINT, cutPages, decodeReport } from './reportPages';

const TWO = 'AB\nCD';
const LETTERS = 'İıŞşĞğÇçÖöÜü─';
const FRAME = 'CENTER\nML 27\nTEXT 7 0 0 0\n';
const TSC =
  'JOURNAL\nCONTRAST 0\nTONE 0\nSPEED 3\nPAGE-WIDTH 800\nGAP-SENSE 10\nPREFEED 0\nPOSTFEED 0\nPRESENT-AT 0 2\n' +
  'CHAR-SET7 WINDOWS-1254\n';

// For Zebra, replacing the letters ends each line with a line break and a blank, so two lines
// count as three: 27 * 3 = 81. The marker becomes a blank, and 'A' alone gives 27 * 2 = 54. TSC
// counts the lines as they are: 40 * 2 = 80, with rows at 30 and 60.
test.each<[PrinterKind, string, string]>([
  ['diger', TWO, 'AB\nCD'],
  ['diger', LETTERS, LETTERS],
  ['diger', '', ''],
  ['urova', LETTERS, 'IıSsGgCcOoUu─'],
  ['zebra', `${LETTERS}\nCD`, 'IiSsGgCcOoUu_\n CD\n '],
  ['zebra', '', '\n '],
  ['zebrazq320', TWO, `! 0 15 200 81 1\n${FRAME}AB\n CD\n \nENDML\nPRINT\n`],
  ['zebrazq320', `${CONDENSED_PRINT}A`, `! 0 15 200 54 1\n${FRAME} A\n \nENDML\nPRINT\n`],
  ['zebraimz320', TWO, `! 0 15 200 210 1\n${FRAME}AB\n CD\n \nENDML\nPRINT\n`],
  ['tsc', TWO, `! 0 200 165 80 1\n${TSC}T 7 0 165 30 AB\n T 7 0 165 60 CD\n PRINT\n`],
  ['tsc', LETTERS, `! 0 200 165 40 1\n${TSC}T 7 0 165 30 IiSsGgÇçÖöÜü_\n PRINT\n`],
])('%s prints %j', (kind, text, stream) => {
  expect(decodeBytes(createPrinterBytes(kind, text), kind === 'tsc' ? 1254 : 857)).toBe(stream);
});

test('a receipt ends with five lines and the cut', () => {
  expect(decodeBytes(createReceiptBytes('Şiş\nCD'), 857)).toBe('Sis\n CD\n \n\n\n\n\n\x1bi');
});

test('Turkish letters are encoded in both code pages, and decoded again', () => {
  // Code page 857 has no euro sign, so it becomes 63, a question mark; 1254 has one.
  expect([...encodeBytes('İıŞşĞğ€', 857)]).toEqual([0x98, 0x8d, 0x9e, 0x9f, 0xa6, 0xa7, 63]);
  expect([...encodeBytes('İıŞşĞğÇ€', 1254)]).toEqual([0xdd, 0xfd, 0xde, 0xfe, 0xd0, 0xf0, 0xc7, 0x80]);
  expect(decodeReport(toBase64(encodeBytes(`${CONDENSED_PRINT}${LETTERS}\f`, 857)))).toBe(
    `${CONDENSED_PRINT}${LETTERS}\f`,
  );
});

describe('a page range', () => {
  // Text before the marker is dropped, and 'son' after the last form feed stays with each valid
  // range. NaN fails every comparison, so it is refused like a missing page.
  const report = `önsöz\f${CONDENSED_PRINT}bir\fiki\füç\fson`;
  test.each([
    [2, 2, `${CONDENSED_PRINT}iki\fson`],
    [1, 3, `${CONDENSED_PRINT}bir\fiki\füç\fson`],
    [3, 2, undefined],
    [0, 1, undefined],
    [2, 4, undefined],
    [Number.NaN, 2, undefined],
  ])('from %p to %p', (first, last, text) => {
    expect(cutPages(report, first, last)).toBe(text);
  });
  test.each(['no marker\f', `${CONDENSED_PRINT}a\f${CONDENSED_PRINT}b\f`])('of %j is refused', text => {
    expect(cutPages(text, 1, 1)).toBeUndefined();
  });
});

test('packets are all of one size, the last filled with blanks', () => {
  // 130 bytes fill two packets and leave 2 for the third, which gets 62 blanks.
  const packets = splitIntoPackets(new Uint8Array(130).fill(65), 64);
  expect(packets.map(packet => packet.length)).toEqual([64, 64, 64]);
  expect([...packets[2]!.subarray(0, 4)]).toEqual([65, 65, 32, 32]);
  expect(splitIntoPackets(new Uint8Array(128), 64)).toHaveLength(2);
  expect(splitIntoPackets(new Uint8Array(0), 64)).toEqual([]);
});

// Three failures and a success take four writes, so the first row has 4 + 1 + 4 = 9. The second
// has 1 + 4 = 5: the third packet isn't tried.
test.each([
  ['each packet has three retries of its own', [3, 0, 3], true, 9],
  ['the fourth failure in a row ends the print', [0, 4, 0], false, 5],
])('%s', async (_, failures, done, writes) => {
  const left = [...failures];
  let count = 0;
  const write = async (packet: Uint8Array) => {
    count++;
    if (left[packet[0]!]!-- > 0) throw new Error('busy');
  };
  expect(
    await sendPackets(
      [0, 1, 2].map(at => Uint8Array.of(at)),
      write,
      0,
    ),
  ).toBe(done);
  expect(count).toBe(writes);
});

// 91000 has five digits but is above 65535. A host can't contain a colon, so 'a:b:9100' doesn't
// match.
test.each([
  ['192.168.1.50:9100', { host: '192.168.1.50', port: 9100 }],
  [' yazici.local : 9100 ', { host: 'yazici.local', port: 9100 }],
  ['192.168.1.50', undefined],
  ['192.168.1.50:', undefined],
  ['192.168.1.50:91000', undefined],
  ['a:b:9100', undefined],
])('the address %j', (text, address) => {
  expect(parseAddress(text)).toEqual(address);
});
