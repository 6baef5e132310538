import { getNetworkStateAsync } from 'expo-network';

/** Whether the device has a network at all; says nothing about the server. */
export async function isHasNetwork(): Promise<boolean> {
  try {
    return (await getNetworkStateAsync()).isConnected !== false;
  } catch {
    return true;
  }
}
