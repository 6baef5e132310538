import { data } from '@/core/data';
import { addDays, type Day, today } from '@/core/days';
import { infoPanel, showWhileWaiting } from '@/core/infoPanel';
import { parseStored, toJson } from '@/core/json';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { PaymentPlanRow } from '@/core/records/accounts';
import type { CashBoxRow } from '@/core/records/cash';
import type {
  CancelReasonRow,
  MenuHeading,
  RestaurantSettings,
  UnpaidAccountRow,
  WaiterRow,
} from '@/core/records/restaurant';
import type { ServiceItemRow } from '@/core/records/stock';
import type { CurrencyRow } from '@/core/records/system';
import { hasRight } from '@/core/rights';
import { type CallOptions, resultOf, rowsOf, withRetries } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { storage } from '@/platform/storage';
import { mainCurrencyKey } from './amounts';
import { restaurantCalls } from './restaurantCalls';
import { type RestaurantParameters, readParameters } from './restaurantParameters';
import type { CurrencyWithRate, Hall, Row } from './types';

/** The user whose device prints the orders. Devices store it, so its fields keep their names. */
export interface PrinterClient {
  _key: Key;
  name: string;
}
const PRINTER_STORAGE_NAME = 'selectedBagliIstemci';

/** The tables can be shown without these lists. Each is read by itself, so one that is late holds up nothing else. */
const PARTS = ['currencies', 'payment', 'waiters', 'cancelReasons', 'unpayable'] as const;
type DataPart = (typeof PARTS)[number];

/** A payment plan with the exchange rate of its currency to the main one. */
export interface PaymentPlanWithRate
  extends Pick<PaymentPlanRow, '_key' | 'aciklama' | '_key_sis_doviz' | 'ilksatirodemetipi'> {
  kur: string;
}

/** VAT rate, name and unit of the services under which food, drinks, cover and all else are booked. */
export type Services = { [field in `${Role}Hizmet${'Kdv' | 'Ack' | 'Brm'}`]?: string };

/**
 * What all screens of the restaurant share. The first screen fetches it and hands it to the others. Lists of parts that
 * aren't loaded yet are empty: call `ensurePart` before.
 */
export interface RestaurantData {
  /**
   * Loads a part unless it is there already; a running load is joined. False without an answer: the next call tries
   * again. Tells the user nothing: `ensurePart` does.
   */
  loadPart(part: DataPart): Promise<boolean>;
  /** The day of the prices and exchange rates. */
  day: Day;
  parameters: RestaurantParameters;
  halls: Hall[];
  menu: MenuHeading[];
  waiters: WaiterRow[];
  /** Why a line or a table is cancelled. */
  cancelReasons: CancelReasonRow[];
  /** Accounts whose orders nobody pays for, such as staff meals. */
  unpayable: UnpaidAccountRow[];
  currencies: CurrencyWithRate[];
  /** Exchange rates as the server has them, the newest first. A currency without a rate today has its latest one. */
  exchangeRates: Row[];
  /** Whether currencies that had a rate on earlier days have none for this day yet. */
  lacksRates: boolean;
  /** Keys and names of the active cash boxes. */
  cashBoxes: [string, string][];
  paymentPlans: PaymentPlanWithRate[];
  /** How the company runs its restaurant. */
  settings: Partial<RestaurantSettings>;
  services: Services;
  /** Key of the cash box that is preselected. */
  cashBox: Key;
  /** Key of the waiter who works with this device now, "" for none. */
  waiter: Observable<Key>;
  /** Whose device prints; undefined for the server's own choice. */
  printer: Observable<PrinterClient | undefined>;
}

/** Arguments of a list call that asks for all rows: up to 500, without filters. */
export const ALL_ROWS = { filters: [], sorts: [], params: {}, limit: 500, offset: 0 };

/**
 * Returns the first hall of the user's branch, or else the first of all. Undefined if there is no hall. Sales without a
 * table are made there, and the board shows it first.
 */
export const defaultHall = (halls: readonly Hall[]): Hall | undefined =>
  halls.find(hall => sameKey(hall._key_sis_sube, data.ontanimli_sube_key)) ?? halls[0];

/** Returns whether the user has a right of the restaurant: `hasRestaurantRight('02')` for moving tables. */
export const hasRestaurantRight = (right: string): boolean => hasRight(`rst.rst1000.${right}`);

const ROLES = ['icecek', 'kuver', 'muhtelif', 'yiyecek'] as const;
type Role = (typeof ROLES)[number];

type LoadedData = Partial<RestaurantData> | undefined;

/**
 * Fetches up to 500 rows of a list, trying again on a bad connection. [] if the server refuses, for example because the
 * user has no right to the list; undefined without an answer.
 */
async function fetchList<Listed extends Row = Row>(
  app: AppServices,
  method: string,
  query: Row = {},
  options?: CallOptions,
): Promise<Listed[] | undefined> {
  const outcome = await withRetries(app.callServer)<Listed[]>(method, { ...ALL_ROWS, ...query }, options);
  return outcome.state === 'unknown' ? undefined : (rowsOf(outcome) ?? []);
}

/**
 * Fetches the services under which a bill is booked. One that the company hasn't set is left out; {} also without an
 * answer.
 */
async function fetchServices(app: AppServices, settings: Partial<RestaurantSettings>): Promise<Services> {
  const keyOf = (role: Role) => settings[`_key_scf_hizmetkart_${role}`];
  const value = ROLES.map(keyOf).filter(hasKey).map(keyText).join(',');
  if (!value) return {};
  const filters = [{ field: '_key', operator: 'IN', value }];
  const cards =
    (await fetchList<ServiceItemRow>(app, 'scf_hizmetkart_listele', { filters, limit: 20 })) ?? [];
  const services: Services = {};
  for (const role of ROLES) {
    const card = cards.find(one => sameKey(one._key, keyOf(role)));
    if (!card) continue;
    services[`${role}HizmetKdv`] = card.kdvsatis;
    services[`${role}HizmetAck`] = card.aciklama;
    services[`${role}HizmetBrm`] = card.birimadi;
  }
  return services;
}

/**
 * Returns the printer that was picked on this device earlier. Undefined if there is none, or without the right to pick
 * one.
 */
async function loadPrinter(): Promise<PrinterClient | undefined> {
  if (!hasRestaurantRight('30')) return undefined;
  const stored = parseStored<PrinterClient>(await storage.get(PRINTER_STORAGE_NAME));
  return hasKey(stored?._key) ? stored : undefined;
}

/** Uses a printer from now on, and stores it on the device for the next time. */
export async function savePrinter(restaurantData: RestaurantData, printer: PrinterClient): Promise<void> {
  restaurantData.printer.set(printer);
  await storage.set(PRINTER_STORAGE_NAME, toJson(printer)).catch(() => {});
}

/** Returns the arguments that tell the server where to print. They belong to each call after which it prints. */
export const printArguments = (restaurantData: RestaurantData) => ({
  printFromMobile: true,
  printerClient: restaurantData.printer.get()?._key ?? '0',
});

/**
 * Returns a function that fetches a list, and returns it under its name in `RestaurantData`: `{ waiters: […] }`. It
 * returns undefined without an answer.
 */
const createListLoader =
  (name: 'waiters' | 'cancelReasons' | 'unpayable', method: string) =>
  async (app: AppServices): Promise<LoadedData> => {
    const rows = await fetchList(app, method);
    return rows && { [name]: rows };
  };

/**
 * Returns the first rate above 0 of a currency: "32.5". `rates` begins with the newest day, so that is the latest one.
 * "1" for the main currency, "0" if there is none. `column`: the kind of rate, "kur1" to "kur4".
 */
const exchangeRateOf = (rates: readonly Row[], currency: Key, column: string): string => {
  // On any day, also on one without rates.
  if (sameKey(currency, data.anadovizkey)) return '1';
  const rows = rates.filter(row => sameKey(row._key_sis_doviz ?? row._key, currency));
  return String(rows.find(row => toBigOrZero(row[column]).gt(0))?.[column] ?? 0);
};

/** Fetches the exchange rates of a day. Undefined without an answer. */
const fetchRatesOn = (app: AppServices, tarih: Day, options?: CallOptions) =>
  fetchList(app, methods.dovizKuru, { _key_sis_doviz: '', tarih }, options);

/** Over a long holiday nobody publishes rates for so many days. */
const MAX_DAYS_WITHOUT_RATES = 10;

/**
 * Fetches the currencies with their exchange rates for the data's day. If any has none on that day, also fetches the
 * ten days before, and takes its latest one; "0" if it has none there either. Undefined if any answer is missing.
 */
async function fetchCurrencies(app: AppServices, { day, parameters }: RestaurantData): Promise<LoadedData> {
  const [listed, ofDay] = await Promise.all([
    fetchList<CurrencyRow>(app, methods.dovizListele, { params: { _level1: data.firma_kodu } }),
    fetchRatesOn(app, day),
  ]);
  if (!listed || !ofDay) return undefined;
  const countWithRate = (rates: Row[]) =>
    listed.filter(({ _key }) => exchangeRateOf(rates, _key, parameters.rateField) !== '0').length;
  const isSomeRateMissing = countWithRate(ofDay) < listed.length;
  const before = Array.from({ length: isSomeRateMissing ? MAX_DAYS_WITHOUT_RATES : 0 }, (_, at) =>
    fetchRatesOn(app, addDays(day, -1 - at), { silent: true }),
  );
  const all = [ofDay, ...(await Promise.all(before))];
  if (!all.every(one => !!one)) return undefined;
  const exchangeRates = all.flat();
  return {
    exchangeRates,
    // A company can have currencies that it never uses.
    lacksRates:
      isSomeRateMissing && (!exchangeRates.length || countWithRate(ofDay) < countWithRate(exchangeRates)),
    currencies: listed.map(({ _key, adi }) => ({
      _key,
      adi,
      kur: exchangeRateOf(exchangeRates, _key, parameters.rateField),
    })),
  };
}

/**
 * Fetches what the payment screen needs: active cash boxes and payment plans, settings and services. The preselected
 * cash box is the user's, else the restaurant's, else the first. Undefined if any answer is missing. Loads the
 * currencies, too.
 */
async function fetchPaymentData(app: AppServices, restaurantData: RestaurantData): Promise<LoadedData> {
  const asked = withRetries(app.callServer)('rst_restoran_parametleri_getir', { params: {} });
  const [boxes, plans, outcome, services, hasRates] = await Promise.all([
    fetchList<CashBoxRow>(app, 'scf_kasakart_listele', {
      filters: [{ field: 'durum', operator: '=', value: 'A' }],
      params: { bakiyeleriHesapla: false },
    }),
    fetchList<PaymentPlanRow>(app, 'scf_odeme_plani_listele', {
      params: {
        __where: [
          ['durum', '=', 'A'],
          ['restorandagoster', '=', 't'],
        ],
      },
    }),
    asked,
    asked.then(read => fetchServices(app, resultOf<RestaurantSettings>(read) ?? {})),
    restaurantData.loadPart('currencies'),
  ]);
  if (!boxes || !plans || !hasRates || outcome.state === 'unknown') return undefined;
  const settings = resultOf<Partial<RestaurantSettings>>(outcome) ?? {};
  const { exchangeRates } = restaurantData;
  const ownBox = [data.ontanimli__key_scf_kasakart, settings._key_scf_kasakart, boxes[0]?._key];
  return {
    cashBoxes: boxes.map(box => [keyText(box._key), box.adi]),
    paymentPlans: plans.map(plan =>
      hasKey(plan._key_sis_doviz)
        ? { ...plan, kur: exchangeRateOf(exchangeRates, plan._key_sis_doviz, 'kur1') }
        : { ...plan, kur: '1', _key_sis_doviz: mainCurrencyKey() },
    ),
    settings,
    services,
    cashBox: ownBox.find(hasKey) ?? '',
  };
}

const partLoaders: Record<
  DataPart,
  (app: AppServices, restaurantData: RestaurantData) => Promise<LoadedData>
> = {
  currencies: fetchCurrencies,
  payment: fetchPaymentData,
  waiters: createListLoader('waiters', 'rst_garson_listele'),
  cancelReasons: createListLoader('cancelReasons', 'rst_iptalnedeni_listele'),
  unpayable: createListLoader('unpayable', 'rst_odenmez_listele'),
};

/** Returns `loadPart` for this data. It writes the parts into `restaurantData`. */
function createPartLoader(app: AppServices, restaurantData: RestaurantData): RestaurantData['loadPart'] {
  const asked: Partial<Record<DataPart, Promise<boolean>>> = {};
  const read = async (part: DataPart) => {
    const filled = await partLoaders[part](app, restaurantData);
    if (filled) Object.assign(restaurantData, filled);
    else delete asked[part];
    return !!filled;
  };
  return part => {
    asked[part] ??= read(part);
    return asked[part];
  };
}

/** Loads a part without which the waiter can't go on, and shows that he has to wait. */
export async function ensurePart(restaurantData: RestaurantData, part: DataPart): Promise<boolean> {
  const has = await showWhileWaiting(restaurantData.loadPart(part));
  if (!has) infoPanel.updatePanel('Sunucudan yanıt alınamadı. Tekrar deneyin.', 'Warning');
  return has;
}

/** Loads all parts in the background, so that the waiter hardly ever has to wait for one. Shows no failures. */
export const preloadParts = ({ loadPart }: RestaurantData): Promise<unknown> =>
  Promise.all(PARTS.map(loadPart));

/**
 * Fetches the menu and the halls, with their tables but without open orders. All other lists are empty until
 * `ensurePart` loads them. Undefined without an answer, of which the waiter was told.
 */
export async function fetchRestaurantData(app: AppServices): Promise<RestaurantData | undefined> {
  const [menu, printer] = await Promise.all([restaurantCalls(app).fetchMenu(), loadPrinter()]);
  if (menu.state !== 'done') return undefined;
  const { __menugruplari = [], __salonlar = [] } = menu.reply.result ?? {};
  const restaurantData: RestaurantData = {
    loadPart: async () => false,
    day: today(),
    parameters: readParameters(),
    menu: __menugruplari,
    halls: __salonlar,
    waiters: [],
    cancelReasons: [],
    unpayable: [],
    currencies: [],
    exchangeRates: [],
    lacksRates: false,
    cashBoxes: [],
    paymentPlans: [],
    settings: {},
    services: {},
    cashBox: '',
    waiter: new Observable(data.ontanimli__key_rst_garson),
    printer: new Observable(printer),
  };
  restaurantData.loadPart = createPartLoader(app, restaurantData);
  return restaurantData;
}

/**
 * Fetches the day's exchange rates, and returns whether one of them differs from the loaded one. False without an
 * answer, which nobody is told.
 */
async function fetchHasNewRates(
  app: AppServices,
  { day, parameters, currencies }: RestaurantData,
): Promise<boolean> {
  const rates = (await fetchRatesOn(app, day, { silent: true })) ?? [];
  return currencies.some(
    one => !['0', one.kur].includes(exchangeRateOf(rates, one._key, parameters.rateField)),
  );
}

/**
 * Fetches the menu, halls and all lists again and changes `restaurantData` in place, if a new day has begun or exchange
 * rates that were missing have come. Else does nothing. Without an answer the data stays, and the next call tries
 * again. Needed because a board can stay open overnight.
 */
export async function refreshRestaurantData(app: AppServices, restaurantData: RestaurantData): Promise<void> {
  const { day, lacksRates } = restaurantData;
  const isNewDay = day !== today();
  if (!isNewDay && !lacksRates) return;
  // Set before the answer comes, so that the board's next look doesn't ask again.
  Object.assign(restaurantData, { day: today(), lacksRates: false });
  const now = (isNewDay || (await fetchHasNewRates(app, restaurantData))) && (await fetchRestaurantData(app));
  if (!now) {
    Object.assign(restaurantData, { day, lacksRates });
    return;
  }
  const { parameters, menu, halls } = now;
  Object.assign(restaurantData, { parameters, menu, halls, loadPart: createPartLoader(app, restaurantData) });
  await preloadParts(restaurantData);
}
