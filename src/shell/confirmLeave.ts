import { logout } from '@/core/login';
import { findLeaveQuestion, UNSAVED_QUESTION } from '@/core/navigation';
import { translate } from '@/core/translate';
import { askUser } from '@/ui/dialogs/dialogs';

export async function askToLeave(): Promise<void> {
  const answer = await askUser({
    type: 'Warning',
    title: `${translate._('Uyarı')}!`,
    text: 'Programdan çıkmak istiyor musunuz?',
    choices: ['Tamam', 'Vazgeç'],
  });
  if (answer === 'Tamam') await logout();
}

/** Whoever is about to lose what was typed is asked first; `unsaved` is the question where he finds it again. */
export const leaving =
  (run: () => unknown, unsaved = UNSAVED_QUESTION) =>
  async () => {
    const question = await findLeaveQuestion();
    const [title, text] =
      question === UNSAVED_QUESTION ? ['Değişiklik Kaydedilmedi', unsaved] : ['Uyarı!', question];
    if (!text || (await askUser({ type: 'Warning', title, text, choices: ['Tamam', 'Vazgeç'] })) === 'Tamam')
      run();
  };
