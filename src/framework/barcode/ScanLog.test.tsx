/*
 * Runs the log, the keypad dialog and a real queue together, with a sender that takes a second for
 * each code. Scans and corrections go through the queue, the sender notes them in a list and
 * writes them back to the log, and the tests compare that list or the text on the screen. Moving
 * the fake clock decides whether something happens before or after a code is in.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { ScanLog } from './ScanLog';
import { ScanQueue } from './scanQueue';

jest.useFakeTimers();
/**
 * The async variant also lets promises settle between timers, which the sender needs to get past
 * its await.
 */
const wait = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms));

/** Codes get in after a second each; what a correction adds to what is there is written down. */
async function draw(keys = false) {
  const sent: string[] = [];
  const queue: ScanQueue = new ScanQueue(async (_, [entry]) => {
    const { no, miktar, corrects } = entry!;
    await new Promise(resolve => setTimeout(resolve, 1000));
    sent.push(`${no}: ${corrects ? `${corrects.amount} > ` : ''}${miktar}`);
    // A correction changes the entry with its id; a new code gets its own entry, and needs "of" so
    // that it can be corrected.
    queue.writeLog(corrects ? { amount: miktar } : { name: no, amount: miktar, of: 'line' }, corrects?.id);
    return true;
  });
  const scan = (no: string) => act(async () => void queue.add('multi_barcode', { no, miktar: '1' }));
  await render(
    <>
      <ScanLog queue={queue} hasKeyPad={keys} />
      <DialogHost />
    </>,
  );
  return { queue, sent, scan };
}
const press = async (...keys: string[]) => {
  // One at a time, as each key builds on the text rendered after the one before.
  for (const key of keys) await fireEvent.press(screen.getByTestId(key));
};

test('a tap on the large amount changes what was scanned last, in or not, and not the goods before', async () => {
  const { sent, scan } = await draw();
  await scan('Çay');
  await wait(2000);
  await scan('Kahve');
  // Kahve is still on its way here. An older row has its product name in its label, too, so "1"
  // matches only the large amount.
  await fireEvent.press(screen.getByRole('button', { name: '1' }));
  await wait(2000);
  await press('2', '4');
  await fireEvent.press(screen.getByText('Tamam'));
  await wait(2000);
  expect(sent).toEqual(['Çay: 1', 'Kahve: 1', 'Kahve: 1 > 24']);
});

test('a quantity that is corrected while an earlier correction gets in is compared with what is there by then', async () => {
  const { queue, sent, scan } = await draw();
  await scan('Çay');
  await wait(2000);
  await fireEvent.press(screen.getByRole('button', { name: '1' }));
  // Gets in while the dialog that was opened at 1 is still there, so the 6 must be noted as a
  // change from 5.
  await act(async () => void queue.correctQuantity(queue.lastScan!, '5'));
  await wait(2000);
  await press('6');
  await fireEvent.press(screen.getByText('Tamam'));
  await wait(2000);
  expect(sent).toEqual(['Çay: 1', 'Çay: 1 > 5', 'Çay: 5 > 6']);
});

test('a digit after a pause begins a new number; the old one can still be deleted', async () => {
  const { sent, scan } = await draw(true);
  await scan('Çay');
  await press('8');
  await wait(4000);
  // After the pause the 1 begins anew instead of making 81, and the 2 follows at once, which gives
  // 12.
  await press('1', '2');
  await wait(4000);
  expect(sent).toEqual(['Çay: 1', 'Çay: 1 > 8', 'Çay: 8 > 12']);
  await press('Sil', '5');
  await wait(4000);
  await press('Sil', 'Sil');
  await wait(4000);
  // Deleting a digit never begins a new number: 12 became 1 and then 15. With both digits of 15
  // deleted, the quantity from before that number comes back, which is 8, not 0.
  expect(sent.slice(3)).toEqual(['Çay: 12 > 15', 'Çay: 15 > 8']);
});

test('the same piece read once more changes the sum, and a 0 on the keys takes it back', async () => {
  const { queue } = await draw(true);
  const paper = { name: 'Kağıt', unit: 'Koli', of: 'line' };
  await act(async () => {
    queue.writeLog({ ...paper, amount: '7' });
    queue.writeLog({ ...paper, amount: '1', unit: 'Adet' });
  });
  expect(screen.queryByText(/Art arda/)).toBeNull();
  await act(async () => void queue.writeLog({ ...paper, amount: '2', unit: 'Adet' }));
  await act(async () => queue.addRemark('Kağıt', 'bakın'));
  expect(screen.getByText('Art arda: 3')).toBeTruthy();
  await press('0');
  await fireEvent.press(screen.getByText('Düzelt'));
  // The 0 goes through the sender as well, so the sum is 0 + 1 only after its second has passed.
  await wait(2000);
  expect(screen.getByText('Art arda: 1')).toBeTruthy();
});
