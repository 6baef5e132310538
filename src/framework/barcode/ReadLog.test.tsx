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
  await act(async () => void queue.tell({ amount: '5' }, id));
  await fireEvent.press(screen.getByTestId('6'));
  await fireEvent.press(screen.getByText('Tamam'));
  await act(() => jest.advanceTimersByTimeAsync(1000));
  expect(corrected).toEqual([['5', '6']]);
});
