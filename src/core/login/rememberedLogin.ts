import { credentials } from '@/platform/credentials';
import { storage } from '@/platform/storage';
import { data } from '../data';

export interface LoginForm {
  uye_kodu: string;
  user_name: string;
  password: string;
  twoFactorCode?: string;
  remember: boolean;
  /** End another login under this name, each time. */
  disconnect: boolean;
  /** End another login under this name, only this time. */
  endsOtherLogin?: boolean;
}

/**
 * Reads what the login form shows at the start: the values stored on this device, "" where there are none. A browser
 * stores no password.
 */
export async function rememberedLogin(): Promise<LoginForm & { lang: string }> {
  const [password = '', uye_kodu, user_name, lang, remember, disconnect] = await Promise.all([
    credentials.getPassword(),
    ...['uyekodu', 'user_name', 'lang', 'remember', 'disconnect'].map(storage.get),
  ]);
  return {
    uye_kodu: uye_kodu ?? '',
    user_name: user_name ?? '',
    password,
    lang: lang || 'tr',
    remember: remember === 'true',
    disconnect: disconnect === 'true',
  };
}

/** Stores the member code on the device. Also stores user name and password if `form.remember`, else deletes them. */
export async function rememberLogin(form: LoginForm): Promise<void> {
  await storage.set('uyekodu', form.uye_kodu);
  if (!form.remember) return forgetLogin();
  await storage.set('user_name', form.user_name);
  await storage.set('remember', 'true');
  await storage.set('disconnect', String(form.disconnect));
  await credentials.savePassword(form.password);
}

/** Deletes user name, password and the form's ticks from the device. The member code stays, as it names the server. */
export async function forgetLogin(): Promise<void> {
  await Promise.all([
    ...['user_name', 'remember', 'disconnect'].map(storage.remove),
    credentials.deletePassword(),
  ]);
}

/** Stores the present password on the device if the user had one stored there. */
export async function updateRememberedPassword(): Promise<void> {
  if (await credentials.getPassword())
    await credentials.savePassword(data.datalogin.password).catch(() => {});
}
