import { useEffect, useState } from 'react';
import { hasAnyUnsavedChanges, letPageClose } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { translate } from '@/core/translate';
import { reloadPage, watchForNewBuild } from '@/platform/updates';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { withLeaveQuestion } from './confirmLeave';

const updateAvailable = new Observable(false);
/**
 * Returns whether the web host has a newer version of the app. Files of the running one may be gone then. Always false
 * on phones.
 */
export const useUpdateAvailable = (): boolean => useObservable(updateAvailable);

/** Reloads the page with the newer version; the login goes on. Asks first if there are unsaved changes. */
const confirmAndReload = withLeaveQuestion(() => {
  letPageClose();
  reloadPage();
}, 'Kaydedilmemiş belge ve formlar cihazda saklanır, yeniden açınca sürer. Uygulama yenilensin mi?');

/** A button that reloads the page with the newer version. */
export const UpdateButton = () => (
  <NuvButton text={translate._('Yenile')} icon="refresh" onPress={confirmAndReload} />
);

const LOOK_MS = 1000;

/** Shows the update button if there is a newer version and no screen has unsaved changes. */
export function UpdateWhenSafe() {
  const isNewer = useUpdateAvailable();
  const [isFree, setFree] = useState(false);
  useEffect(() => watchForNewBuild(() => updateAvailable.set(true)), []);
  usePolling(() => setFree(!hasAnyUnsavedChanges()), LOOK_MS, isNewer);
  return isFree ? <UpdateButton /> : null;
}
