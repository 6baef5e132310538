import { changeTurkishCharacters, replaceTurkishCharacters } from '@/core/text';
import { type CodePage, encodeBytes } from '@/platform/codePages';
import { MARKER } from './pages';

export const printerKinds = [
  ['diger', 'Diğer'],
  ['tsc', 'TSC'],
  ['zebra', 'Zebra'],
  ['urova', 'Urova'],
  ['zebraimz320', 'Zebra imz320'],
  ['zebrazq320', 'Zebra ZQ320'],
] as const;
export type PrinterKind = (typeof printerKinds)[number][0];

const ended = (lines: readonly string[]) => lines.map(line => `${line}\n`).join('');

/** A label that the printer lays out itself, line by line. */
function label(text: string, heightOf: (lines: number) => number): string {
  const lines = changeTurkishCharacters(text.replace(MARKER, ' ')).split('\n');
  return ended([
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
/** Letters that this printer's font lacks although its code page has them, and the rule, which neither has. */
const TSC_LETTERS: Record<string, string> = { İ: 'I', ı: 'i', Ş: 'S', ş: 's', Ğ: 'G', ğ: 'g', '─': '_' };

function tsc(text: string): string {
  const lines = text.replace(MARKER, ' ').split('\n');
  const print = lines.map((line, at) => {
    const changed = line.replace(/[İıŞşĞğ─]/g, letter => TSC_LETTERS[letter]!);
    return `T 7 0 165 ${30 * (at + 1)} ${changed}\n `;
  });
  return `${ended([`! 0 200 165 ${40 * lines.length} 1`, ...TSC_HEAD])}${print.join('')}PRINT\n`;
}

const kinds: Record<PrinterKind, [write: (text: string) => string, page: CodePage]> = {
  diger: [text => text, 857],
  urova: [replaceTurkishCharacters, 857],
  zebra: [changeTurkishCharacters, 857],
  zebrazq320: [text => label(text, lines => 27 * lines), 857],
  zebraimz320: [text => label(text, () => 210), 857],
  tsc: [tsc, 1254],
};

/** What a printer of this kind is sent to print the text of a report. */
export function printerBytes(kind: PrinterKind, text: string): Uint8Array {
  const [write, page] = kinds[kind];
  return encodeBytes(write(text), page);
}

/** Small printers take only so much at once, and always as much; blanks fill the last packet. */
export const packetsOf = (bytes: Uint8Array, size: number): Uint8Array[] =>
  Array.from({ length: Math.ceil(bytes.length / size) }, (_, at) => {
    const packet = new Uint8Array(size).fill(32);
    packet.set(bytes.subarray(at * size, (at + 1) * size));
    return packet;
  });

const CUT = '\x1bi';

/** For a receipt printer in the network: the text, some empty lines, and the knife. */
export const receiptBytes = (text: string): Uint8Array =>
  encodeBytes(`${changeTurkishCharacters(text)}\n\n\n\n\n${CUT}`, 857);
