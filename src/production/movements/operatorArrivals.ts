import { data } from '@/core/data';
import { addDays, currentTime, today } from '@/core/days';
import { parseStored, toJson } from '@/core/json';
import { storage } from '@/platform/storage';
import { type Moment, momentOf } from './workTimes';

/** Devices store it, so its fields keep their names. */
interface Arrival extends Moment {
  operatorKodu: string;
}

/** Returns the name under which this company's arrivals are stored on the device. */
const storageName = () => `production/arrivals/${data.uye_kodu}/${data.firma_kodu}`;
const loadArrivals = async (): Promise<Arrival[]> => parseStored(await storage.get(storageName())) ?? [];

/**
 * Remembers on this device when operators have given their codes. Somebody who has just begun his shift has recorded
 * nothing yet by which one could know it.
 */
export const arrivals = {
  /** Returns when this operator has given his code on this device lately, [] if he hasn't. */
  load: async (operatorCode: string): Promise<Moment[]> =>
    (await loadArrivals()).filter(one => one.operatorKodu === operatorCode),
  /**
   * Stores that this operator has given his code now. Deletes what is older than yesterday. Ignores it if the device
   * can't store.
   */
  async add(operatorKodu: string): Promise<void> {
    const yesterday = addDays(today(), -1);
    const recent = (await loadArrivals()).filter(({ tarih }) => tarih >= yesterday);
    const all = [...recent, { operatorKodu, ...momentOf(currentTime()) }];
    await storage.set(storageName(), toJson(all)).catch(() => {});
  },
};
