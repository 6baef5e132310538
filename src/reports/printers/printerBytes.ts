import { changeTurkishCharacters, replaceTurkishCharacters } from '@/core/text';
import { type CodePage, encodeBytes } from '@/platform/codePages';
import { CONDENSED_PRINT } from './reportPages';

/** Kinds of Bluetooth printers, with their labels. "diger": any other. */
export const printerKinds = [
  ['diger', 'Diğer'],
  ['tsc', 'TSC'],
  ['zebra', 'Zebra'],
  ['urova', 'Urova'],
  ['zebraimz320', 'Zebra imz320'],
  ['zebrazq320', 'Zebra ZQ320'],
] as const;
export type PrinterKind = (typeof printerKinds)[number][0];

/** Returns the lines as a text, each with a line break at its end. */
const joinLines = (lines: readonly string[]) => lines.map(line => `${line}\n`).join('');

/**
 * Returns the commands by which a Zebra printer prints a text as one label, with plain letters in place of Turkish
 * ones. `heightOf`: returns the label's height for a number of lines.
 */
function describeLabel(text: string, heightOf: (lines: number) => number): string {
  const lines = changeTurkishCharacters(text.replace(CONDENSED_PRINT, ' ')).split('\n');
  return joinLines([
    `! 0 15 200 ${heightOf(lines.length)} 1`,
    'CENTER',
    'ML 27',
    'TEXT 7 0 0 0',
    ...lines,
    'ENDML',
    'PRINT',
  ]);
}

const TSC_HEAD = [
  'JOURNAL',
  'CONTRAST 0',
  'TONE 0',
  'SPEED 3',
  'PAGE-WIDTH 800',
  'GAP-SENSE 10',
  'PREFEED 0',
  'POSTFEED 0',
  'PRESENT-AT 0 2',
  'CHAR-SET7 WINDOWS-1254',
];
/** Replaces letters that the printer's font doesn't have. */
const TSC_LETTERS: Record<string, string> = { İ: 'I', ı: 'i', Ş: 'S', ş: 's', Ğ: 'G', ğ: 'g', '─': '_' };

/** Returns the commands by which a TSC printer prints a text as one label. */
function describeTscLabel(text: string): string {
  const lines = text.replace(CONDENSED_PRINT, ' ').split('\n');
  const print = lines.map((line, at) => {
    const changed = line.replace(/[İıŞşĞğ─]/g, letter => TSC_LETTERS[letter]!);
    return `T 7 0 165 ${30 * (at + 1)} ${changed}\n `;
  });
  return `${joinLines([`! 0 200 165 ${40 * lines.length} 1`, ...TSC_HEAD])}${print.join('')}PRINT\n`;
}

/** For each kind of printer, what makes its commands from a report's text, and the code page in which they are sent. */
const encodings: Record<PrinterKind, [write: (text: string) => string, page: CodePage]> = {
  diger: [text => text, 857],
  urova: [replaceTurkishCharacters, 857],
  zebra: [changeTurkishCharacters, 857],
  zebrazq320: [text => describeLabel(text, lines => 27 * lines), 857],
  zebraimz320: [text => describeLabel(text, () => 210), 857],
  tsc: [describeTscLabel, 1254],
};

export function createPrinterBytes(kind: PrinterKind, text: string): Uint8Array {
  const [write, page] = encodings[kind];
  return encodeBytes(write(text), page);
}

/**
 * Returns the bytes in packets of exactly `size` bytes, because small printers need that. The last one is filled up
 * with blanks. [] if there are no bytes.
 */
export const splitIntoPackets = (bytes: Uint8Array, size: number): Uint8Array[] =>
  Array.from({ length: Math.ceil(bytes.length / size) }, (_, at) => {
    const packet = new Uint8Array(size).fill(32);
    packet.set(bytes.subarray(at * size, (at + 1) * size));
    return packet;
  });

/** Makes a receipt printer cut the paper. */
const CUT = '\x1bi';

/**
 * Returns the bytes that make a receipt printer in the network print a text, feed some empty lines and cut the paper.
 */
export const createReceiptBytes = (text: string): Uint8Array =>
  encodeBytes(`${changeTurkishCharacters(text)}\n\n\n\n\n${CUT}`, 857);
