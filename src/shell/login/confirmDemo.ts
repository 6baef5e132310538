import { appinfo } from '@/core/appinfo';
import { storage } from '@/platform/storage';
import { askForText, askUser, showWarningDialog } from '@/ui/dialogs/dialogs';

/**
 * Asks the user whether to open the demo company, which the caller then does. Where the build has a mailing list, asks
 * first for his e-mail address, stores it on the device and adds it to that list. False if he leaves, or after telling
 * him that the list can't be reached.
 */
export async function confirmDemo(): Promise<boolean> {
  if (appinfo.mailingListUrl) {
    const address = await askForText({
      title: 'Demo Giriş',
      label: 'E-posta adresinizi giriniz.',
      kind: 'email',
      value: await storage.get('demomail'),
      buttons: ['Giriş', 'Kapat'],
      required: true,
    });
    if (!address) return false;
    void storage.set('demomail', address).catch(() => {});
    if (!(await subscribe(address))) {
      await showWarningDialog('İnternet bağlantınızı kontrol edin.');
      return false;
    }
  }
  const answer = await askUser({
    type: 'InfoAlert',
    title: 'Demo Giriş',
    text: 'Demo sunucuya bağlanmak istediğinize emin misiniz?',
    choices: ['Tamam', 'Vazgeç'],
  });
  return answer === 'Tamam';
}

/**
 * Adds an address to the mailing list. Returns false only without a connection: any answer counts as success, even a
 * refusal. Shows nothing.
 */
const subscribe = (email_address: string): Promise<boolean> =>
  fetch(appinfo.mailingListUrl, {
    method: 'POST',
    headers: {
      Accept: 'application/json',
      'Content-Type': 'application/json',
      authorization: appinfo.mailingListAuthorization,
    },
    body: JSON.stringify({ email_address, status: 'subscribed' }),
  }).then(
    () => true,
    () => false,
  );
