import type { Key } from '@/core/keys';
import { rowsOf } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { ALL } from '../house/house';
import type { TableLine } from '../house/types';

/** What stands on a table and isn't paid yet, of everybody or of one person. Undefined: nobody answered. */
export async function readTable(io: Io, table: Key, person = 0): Promise<TableLine[] | undefined> {
  const where = [
    ['_key_rst_masa', '=', table],
    ['durum', '=', 'A'],
    ['odemealindi', '=', 'H'],
    ...(person ? [['kisino', '=', String(person)]] : []),
  ];
  const query = { ...ALL, params: { __where: where } };
  return rowsOf(await io.call('rst_masa_siparis_listele', query, { ms: 20_000 }));
}
