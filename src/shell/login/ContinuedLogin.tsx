import { useEffect, useState } from 'react';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { continueLogin } from '@/core/login/continuedLogin';
import { translate } from '@/core/translate';
import { confirmAndLogout } from '@/shell/confirmLeave';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';

/**
 * Continues in the login that a browser's page had before it was reloaded, and shows that it is loading. Calls `onEnded`
 * if the server no longer knows the login.
 */
export function ContinuedLogin({ onEnded }: { onEnded: () => void }) {
  const [hasFailed, setFailed] = useState(false);

  async function load() {
    setFailed(false);
    const step = await continueLogin();
    if (step === 'login') onEnded();
    else if (step === 'failed') setFailed(true);
    // Screen readers and hyphenation depend on it.
    else if (step === 'open') document.documentElement.lang = data.lang;
  }
  useEffect(() => {
    void load();
  }, []);

  if (!hasFailed) return <LoadingWithRetry onRetry={load} onGiveUp={confirmAndLogout} />;
  return (
    <LoadFailure text="Sunucuya erişilemiyor!" onRetry={load}>
      <NuvButton text={translate._('Çıkış')} color={colors.ACTIONNEGATIVE} onPress={confirmAndLogout} />
    </LoadFailure>
  );
}
