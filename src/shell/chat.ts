import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { chatActions, store } from '@/core/store';
import { zxcommon } from '@/core/zxcommon';
import { onPushMessage } from '@/platform/push';
import { notifications } from './notifications';

export const isChatRoute = (route: string): boolean => /^(Sis550[01].*|NuvSideMenu)$/.test(route);

/** Messages that arrive while the app is in use: counted, and announced where the user isn't busy. */
export function listenToChat(): void {
  onPushMessage(({ gondericiadi = '', grupadi, mesaj, dosya }) => {
    if (!data.loginInfo || !zxcommon.getAuth('gen.sis.sis5500.01')) return;
    const { currentRoute } = store.getState().panelReducer;
    if (!isChatRoute(currentRoute)) store.dispatch(chatActions.increaseUnreadCounter());
    if (currentRoute === 'Sis2100')
      notifications.show({
        title: grupadi ? `${gondericiadi} - ${grupadi}` : gondericiadi,
        text: mesaj,
        file: Boolean(dosya),
        onPress: () => navigation.push('Sis5500'),
      });
  });
}
