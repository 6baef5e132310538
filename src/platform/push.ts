import * as Notifications from 'expo-notifications';

export interface PushMessageData {
  gonderici?: string;
  gondericiadi?: string;
  grupadi?: string;
  mesaj?: string;
  dosya?: string;
}

/** Asks the user to allow notifications and returns the device's push token. Undefined if he doesn't allow them. */
export async function requestPushToken(): Promise<string | undefined> {
  const permission = await Notifications.requestPermissionsAsync();
  if (!permission.granted) return undefined;
  return String((await Notifications.getDevicePushTokenAsync()).data);
}

/**
 * Calls the listener with the server's fields of each push message that arrives while the app runs. Shows nothing. The
 * fields are in the trigger; `content.data` only has those of another sending service.
 */
export function onPushMessage(listener: (message: PushMessageData) => void): void {
  Notifications.addNotificationReceivedListener(({ request }) => {
    const trigger = request.trigger as Notifications.PushNotificationTrigger | null;
    listener((trigger?.remoteMessage?.data ?? trigger?.payload ?? {}) as PushMessageData);
  });
}
