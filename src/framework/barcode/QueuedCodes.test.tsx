import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { FailedCodes } from './QueuedCodes';
import { ScanQueue } from './scanQueue';

test('two taps on one failed code take away this one, and not the next, which moves under the finger', async () => {
  jest.useFakeTimers();
  const queue = new ScanQueue(async () => 'Barkod bulunamadı.');
  await render(<FailedCodes queue={queue} />);
  await act(async () => {
    for (const no of ['777', '778']) queue.add('multi_barcode', { no });
    await queue.waitUntilSent();
    await jest.advanceTimersByTimeAsync(300);
  });
  const remove = (no: string) => fireEvent.press(screen.getByRole('button', { name: `${no}: Kaldır` }));
  await remove('778');
  await remove('777');
  expect(queue.failedCodes).toMatchObject([{ entry: { no: '777' } }]);
  await act(() => jest.advanceTimersByTimeAsync(300));
  await remove('777');
  expect(queue.failedCodes).toEqual([]);
});
