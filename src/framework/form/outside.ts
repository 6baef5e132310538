import { WebServiceBody } from '@/core/bodies';
import { data } from '@/core/data';
import { today } from '@/core/days';
import type { AlertType } from '@/core/enums';
import { infoPanel } from '@/core/info';
import { hasKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { type CallOptions, isCode, type Outcome, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { ask, askText, type TextQuestion } from '@/ui/dialogs/dialogs';
import { lookupsSettled } from '@/ui/lookup/lookup';
import type { Session } from './model';

/** All that a form needs from outside. Tests bring their own. */
export interface World {
  session(): Session;
  call(
    method: string,
    args: Record<string, unknown>,
    module: string,
    options?: CallOptions,
  ): Promise<Outcome>;
  rate(currency: unknown, date: unknown, parameter?: string): Promise<string | undefined>;
  ask(title: string, text: string, choices: readonly string[], type?: AlertType): Promise<string | undefined>;
  say(text: string | readonly string[], type?: AlertType): void;
  enter(question: TextQuestion): Promise<string | undefined>;
  open(screen: string, props?: object): Promise<any>;
  /** Until every code typed into a lookup has become a record, or turned out to be none. */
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
const session = (): Session => ({
  may: right => zxcommon.getAuth(right),
  par: key => zxcommon.getScreenParameterValue(key.split('.')[0]!, key),
  my: {
    today: today(),
    user: data.kullaniciDict,
    branch: data.ontanimli_sube_key,
    salesPerson: data.ontanimli__key_scf_satiselemani,
    currency: data.anadovizkey,
    operation: operation(),
    authority,
  },
});

export const world: World = {
  session,
  async call(method, args, module, options) {
    const outcome = await webservice.call(WebServiceBody.body(method, args), module, options);
    // All other refusals have been reported on the way.
    if (outcome.state === 'refused' && isCode(outcome.reply, 202) && !options?.silent)
      infoPanel.updatePanel(outcome.reasons, 'Error');
    return outcome;
  },
  async rate(currency, date, parameter) {
    if (!hasKey(currency)) return undefined;
    const rate = await zxcommon.getDovizKurWithDate(
      String(currency),
      String(date ?? today()).slice(0, 10),
      parameter,
      parameter?.split('.')[0],
    );
    return Number(rate) ? String(rate) : undefined;
  },
  ask: (title, text, choices, type = 'Info') => ask({ title, text, choices, type }),
  say: (text, type = 'Warning') => infoPanel.updatePanel(text, type),
  enter: askText,
  open: (screen, props) => navigation.open(screen, props),
  fieldsDone: lookupsSettled,
};

/** The same for another period than the session's: what a list of last year opens belongs to last year. */
export const inPeriod = <W extends Pick<World, 'call' | 'open'>>(outside: W, donem_kodu?: number): W =>
  donem_kodu === undefined
    ? outside
    : {
        ...outside,
        call: (method, args, module, options) =>
          outside.call(method, { donem_kodu, ...args }, module, options),
        open: (screen, props) => outside.open(screen, { donem_kodu, ...props }),
      };
