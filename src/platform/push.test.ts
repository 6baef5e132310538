/*
 * Checks that a listener given to `onPushMessage` gets the server's fields from the trigger,
 * whether they lie in `remoteMessage.data` or in `payload`.
 */
import * as Notifications from 'expo-notifications';
import { onPushMessage } from './push';

jest.mock('expo-notifications', () => ({ addNotificationReceivedListener: jest.fn() }));

const sent = { gonderici: '9223365439785000123', gondericiadi: 'Ali', mesaj: '<p>Sipariş hazır</p>' };

test.each([
  ['Android', { type: 'push', remoteMessage: { data: sent } }],
  ['iOS', { type: 'push', payload: { ...sent, aps: { alert: { title: 'Yeni mesaj', body: 'Hello' } } } }],
])('%s: a chat message is read from where the device puts the server’s fields', (_, trigger) => {
  const heard = jest.fn();
  onPushMessage(heard);
  // `onPushMessage` returns nothing, so the callback it registered is taken from the mock's last
  // call, which exists only after the line above.
  const [receive] = jest.mocked(Notifications.addNotificationReceivedListener).mock.lastCall!;
  // Android gives no data, iOS only that of another sending service.
  const content = { title: 'Yeni mesaj', body: 'Hello', data: null };
  receive({
    date: 0,
    request: { identifier: '1', trigger, content },
  } as unknown as Notifications.Notification);
  // The iOS payload also has `aps`, so only the fields in `sent` are compared.
  expect(heard).toHaveBeenCalledWith(expect.objectContaining(sent));
});
