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
import { waitWithProgress } from '@/ui/dialogs/during';
import { leaving } from './confirmLeave';

const newer = new Observable(false);
/** The host has a newer build than the one that runs here, and files of this one may be gone. */
export const useNewer = (): boolean => useObservable(newer);

const renew = leaving(async () => {
  if (data.session_id) {
    const text = 'Uygulamanın yeni sürümü hazır. Yenilendikten sonra tekrar giriş yaparsınız.';
    if (
      (await askUser({ type: 'Info', title: 'Yeni Sürüm', text, choices: ['Yenile', 'Sonra'] })) !== 'Yenile'
    )
      return;
    // A session left open would keep the user out. What he typed into the login form meanwhile would be gone.
    const isOut = logout(true).then(() => true);
    if (!(await waitWithProgress('Yeni Sürüm', isOut))) return;
  }
  reloadPage();
}, 'Kaydedilmemiş belge ve formlar cihazda saklanır, yeniden açınca sürer. Uygulama yenilensin mi?');

export const RenewButton = () => <NuvButton text={translate._('Yenile')} icon="refresh" onPress={renew} />;

const LOOK_MS = 1000;

/** Offers the newer build once nothing typed would be lost. */
export function NewRelease() {
  const isNewer = useNewer();
  const [isFree, setFree] = useState(false);
  useEffect(() => watchForNewBuild(() => newer.set(true)), []);
  usePolling(() => setFree(!hasAnyUnsavedChanges()), LOOK_MS, isNewer);
  return isFree ? <RenewButton /> : null;
}
