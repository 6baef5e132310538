/*
 * Draws the log over a real queue whose sender only returns true. The tests write entries by hand
 * with tell, change them through their id, and then use the keypad dialog or the keys beside the
 * newest entry.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { ScanQueue } from './queue';
import { ReadLog } from './ReadLog';

test('a quantity that is corrected while an earlier correction gets in is compared with what is there by then', async () => {
  jest.useFakeTimers();
  const queue = new ScanQueue(async () => true);
  const corrected: unknown[] = [];
  const id = queue.tell({ name: 'Çay', amount: '1', of: 'line' });
  await render(
    <>
      <ReadLog queue={queue} onCorrect={(read, amount) => corrected.push([read.amount, amount])} />
      <DialogHost />
    </>,
  );
  await fireEvent.press(screen.getByRole('button', { name: '1' }));
  await act(() => jest.advanceTimersByTimeAsync(1000));
  // The dialog was opened at 1; the same entry becomes 5 before the user types 6, so the pair
  // wanted is 5 and 6.
  await act(async () => void queue.tell({ amount: '5' }, id));
  await fireEvent.press(screen.getByTestId('6'));
  await fireEvent.press(screen.getByText('Tamam'));
  await act(() => jest.advanceTimersByTimeAsync(1000));
  expect(corrected).toEqual([['5', '6']]);
});

test('the same piece read once more changes the sum, and a 0 on the keys takes it back', async () => {
  const queue = new ScanQueue(async () => true);
  const paper = { name: 'Kağıt', unit: 'Koli', of: 'line' };
  queue.correct = ({ id }, amount) => queue.tell({ amount }, id);
  queue.tell({ ...paper, amount: '7' });
  queue.tell({ ...paper, amount: '1', unit: 'Adet' });
  await render(<ReadLog queue={queue} onCorrect={() => {}} keys />);
  // 7 Koli and 1 Adet differ in unit, so they are not summed.
  expect(screen.queryByText(/Art arda/)).toBeNull();
  await act(async () => void queue.tell({ ...paper, amount: '2', unit: 'Adet' }));
  // A remark doesn't break the row: 2 and 1 still make 3.
  await act(async () => queue.remark('Kağıt', 'bakın'));
  expect(screen.getByText('Art arda: 3')).toBeTruthy();
  await fireEvent.press(screen.getByTestId('0'));
  // The sum is hidden while a typed quantity stands there. Once that is finished, the 2 has become
  // 0, and 0 + 1 leaves 1.
  await fireEvent.press(screen.getByText('Düzelt'));
  expect(screen.getByText('Art arda: 1')).toBeTruthy();
});
