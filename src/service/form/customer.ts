import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import type { Account } from '@/core/records/accounts';
import type { DeviceRow, EditedServiceForm, ServiceFormRow } from '@/core/records/service';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { NewValues } from '@/framework/form/types';
import {
  askServerQuestion,
  callWithRetry,
  serverQuestionsIn,
  showRefusal,
  showWarnings,
} from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import { ACCOUNT, DEVICE, type ServiceFormValues } from '../fields';
import { LIST_METHOD } from '../serviceFormRow';
import type { OpenServiceForm } from './openServiceForm';

/** What an address of the customer fills in, beside phone numbers. */
const ADDRESS_FIELDS = ['adres2', 'adres3', 'ilce', '_key_sis_sehirler'] as const;
const PHONE_FIELDS = ['telefon1', 'telefon2', 'ceptel', 'fax'] as const;
/** What the server fills in when the customer changes. */
const CUSTOMER_FIELDS = [
  ACCOUNT,
  'adres1',
  ...ADDRESS_FIELDS,
  'telefon',
  ...PHONE_FIELDS,
  'eposta',
  'ilgilikisi',
] as const;

/** Returns these fields of `source` with their values. Leaves out those that it doesn't have. */
export const pickFields = <R extends object, F extends keyof R>(
  source: R,
  names: readonly F[],
): Partial<Pick<R, F>> =>
  Object.fromEntries(
    names.filter(name => source[name] !== undefined).map(name => [name, source[name]]),
  ) as Partial<Pick<R, F>>;

/**
 * Returns the second and third line, district and city of the form's address, as the server has filled them in. Without
 * the first line (`adres1`) and phone numbers.
 */
export const addressValues = (document: Partial<EditedServiceForm>): NewValues<ServiceFormValues> =>
  pickFields(document, ADDRESS_FIELDS);

/** The phone numbers of an address or a form. */
export type PhoneNumbers = { [F in (typeof PHONE_FIELDS)[number]]?: string | null };

/**
 * Returns all phone numbers (`telefon1`, `telefon2`, `ceptel`, `fax`) of a customer's address, also the empty ones, or
 * those in the document if the address has none at all.
 */
export function phoneValues(address: PhoneNumbers | undefined, document: PhoneNumbers): PhoneNumbers {
  const hasPhone = PHONE_FIELDS.some(name => address?.[name]);
  return pickFields(hasPhone ? address! : document, PHONE_FIELDS);
}

/** A customer whom the user has chosen among those of a device. Devices have stored its field names. */
type AccountOfDevice = Pick<Account, '_key' | 'unvan'> & {
  /** `form`: the device's last service form, as it is listed. Missing until the server has answered. */
  last?: { form?: ServiceFormRow };
};

/**
 * Begins to ask the server for the last service form of a device, from all fiscal periods, and returns an object at
 * once. Its `form` is set when the answer comes, so that the user can choose the customer meanwhile; it stays undefined
 * if there is none or the server doesn't answer. Shows no failure.
 */
function startFetchingLastForm(app: AppServices, deviceKey: unknown): { form?: ServiceFormRow } {
  const last: { form?: ServiceFormRow } = {};
  const filters = [{ field: DEVICE, operator: '=', value: deviceKey }];
  const sorts = [{ field: '_cdate', sorttype: 'DESC' }];
  const args = { filters, sorts, params: { __tumdonemler: true }, limit: 1, offset: 0 };
  void app.callServer(LIST_METHOD, args, { silent: true }).then(forms => {
    last.form = rowsOf<ServiceFormRow>(forms)?.find(form => sameKey(form[DEVICE], deviceKey));
  });
  return last;
}

/**
 * Asks the user whose form it is: the customer for whom the device was repaired last, or the one who bought it; also if
 * only one of them is known. Undefined, without asking, if neither is.
 */
export async function askForAccountOfDevice(
  app: AppServices,
  device: Partial<DeviceRow> | undefined,
): Promise<AccountOfDevice | undefined> {
  const knownAccounts = [
    ['Son Servis Carisi', device?.sonteknikserviscarisi, device?.sonteknikserviscariunvan],
    ['Son Satış Carisi', device?.sonsatiscarisi, device?.sonsatiscarikod],
  ].filter(([, key]) => hasKey(key)) as [button: string, key: Key, name: string][];
  if (!knownAccounts.length) return undefined;
  const last = startFetchingLastForm(app, device!._key);
  const names = knownAccounts.map(([button, , name]) => `${translate._(button)}: ${name ?? ''}`);
  const answer = await app.askUser(
    'Uyarı!',
    [translate._('Servis Formu Cari Seçimi'), ...names].join('\n'),
    // It may be neither, and not every phone has a back key.
    [...knownAccounts.map(([button]) => button), 'Vazgeç'],
    'Warning',
  );
  const chosen = knownAccounts.find(([button]) => button === answer);
  return chosen && { _key: chosen[1], unvan: chosen[2], last };
}

/**
 * Returns the key of the address at which the device was last repaired, if that was for this customer. A customer can
 * have many addresses, and the device stands at one of them. Undefined if that isn't known: the server hasn't answered
 * yet, or names the address by a text only.
 */
function lastAddressOfDevice(account: AccountOfDevice | undefined): Key | undefined {
  const { [ACCOUNT]: lastAccount, adres1: address }: Partial<ServiceFormRow> = account?.last?.form ?? {};
  const isKnown = sameKey(lastAccount, keyOf(account)) && /^\d+$/.test(keyText(address));
  return isKnown ? address : undefined;
}

/** Does the work of `changeAccount`, without waiting for earlier changes: call it only inside the change queue. */
async function changeAccountInTurn(
  service: OpenServiceForm,
  account: unknown,
  changedAt: number,
): Promise<NewValues<ServiceFormValues>> {
  const { session, context, signing } = service;
  // A signature counts only for the customer who has given it.
  await signing.discard();
  const sendAccount = (answers: Row = {}) =>
    session.changeHeader(ACCOUNT, keyOf(account) ?? 0, answers, { isAutomatic: true });
  const outcome = await callWithRetry(context, () => sendAccount());
  showRefusal(context.app, outcome);
  if (outcome.state !== 'done') return {};
  const answers: Row = {};
  // Such as whether to go on although the customer has an open form.
  for (const question of serverQuestionsIn(outcome.reply)) {
    const hasChosenAnother = service.form && service.form.timeOf(ACCOUNT) > changedAt;
    if (hasChosenAnother) return {};
    const isAccepted = await askServerQuestion(context.app, question, 'Cari Kart');
    if (!question.isNotice) answers[question.name] = isAccepted;
  }
  if (Object.keys(answers).length) await callWithRetry(context, () => sendAccount(answers));
  showWarnings(context.app, outcome.reply);
  const address = lastAddressOfDevice(account as AccountOfDevice | undefined);
  if (address === undefined || sameKey(address, keyOf(session.document!.adres1)))
    return pickFields(session.document!, CUSTOMER_FIELDS);
  await session.changeHeader('adres1', address, {}, { isAutomatic: true });
  const document = session.document!;
  return { ...pickFields(document, CUSTOMER_FIELDS), ...phoneValues(document.adres1, document) };
}

/**
 * Sends the form's customer to the server, after everything that the user changed before `changedAt`, and asks the user
 * what the server wants to know about him, such as whether to go on although he has an open form. Discards the form's
 * signature. Returns the values that come with the customer, with his address and phone numbers, for the caller to
 * show; {} if the server has refused him (the user has been told why), or the user has chosen another one meanwhile.
 * @param account its key or row. Empty: the form gets no customer
 * @param changedAt when the user has chosen the customer; now, if not given
 */
export const changeAccount = (
  service: OpenServiceForm,
  account: unknown,
  changedAt = nextTimestamp(),
): Promise<NewValues<ServiceFormValues>> =>
  service.changeQueue.enqueue(changedAt, () => changeAccountInTurn(service, account, changedAt), true);
