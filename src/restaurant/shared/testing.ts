import { data } from '@/core/data';
import { today } from '@/core/days';
import { Observable } from '@/core/observable';
import type { Dish, TableOrderLine } from '@/core/records/restaurant';
import type { RestaurantData } from './restaurantData';
import type { RestaurantParameters } from './restaurantParameters';
import type { Hall, Row, Table } from './types';

export const LIRA = 9223365439785136625n;
Object.assign(data, { anadovizkey: String(LIRA), anadovizadi: 'TL' });

/** A restaurant with one hall, for tests. */
export const testRestaurantData = (
  parameters: Partial<RestaurantParameters> = {},
  more: Partial<RestaurantData> = {},
): RestaurantData => ({
  loadPart: async () => true,
  day: today(),
  parameters: {
    tablePrice: 'yok',
    counterPrice: 'yok',
    portions: [],
    takesCash: true,
    takesTips: true,
    invoicing: { table: '-', delivery: '-', counter: '-' },
    ...parameters,
  } as unknown as RestaurantParameters,
  halls: [],
  menu: [],
  waiters: [],
  cancelReasons: [],
  unpayable: [],
  currencies: [
    { _key: LIRA, adi: 'TL', kur: '1' },
    { _key: 2, adi: 'EUR', kur: '30' },
  ],
  lacksRates: false,
  exchangeRates: [],
  cashBoxes: [['7', 'Merkez Kasa']],
  paymentPlans: [
    { _key: 5, aciklama: 'KREDİ KARTI', _key_sis_doviz: LIRA, kur: '1', ilksatirodemetipi: 'K' },
  ],
  settings: { tahsilattaacikhesap: 'E', tahsilattaindirim: 'E' },
  services: {},
  cashBox: '7',
  waiter: new Observable<string | number | bigint>(3),
  printer: new Observable(undefined),
  ...more,
});

export const testHall = { _key: 11, salonadi: 'Salon', _key_sis_sube: 1, uygulanacakfiyat: '0' } as Hall;
export const testTable = (order?: Row): Table =>
  ({ _key: 21, masano: '5', _key_rst_salon: 11, salonadi: 'Salon', order }) as unknown as Table;

export const dish = (aciklama: string, fiyat1: number, more: Row = {}): Dish => ({
  _key: 100 + aciklama.length,
  aciklama,
  fiyat1,
  kdvsatis: '10',
  kdvdurumu1: 'D',
  yiyecekicecek: 'Y',
  _key_sis_doviz_bilgi: [LIRA],
  ...more,
});

export const tableLine = (stokadi: string, tutari: number, more: Row = {}): TableOrderLine =>
  ({
    _key: 900 + stokadi.length,
    _key_rst_siparis: 77,
    kalemturu: 'S',
    kdv: '10.0000000000',
    stokadi,
    miktar: '1.0000000000',
    porsiyon: '1.0000000000',
    dovizkuru: '1.0000000000',
    birimfiyati: tutari,
    tutari,
    kisino: '1',
    mars: '0',
    ...more,
  }) as unknown as TableOrderLine;
