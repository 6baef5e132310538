import type { PushMessageData } from './push';

export type { PushMessageData };

/** Returns undefined: browsers get no push messages. New messages are seen when a screen asks the server. */
export const requestPushToken = async (): Promise<string | undefined> => undefined;
export const onPushMessage = (_listener: (message: PushMessageData) => void): void => {};
