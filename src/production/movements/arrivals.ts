/*
 * Keeps a log in the device's storage of which operator code was given when, one list per
 * `uye_kodu` and `firma_kodu`. `note` appends to the list and `of` filters it by code.
 */
import { data } from '@/core/data';
import { addDays, currentTime, today } from '@/core/days';
import { parseStored, toJson } from '@/core/json';
import { storage } from '@/platform/storage';
import { type Moment, momentOf } from './beginning';

interface Arrival extends Moment {
  operatorKodu: string;
}

const place = () => `production/arrivals/${data.uye_kodu}/${data.firma_kodu}`;
const read = async (): Promise<Arrival[]> => parseStored(await storage.get(place())) ?? [];

/** When operators have given their codes at this device: whoever comes to his shift has recorded nothing yet. */
export const arrivals = {
  of: async (code: string): Promise<Moment[]> => (await read()).filter(one => one.operatorKodu === code),
  async note(operatorKodu: string): Promise<void> {
    const yesterday = addDays(today(), -1);
    // Yesterday's entries stay because a shift can run past midnight. Older ones go with each new
    // note, which keeps the list short.
    const recent = (await read()).filter(({ tarih }) => tarih >= yesterday);
    const all = [...recent, { operatorKodu, ...momentOf(currentTime()) }];
    await storage.set(place(), toJson(all)).catch(() => {});
  },
};
