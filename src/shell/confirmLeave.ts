import { logout } from '@/core/login/logout';
import { findLeaveQuestion, UNSAVED_QUESTION } from '@/core/navigation';
import { translate } from '@/core/translate';
import { askUser } from '@/ui/dialogs/dialogs';

/**
 * Asks the user whether he wants to leave the app, and logs out if he does; else nothing happens. Doesn't mention
 * unsaved changes: call it where there are none.
 */
export async function confirmAndLogout(): Promise<void> {
  const answer = await askUser({
    type: 'Warning',
    title: `${translate._('Uyarı')}!`,
    text: 'Programdan çıkmak istiyor musunuz?',
    choices: ['Tamam', 'Vazgeç'],
  });
  if (answer === 'Tamam') await logout();
}

/**
 * Returns a function that calls `run`. If unsaved changes would be lost on any open screen, it asks the user first, and
 * calls `run` only after a yes; without unsaved changes it asks nothing. `unsavedText` replaces the usual question.
 */
export const withLeaveQuestion =
  (run: () => unknown, unsavedText = UNSAVED_QUESTION) =>
  async () => {
    const question = await findLeaveQuestion();
    const [title, text] =
      question === UNSAVED_QUESTION ? ['Değişiklik Kaydedilmedi', unsavedText] : ['Uyarı!', question];
    if (!text || (await askUser({ type: 'Warning', title, text, choices: ['Tamam', 'Vazgeç'] })) === 'Tamam')
      run();
  };
