/*
 * Checks that notifications appear, expire one by one and can be opened by accessibility action,
 * and that chat markup is reduced to text and emoticons. The notification tests render the stack
 * first and then add to the module's shared list; fake timers replace real waiting.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { parseMessage, toPlainText } from './messageText';
import { NuvNotificationStack } from './NuvNotificationStack';
import { notifications } from './notifications';

beforeEach(() => jest.useFakeTimers());
afterEach(() => jest.useRealTimers());

test('a notification disappears by itself, later ones stay', async () => {
  await render(<NuvNotificationStack top={0} />);
  await act(async () => notifications.show({ title: 'Ali', text: 'Merhaba' }));
  await act(async () => void jest.advanceTimersByTime(1500));
  await act(async () => notifications.show({ title: 'Ayşe', text: 'Selam' }));
  // "Ali" has now been up for 2900 ms and "Selam" for 1400 ms, so each notification must have its
  // own timer.
  await act(async () => void jest.advanceTimersByTime(1400));
  expect(screen.queryByText('Ali')).toBeNull();
  expect(screen.getByText('Selam')).toBeTruthy();
  await act(async () => void jest.advanceTimersByTime(1500));
  expect(screen.queryByText('Selam')).toBeNull();
});

test('a screen reader can open a notification', async () => {
  const onPress = jest.fn();
  await render(<NuvNotificationStack top={0} />);
  await act(async () => notifications.show({ text: 'Merhaba', onPress }));
  await fireEvent(screen.getByRole('alert'), 'accessibilityAction', {
    nativeEvent: { actionName: 'activate' },
  });
  expect(onPress).toHaveBeenCalledTimes(1);
});

// "<b ve c>" stays as text because "ve" has no value, so it isn't a tag. "Tamam " keeps its space
// since only the last text is trimmed at its end. An icon path with ".." yields nothing.
test.each([
  ['<p>Fiyat&nbsp;&lt; 5 &amp; <b>yeni</b><img src="x"></p>', ['Fiyat < 5 & yeni']],
  ['a <b ve c> d, 3 < 4', ['a <b ve c> d, 3 < 4']],
  ['bir<br>iki<script>alert(1)</script>', ['bir\niki']],
  ['Tamam <img src="C:\\icons\\32\\yuz\\gulen.png">', ['Tamam ', { icon: 'yuz/gulen.png', name: 'gulen' }]],
  ['<img src="https://x.example/32/gulen.png">!', [{ icon: 'gulen.png', name: 'gulen' }, '!']],
  ['<img src="https://x.example/32/../../gizli.png">', []],
])('of a message only words, line breaks and emoticons are shown: %s', (markup, parts) => {
  expect(parseMessage(markup)).toEqual(parts);
});

test('a preview has one line', () => expect(toPlainText('bir<br>iki\n\nüç')).toBe('bir iki üç'));
