import { data } from '@/core/data';
import { addDays, currentTime, today } from '@/core/days';
import { parseStored, toJson } from '@/core/json';
import { storage } from '@/platform/storage';
import { type Moment, momentOf } from './workTimes';

interface Arrival extends Moment {
  operatorKodu: string;
}

const storageName = () => `production/arrivals/${data.uye_kodu}/${data.firma_kodu}`;
const loadArrivals = async (): Promise<Arrival[]> => parseStored(await storage.get(storageName())) ?? [];

/** When operators have given their codes at this device: whoever comes to his shift has recorded nothing yet. */
export const arrivals = {
  load: async (operatorCode: string): Promise<Moment[]> =>
    (await loadArrivals()).filter(one => one.operatorKodu === operatorCode),
  async add(operatorKodu: string): Promise<void> {
    const yesterday = addDays(today(), -1);
    const recent = (await loadArrivals()).filter(({ tarih }) => tarih >= yesterday);
    const all = [...recent, { operatorKodu, ...momentOf(currentTime()) }];
    await storage.set(storageName(), toJson(all)).catch(() => {});
  },
};
