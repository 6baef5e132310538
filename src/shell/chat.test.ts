/*
 * Sends a push message through `startChatNotifications` and checks which screen a press on its
 * banner opens. The mocked push module keeps the listener in `announce`, and the spies on `show`
 * and `push` catch the banner and the navigation.
 */
import { chat } from '@/core/chat';
import { data } from '@/core/data';
import { navigation, route } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import type { PushMessageData } from '@/platform/push';
import { startChatNotifications } from './chat';
import { notifications } from './notifications';

let announce = (_: PushMessageData) => {};
jest.mock('@/platform/push', () => ({
  onPushMessage: (listener: typeof announce) => {
    announce = listener;
  },
}));

const rows = [
  { _key: 7, kullaniciadi: 'depo' },
  { _key: 900, grupadi: 'Mağaza', turu: 'O', kullanicikeys: [1, 7] },
];

// A group name wins over the sender, so the second case opens 900 and not 7. Sender 8 is in no
// row, so the list opens without props.
test.each([
  [{ gonderici: '7', gondericiadi: 'depo' }, 'Sis5501', 7, false],
  [{ gonderici: '7', gondericiadi: 'depo', grupadi: 'Mağaza' }, 'Sis5501', 900, true],
  [{ gonderici: '8', gondericiadi: 'yeni' }, 'Sis5500', undefined, undefined],
])('the banner of %j leads to where it was written', async (message, screen, convoKey, isGroup) => {
  chat.clear();
  // Only this route shows a banner.
  route.set('Sis2100');
  data.loginInfo = true;
  grantRights();
  jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'done', reply: { code: 200, result: rows } });
  const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
  const show = jest.spyOn(notifications, 'show').mockImplementation(() => {});
  startChatNotifications();
  announce(message);
  show.mock.lastCall![0].onPress!();
  // `onPress` returns no promise, so this lets the mocked fetch settle before `push` is read.
  await new Promise(setImmediate);
  const [opened, props] = push.mock.lastCall as [string, any];
  expect([opened, props?.convoKey, props?.isGroup]).toEqual([screen, convoKey, isGroup]);
  expect(chat.state.get().unread).toBe(1);
});
