import { data, defaultBranch, defaultWarehouseIn, isStoredByUser } from '@/core/data';
import { currentTime, formatTime, today } from '@/core/days';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { isEmptyValue } from '@/framework/form/template';
import type { Form, Values } from '@/framework/form/types';
import type { Row } from '@/framework/session/editingSession';
import {
  BRANCH,
  DEPARTMENT,
  DEVICE,
  DISPATCH_NOTE_TYPE,
  FORM_TYPE,
  READING_FIELDS,
  STAFF_FIELDS,
  STEP,
  WAREHOUSES,
} from '../fields';
import { describeEndedWarranty } from '../serviceFormRow';
import { isFirstStep, stepsOfType } from '../serviceSteps';
import { changeAccount, phoneValues } from './customer';
import type { OpenServiceForm } from './openServiceForm';

const INVOLVED_USERS = 'ilgilikullanicikeys';
export const UPPER_OPERATION = '_key_sis_ust_islem_turu';

/** Returns the value that the form's fields for staff take: a user of this name. Anything but a name stays as it is. */
const staffValue = (name: unknown): unknown =>
  typeof name === 'string' && name ? { _key: name, gercekadi: name, kullaniciadi: name } : name;

/** Returns the server's record as the form shows it: without the material, which the session has. */
export const formValuesOf = (document: Row): Values => ({
  ...document,
  ...Object.fromEntries(STAFF_FIELDS.map(name => [name, staffValue(document[name])])),
  m_malzemehizmet: [],
});

/** Returns the present day and time as those at which the device comes in and its parts leave the stock. */
export function arrivalNow(): Values {
  const [day, time] = [today(), formatTime(currentTime())];
  return { giristarihi: day, girissaati: time, irsaliye_cikis_tarihi: day, irsaliye_cikis_saati: time };
}

/**
 * Returns the user as the one who has taken the device in. `user`: his row in the list of users; undefined if he may
 * not read that, then his login name is taken.
 */
const receivedByUser = (user: Values | undefined): Values => ({
  teslimalanpersonel: staffValue(user?.gercekadi || user?.kullaniciadi || data.user_name),
});

/** Returns the user as the one who has taken the device in, follows the form, and is in charge of it. */
const createdByUser = (user: Values | undefined): Values => ({
  ...receivedByUser(user),
  takipcikullanicikeys: user ? [user] : [],
  [INVOLVED_USERS]: user ? [user] : [],
});

const IS_FORM_YOURS = 'Yeni form sizin mi? Sizinse adınıza ve deponuza açılır.';

/**
 * Asks the user whether a copy is to become his own form: technicians copy forms for themselves, offices for others.
 * Returns false without asking if the source names him already, or names nobody because he may not read the users.
 */
async function askToTakeOver(app: Pick<AppServices, 'askUser'>, source: Row): Promise<boolean> {
  const people: Row[] = [source[INVOLVED_USERS] ?? []].flat();
  const isAlreadyHis = people.some(one =>
    isStoredByUser({ _user: keyOf(one), ekleyenkullaniciadi: one.kullaniciadi }),
  );
  if (isAlreadyHis || (!people.length && !hasKey(data.kullaniciKey))) return false;
  const names = people.map(one => one.gercekadi || one.kullaniciadi).filter(Boolean);
  const involvedUsers = names.length ? `${translate._('İlgili Kullanıcılar')}: ${names.join(', ')}\n` : '';
  const question = involvedUsers + translate._(IS_FORM_YOURS);
  return (await app.askUser('Kopyala', question, ['Evet', 'Hayır'])) === 'Evet';
}

/**
 * Sends the values with which a new form or a copy begins to the editing session: the user's branch and warehouses, and
 * for a new form the customer for whom it was opened. For a copy asks the user whether it is his; else it keeps the
 * source's branch, warehouses and people.
 */
export async function sendInitialValues(service: OpenServiceForm): Promise<void> {
  const { session, isNew, isCopy, app, givenAccount } = service;
  const { defaults } = app.userSettings();
  const sendValue = (name: string, value: unknown) =>
    session.changeHeader(name, value, {}, { isAutomatic: true });
  const device = keyOf(session.document![DEVICE]);
  // When a device is chosen the server fills in its warranty.
  if (isCopy && hasKey(device)) await sendValue(DEVICE, device);
  // The serial numbers of the source's parts have left the stock already.
  for (const id of isCopy ? session.state.lineIds : [])
    if (session.findLine(id)?.serikeys?.length) {
      await session.changeLine(id, 'serikeys', []);
      await session.changeLine(id, 'serikeysnumaralar', '');
    }
  if (!isNew && !(isCopy && (await askToTakeOver(app, session.document!)))) return;
  const branch = defaultBranch();
  const defaultKeys: [string, unknown][] = [
    [UPPER_OPERATION, isNew && defaults.upperOperation?._key],
    [BRANCH, branch],
    ...WAREHOUSES.map((name): [string, unknown] => [name, defaultWarehouseIn(branch)]),
  ];
  for (const [name, key] of defaultKeys)
    if (hasKey(key) && !sameKey(keyOf(session.document?.[name]), key)) await sendValue(name, key);
  if (isCopy) {
    for (const [name, value] of Object.entries(createdByUser(defaults.user)))
      await sendValue(name, Array.isArray(value) ? value.map(keyOf) : keyOf(value));
    return;
  }
  if (hasKey(keyOf(givenAccount))) await changeAccount(service, givenAccount);
  const { adres1 } = service.props.parameters ?? {};
  if (hasKey(adres1) && !sameKey(keyOf(session.document!.adres1), adres1)) await sendValue('adres1', adres1);
}

/**
 * Returns the form values of a copy. It comes in now and begins with its type's first step. Number, readings, work
 * done, purchased services and who has handed the device back are left out; so is a warranty that has ended.
 */
export function valuesOfCopy(sourceValues: Values, service: OpenServiceForm): Values {
  const step = stepsOfType(service.steps, sourceValues[FORM_TYPE]).find(isFirstStep);
  const department = step && service.departmentOf(step);
  return {
    ...sourceValues,
    ...(describeEndedWarranty({ ...sourceValues, ...arrivalNow() }) && { garantikapsaminda: 'f' }),
    fisno: '',
    belgeno: '',
    teslimedenpersonel: '',
    ...(!hasKey(data.kullaniciKey) && !keyOf(sourceValues.teslimalanpersonel) && receivedByUser(undefined)),
    ...Object.fromEntries(READING_FIELDS.map(name => [name, ''])),
    m_yapilanislemler: [],
    m_alinanhizmetler: [],
    ...arrivalNow(),
    ...(step && { [STEP]: step._key }),
    ...(department && { [DEPARTMENT]: department }),
  };
}

/**
 * Returns the values that a new form shows at first: the server's, the user as the one in charge, and what the screen
 * was opened with, such as the problem that a customer has described on the phone.
 */
export function initialValues(form: Form): Values {
  const { user } = form.defaults;
  const serverValues = Object.entries(form.record).filter(
    ([name, value]) => !name.startsWith('m_') && name !== '_key' && !isEmptyValue('lookup', value),
  );
  return {
    [DISPATCH_NOTE_TYPE]: form.parameter('shy.servisformu.irsaliyeturumalzemecikis'),
    ...Object.fromEntries(serverValues),
    ...(hasKey(form.screenParams.adres1) && phoneValues(form.record.adres1, form.record)),
    ...(form.screenParams.aciklama && { aciklama: form.screenParams.aciklama }),
    ...(user ? createdByUser(user) : receivedByUser(user)),
  };
}
