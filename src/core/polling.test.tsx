/*
 * Runs `usePolling` on fake timers with work that ends only when the test calls `answer`.
 */
import { NavigationContainer } from '@react-navigation/native';
import { act, render } from '@testing-library/react-native';
import { navigationRef } from './navigation';
import { usePolling } from './polling';

test('polling waits for slow work and ends when the screen closes', async () => {
  jest.useFakeTimers();
  let answer = () => {};
  const work = jest.fn(() => new Promise<void>(resolve => (answer = resolve)));
  function Board() {
    usePolling(work, 1000);
    return null;
  }
  const screen = await render(
    <NavigationContainer ref={navigationRef}>
      <Board />
    </NavigationContainer>,
  );
  const wait = (ms: number) => act(async () => void (await jest.advanceTimersByTimeAsync(ms)));
  // The first call starts at 1000 ms and stays pending, so no further timer is set in the other
  // four seconds.
  await wait(5000);
  expect(work).toHaveBeenCalledTimes(1);
  answer();
  await wait(1100);
  expect(work).toHaveBeenCalledTimes(2);
  await screen.unmount();
  // The second call ends only after the unmount; `ended` must then keep `finally` from setting
  // another timer.
  answer();
  await wait(5000);
  expect(work).toHaveBeenCalledTimes(2);
});
