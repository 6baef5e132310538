import { data, ownBranch } from '@/core/data';
import { today } from '@/core/days';
import type { AlertType } from '@/core/enums';
import { infoPanel } from '@/core/info';
import { hasKey, keyOf } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { parameter } from '@/core/parameters';
import { type Books, bookingDay, booksOf } from '@/core/period';
import { translate } from '@/core/translate';
import { type Call, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { ask, askText, type TextQuestion } from '@/ui/dialogs/dialogs';
import type { Fact } from '@/ui/dialogs/Facts';
import { lookupsSettled } from '@/ui/lookup/lookup';
import { enterTyped } from '@/ui/scanner/hearing';

/** Defaults of the company and the user. Both days are those of the moment: a form can stay open overnight. */
export interface My {
  readonly today: string;
  /** What is booked is dated: today, as far as the books reach. */
  readonly day: string;
  /** What opens or closes them stands on their first or last day. */
  readonly books: Books;
  /** The user as a lookup value. */
  user?: Record<string, any>;
  /** 0: he belongs to none, and what can be for all branches begins so. Whatever needs one begins in `ownBranch()`. */
  branch: unknown;
  salesPerson: unknown;
  /** Key of the company's main currency. */
  currency: unknown;
  /** The user's default upper operation, as a lookup value. */
  operation?: Record<string, any>;
  /** The user's default authority code for a group of records, as a lookup value. */
  authority(group: number): Record<string, any> | undefined;
}

/** What the login brings, read once when something is opened. */
export interface Session {
  may(right: string): boolean;
  par(key: string): any;
  my: My;
}

/**
 * The outside world for all code that draws nothing, such as rules and open records: it asks the user and waits,
 * tells him something, calls the server, opens a screen and waits for its answer. Tests bring their own: `testIo` in
 * form/testing.ts.
 */
export interface Io {
  /** `period`: other books than the open ones. */
  session(period?: number): Session;
  call: Call;
  /** The rate of a currency on a day. */
  rate(currency: unknown, date: unknown, parameter?: string): Promise<string | undefined>;
  /** The button that was pressed; undefined when the question was left. `facts`: the same as `text`, to be drawn as what it is. */
  ask<Choice extends string = 'Tamam' | 'Vazgeç'>(
    title: string,
    text: string,
    choices?: readonly Choice[],
    type?: AlertType,
    facts?: readonly Fact[],
  ): Promise<Choice | undefined>;
  /** A line on the info panel. */
  say(text: string | readonly string[], type?: AlertType): void;
  /** The text that was typed; undefined when the question was left. */
  enter(question: TextQuestion): Promise<string | undefined>;
  /** Opens another screen and answers what it hands back. */
  open(screen: string, props?: object): Promise<any>;
  /** Whether a screen exists that could be opened. */
  has(screen: string): boolean;
  /** Until every code that was typed has become a record, or turned out to be none. */
  fieldsDone(): Promise<void>;
}

function authority(group: number) {
  const first = data.ontanimliyetkikodlari[String(group)]?.[0];
  return first && { _key: first.key, kod: first.kodu, kodu: first.kodu, aciklama: first.aciklama };
}

const operation = () =>
  hasKey(data.ontanimli__key_sis_ust_islem_turu) && data.ontanimli__ustiskodu
    ? {
        _key: data.ontanimli__key_sis_ust_islem_turu,
        kodu: String(data.ontanimli__ustiskodu),
        aciklama: data.ontanimli__ustisaciklama,
      }
    : undefined;

/** Read at each opening: nothing of one user or company may stay for the next. */
const session = (period?: number): Session => ({
  may: right => zxcommon.getAuth(right),
  par: parameter,
  my: {
    get today() {
      return today();
    },
    get day() {
      return bookingDay(period);
    },
    get books() {
      return booksOf(period);
    },
    user: data.kullaniciDict,
    branch: hasKey(data.ontanimli_sube_key) ? ownBranch() : 0,
    salesPerson: data.ontanimli__key_scf_satiselemani,
    currency: data.anadovizkey,
    operation: operation(),
    authority,
  },
});

/** Nothing is removed without a question, and it names what goes. */
export const mayRemove = async (io: Pick<Io, 'ask'>, what: unknown): Promise<boolean> => {
  const text = `${what || translate._('Satır')}\n${translate._('Silmek istediğinize emin misiniz?')}`;
  return (await io.ask('Sil', text, ['Sil', 'Vazgeç'], 'Warning')) === 'Sil';
};

/** The real one. */
export const outside: Io = {
  session,
  call: (method, args, options) => webservice.call(method, args, options),
  async rate(currency, date, choice) {
    const key = keyOf(currency);
    if (!hasKey(key)) return undefined;
    const day = String(date ?? today()).slice(0, 10);
    const rate = await zxcommon.getDovizKurWithDate(String(key), day, choice);
    return Number(rate) ? String(rate) : undefined;
  },
  // Three answers want three colours.
  ask: (
    title,
    text,
    choices = ['Tamam', 'Vazgeç'] as readonly string[] as readonly any[],
    type = choices.length > 2 ? 'SuccessMulti' : 'Info',
    facts,
  ) => ask({ title, text, choices, type, facts }),
  say: (text, type = 'Warning') => infoPanel.updatePanel(text, type),
  enter: askText,
  open: (screen, props) => navigation.open(screen, props),
  has: navigation.isRegistered,
  fieldsDone() {
    enterTyped();
    return lookupsSettled();
  },
};

/** The same for another period than the session's: what a list of last year opens belongs to last year. */
export const inPeriod = <W extends Pick<Io, 'call' | 'open' | 'session'>>(io: W, donem_kodu?: number): W =>
  donem_kodu === undefined
    ? io
    : {
        ...io,
        session: () => io.session(donem_kodu),
        call: (method, args, options) => io.call(method, { donem_kodu, ...args }, options),
        open: (screen, props) => io.open(screen, { donem_kodu, ...props }),
      };
