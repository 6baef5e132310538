import * as Updates from 'expo-updates';

/**
 * Fetches a newer bundle of the app and restarts with it. The build names the server and the certificate
 * that every package must be signed with; without them there are no updates.
 */
export async function synchronise(channel: string | undefined, onDownload: () => void): Promise<void> {
  if (!channel || !Updates.isEnabled) return;
  try {
    Updates.setUpdateRequestHeadersOverride({ 'expo-channel-name': channel });
    if (!(await Updates.checkForUpdateAsync()).isAvailable) return;
    onDownload();
    await Updates.fetchUpdateAsync();
    await Updates.reloadAsync();
  } catch {
    // No update today; the installed bundle goes on.
  }
}
