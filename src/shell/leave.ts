/*
 * Asks for a yes before the user logs out or loses what he typed. `leaving` wraps an action and
 * runs it without asking if `leaveQuestion` gives no text; with any answer but 'Tamam' it is
 * dropped.
 */
import { leaveQuestion, UNSAVED } from '@/core/navigation';
import { logout } from '@/core/session';
import { translate } from '@/core/translate';
import { ask } from '@/ui/dialogs/dialogs';

export async function askToLeave(): Promise<void> {
  const answer = await ask({
    type: 'Warning',
    title: `${translate._('Uyarı')}!`,
    text: 'Programdan çıkmak istiyor musunuz?',
    choices: ['Tamam', 'Vazgeç'],
  });
  if (answer === 'Tamam') await logout();
}

/** Whoever is about to lose what was typed is asked first. */
export const leaving = (run: () => unknown) => async () => {
  const text = await leaveQuestion();
  const title = text === UNSAVED ? 'Değişiklik Kaydedilmedi' : 'Uyarı!';
  const question = { type: 'Warning', title, choices: ['Tamam', 'Vazgeç'] } as const;
  // `run` isn't awaited, so the promise settles without its result.
  if (!text || (await ask({ ...question, text })) === 'Tamam') run();
};
