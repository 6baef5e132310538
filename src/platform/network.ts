import { getNetworkStateAsync } from 'expo-network';

/** Returns whether the device is in any network; true also if that can't be found out. */
export async function isHasNetwork(): Promise<boolean> {
  try {
    return (await getNetworkStateAsync()).isConnected !== false;
  } catch {
    return true;
  }
}

/**
 * Whether the system may send a POST a second time by itself, if a connection that was kept open ends before the answer
 * begins. iOS repeats only harmless requests, and Android is told to do the same (`modules/http-once`).
 */
export const systemMayResend: boolean = false;

/**
 * Returns what the system says about a connection that failed, such as that it doesn't trust the server's certificate.
 */
export const explainConnectionError = async (_server: string, error: unknown): Promise<string> =>
  String(error);
