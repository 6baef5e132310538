import { data, defaultWarehouseIn, isStoredByUser, userKeys } from '@/core/data';
import { currentTime, formatTime, today } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { serviceStepFields } from '@/core/methods';
import { Big, toBigOrZero } from '@/core/numbers';
import { createTakeLatest } from '@/core/takeLatest';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { field, isEmptyValue, type Page, toServerValue, valueName } from '@/framework/form/template';
import type {
  FieldRule,
  FieldState,
  FieldStates,
  Form,
  FormBase,
  FormPatch,
  LinesTab,
  Values,
} from '@/framework/form/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import type { Row } from '@/framework/session/editingSession';
import { describeEndedWarranty } from '@/service/serviceFormRow';
import type { ServiceStep } from '@/service/serviceSteps';
import type { OpenServiceForm } from './openServiceForm';

export const ACCOUNT = '_key_scf_carikart';
const FORM_TYPE = '_key_shy_servisformu_tipi';
export const STEP = '_key_shy_servisformu_tipi_sureci';
export const BRANCH = '_key_sis_sube';
export const WAREHOUSES = ['_key_sis_depo', '_key_sis_depo_kullanilan'];
export const DEVICE = '_key_scf_serilot';
const DEPARTMENT = '_key_sis_departman';
const DISPATCH_NOTE_TYPE = 'irsaliye_cikis_fisturu';
const READING_NUMBERS = [1, 2, 3, 4, 5];
const STAFF_FIELDS = ['teslimalanpersonel', 'teslimedenpersonel'];
const INVOLVED_USERS = 'ilgilikullanicikeys';
const WARRANTY_FIELDS = ['garantikapsaminda', 'bitistarihi'];
const TOTALS_PAGE = 'Alt Toplamlar';

/** What the customer brings along. */
const ADDRESS_FIELDS = ['adres2', 'adres3', 'ilce', '_key_sis_sehirler'];
const CUSTOMER_FIELDS = [
  ...[ACCOUNT, 'adres1', ...ADDRESS_FIELDS, 'telefon', 'telefon1', 'telefon2', 'ceptel', 'eposta', 'fax'],
  'ilgilikisi',
];
const pickFields = (source: Row, names: readonly string[]): Values =>
  Object.fromEntries(names.filter(name => source[name] !== undefined).map(name => [name, source[name]]));
export const customerValues = (document: Row): Values => pickFields(document, CUSTOMER_FIELDS);

/** A branch is called at its own numbers, and one that has none at its customer's. */
export function phoneValues(address: Row | undefined, document: Row): Values {
  const names = ['telefon1', 'telefon2', 'ceptel', 'fax'];
  return pickFields(names.some(name => address?.[name]) ? address! : document, names);
}

/** Adds up what the customer pays. Services from outside count once a service card says as what. */
export function computeTotals(document: Row, purchasedServices: readonly Values[]): Values {
  const purchasedTotal = purchasedServices
    .filter(line => hasKey(keyOf(line._key_scf_hizmetkart)))
    .reduce<Big>((sum, line) => sum.plus(toBigOrZero(line.tutarverilen)), new Big(0));
  const { malzemetutari, hizmettutari } = document;
  const net = toBigOrZero(malzemetutari).plus(toBigOrZero(hizmettutari)).plus(purchasedTotal);
  return { malzemetutari, hizmettutari, disalhizmet: purchasedTotal.toFixed(), net: net.toFixed() };
}

export const UNKNOWN_TOTALS = Object.fromEntries(
  Object.keys(computeTotals({}, [])).map(name => [name, undefined]),
);
const TOTALS_NOT_READ = 'Toplamlar okunamadı.';

const warehouseChoices = (branch: unknown): [unknown, string][] =>
  (data.subeListIslem.find(one => sameKey(one._key, keyOf(branch)))?.depolar ?? []).map(warehouse => [
    warehouse._key,
    warehouse.depoadi,
  ]);

const stepsOfType = (steps: readonly ServiceStep[], formType: unknown): ServiceStep[] =>
  hasKey(keyOf(formType))
    ? steps.filter(one => sameKey(keyOf(one[serviceStepFields.type]), keyOf(formType)))
    : [];
const isFirstStep = (step: ServiceStep) => isYes(step.baslangicsureci);

/** A person of the staff is kept as a name. */
const staffValue = (name: unknown) =>
  typeof name === 'string' && name ? { _key: name, gercekadi: name, kullaniciadi: name } : name;

/** The record as the form shows it. */
export const formValuesOf = (document: Row): Values => ({
  ...document,
  ...Object.fromEntries(STAFF_FIELDS.map(name => [name, staffValue(document[name])])),
  // The session keeps these lines; the form only shows them.
  m_malzemehizmet: [],
});

/** When a device comes in. What its form takes from the stock leaves it then. */
export function arrivalNow(): Values {
  const [day, time] = [today(), formatTime(currentTime())];
  return { giristarihi: day, girissaati: time, irsaliye_cikis_tarihi: day, irsaliye_cikis_saati: time };
}

/** Who takes the device in. Whoever may not list the users is known by the name that he logs in with. */
const receivedByUser = (user: Values | undefined): Values => ({
  teslimalanpersonel: staffValue(user?.gercekadi || user?.kullaniciadi || data.user_name),
});

/** Whose a new form is. */
export const createdByUser = (user: Values | undefined): Values => ({
  ...receivedByUser(user),
  takipcikullanicikeys: user ? [user] : [],
  [INVOLVED_USERS]: user ? [user] : [],
});

const IS_FORM_YOURS = 'Yeni form sizin mi? Sizinse adınıza ve deponuza açılır.';

/**
 * An office copies forms for others, technicians do it for themselves: whoever isn't among its people is asked. Who may not list the
 * users has no key of his own, and his forms name nobody.
 */
export async function askToTakeOver(app: Pick<AppServices, 'askUser'>, document: Row): Promise<boolean> {
  const people: Row[] = [document[INVOLVED_USERS] ?? []].flat();
  const isAlreadyHis = people.some(one =>
    isStoredByUser({ _user: keyOf(one), ekleyenkullaniciadi: one.kullaniciadi }),
  );
  if (isAlreadyHis || (!people.length && !hasKey(data.kullaniciKey))) return false;
  const names = people.map(one => one.gercekadi || one.kullaniciadi).filter(Boolean);
  const involvedUsers = names.length ? `${translate._('İlgili Kullanıcılar')}: ${names.join(', ')}\n` : '';
  return (
    (await app.askUser('Kopyala', involvedUsers + translate._(IS_FORM_YOURS), ['Evet', 'Hayır'])) === 'Evet'
  );
}

/**
 * A copy has its own number, comes in now, and goes its type's way from the beginning: its source may be closed, and what
 * was done then, with its hours and what others charged for it, isn't done or owed once more. Nor is what was read off the device,
 * nobody has handed it back, and its warranty can have ended.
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
    ...Object.fromEntries(READING_NUMBERS.map(n => [`degerokuma${n}`, ''])),
    m_yapilanislemler: [],
    m_alinanhizmetler: [],
    ...arrivalNow(),
    ...(step && { [STEP]: step._key }),
    ...(department && { [DEPARTMENT]: department }),
  };
}

function initialValues(form: Form): Values {
  const { user } = form.defaults;
  const serverDefaults = Object.entries(form.record).filter(
    ([name, value]) => !name.startsWith('m_') && name !== '_key' && !isEmptyValue('lookup', value),
  );
  return {
    [DISPATCH_NOTE_TYPE]: form.parameter('shy.servisformu.irsaliyeturumalzemecikis'),
    ...Object.fromEntries(serverDefaults),
    ...(hasKey(form.screenParams.adres1) && phoneValues(form.record.adres1, form.record)),
    // Whoever has called has said what is wrong.
    ...(form.screenParams.aciklama && { aciklama: form.screenParams.aciklama }),
    ...(user ? createdByUser(user) : receivedByUser(user)),
  };
}

/** Readings of a device that the company has given a name. */
const readingFieldStates = (form: Form): FieldStates =>
  Object.fromEntries(
    READING_NUMBERS.map((n): [string, FieldState] => {
      const title = String(form.parameter(`shy.degerokuma.degerlabel${n}`) ?? '');
      return [`degerokuma${n}`, title ? { title } : { shown: false }];
    }),
  );

function fieldStates(form: Form, steps: readonly ServiceStep[]): FieldStates {
  const stepsOfForm = stepsOfType(steps, form.values[FORM_TYPE]);
  const isUnsaved = form.mode === 'New' || form.isCopy;
  const otherDevice: FieldState = !isYes(form.parameter('shy.servisformu.karsiseri'), true)
    ? { shown: false }
    : {
        lookupFilter: [
          ['turu', '=', 'S'],
          ['sldurumu', '', '+ İçeride'],
        ],
      };
  const warehouses = warehouseChoices(form.values[BRANCH]);
  const accountCode = form.values[ACCOUNT]?.carikartkodu;
  return {
    [FORM_TYPE]: { required: true },
    [STEP]: {
      required: true,
      choices: stepsOfForm.map(one => [one._key, one.aciklama]),
      // New forms go the way from its beginning.
      locked: !stepsOfForm.length || (isUnsaved && stepsOfForm.some(isFirstStep)),
    },
    [BRANCH]: { choices: data.subeListIslem.map(one => [one._key, one.subeadi]) },
    ...(warehouses.length && Object.fromEntries(WAREHOUSES.map(name => [name, { choices: warehouses }]))),
    adres1: {
      lookupFilter: accountCode ? [['carikartkodu', '=', accountCode]] : [],
      lookupInfoFields: ['adresadi'],
    },
    [ACCOUNT]: { locked: form.screenParams.fromDagitim ? true : undefined },
    giristarihi: { clearable: false },
    girissaati: { clearable: false },
    fisno: !isYes(form.parameter('shy.servisformu.fisnumarasidegissin'), true) ? { locked: true } : {},
    kilitli: form.mode === 'New' ? { shown: false } : {},
    _key_scf_serilot_karsi: otherDevice,
    _key_scf_stokkart_karsi: otherDevice.shown === false ? otherDevice : {},
    ...readingFieldStates(form),
  };
}

const purchasedServiceCard = rowDesign(
  ['aciklama black 14 left 3', 'tarih #666666 14 right 2'],
  ['_key_scf_fatura.fisno #FF6D00 14 left 3', '"Alınan:"+tutaralinan black 14 right 2 para'],
  ['_key_scf_hizmetkart.aciklama black 14 left 3', '"Verilen:"+tutarverilen black 14 bold right 2 para'],
);
// What stands in the place of a missing service card, and of a missing amount.
purchasedServiceCard.items[4]!.field.fieldOne = 'Hizmet kartı yok, toplama girmez';
purchasedServiceCard.items[5]!.field.fieldTwo = '-';

const CODE_AND_USER = [
  '_key_shy_soruncozumturu.kodu #FF6D00 14 left 3',
  '_key_sis_kullanici.kullaniciadi #666666 14 right 2',
];
const problemCard = rowDesign(['aciklama black 14 left'], CODE_AND_USER);
const workCard = rowDesign(
  ['aciklama black 14 left 3', 'harcananzaman+harcananzamanturu black 14 bold right 2 miktar'],
  CODE_AND_USER,
);

/** Lines that live on the device until the form is saved. */
const lineTabs: LinesTab[] = [
  {
    linesField: 'm_sorunlar',
    lineForm: 'Shy1001Sorunlar',
    linesToSend: 'all',
    removedMessage: 'Bildirim silindi.',
    card: problemCard,
  },
  {
    linesField: 'm_yapilanislemler',
    lineForm: 'Shy1001YapilanIslemler',
    removedMessage: 'İşlem silindi.',
    card: workCard,
  },
  {
    linesField: 'm_alinanhizmetler',
    lineForm: 'Shy1001AlinanHizmetler',
    removedKeysField: 'm_silinecek_alinanhizmet',
    removedMessage: 'Alınan hizmet silindi.',
    card: purchasedServiceCard,
  },
];

function prepareBody({ _key, ...body }: Values, form: Form): Values {
  const staffNames = STAFF_FIELDS.map(name => [
    name,
    form.values[name]?.gercekadi || form.values[name]?.kullaniciadi || '',
  ]);
  const isNew = form.mode === 'New';
  return {
    ...body,
    ...Object.fromEntries(staffNames),
    ...(isNew &&
      !keyText(body[DISPATCH_NOTE_TYPE]) && {
        [DISPATCH_NOTE_TYPE]: form.parameter('shy.servisformu.irsaliyeturumalzemecikis'),
        irsaliye_cikis_tarihi: form.values.giristarihi,
        irsaliye_cikis_saati: form.values.girissaati,
      }),
    ...(isNew && !body.takipcikullanicikeys?.length && { takipcikullanicikeys: userKeys() }),
  };
}

export function createFormDefinition(service: OpenServiceForm, pages: readonly Page[]): FormBase {
  const { session, context, changeQueue } = service;
  const currentDocument = (): Row => session.document ?? {};
  const headerFields = pages
    .filter(page => !page.tagname && page.pagename !== TOTALS_PAGE)
    .flatMap(page => page.alanlar.map(one => valueName(one.fieldname)));
  const sendValue = (name: string, value: unknown) =>
    changeQueue.enqueue(nextTimestamp(), () => session.changeHeader(name, value, {}, undefined, true), true);
  /**
   * What follows from a choice stands there at once; the session hears of it as well, unless the user has gone on by
   * himself.
   */
  function applyChoice(
    form: Form,
    chosenField: string,
    value: unknown,
    derivedValues: Values,
    shownNotice?: Promise<unknown>,
  ): FormPatch {
    const valuesToSend = Object.entries(derivedValues).filter(
      ([name]) => form.lastSetByUser(chosenField, name) !== name,
    );
    const changes = [[chosenField, value] as const, ...valuesToSend].map(([name, one]) =>
      sendValue(name, keyOf(one) ?? 0),
    );
    return { set: derivedValues, later: Promise.all([shownNotice, ...changes]).then(() => undefined) };
  }
  /** What the user waits for says so when it takes long. */
  const trackCall = <T>(call: Promise<T>): Promise<T> => service.form?.trackCall(call) ?? call;
  const newestRead = createTakeLatest();
  const fieldsWithOwnRule = [ACCOUNT, DEVICE, FORM_TYPE, STEP, BRANCH, 'adres1'];
  const rules: FieldRule[] = [
    {
      on: headerFields.filter(name => !fieldsWithOwnRule.includes(name)),
      run: async (form, _io, { field: name, value }) => {
        const widget = pages.flatMap(page => page.alanlar).find(one => valueName(one.fieldname) === name);
        await sendValue(name, toServerValue(widget?.widgettype, form.values[name] ?? value));
      },
    },
    {
      on: ACCOUNT,
      run: async (_f, _io, { value }) => ({
        set: await trackCall(service.setAccount(value, service.form?.timeOf(ACCOUNT))),
      }),
    },
    {
      on: 'adres1',
      run: async (form, _io, { value, row }) => {
        const { adres1: previousAddress } = currentDocument();
        const outcome = await trackCall(sendValue('adres1', keyOf(value) ?? 0));
        if (!hasKey(keyOf(value))) return { set: { adres2: '', adres3: '' } };
        if (outcome.state !== 'done') return undefined;
        // What a stored form has from elsewhere than the address before, somebody has typed.
        const isTyped = (name: string) =>
          form.mode === 'New' || form.isCopy
            ? form.lastSetByUser(name)
            : form.values[name] && form.values[name] !== previousAddress?.[name];
        const phones = Object.entries(phoneValues(row ?? value, currentDocument())).filter(
          ([name]) => !isTyped(name),
        );
        return { set: { ...pickFields(currentDocument(), ADDRESS_FIELDS), ...Object.fromEntries(phones) } };
      },
    },
    {
      on: DEVICE,
      run: async (f, _io, { value, row }) => {
        const sending = trackCall(sendValue(DEVICE, keyOf(value) ?? 0));
        const { form } = service;
        // Whoever is naming the customer himself, or visits him, isn't asked.
        const isAccountGiven = f.screenParams.fromDagitim || form?.pendingLookup(ACCOUNT);
        const account = !isAccountGiven && (await service.askForAccountOfDevice(row ?? value));
        if (account) form?.setAsUser(ACCOUNT, account, account);
        const { state } = await sending;
        const seribilgi = hasKey(keyOf(value)) ? (currentDocument().seribilgi ?? '') : '';
        return {
          set: { seribilgi, ...(state === 'done' && pickFields(currentDocument(), WARRANTY_FIELDS)) },
        };
      },
    },
    {
      on: FORM_TYPE,
      run: (form, _io, { value }) => {
        const stepsOfForm = stepsOfType(service.steps, value);
        const step = stepsOfForm.find(isFirstStep) ?? stepsOfForm[0];
        const department = step && service.departmentOf(step);
        return applyChoice(form, FORM_TYPE, value, {
          [STEP]: step?._key ?? null,
          ...(department && { [DEPARTMENT]: department }),
        });
      },
    },
    {
      on: STEP,
      run: (form, _io, { value }) => {
        const step = service.steps.find(one => sameKey(one._key, keyOf(value)));
        const note = isYes(form.parameter('shy.servisformu.surecnotugoster')) && step?.note;
        const shownNotice = note
          ? context.app.askUser(`Uyarı: ${step!.aciklama}`, note, ['Tamam'], 'Information')
          : undefined;
        const department = step && service.departmentOf(step);
        return applyChoice(form, STEP, value, department ? { [DEPARTMENT]: department } : {}, shownNotice);
      },
    },
    {
      on: BRANCH,
      run: (form, _io, { value }) => {
        const warehouse = defaultWarehouseIn(value);
        return applyChoice(
          form,
          BRANCH,
          value,
          warehouse ? Object.fromEntries(WAREHOUSES.map(name => [name, warehouse])) : {},
        );
      },
    },
    {
      on: ['open', `tab:${TOTALS_PAGE}`],
      run: (form, _io, { field: event }) => {
        const totals = () => computeTotals(currentDocument(), form.lines('m_alinanhizmetler'));
        if (event === 'open' || form.mode === 'View') return { set: totals() };
        // Codes wait for what the form is still finding out. So it doesn't wait for them: they would wait for each other.
        void newestRead(trackCall(service.scanQueue.waitUntilSent().then(session.rereadRecord)), isRead => {
          if (!isRead) return context.app.showMessage(TOTALS_NOT_READ, 'Warning');
          for (const [name, value] of Object.entries(totals())) service.form?.setAsForm(name, value);
        });
        // Nobody is told yesterday's price.
        const areTotalsFinal =
          session.areTotalsCurrent && !session.state.pendingCalls && !service.scanQueue.codes.get().length;
        return { set: areTotalsFinal ? totals() : UNKNOWN_TOTALS };
      },
    },
  ];
  return {
    code: 'Shy1001',
    leadingFields: ['_key_scf_carikart'],
    adaptPages: all => {
      const totals = all.find(page => page.pagename === TOTALS_PAGE);
      // As many decimals as the amounts that they are made of.
      const precision = totals?.alanlar.find(one => one.widgettype === 'numeric')?.precision ?? 3;
      const computed = { readonly: true, default: '0.0', precision };
      totals?.alanlar.push(
        field('shy_servisformu.disalhizmet', 'Dış.Al.Hizmet', 'numeric', computed),
        field('shy_servisformu.net', 'NET', 'numeric', computed),
      );
    },
    initialValues: initialValues,
    fieldStates: form => fieldStates(form, service.steps),
    tabs: lineTabs,
    rules,
    prepareBody: prepareBody,
    components: service.components,
  };
}
