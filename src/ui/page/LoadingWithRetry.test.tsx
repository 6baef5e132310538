/*
 * Runs `LoadingWithRetry` on fake timers, so that waits of 5 and 10 seconds pass at once.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { LoadingWithRetry } from './LoadingWithRetry';

beforeEach(() => jest.useFakeTimers());
afterEach(() => jest.useRealTimers());

test('a second try gets more time than the first before another one is offered', async () => {
  const onRetry = jest.fn();
  await render(<LoadingWithRetry text="Liste" onRetry={onRetry} />);
  const after = (ms: number) => act(async () => jest.advanceTimersByTime(ms));
  const again = () => screen.queryByRole('button', { name: 'Tekrar Dene' });
  await after(5000);
  await fireEvent.press(again()!);
  expect(onRetry).toHaveBeenCalledTimes(1);
  // The press raised the tries to 2, so the button is due after 2 × 5000 ms: still absent at 9000,
  // back at 10000.
  await after(9000);
  expect(again()).toBeNull();
  await after(1000);
  expect(again()).not.toBeNull();
});
