import type { PushMessageData } from './push';

export type { PushMessageData };

/** The browser build has no push service; new messages are seen when a screen asks the server. */
export const requestPushToken = async (): Promise<string | undefined> => undefined;
export const onPushMessage = (_listener: (message: PushMessageData) => void): void => {};
