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
import type { Process } from '../process';
import { describeEndedWarranty } from '../row';
import type { OpenService } from './openService';

export const ACCOUNT = '_key_scf_carikart';
const TYPE = '_key_shy_servisformu_tipi';
export const PROCESS = '_key_shy_servisformu_tipi_sureci';
export const BRANCH = '_key_sis_sube';
export const DEPOTS = ['_key_sis_depo', '_key_sis_depo_kullanilan'];
export const DEVICE = '_key_scf_serilot';
const DEPARTMENT = '_key_sis_departman';
const DISPATCH = 'irsaliye_cikis_fisturu';
const READINGS = [1, 2, 3, 4, 5];
const PEOPLE = ['teslimalanpersonel', 'teslimedenpersonel'];
const INVOLVED = 'ilgilikullanicikeys';
const WARRANTY = ['garantikapsaminda', 'bitistarihi'];
const TOTALS = 'Alt Toplamlar';

/** What the customer brings along. */
const ADDRESS = ['adres2', 'adres3', 'ilce', '_key_sis_sehirler'];
const TAKEN = [
  ...[ACCOUNT, 'adres1', ...ADDRESS, 'telefon', 'telefon1', 'telefon2', 'ceptel', 'eposta', 'fax'],
  'ilgilikisi',
];
const pick = (from: Row, names: readonly string[]): Values =>
  Object.fromEntries(names.filter(name => from[name] !== undefined).map(name => [name, from[name]]));
export const takenFrom = (document: Row): Values => pick(document, TAKEN);

/** A branch is called at its own numbers, and one that has none at its customer's. */
export function phonesAt(address: Row | undefined, document: Row): Values {
  const names = ['telefon1', 'telefon2', 'ceptel', 'fax'];
  return pick(names.some(name => address?.[name]) ? address! : document, names);
}

/** Adds up what the customer pays. Services from outside count once a service card says as what. */
export function totalsOf(document: Row, received: readonly Values[]): Values {
  const outside = received
    .filter(line => hasKey(keyOf(line._key_scf_hizmetkart)))
    .reduce<Big>((sum, line) => sum.plus(toBigOrZero(line.tutarverilen)), new Big(0));
  const { malzemetutari, hizmettutari } = document;
  const net = toBigOrZero(malzemetutari).plus(toBigOrZero(hizmettutari)).plus(outside);
  return { malzemetutari, hizmettutari, disalhizmet: outside.toFixed(), net: net.toFixed() };
}

export const UNKNOWN = Object.fromEntries(Object.keys(totalsOf({}, [])).map(name => [name, undefined]));
const UNREAD = 'Toplamlar okunamadı.';

const depotsOf = (branch: unknown): [unknown, string][] =>
  (data.subeListIslem.find(one => sameKey(one._key, keyOf(branch)))?.depolar ?? []).map(depot => [
    depot._key,
    depot.depoadi,
  ]);

const ofType = (processes: readonly Process[], type: unknown): Process[] =>
  hasKey(keyOf(type))
    ? processes.filter(one => sameKey(keyOf(one[serviceStepFields.type]), keyOf(type)))
    : [];
const begins = (process: Process) => isYes(process.baslangicsureci);

/** A person of the staff is kept as a name. */
const named = (text: unknown) =>
  typeof text === 'string' && text ? { _key: text, gercekadi: text, kullaniciadi: text } : text;

/** The record as the form shows it. */
export const shownRecord = (document: Row): Values => ({
  ...document,
  ...Object.fromEntries(PEOPLE.map(name => [name, named(document[name])])),
  // The session keeps these lines; the form only shows them.
  m_malzemehizmet: [],
});

/** When a device comes in. What its form takes from the stock leaves it then. */
export function arrival(): Values {
  const [day, time] = [today(), formatTime(currentTime())];
  return { giristarihi: day, girissaati: time, irsaliye_cikis_tarihi: day, irsaliye_cikis_saati: time };
}

/** Who takes the device in. Whoever may not list the users is known by the name that he logs in with. */
const receivedBy = (user: Values | undefined): Values => ({
  teslimalanpersonel: named(user?.gercekadi || user?.kullaniciadi || data.user_name),
});

/** Whose a new form is. */
export const startedBy = (user: Values | undefined): Values => ({
  ...receivedBy(user),
  takipcikullanicikeys: user ? [user] : [],
  [INVOLVED]: user ? [user] : [],
});

const OURS = 'Yeni form sizin mi? Sizinse adınıza ve deponuza açılır.';

/**
 * An office copies forms for others, technicians do it for themselves: whoever isn't among its people is asked. Who may not list the
 * users has no key of his own, and his forms name nobody.
 */
export async function isTakenOver(io: Pick<AppServices, 'askUser'>, document: Row): Promise<boolean> {
  const people: Row[] = [document[INVOLVED] ?? []].flat();
  const isHis = people.some(one =>
    isStoredByUser({ _user: keyOf(one), ekleyenkullaniciadi: one.kullaniciadi }),
  );
  if (isHis || (!people.length && !hasKey(data.kullaniciKey))) return false;
  const names = people.map(one => one.gercekadi || one.kullaniciadi).filter(Boolean);
  const whose = names.length ? `${translate._('İlgili Kullanıcılar')}: ${names.join(', ')}\n` : '';
  return (await io.askUser('Kopyala', whose + translate._(OURS), ['Evet', 'Hayır'])) === 'Evet';
}

/**
 * A copy has its own number, comes in now, and goes its type's way from the beginning: its source may be closed, and what
 * was done then, with its hours and what others charged for it, isn't done or owed once more. Nor is what was read off the device,
 * nobody has handed it back, and its warranty can have ended.
 */
export function copyOf(shown: Values, service: OpenService): Values {
  const process = ofType(service.processes, shown[TYPE]).find(begins);
  const department = process && service.departmentOf(process);
  return {
    ...shown,
    ...(describeEndedWarranty({ ...shown, ...arrival() }) && { garantikapsaminda: 'f' }),
    fisno: '',
    belgeno: '',
    teslimedenpersonel: '',
    ...(!hasKey(data.kullaniciKey) && !keyOf(shown.teslimalanpersonel) && receivedBy(undefined)),
    ...Object.fromEntries(READINGS.map(n => [`degerokuma${n}`, ''])),
    m_yapilanislemler: [],
    m_alinanhizmetler: [],
    ...arrival(),
    ...(process && { [PROCESS]: process._key }),
    ...(department && { [DEPARTMENT]: department }),
  };
}

function firstValues(form: Form): Values {
  const { user } = form.defaults;
  const given = Object.entries(form.record).filter(
    ([name, value]) => !name.startsWith('m_') && name !== '_key' && !isEmptyValue('lookup', value),
  );
  return {
    [DISPATCH]: form.parameter('shy.servisformu.irsaliyeturumalzemecikis'),
    ...Object.fromEntries(given),
    ...(hasKey(form.screenParams.adres1) && phonesAt(form.record.adres1, form.record)),
    // Whoever has called has said what is wrong.
    ...(form.screenParams.aciklama && { aciklama: form.screenParams.aciklama }),
    ...(user ? startedBy(user) : receivedBy(user)),
  };
}

/** Readings of a device that the company has given a name. */
const readings = (form: Form): FieldStates =>
  Object.fromEntries(
    READINGS.map((n): [string, FieldState] => {
      const title = String(form.parameter(`shy.degerokuma.degerlabel${n}`) ?? '');
      return [`degerokuma${n}`, title ? { title } : { shown: false }];
    }),
  );

function looks(form: Form, processes: readonly Process[]): FieldStates {
  const offered = ofType(processes, form.values[TYPE]);
  const isUnsaved = form.mode === 'New' || form.isCopy;
  const other: FieldState = !isYes(form.parameter('shy.servisformu.karsiseri'), true)
    ? { shown: false }
    : {
        lookupFilter: [
          ['turu', '=', 'S'],
          ['sldurumu', '', '+ İçeride'],
        ],
      };
  const depots = depotsOf(form.values[BRANCH]);
  const account = form.values[ACCOUNT]?.carikartkodu;
  return {
    [TYPE]: { required: true },
    [PROCESS]: {
      required: true,
      choices: offered.map(one => [one._key, one.aciklama]),
      // New forms go the way from its beginning.
      locked: !offered.length || (isUnsaved && offered.some(begins)),
    },
    [BRANCH]: { choices: data.subeListIslem.map(one => [one._key, one.subeadi]) },
    ...(depots.length && Object.fromEntries(DEPOTS.map(name => [name, { choices: depots }]))),
    adres1: { lookupFilter: account ? [['carikartkodu', '=', account]] : [], lookupInfoFields: ['adresadi'] },
    [ACCOUNT]: { locked: form.screenParams.fromDagitim ? true : undefined },
    giristarihi: { clearable: false },
    girissaati: { clearable: false },
    fisno: !isYes(form.parameter('shy.servisformu.fisnumarasidegissin'), true) ? { locked: true } : {},
    kilitli: form.mode === 'New' ? { shown: false } : {},
    _key_scf_serilot_karsi: other,
    _key_scf_stokkart_karsi: other.shown === false ? other : {},
    ...readings(form),
  };
}

const received = rowDesign(
  ['aciklama black 14 left 3', 'tarih #666666 14 right 2'],
  ['_key_scf_fatura.fisno #FF6D00 14 left 3', '"Alınan:"+tutaralinan black 14 right 2 para'],
  ['_key_scf_hizmetkart.aciklama black 14 left 3', '"Verilen:"+tutarverilen black 14 bold right 2 para'],
);
// What stands in the place of a missing service card, and of a missing amount.
received.items[4]!.field.fieldOne = 'Hizmet kartı yok, toplama girmez';
received.items[5]!.field.fieldTwo = '-';

const BY = [
  '_key_shy_soruncozumturu.kodu #FF6D00 14 left 3',
  '_key_sis_kullanici.kullaniciadi #666666 14 right 2',
];
const problem = rowDesign(['aciklama black 14 left'], BY);
const work = rowDesign(
  ['aciklama black 14 left 3', 'harcananzaman+harcananzamanturu black 14 bold right 2 miktar'],
  BY,
);

/** Lines that live on the device until the form is saved. */
const tabs: LinesTab[] = [
  {
    linesField: 'm_sorunlar',
    lineForm: 'Shy1001Sorunlar',
    linesToSend: 'all',
    removedMessage: 'Bildirim silindi.',
    card: problem,
  },
  {
    linesField: 'm_yapilanislemler',
    lineForm: 'Shy1001YapilanIslemler',
    removedMessage: 'İşlem silindi.',
    card: work,
  },
  {
    linesField: 'm_alinanhizmetler',
    lineForm: 'Shy1001AlinanHizmetler',
    removedKeysField: 'm_silinecek_alinanhizmet',
    removedMessage: 'Alınan hizmet silindi.',
    card: received,
  },
];

function sent({ _key, ...body }: Values, form: Form): Values {
  const people = PEOPLE.map(name => [
    name,
    form.values[name]?.gercekadi || form.values[name]?.kullaniciadi || '',
  ]);
  const isNew = form.mode === 'New';
  return {
    ...body,
    ...Object.fromEntries(people),
    ...(isNew &&
      !keyText(body[DISPATCH]) && {
        [DISPATCH]: form.parameter('shy.servisformu.irsaliyeturumalzemecikis'),
        irsaliye_cikis_tarihi: form.values.giristarihi,
        irsaliye_cikis_saati: form.values.girissaati,
      }),
    ...(isNew && !body.takipcikullanicikeys?.length && { takipcikullanicikeys: userKeys() }),
  };
}

export function serviceSheet(service: OpenService, pages: readonly Page[]): FormBase {
  const { session, context, changeQueue } = service;
  const document = (): Row => session.document ?? {};
  const names = pages
    .filter(page => !page.tagname && page.pagename !== TOTALS)
    .flatMap(page => page.alanlar.map(one => valueName(one.fieldname)));
  const change = (name: string, value: unknown) =>
    changeQueue.enqueue(nextTimestamp(), () => session.changeHeader(name, value, {}, undefined, true), true);
  /**
   * What follows from a choice stands there at once; the session hears of it as well, unless the user has gone on by
   * himself.
   */
  function follow(
    form: Form,
    chosen: string,
    value: unknown,
    set: Values,
    told?: Promise<unknown>,
  ): FormPatch {
    const own = Object.entries(set).filter(([name]) => form.lastSetByUser(chosen, name) !== name);
    const changes = [[chosen, value] as const, ...own].map(([name, one]) => change(name, keyOf(one) ?? 0));
    return { set, later: Promise.all([told, ...changes]).then(() => undefined) };
  }
  /** What the user waits for says so when it takes long. */
  const waits = <T>(work: Promise<T>): Promise<T> => service.form?.trackCall(work) ?? work;
  const newestRead = createTakeLatest();
  const own = [ACCOUNT, DEVICE, TYPE, PROCESS, BRANCH, 'adres1'];
  const rules: FieldRule[] = [
    {
      on: names.filter(name => !own.includes(name)),
      run: async (form, _io, { field: name, value }) => {
        const widget = pages.flatMap(page => page.alanlar).find(one => valueName(one.fieldname) === name);
        await change(name, toServerValue(widget?.widgettype, form.values[name] ?? value));
      },
    },
    {
      on: ACCOUNT,
      run: async (_f, _io, { value }) => ({
        set: await waits(service.takeAccount(value, service.form?.timeOf(ACCOUNT))),
      }),
    },
    {
      on: 'adres1',
      run: async (form, _io, { value, row }) => {
        const { adres1: left } = document();
        const outcome = await waits(change('adres1', keyOf(value) ?? 0));
        if (!hasKey(keyOf(value))) return { set: { adres2: '', adres3: '' } };
        if (outcome.state !== 'done') return undefined;
        // What a stored form has from elsewhere than the address before, somebody has typed.
        const isTyped = (name: string) =>
          form.mode === 'New' || form.isCopy
            ? form.lastSetByUser(name)
            : form.values[name] && form.values[name] !== left?.[name];
        const phones = Object.entries(phonesAt(row ?? value, document())).filter(([name]) => !isTyped(name));
        return { set: { ...pick(document(), ADDRESS), ...Object.fromEntries(phones) } };
      },
    },
    {
      on: DEVICE,
      run: async (f, _io, { value, row }) => {
        const changed = waits(change(DEVICE, keyOf(value) ?? 0));
        const { form } = service;
        // Whoever is naming the customer himself, or visits him, isn't asked.
        const isNamed = f.screenParams.fromDagitim || form?.pendingLookup(ACCOUNT);
        const account = !isNamed && (await service.offerLastAccount(row ?? value));
        if (account) form?.setAsUser(ACCOUNT, account, account);
        const { state } = await changed;
        const seribilgi = hasKey(keyOf(value)) ? (document().seribilgi ?? '') : '';
        return { set: { seribilgi, ...(state === 'done' && pick(document(), WARRANTY)) } };
      },
    },
    {
      on: TYPE,
      run: (form, _io, { value }) => {
        const offered = ofType(service.processes, value);
        const process = offered.find(begins) ?? offered[0];
        const department = process && service.departmentOf(process);
        return follow(form, TYPE, value, {
          [PROCESS]: process?._key ?? null,
          ...(department && { [DEPARTMENT]: department }),
        });
      },
    },
    {
      on: PROCESS,
      run: (form, _io, { value }) => {
        const process = service.processes.find(one => sameKey(one._key, keyOf(value)));
        const note = isYes(form.parameter('shy.servisformu.surecnotugoster')) && process?.note;
        const told = note
          ? context.app.askUser(`Uyarı: ${process!.aciklama}`, note, ['Tamam'], 'Information')
          : undefined;
        const department = process && service.departmentOf(process);
        return follow(form, PROCESS, value, department ? { [DEPARTMENT]: department } : {}, told);
      },
    },
    {
      on: BRANCH,
      run: (form, _io, { value }) => {
        const depot = defaultWarehouseIn(value);
        return follow(
          form,
          BRANCH,
          value,
          depot ? Object.fromEntries(DEPOTS.map(name => [name, depot])) : {},
        );
      },
    },
    {
      on: ['open', `tab:${TOTALS}`],
      run: (form, _io, { field: event }) => {
        const totals = () => totalsOf(document(), form.lines('m_alinanhizmetler'));
        if (event === 'open' || form.mode === 'View') return { set: totals() };
        // Codes wait for what the form is still finding out. So it doesn't wait for them: they would wait for each other.
        void newestRead(waits(service.scanQueue.waitUntilSent().then(session.rereadRecord)), isRead => {
          if (!isRead) return context.app.showMessage(UNREAD, 'Warning');
          for (const [name, value] of Object.entries(totals())) service.form?.setAsForm(name, value);
        });
        // Nobody is told yesterday's price.
        const isKnown =
          session.areTotalsCurrent && !session.state.pendingCalls && !service.scanQueue.codes.get().length;
        return { set: isKnown ? totals() : UNKNOWN };
      },
    },
  ];
  return {
    code: 'Shy1001',
    leadingFields: ['_key_scf_carikart'],
    adaptPages: all => {
      const totals = all.find(page => page.pagename === TOTALS);
      // As many decimals as the amounts that they are made of.
      const precision = totals?.alanlar.find(one => one.widgettype === 'numeric')?.precision ?? 3;
      const computed = { readonly: true, default: '0.0', precision };
      totals?.alanlar.push(
        field('shy_servisformu.disalhizmet', 'Dış.Al.Hizmet', 'numeric', computed),
        field('shy_servisformu.net', 'NET', 'numeric', computed),
      );
    },
    initialValues: firstValues,
    fieldStates: form => looks(form, service.processes),
    tabs,
    rules,
    prepareBody: sent,
    components: service.parts,
  };
}
