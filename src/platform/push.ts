import * as Notifications from 'expo-notifications';

export interface PushMessageData {
  gonderici?: string;
  gondericiadi?: string;
  grupadi?: string;
  mesaj?: string;
  dosya?: string;
}

/** The device's push token, once the user allows messages. */
export async function requestPushToken(): Promise<string | undefined> {
  const permission = await Notifications.requestPermissionsAsync();
  if (!permission.granted) return undefined;
  return String((await Notifications.getDevicePushTokenAsync()).data);
}

/** The server's own fields stand in the trigger; `content.data` only knows those of another sending service. */
export function onPushMessage(listener: (message: PushMessageData) => void): void {
  Notifications.addNotificationReceivedListener(({ request }) => {
    const trigger = request.trigger as Notifications.PushNotificationTrigger | null;
    listener((trigger?.remoteMessage?.data ?? trigger?.payload ?? {}) as PushMessageData);
  });
}
