import { WebServiceBody } from '@/core/bodies';
import type { Key } from '@/core/keys';
import { webservice } from '@/core/webservice';
import { pickers, type Selection } from './selection';

export interface Room {
  _key: Key;
  odano: string;
  odatipi?: string;
  bosdolu?: string;
  odadurum?: string;
  misafiradisoyadi?: string;
  kisisayisi?: unknown;
  cocuksayisi?: unknown;
  bebeksayisi?: unknown;
  geceleme?: unknown;
  gelistarihi?: string;
  ayrilistarihi?: string;
  odakonum?: string;
  otelblok?: string;
  odamanzara?: string;
}

const whole = { sorts: [], params: {}, limit: 500, offset: 0 };

export async function readRooms(selection: Selection): Promise<Room[] | undefined> {
  const filters = selection.map(([field, value]) => ({ field, operator: '=' as const, value }));
  const body = WebServiceBody.getDataList('ote_hk_oda_listele', { ...whole, filters });
  const answer = await webservice.call<Room[]>(body, 'ote');
  return answer.state === 'done' ? (answer.reply.result ?? []) : undefined;
}

/** What each picker offers, by its field. One that can't be read offers nothing. */
export async function readChoices(): Promise<Record<string, string[]>> {
  const lists = await Promise.all(
    pickers.map(async ({ field, from }): Promise<[string, string[]]> => {
      if (!from) return [field, []];
      const body = WebServiceBody.getDataList(from[0], { ...whole, filters: [] });
      const answer = await webservice.call<Record<string, string>[]>(body, 'ote', { silent: true });
      const rows = answer.state === 'done' ? (answer.reply.result ?? []) : [];
      return [field, rows.map(row => row[from[1]] ?? '').filter(Boolean)];
    }),
  );
  return Object.fromEntries(lists);
}
