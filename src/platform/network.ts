import { getNetworkStateAsync } from 'expo-network';

/** Whether the device has a network at all; says nothing about the server. */
export async function isHasNetwork(): Promise<boolean> {
  try {
    return (await getNetworkStateAsync()).isConnected !== false;
  } catch {
    return true;
  }
}

/**
 * Whether what was posted can go out a second time by itself: where a kept connection ends before the answer's first byte.
 * iOS tries only harmless requests again, and Android is told to (`modules/http-once`).
 */
export const systemMayResend: boolean = false;

/** What the system says of a connection that failed, such as that it doesn't trust the server's certificate. */
export const explainConnectionError = async (_server: string, error: unknown): Promise<string> =>
  String(error);
