import { getNetworkStateAsync } from 'expo-network';

/** Whether the device has a network at all; says nothing about the server. */
export async function isHasNetwork(): Promise<boolean> {
  try {
    return (await getNetworkStateAsync()).isConnected !== false;
  } catch {
    return true;
  }
}

/** What the system says of a connection that failed, such as that it doesn't trust the server's certificate. */
export const causeOf = async (_server: string, error: unknown): Promise<string> => String(error);
