import { data, defaultBranch } from '@/core/data';
import { today } from '@/core/days';
import type { AlertType } from '@/core/enums';
import { bookingDay, type FiscalPeriod, fiscalPeriodOf } from '@/core/fiscalPeriod';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, keyOf } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { parameter } from '@/core/parameters';
import { translate } from '@/core/translate';
import { type ServerCall, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import type { ConfirmationLine } from '@/ui/dialogs/ConfirmationLines';
import { askForText, askUser, type TextQuestion } from '@/ui/dialogs/dialogs';
import { finishLookups } from '@/ui/lookup/lookup';
import { enterTypedCode } from '@/ui/scanner/keyRouting';

/** Defaults of the company and the user. Both days are those of the moment: a form can stay open overnight. */
export interface UserDefaults {
  readonly today: string;
  /** What is booked is dated: today, as far as the books reach. */
  readonly bookingDay: string;
  /** What opens or closes them stands on their first or last day. */
  readonly fiscalPeriod: FiscalPeriod;
  /** The user as a lookup value. */
  user?: Record<string, any>;
  /** 0: he belongs to none, and what can be for all branches begins so. Whatever needs one begins in `ownBranch()`. */
  branch: unknown;
  salesPerson: unknown;
  /** Key of the company's main currency. */
  currency: unknown;
  /** The user's default upper operation, as a lookup value. */
  upperOperation?: Record<string, any>;
  /** The user's default authority code for a group of records, as a lookup value. */
  authorityCode(group: number): Record<string, any> | undefined;
}

/** What the login brings, read once when something is opened. */
export interface UserSettings {
  hasRight(right: string): boolean;
  parameter(name: string): any;
  defaults: UserDefaults;
}

/**
 * The outside world for all code that draws nothing, such as rules and open records: it asks the user and waits,
 * tells him something, calls the server, opens a screen and waits for its answer. Tests bring their own: `createTestServices` in
 * form/testing.ts.
 */
export interface AppServices {
  /** `period`: other books than the open ones. */
  userSettings(fiscalPeriod?: number): UserSettings;
  callServer: ServerCall;
  /** The rate of a currency on a day. */
  fetchRate(currency: unknown, date: unknown, rateKindParameter?: string): Promise<string | undefined>;
  /** The button that was pressed; undefined when the question was left. `facts`: the same as `text`, to be drawn as what it is. */
  askUser<Choice extends string = 'Tamam' | 'Vazgeç'>(
    title: string,
    text: string,
    choices?: readonly Choice[],
    type?: AlertType,
    confirmationLines?: readonly ConfirmationLine[],
  ): Promise<Choice | undefined>;
  /** A line on the info panel. */
  showMessage(text: string | readonly string[], type?: AlertType): void;
  /** The text that was typed; undefined when the question was left. */
  askForText(question: TextQuestion): Promise<string | undefined>;
  /** Opens another screen and answers what it hands back. */
  openScreen(screen: string, props?: object): Promise<any>;
  /** Whether a screen exists that could be opened. */
  hasScreen(screen: string): boolean;
  /** Until every code that was typed has become a record, or turned out to be none. */
  waitForLookups(): Promise<void>;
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

/** Read at each opening: nothing of one user or company may stay for the next. */
const readUserSettings = (fiscalPeriod?: number): UserSettings => ({
  hasRight: right => zxcommon.getAuth(right),
  parameter: parameter,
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

/** Nothing is removed without a question, and it names what goes. */
export const confirmRemoval = async (
  app: Pick<AppServices, 'askUser'>,
  description: unknown,
): Promise<boolean> => {
  const text = `${description || translate._('Satır')}\n${translate._('Silmek istediğinize emin misiniz?')}`;
  return (await app.askUser('Sil', text, ['Sil', 'Vazgeç'], 'Warning')) === 'Sil';
};

/** The real one. */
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
  // Three answers want three colours.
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
  waitForLookups() {
    enterTypedCode();
    return finishLookups();
  },
};

/** The same for another period than the session's: what a list of last year opens belongs to last year. */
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
