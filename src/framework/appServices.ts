import { data, defaultBranch } from '@/core/data';
import { today } from '@/core/days';
import type { AlertType } from '@/core/enums';
import { bookingDay, type FiscalPeriod, fiscalPeriodOf } from '@/core/fiscalPeriod';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, type Key, keyOf } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { parameter } from '@/core/parameters';
import type { UserRow } from '@/core/records/system';
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { type ServerCall, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import type { ConfirmationLine } from '@/ui/dialogs/ConfirmationLines';
import { askForText, askUser, type TextQuestion } from '@/ui/dialogs/dialogs';
import { waitForNumberAnswer } from '@/ui/fields/editing';
import { finishLookups } from '@/ui/lookup/lookup';
import { enterTypedCode } from '@/ui/scanner/keyRouting';

/**
 * Default values of the company and the user for new records. `today` and `bookingDay` are computed at each reading, as
 * a form can stay open overnight.
 */
export interface UserDefaults {
  readonly today: string;
  /** The date that new slips get: today or, outside the fiscal period, the period's nearest day. */
  readonly bookingDay: string;
  /** First and last day of the fiscal period that is worked in. */
  readonly fiscalPeriod: FiscalPeriod;
  /** The user as a lookup value. */
  user?: Partial<UserRow>;
  /**
   * Key of the user's branch, 0 if he has none: then a record begins without one. Records that need a branch begin with
   * `defaultBranch()`.
   */
  branch: Key | undefined;
  salesPerson: Key;
  /** Key of the company's main currency. */
  currency: Key;
  /** The user's default upper operation, as a lookup value. */
  upperOperation?: Record<string, any>;
  /** Returns the user's default authority code for a group of records, as a lookup value. */
  authorityCode(group: number): Record<string, any> | undefined;
}

/** The logged-in user's rights, the company's parameters and the defaults for new records. */
export interface UserSettings {
  hasRight(right: string): boolean;
  parameter(name: string): any;
  defaults: UserDefaults;
}

/**
 * Everything with which code outside the components reaches the user, the server and other screens: questions,
 * messages, calls. Tests replace it with `createTestServices` of form/testing.ts.
 */
export interface AppServices {
  /**
   * Returns the user's rights, parameters and defaults as they are now; for another fiscal period if its number is
   * given. Not to be kept beyond one open record, as another user or company can follow.
   */
  userSettings(fiscalPeriod?: number): UserSettings;
  /**
   * Calls a method of the server, as `webservice.call` does. Never rejects. After a failure the user has been told why,
   * unless the call is silent.
   */
  callServer: ServerCall;
  /**
   * Fetches the exchange rate of a currency on a day, today if none is given: "1" for the main currency, undefined if
   * there is no rate, or after telling the user that there is no answer. `rateKindParameter` names the company
   * parameter that chooses among the day's four rates.
   */
  fetchRate(currency: unknown, date: unknown, rateKindParameter?: string): Promise<string | undefined>;
  /**
   * Asks the user a question with buttons and waits. Returns the pressed button's text as given in `choices`, undefined
   * if he closes the question. Translates all texts. `confirmationLines` are drawn in place of `text`.
   */
  askUser<Choice extends string = 'Tamam' | 'Vazgeç'>(
    title: string,
    text: string,
    choices?: readonly Choice[],
    type?: AlertType,
    confirmationLines?: readonly ConfirmationLine[],
  ): Promise<Choice | undefined>;
  /** Shows a message on the info panel, a warning if no type is given, and doesn't wait. Translates it. */
  showMessage(text: string | readonly string[], type?: AlertType): void;
  /**
   * Asks the user for a text and waits. Returns "" if he confirms an empty one, undefined if he closes the question.
   */
  askForText(question: TextQuestion): Promise<string | undefined>;
  /**
   * Opens another screen and waits until it is closed. Returns what that screen hands back; undefined if the user
   * leaves it without that, or after telling him that the app has no such screen.
   */
  openScreen(screen: string, props?: object): Promise<any>;
  hasScreen(screen: string): boolean;
  /**
   * Takes over what stands typed in the code field, then waits until every typed code has been looked up on the server,
   * found or not. Returns false if the user is asked about a typed number and wants to go on entering: then nothing may
   * be saved.
   */
  waitForLookups(): Promise<boolean>;
}

function defaultAuthorityCode(group: number) {
  const first = data.ontanimliyetkikodlari[String(group)]?.[0];
  return first && { _key: first.key, kod: first.kodu, kodu: first.kodu, aciklama: first.aciklama };
}

const defaultUpperOperation = () =>
  hasKey(data.ontanimli__key_sis_ust_islem_turu) && data.ontanimli__ustiskodu
    ? {
        _key: data.ontanimli__key_sis_ust_islem_turu,
        kodu: String(data.ontanimli__ustiskodu),
        aciklama: data.ontanimli__ustisaciklama,
      }
    : undefined;

const readUserSettings = (fiscalPeriod?: number): UserSettings => ({
  hasRight,
  parameter,
  defaults: {
    get today() {
      return today();
    },
    get bookingDay() {
      return bookingDay(fiscalPeriod);
    },
    get fiscalPeriod() {
      return fiscalPeriodOf(fiscalPeriod);
    },
    user: data.kullaniciDict,
    branch: hasKey(data.ontanimli_sube_key) ? defaultBranch() : 0,
    salesPerson: data.ontanimli__key_scf_satiselemani,
    currency: data.anadovizkey,
    upperOperation: defaultUpperOperation(),
    authorityCode: defaultAuthorityCode,
  },
});

/**
 * Asks the user whether to delete the thing described, or "Satır" without a description. Returns false if he says no or
 * leaves. Deletes nothing itself.
 */
export const confirmRemoval = async (
  app: Pick<AppServices, 'askUser'>,
  description: unknown,
): Promise<boolean> => {
  const text = `${description || translate._('Satır')}\n${translate._('Silmek istediğinize emin misiniz?')}`;
  return (await app.askUser('Sil', text, ['Sil', 'Vazgeç'], 'Warning')) === 'Sil';
};

/** The services of the running app. */
export const appServices: AppServices = {
  userSettings: readUserSettings,
  callServer: (method, args, options) => webservice.call(method, args, options),
  async fetchRate(currency, date, rateKindParameter) {
    const key = keyOf(currency);
    if (!hasKey(key)) return undefined;
    const day = String(date ?? today()).slice(0, 10);
    const rate = await zxcommon.getDovizKurWithDate(String(key), day, rateKindParameter);
    return Number(rate) ? String(rate) : undefined;
  },
  // With three answers each button gets its own colour.
  askUser: (
    title,
    text,
    choices = ['Tamam', 'Vazgeç'] as readonly string[] as readonly any[],
    type = choices.length > 2 ? 'SuccessMulti' : 'Info',
    confirmationLines,
  ) => askUser({ title, text, choices, type, confirmationLines }),
  showMessage: (text, type = 'Warning') => infoPanel.updatePanel(text, type),
  askForText,
  openScreen: (screen, props) => navigation.openScreen(screen, props),
  hasScreen: navigation.isRegistered,
  async waitForLookups() {
    enterTypedCode();
    const mayGoOn = await waitForNumberAnswer();
    await finishLookups();
    return mayGoOn;
  },
};

/**
 * Returns the same services, whose calls, settings and opened screens belong to another fiscal period. Without a period
 * returns `app` itself. Doesn't change the period in which the user works.
 */
export const servicesForPeriod = <
  Services extends Pick<AppServices, 'callServer' | 'openScreen' | 'userSettings'>,
>(
  app: Services,
  fiscalPeriod?: number,
): Services =>
  fiscalPeriod === undefined
    ? app
    : {
        ...app,
        userSettings: () => app.userSettings(fiscalPeriod),
        callServer: (method, args, options) =>
          app.callServer(method, { donem_kodu: fiscalPeriod, ...args }, options),
        openScreen: (screen, props) => app.openScreen(screen, { donem_kodu: fiscalPeriod, ...props }),
      };
