import { hasKey } from '@/core/keys';
import type { OrderToCompleteLine } from '@/core/records/production';
import type { AppServices } from '@/framework/appServices';
import { selectedEntry, withSelectedKey } from '@/framework/form/optionEntries';
import { fetchMovementsOf } from '@/production/movements/fetchMovements';
import { fetchUnitChoices } from '../units';
import { findCountedLines } from './completionLines';
import type { ReadLine } from './editedLines';

/**
 * Returns the line with units that say how many main units they are. Fetches them if they are missing. Returns the line
 * unchanged if there is no product or no answer.
 */
async function withUnitFactors(line: OrderToCompleteLine, app: AppServices): Promise<OrderToCompleteLine> {
  const name = '_key_scf_stokkart_birimleri_gercek';
  if (!hasKey(line._key_scf_stokkart) || selectedEntry(line[name])?.[2]) return line;
  const units = await fetchUnitChoices(line._key_scf_stokkart, app, line[name]);
  const chosen = selectedEntry(line[name])?.[0] ?? units[0]?.[0];
  return units.length ? { ...line, [name]: withSelectedKey(units, chosen) } : line;
}

/**
 * Returns stored lines as the screen needs them, in the same order. Fetches missing units, and what operators have
 * recorded, by which it knows which quantities were counted. Without an answer it goes on without them. `workOrderKey`:
 * the work order that all lines belong to; undefined for the lines of a production order, which name their own.
 */
export async function fetchLineDetails(
  stored: readonly OrderToCompleteLine[],
  workOrderKey: unknown,
  app: AppServices,
): Promise<ReadLine[]> {
  const lines = await Promise.all(stored.map(line => withUnitFactors(line, app)));
  const works = Map.groupBy(lines, line => workOrderKey ?? line._key_ure_is_emri);
  const counted = await Promise.all(
    [...works].map(async ([work, its]) =>
      findCountedLines(its, (await fetchMovementsOf(app, work, { silent: true })) ?? []),
    ),
  );
  return lines.map(values => ({
    values,
    read: values,
    isPlanned: !counted.some(some => some.has(values)),
  }));
}
