import { useEffect, useState } from 'react';
import { data } from '@/core/data';
import { logout } from '@/core/login';
import { hasAnyUnsavedChanges } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { translate } from '@/core/translate';
import { reloadPage, watchForNewBuild } from '@/platform/updates';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { withLeaveQuestion } from './confirmLeave';

const updateAvailable = new Observable(false);
/**
 * Returns whether the web host has a newer version of the app. Files of the running one may be gone then. Always false
 * on phones.
 */
export const useUpdateAvailable = (): boolean => useObservable(updateAvailable);

/**
 * Asks the user whether to restart with the newer version, then logs out and restarts. Drafts are kept. Without a login
 * restarts at once, unless there are unsaved changes.
 */
const confirmAndRestart = withLeaveQuestion(async () => {
  if (data.session_id) {
    const text = 'Uygulamanın yeni sürümü hazır. Yenilendikten sonra tekrar giriş yaparsınız.';
    if (
      (await askUser({ type: 'Info', title: 'Yeni Sürüm', text, choices: ['Yenile', 'Sonra'] })) !== 'Yenile'
    )
      return;
    // Log out first: a login left open would keep the user out. A dialog covers the login form meanwhile, as anything
    // typed there would be lost.
    const isOut = logout({ keepsDrafts: true }).then(() => true);
    if (!(await waitWithProgress('Yeni Sürüm', isOut))) return;
  }
  reloadPage();
}, 'Kaydedilmemiş belge ve formlar cihazda saklanır, yeniden açınca sürer. Uygulama yenilensin mi?');

/** A button that restarts the app with the newer version. */
export const UpdateButton = () => (
  <NuvButton text={translate._('Yenile')} icon="refresh" onPress={confirmAndRestart} />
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
