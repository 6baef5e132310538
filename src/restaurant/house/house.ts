import { Cell } from '@/core/cell';
import { data } from '@/core/data';
import { type Day, today } from '@/core/days';
import { readStored, toJson } from '@/core/json';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { mayBeDone, type Outcome, resultOf, rowsOf } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import type { Io } from '@/framework/io';
import { storage } from '@/platform/storage';
import { commands } from './commands';
import { type Parameters, readParameters } from './parameters';
import type { Currency, Hall, Heading, Row } from './types';

/** Where orders are printed. */
export interface PrinterClient {
  _key: Key;
  name: string;
}
const PRINTER = 'selectedBagliIstemci';

/** What all screens of the restaurant work with, read once by the screen that was opened from the menu. */
export interface House {
  /** Whose prices and rates these are. */
  day: Day;
  par: Parameters;
  halls: Hall[];
  menu: Heading[];
  waiters: Row[];
  /** Why a line or a table is cancelled. */
  reasons: Row[];
  /** Accounts whose orders nobody pays. */
  unpayable: Row[];
  currencies: Currency[];
  lira: Key;
  /** [key, name] */
  boxes: [string, string][];
  plans: Row[];
  /** The record `restoranParametreleri`. */
  settings: Row;
  services: Row;
  /** The default cash box. */
  box: Key;
  /** Who works with this device now. */
  waiter: Cell<Key>;
  printer: Cell<PrinterClient | undefined>;
}

/** A list call's arguments for all of its rows. */
export const ALL = { filters: [], sorts: [], params: {}, limit: 500, offset: 0 };

/** What this user may do in the restaurant. */
export const may = (right: string): boolean => zxcommon.getAuth(`rst.rst1000.${right}`);

const ROLES = ['icecek', 'kuver', 'muhtelif', 'yiyecek'];

/** One answer that got lost would leave a whole evening without credit cards, or without a cash box. */
async function ask(io: Io, method: string, args: Row): Promise<Outcome> {
  for (let tries = 1; ; tries++) {
    const outcome = await io.call(method, args, { ms: 20_000 });
    if (!mayBeDone(outcome) || tries === 3) return outcome;
  }
}

/** VAT, name and unit of the services under which food, drinks, cover and the rest are booked. */
async function readServices(io: Io, settings: Row): Promise<Row> {
  const keyOf = (role: string) => settings[`_key_scf_hizmetkart_${role}`];
  const value = ROLES.map(keyOf).filter(hasKey).map(keyText).join(',');
  if (!value) return {};
  const filters = [{ field: '_key', operator: 'IN', value }];
  const outcome = await ask(io, 'scf_hizmetkart_listele', { ...ALL, filters, limit: 20 });
  const cards: Row[] = rowsOf(outcome) ?? [];
  const services: Row = {};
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
  const kept = readStored<PrinterClient>(await storage.get(PRINTER));
  return hasKey(kept?._key) ? kept : undefined;
}

export async function choosePrinter(house: House, printer: PrinterClient): Promise<void> {
  house.printer.set(printer);
  await storage.set(PRINTER, toJson(printer)).catch(() => {});
}

/** For every request after which the server prints: where to. */
export const prints = (house: House) => ({
  printFromMobile: true,
  printerClient: house.printer.get()?._key ?? '0',
});

/**
 * Undefined when the menu or the currencies couldn't be read: without them nothing can be sold. What else is missing
 * stays empty.
 */
export async function readHouse(io: Io): Promise<House | undefined> {
  const day = today();
  const list = async (method: string, query: Row = {}): Promise<Row[] | undefined> =>
    rowsOf(await ask(io, method, { ...ALL, ...query }));
  const record = async (method: string, args: Row): Promise<any> => resultOf(await ask(io, method, args));
  const asked: Promise<Row | undefined> = record('rst_restoran_parametleri_getir', { params: {} });
  const [menu, currencies, rates, waiters, reasons, unpayable, boxes, plans, settings, services, printer] =
    await Promise.all([
      commands(io).menu(),
      list(methods.dovizListele, { params: { _level1: data.firma_kodu } }),
      record(methods.dovizKuru, { _key_sis_doviz: '', tarih: day }) as Promise<Row[] | undefined>,
      list('rst_garson_listele'),
      list('rst_iptalnedeni_listele'),
      list('rst_odenmez_listele'),
      list('scf_kasakart_listele', {
        filters: [{ field: 'durum', operator: '=', value: 'A' }],
        params: { bakiyeleriHesapla: false },
      }),
      list('scf_odeme_plani_listele', {
        params: {
          __where: [
            ['durum', '=', 'A'],
            ['restorandagoster', '=', 't'],
          ],
        },
      }),
      asked,
      asked.then(settings => (settings ? readServices(io, settings) : {})),
      readPrinter(),
    ]);
  if (menu.state !== 'done' || !currencies) return undefined;
  const lira = currencies.find(one => one.adi === 'TL')?._key ?? data.anadovizkey;
  const rateOf = (currency: Key, column: string): string => {
    if (sameKey(currency, lira)) return '1';
    const row = rates?.find(one => sameKey(one._key_sis_doviz ?? one._key, currency));
    return String(row?.[column] ?? 0);
  };
  const par = readParameters();
  const { __menugruplari = [], __salonlar = [] } = menu.reply.result ?? {};
  const ownBox = [data.ontanimli__key_scf_kasakart, settings?._key_scf_kasakart, boxes?.[0]?._key];
  return {
    day,
    par,
    menu: __menugruplari,
    halls: __salonlar,
    waiters: waiters ?? [],
    reasons: reasons ?? [],
    unpayable: unpayable ?? [],
    currencies: currencies.map(one => ({
      _key: one._key,
      adi: one.adi,
      kur: rateOf(one._key, par.rate),
    })),
    lira,
    boxes: (boxes ?? []).map(one => [keyText(one._key), one.adi]),
    plans: (plans ?? []).map(plan =>
      hasKey(plan._key_sis_doviz)
        ? { ...plan, kur: rateOf(plan._key_sis_doviz, 'kur1') }
        : { ...plan, kur: '1', _key_sis_doviz: lira },
    ),
    settings: settings ?? {},
    services,
    box: ownBox.find(hasKey) ?? '',
    waiter: new Cell(data.ontanimli__key_rst_garson),
    printer: new Cell(printer),
  };
}

/** A board stays open overnight: from the first look on the new day on, its prices and rates hold. */
export async function renewHouse(io: Io, house: House): Promise<void> {
  const { day, waiter, printer } = house;
  if (day === today()) return;
  // Asked once, however often somebody looks meanwhile.
  house.day = today();
  const now = await readHouse(io);
  Object.assign(house, now ? { ...now, waiter, printer } : { day });
}

/** Nothing may be sold on a day that the books of this period don't have. */
export const isInPeriod = (day = today()): boolean =>
  day >= data.donem_baslangic_tarihi && day <= data.donem_bitis_tarihi;
