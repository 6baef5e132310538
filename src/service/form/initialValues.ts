import { data, defaultBranch, defaultWarehouseIn, isStoredByUser } from '@/core/data';
import { currentTime, formatTime, today } from '@/core/days';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import type { EditedServiceForm } from '@/core/records/service';
import type { User } from '@/core/records/system';
import type { Linked } from '@/core/records/values';
import { translate } from '@/core/translate';
import type { AppServices, UserDefaults } from '@/framework/appServices';
import { isEmptyValue } from '@/framework/form/template';
import type { Form, FormValues, NewValues } from '@/framework/form/types';
import {
  BRANCH,
  DEPARTMENT,
  DEVICE,
  DISPATCH_NOTE_TYPE,
  FORM_TYPE,
  READING_FIELDS,
  type ServiceFormValues,
  STEP,
  WAREHOUSES,
} from '../fields';
import { describeEndedWarranty } from '../serviceFormRow';
import { isFirstStep, stepsOfType } from '../serviceSteps';
import { changeAccount, phoneValues } from './customer';
import type { OpenServiceForm } from './openServiceForm';

/** The users who are responsible for a form. */
const INVOLVED_USERS = 'ilgilikullanicikeys';
/** The category of documents that a form belongs to. Users may only see some categories. */
export const UPPER_OPERATION = '_key_sis_ust_islem_turu';

/**
 * Returns the value that the form's fields for staff take: a user who has this name also as his key, because the server
 * stores only names. '' for ''; a user stays as he is.
 */
const staffValue = (name: string | Linked<User>): Linked<User> | '' =>
  typeof name === 'string' ? name && { _key: name, gercekadi: name, kullaniciadi: name } : name;

/**
 * Returns the server's record as the form shows it: staff as users, and without the material, which the session has.
 */
export const formValuesOf = (document: EditedServiceForm): FormValues<ServiceFormValues> => ({
  ...document,
  teslimalanpersonel: staffValue(document.teslimalanpersonel),
  teslimedenpersonel: staffValue(document.teslimedenpersonel),
  m_malzemehizmet: [],
});

/**
 * Returns the present day and time, as those at which the device has come in (`giristarihi`, `girissaati`) and at which
 * its parts leave the stock.
 */
export function arrivalNow(): Required<
  Pick<EditedServiceForm, 'giristarihi' | 'girissaati' | 'irsaliye_cikis_tarihi' | 'irsaliye_cikis_saati'>
> {
  const [day, time] = [today(), formatTime(currentTime())];
  return { giristarihi: day, girissaati: time, irsaliye_cikis_tarihi: day, irsaliye_cikis_saati: time };
}

/** The logged-in user as the value of a lookup field. Undefined if he may not read the list of users. */
type CurrentUser = UserDefaults['user'];

/**
 * Returns the form values that say: the logged-in user has taken the device in. Without `user` his login name is taken.
 */
const receivedByUser = (user: CurrentUser): Pick<ServiceFormValues, 'teslimalanpersonel'> => ({
  teslimalanpersonel: staffValue(user?.gercekadi || user?.kullaniciadi || data.user_name),
});

/**
 * Returns the form values that say: the logged-in user has taken the device in, follows the form, and is in charge of
 * it. Without `user` nobody follows it or is in charge.
 */
const createdByUser = (
  user: CurrentUser,
): Pick<ServiceFormValues, 'teslimalanpersonel' | 'takipcikullanicikeys' | typeof INVOLVED_USERS> => ({
  ...receivedByUser(user),
  takipcikullanicikeys: user ? [user] : [],
  [INVOLVED_USERS]: user ? [user] : [],
});

const IS_FORM_YOURS = 'Yeni form sizin mi? Sizinse adınıza ve deponuza açılır.';

/**
 * Asks the user whether a copy is to become his own form: technicians copy forms for themselves, offices for others.
 * Returns false without asking if he is in charge of the source already, or if nobody is and the list of users can't be
 * read.
 */
async function confirmTakingOver(
  app: Pick<AppServices, 'askUser'>,
  source: Partial<EditedServiceForm>,
): Promise<boolean> {
  const people = [source[INVOLVED_USERS] ?? []].flat();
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
 * for a new form the customer and address for which it was opened. Asks the user whether a copy is his own form: if he
 * says no, it keeps the source's branch, warehouses and people. Removes the serial numbers of a copy's parts. Does
 * nothing for a stored form.
 */
export async function sendInitialValues(service: OpenServiceForm): Promise<void> {
  const { session, isNew, isCopy, app, givenAccount } = service;
  const { defaults } = app.userSettings();
  const sendValue = (name: keyof EditedServiceForm, value: unknown) =>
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
  if (!isNew && !(isCopy && (await confirmTakingOver(app, session.document!)))) return;
  const branch = defaultBranch();
  const defaultKeys: [keyof EditedServiceForm, unknown][] = [
    [UPPER_OPERATION, isNew && defaults.upperOperation?._key],
    [BRANCH, branch],
    ...WAREHOUSES.map((name): [keyof EditedServiceForm, unknown] => [name, defaultWarehouseIn(branch)]),
  ];
  for (const [name, key] of defaultKeys)
    if (hasKey(key) && !sameKey(keyOf(session.document?.[name]), key)) await sendValue(name, key);
  if (isCopy) {
    for (const [name, value] of Object.entries(createdByUser(defaults.user)))
      await sendValue(
        name as keyof EditedServiceForm,
        Array.isArray(value) ? value.map(keyOf) : keyOf(value),
      );
    return;
  }
  if (hasKey(keyOf(givenAccount))) await changeAccount(service, givenAccount);
  const { adres1 } = service.props.parameters ?? {};
  if (hasKey(adres1) && !sameKey(keyOf(session.document!.adres1), adres1)) await sendValue('adres1', adres1);
}

/**
 * Returns the form values of a copy, made from those of its source. It comes in now, and begins with the first step of
 * its type, in the department that does that step (the source's if none does). Left out are number, readings, work
 * done, purchased services, who has handed the device back, and a warranty that has ended. All else stays, such as the
 * reported problems.
 */
export function valuesOfCopy(
  sourceValues: FormValues<ServiceFormValues>,
  service: OpenServiceForm,
): NewValues<ServiceFormValues> {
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
 * Returns the values that a new form shows at first: those that the server has filled in, the user as the one in charge
 * (if he may read the users), and the description and address that the screen was opened with, such as what a customer
 * has said on the phone.
 */
export function initialValues(form: Form<ServiceFormValues>): NewValues<ServiceFormValues> {
  const { user } = form.defaults;
  const serverValues = Object.entries(form.record).filter(
    ([name, value]) => !name.startsWith('m_') && name !== '_key' && !isEmptyValue('lookup', value),
  );
  return {
    [DISPATCH_NOTE_TYPE]: form.parameter('shy.servisformu.irsaliyeturumalzemecikis'),
    ...Object.fromEntries(serverValues),
    ...(hasKey(form.screenParams.adres1) && phoneValues(form.record.adres1 ?? undefined, form.record)),
    ...(form.screenParams.aciklama && { aciklama: form.screenParams.aciklama }),
    ...(user ? createdByUser(user) : receivedByUser(user)),
  };
}
