import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { Values } from '@/framework/form/types';
import {
  askServerQuestion,
  callWithRetry,
  serverQuestionsIn,
  showRefusal,
  showWarnings,
} from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import { ACCOUNT, DEVICE } from '../fields';
import { LIST_METHOD } from '../serviceFormRow';
import type { OpenServiceForm } from './openServiceForm';

/** What an address of the customer fills in, beside phone numbers. */
const ADDRESS_FIELDS = ['adres2', 'adres3', 'ilce', '_key_sis_sehirler'];
const PHONE_FIELDS = ['telefon1', 'telefon2', 'ceptel', 'fax'];
/** What the server fills in when the customer changes. */
const CUSTOMER_FIELDS = [
  ...[ACCOUNT, 'adres1', ...ADDRESS_FIELDS, 'telefon', 'telefon1', 'telefon2', 'ceptel', 'eposta', 'fax'],
  'ilgilikisi',
];

/** Returns the values of these fields. Leaves out those that `source` doesn't have. */
export const pickFields = (source: Row, names: readonly string[]): Values =>
  Object.fromEntries(names.filter(name => source[name] !== undefined).map(name => [name, source[name]]));

/** Returns town, district and the like of the form's address, as the server has filled them in. */
export const addressValues = (document: Row): Values => pickFields(document, ADDRESS_FIELDS);

/** Returns the phone numbers of a customer's address, or those in the document if the address has none. */
export function phoneValues(address: Row | undefined, document: Row): Values {
  const hasPhone = PHONE_FIELDS.some(name => address?.[name]);
  return pickFields(hasPhone ? address! : document, PHONE_FIELDS);
}

/** A customer whom the user has chosen among those of a device. Devices have stored its field names. */
interface AccountOfDevice extends Row {
  /** `form`: the device's last service form, as it is listed. Missing until the server has answered. */
  last?: { form?: Row };
}

/**
 * Begins to fetch the last service form of a device, from all fiscal periods. Returns an object at once whose `form` is
 * set when the answer comes, so that the user can choose the customer meanwhile. Shows no failure.
 */
function startFetchingLastForm(app: AppServices, deviceKey: unknown): { form?: Row } {
  const last: { form?: Row } = {};
  const filters = [{ field: DEVICE, operator: '=', value: deviceKey }];
  const sorts = [{ field: '_cdate', sorttype: 'DESC' }];
  const args = { filters, sorts, params: { __tumdonemler: true }, limit: 1, offset: 0 };
  void app.callServer(LIST_METHOD, args, { silent: true }).then(forms => {
    last.form = rowsOf<Row>(forms)?.find(form => sameKey(form[DEVICE], deviceKey));
  });
  return last;
}

/**
 * Asks the user which customer the device belongs to: the one of its last service, or the one who bought it. Undefined
 * without asking if neither is known, or if the user chooses none. Changes nothing in the form.
 */
export async function askForAccountOfDevice(
  app: AppServices,
  device: Row | undefined,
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
 * have many addresses, and the device stands at one of them. Undefined if the list names the address by a text only.
 */
function lastAddressOfDevice(account: AccountOfDevice | undefined): unknown {
  const { [ACCOUNT]: lastAccount, adres1: address } = account?.last?.form ?? {};
  const isKnown = sameKey(lastAccount, keyOf(account)) && /^\d+$/.test(keyText(address));
  return isKnown ? address : undefined;
}

/** Does the work of `changeAccount` at once. Call it only inside the change queue. */
async function changeAccountInTurn(
  service: OpenServiceForm,
  account: unknown,
  changedAt: number,
): Promise<Values> {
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
 * what the server wants to know about him. Returns the values that come with the customer, such as his address, for the
 * caller to show; {} if the server has refused him, or the user has chosen another one meanwhile. Discards the form's
 * signature.
 * @param account its key or row. Empty: the form gets no customer
 */
export const changeAccount = (
  service: OpenServiceForm,
  account: unknown,
  changedAt = nextTimestamp(),
): Promise<Values> =>
  service.changeQueue.enqueue(changedAt, () => changeAccountInTurn(service, account, changedAt), true);
