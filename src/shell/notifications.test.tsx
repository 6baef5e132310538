import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { NuvNotificationStack } from './NuvNotificationStack';
import { notifications, plainText } from './notifications';

beforeEach(() => jest.useFakeTimers());
afterEach(() => jest.useRealTimers());

test('a banner leaves by itself and leaves the later one standing', async () => {
  await render(<NuvNotificationStack top={0} />);
  await act(async () => notifications.show({ title: 'Ali', text: 'Merhaba' }));
  await act(async () => void jest.advanceTimersByTime(1500));
  await act(async () => notifications.show({ title: 'Ayşe', text: 'Selam' }));
  await act(async () => void jest.advanceTimersByTime(1400));
  expect(screen.queryByText('Ali')).toBeNull();
  expect(screen.getByText('Selam')).toBeTruthy();
  await act(async () => void jest.advanceTimersByTime(1500));
  expect(screen.queryByText('Selam')).toBeNull();
});

test('a screen reader can open what a banner announces', async () => {
  const onPress = jest.fn();
  await render(<NuvNotificationStack top={0} />);
  await act(async () => notifications.show({ text: 'Merhaba', onPress }));
  await fireEvent(screen.getByRole('alert'), 'accessibilityAction', {
    nativeEvent: { actionName: 'activate' },
  });
  expect(onPress).toHaveBeenCalledTimes(1);
});

test('markup of a message is not shown', () => {
  expect(plainText('<p>Fiyat&nbsp;&lt; 5 &amp; <b>yeni</b><img src="x"></p>')).toBe('Fiyat < 5 & yeni');
});
