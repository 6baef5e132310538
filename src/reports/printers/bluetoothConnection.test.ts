/*
 * Runs Bluetooth prints against a fake native module and puts its packets together again to see
 * what would be on paper. The fake and the connection are shared by all tests, so the connection
 * is closed and the paper emptied before each. Flags on the fake play a printer that was switched
 * off or has no paper.
 */
import { requireOptionalNativeModule } from 'expo';
import { decodeBytes, encodeBytes, fromBase64 } from '@/platform/codePages';
import { bluetoothConnection } from './bluetoothConnection';

/** The native side. A printer that was switched off leaves a connection that goes on looking open. */
jest.mock('expo', () => {
  const printer = {
    packets: [] as string[],
    open: undefined as { broken?: true } | undefined,
    /** Without paper a packet waits, until the connection is closed. */
    hasPaper: true,
    waiting: undefined as (() => void) | undefined,
    connect: async () => {
      printer.open = {};
    },
    disconnect: async () => {
      printer.open = undefined;
      printer.waiting?.();
    },
    isConnected: async () => !!printer.open,
    write: async (packet: string) => {
      if (!printer.open || printer.open.broken) throw new Error('Broken pipe');
      if (printer.hasPaper) return void printer.packets.push(packet);
      await new Promise((_, reject) => {
        printer.waiting = () => reject(new Error('closed'));
      });
    },
  };
  return { ...jest.requireActual('expo'), requireOptionalNativeModule: () => printer };
});
const printer: any = requireOptionalNativeModule('BluetoothSerial');
const paper = () => printer.packets.map((packet: string) => decodeBytes(fromBase64(packet), 857)).join('');

const callbacks = { onWait: jest.fn(), onConnected: jest.fn(), onSent: jest.fn() };
const print = (text: string) => {
  // One packet for each letter, so the counts in `onSent` are letters. An empty text has no
  // packets and just opens the connection.
  const packets = [...text].map(letter => encodeBytes(letter, 857));
  return bluetoothConnection.print({ id: '1', name: 'Yazıcı' }, packets, 0, callbacks);
};

beforeEach(async () => {
  await bluetoothConnection.close();
  printer.packets = [];
  jest.clearAllMocks();
});

test('two prints at once are printed one after the other, and the second calls `onWait`', async () => {
  const first = print('Ayşe: 100, ');
  expect(callbacks.onWait).not.toHaveBeenCalled();
  const second = print('Mehmet: 200');
  expect(callbacks.onWait).toHaveBeenCalledTimes(1);
  expect(await Promise.all([first, second])).toEqual([true, true]);
  expect(paper()).toBe('Ayşe: 100, Mehmet: 200');
  expect(callbacks.onConnected.mock.calls).toEqual([[true], [false]]);
});

test('a printer that was switched off and on again prints the next report', async () => {
  await print('');
  printer.open.broken = true;
  // All four tries of the first packet fail on the old connection. As nothing was sent, the print
  // connects anew and starts again.
  expect(await print('bir')).toBe(true);
  expect(await print('iki')).toBe(true);
  expect(paper()).toBe('biriki');
});

test('if the printer stops in the middle of a report, the report isn’t started again', async () => {
  await print('');
  callbacks.onSent.mockImplementation(count => {
    if (count === 2) printer.open.broken = true;
  });
  expect(await print('üç')).toBe(true);
  // The connection broke after 'üç', so this print connects anew before its first letter. After
  // 'd' and 'ö' it breaks again; with two packets sent, starting over would print them twice, so
  // the result is false.
  expect(await print('dört')).toBe(false);
  expect(paper()).toBe('üçdö');
  // `clearAllMocks` keeps implementations, so without this 'beş' would break after two letters.
  callbacks.onSent.mockReset();
  expect(await print('beş')).toBe(true);
});

test('a print that waits for paper can be stopped, and the next one goes on', async () => {
  printer.hasPaper = false;
  const both = [print('bir'), print('iki')];
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(printer.waiting).toBeDefined();
  printer.hasPaper = true;
  // Closing the connection rejects the waiting write. The print was aborted, so it isn't tried
  // again and still returns true; 'iki' then connects anew.
  await bluetoothConnection.stop();
  expect(await Promise.all(both)).toEqual([true, true]);
  expect(paper()).toBe('iki');
});
