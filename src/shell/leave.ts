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
