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
import type { CurrencyRow } from '@/core/records/system';
import { type CallOptions, resultOf, rowsOf, withRetries } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import type { AppServices } from '@/framework/appServices';
import { storage } from '@/platform/storage';
import { mainCurrency } from './amounts';
import { commands } from './restaurantCalls';
import { type Parameters, readParameters } from './restaurantParameters';
import type { Currency, Hall, Row } from './types';

/** Where orders are printed. */
export interface PrinterClient {
  _key: Key;
  name: string;
}
const PRINTER = 'selectedBagliIstemci';

/** The tables can be shown without these lists. Each is read by itself, so one that is late holds up nothing else. */
const PARTS = ['currencies', 'till', 'waiters', 'reasons', 'unpayable'] as const;
type Part = (typeof PARTS)[number];

/** A payment plan with the exchange rate of its currency to the main one. */
export interface PaymentPlanWithRate
  extends Pick<PaymentPlanRow, '_key' | 'aciklama' | '_key_sis_doviz' | 'ilksatirodemetipi'> {
  kur: string;
}

/** VAT rate, name and unit of the services under which food, drinks, cover and all else are booked. */
export type Services = { [field in `${Role}Hizmet${'Kdv' | 'Ack' | 'Brm'}`]?: string };

/** What all screens of the restaurant work with, read once by the screen that was opened from the menu. */
export interface House {
  /** Waits for a part that is needed now. False: the server hasn't answered; the next call asks it again. */
  has(part: Part): Promise<boolean>;
  /** The day that the prices and rates below are of. */
  day: Day;
  par: Parameters;
  halls: Hall[];
  menu: MenuHeading[];
  waiters: WaiterRow[];
  /** Why a line or a table is cancelled. */
  reasons: CancelReasonRow[];
  /** Accounts whose orders nobody pays. */
  unpayable: UnpaidAccountRow[];
  currencies: Currency[];
  /** Exchange rates as the server has them, the newest first: a currency is worth what it was when it had one last. */
  rates: Row[];
  /** Whether the day still has to get rates that earlier ones had. */
  isBehind: boolean;
  /** [key, name] */
  boxes: [string, string][];
  plans: PaymentPlanWithRate[];
  /** The record `restoranParametreleri`. */
  settings: Partial<RestaurantSettings>;
  services: Services;
  /** The default cash box. */
  box: Key;
  /** Who works with this device now. */
  waiter: Observable<Key>;
  printer: Observable<PrinterClient | undefined>;
}

/** A list call's arguments for all of its rows. */
export const ALL = { filters: [], sorts: [], params: {}, limit: 500, offset: 0 };

/** Where this user sells without a table, and what he sees first: a chain's halls are in many branches, each with its prices. */
export const ownHall = (halls: readonly Hall[]): Hall | undefined =>
  halls.find(hall => sameKey(hall._key_sis_sube, data.ontanimli_sube_key)) ?? halls[0];

/** What this user may do in the restaurant. */
export const may = (right: string): boolean => zxcommon.getAuth(`rst.rst1000.${right}`);

const ROLES = ['icecek', 'kuver', 'muhtelif', 'yiyecek'] as const;
type Role = (typeof ROLES)[number];

type Filled = Partial<House> | undefined;

/** Reads a list: empty where the user has no right to it, undefined when the server doesn't answer. */
async function readList<Listed extends Row = Row>(
  app: AppServices,
  method: string,
  query: Row = {},
  options?: CallOptions,
): Promise<Listed[] | undefined> {
  const outcome = await withRetries(app.callServer)<Listed[]>(method, { ...ALL, ...query }, options);
  return outcome.state === 'unknown' ? undefined : (rowsOf(outcome) ?? []);
}

/** VAT, name and unit of the services under which food, drinks, cover and the rest are booked. */
async function readServices(app: AppServices, settings: Partial<RestaurantSettings>): Promise<Services> {
  const keyOf = (role: Role) => settings[`_key_scf_hizmetkart_${role}`];
  const value = ROLES.map(keyOf).filter(hasKey).map(keyText).join(',');
  if (!value) return {};
  const filters = [{ field: '_key', operator: 'IN', value }];
  const cards = (await readList(app, 'scf_hizmetkart_listele', { filters, limit: 20 })) ?? [];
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

async function readPrinter(): Promise<PrinterClient | undefined> {
  if (!may('30')) return undefined;
  const kept = parseStored<PrinterClient>(await storage.get(PRINTER));
  return hasKey(kept?._key) ? kept : undefined;
}

export async function choosePrinter(house: House, printer: PrinterClient): Promise<void> {
  house.printer.set(printer);
  await storage.set(PRINTER, toJson(printer)).catch(() => {});
}

/** Tells the server where to print; part of each request after which it does. */
export const prints = (house: House) => ({
  printFromMobile: true,
  printerClient: house.printer.get()?._key ?? '0',
});

const one =
  (name: 'waiters' | 'reasons' | 'unpayable', method: string) =>
  async (app: AppServices): Promise<Filled> => {
    const rows = await readList(app, method);
    return rows && { [name]: rows };
  };

const rateOf = (rates: readonly Row[], currency: Key, column: string): string => {
  // On any day, also on one without rates.
  if (sameKey(currency, data.anadovizkey)) return '1';
  const rows = rates.filter(row => sameKey(row._key_sis_doviz ?? row._key, currency));
  return String(rows.find(row => toBigOrZero(row[column]).gt(0))?.[column] ?? 0);
};

const ratesOn = (app: AppServices, tarih: Day, options?: CallOptions) =>
  readList(app, methods.dovizKuru, { _key_sis_doviz: '', tarih }, options);

/** Over a long holiday nobody publishes rates for so many days. */
const HOLIDAY = 10;

async function readCurrencies(app: AppServices, { day, par }: House): Promise<Filled> {
  const [listed, ofDay] = await Promise.all([
    readList<CurrencyRow>(app, methods.dovizListele, { params: { _level1: data.firma_kodu } }),
    ratesOn(app, day),
  ]);
  if (!listed || !ofDay) return undefined;
  const rated = (rates: Row[]) => listed.filter(({ _key }) => rateOf(rates, _key, par.rate) !== '0').length;
  const lacks = rated(ofDay) < listed.length;
  const before = Array.from({ length: lacks ? HOLIDAY : 0 }, (_, at) =>
    ratesOn(app, addDays(day, -1 - at), { silent: true }),
  );
  const all = [ofDay, ...(await Promise.all(before))];
  if (!all.every(one => !!one)) return undefined;
  const rates = all.flat();
  return {
    rates,
    // A company can have currencies that it never uses.
    isBehind: lacks && (!rates.length || rated(ofDay) < rated(rates)),
    currencies: listed.map(({ _key, adi }) => ({ _key, adi, kur: rateOf(rates, _key, par.rate) })),
  };
}

async function readTill(app: AppServices, house: House): Promise<Filled> {
  const asked = withRetries(app.callServer)('rst_restoran_parametleri_getir', { params: {} });
  const [boxes, plans, outcome, services, hasRates] = await Promise.all([
    readList<CashBoxRow>(app, 'scf_kasakart_listele', {
      filters: [{ field: 'durum', operator: '=', value: 'A' }],
      params: { bakiyeleriHesapla: false },
    }),
    readList<PaymentPlanRow>(app, 'scf_odeme_plani_listele', {
      params: {
        __where: [
          ['durum', '=', 'A'],
          ['restorandagoster', '=', 't'],
        ],
      },
    }),
    asked,
    asked.then(read => readServices(app, resultOf<RestaurantSettings>(read) ?? {})),
    house.has('currencies'),
  ]);
  if (!boxes || !plans || !hasRates || outcome.state === 'unknown') return undefined;
  const settings = resultOf<Partial<RestaurantSettings>>(outcome) ?? {};
  const { rates } = house;
  const ownBox = [data.ontanimli__key_scf_kasakart, settings._key_scf_kasakart, boxes[0]?._key];
  return {
    boxes: boxes.map(box => [keyText(box._key), box.adi]),
    plans: plans.map(plan =>
      hasKey(plan._key_sis_doviz)
        ? { ...plan, kur: rateOf(rates, plan._key_sis_doviz, 'kur1') }
        : { ...plan, kur: '1', _key_sis_doviz: mainCurrency() },
    ),
    settings,
    services,
    box: ownBox.find(hasKey) ?? '',
  };
}

const readers: Record<Part, (app: AppServices, house: House) => Promise<Filled>> = {
  currencies: readCurrencies,
  till: readTill,
  waiters: one('waiters', 'rst_garson_listele'),
  reasons: one('reasons', 'rst_iptalnedeni_listele'),
  unpayable: one('unpayable', 'rst_odenmez_listele'),
};

/** Each part is asked for once, until somebody has answered. */
function partsOf(app: AppServices, house: House): House['has'] {
  const asked: Partial<Record<Part, Promise<boolean>>> = {};
  const read = async (part: Part) => {
    const filled = await readers[part](app, house);
    if (filled) Object.assign(house, filled);
    else delete asked[part];
    return !!filled;
  };
  return part => {
    asked[part] ??= read(part);
    return asked[part];
  };
}

/** Waits for a part without which the waiter can't go on. False: the server doesn't answer, and he has read that. */
export async function needs(house: House, part: Part): Promise<boolean> {
  const has = await showWhileWaiting(house.has(part));
  if (!has) infoPanel.updatePanel('Sunucudan yanıt alınamadı. Tekrar deneyin.', 'Warning');
  return has;
}

/** Reads all parts ahead, so that the waiter hardly ever has to wait for one. */
export const readRest = ({ has }: House): Promise<unknown> => Promise.all(PARTS.map(has));

/** The halls with their tables, and what is sold there. Undefined when they couldn't be read. */
export async function readHouse(app: AppServices): Promise<House | undefined> {
  const [menu, printer] = await Promise.all([commands(app).menu(), readPrinter()]);
  if (menu.state !== 'done') return undefined;
  const { __menugruplari = [], __salonlar = [] } = menu.reply.result ?? {};
  const house: House = {
    has: async () => false,
    day: today(),
    par: readParameters(),
    menu: __menugruplari,
    halls: __salonlar,
    waiters: [],
    reasons: [],
    unpayable: [],
    currencies: [],
    rates: [],
    isBehind: false,
    boxes: [],
    plans: [],
    settings: {},
    services: {},
    box: '',
    waiter: new Observable(data.ontanimli__key_rst_garson),
    printer: new Observable(printer),
  };
  house.has = partsOf(app, house);
  return house;
}

/** Whether the office has entered rates since the house was read. */
async function hasNewRates(app: AppServices, { day, par, currencies }: House): Promise<boolean> {
  const rates = (await ratesOn(app, day, { silent: true })) ?? [];
  return currencies.some(one => !['0', one.kur].includes(rateOf(rates, one._key, par.rate)));
}

/**
 * A board can stay open overnight. When it is first read on a new day, that day's prices and rates are read, too, and again when
 * rates come later.
 */
export async function renewHouse(app: AppServices, house: House): Promise<void> {
  const { day, isBehind } = house;
  const isNewDay = day !== today();
  if (!isNewDay && !isBehind) return;
  // Set before the answer comes, so that the board's next look doesn't ask again.
  Object.assign(house, { day: today(), isBehind: false });
  const now = (isNewDay || (await hasNewRates(app, house))) && (await readHouse(app));
  if (!now) {
    Object.assign(house, { day, isBehind });
    return;
  }
  const { par, menu, halls } = now;
  Object.assign(house, { par, menu, halls, has: partsOf(app, house) });
  await readRest(house);
}
