import { documentKinds, type SifType } from '@/core/documentKinds';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { listArguments } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { resultForLoad } from '@/framework/list/listService';
import type { Condition, ListContext, RequestPart, Row } from '@/framework/list/types';

/** In the order in which one becomes the next. */
const ROAD: SifType[] = ['TLP', 'TEK', 'SIP', 'TSL', 'IRS', 'FAT'];
const NONE: Condition[] = [['_key', '=', '0']];

const linkOf = (type: SifType) => `_key_${documentKinds[type].table}_kalemi`;

const among = (field: string, keys: unknown[]): Condition[] =>
  keys.length ? [[field, 'IN', keys.map(keyText).join(',')]] : [];

const keysIn = (lines: Row[], field: string): unknown[] =>
  lines.map(line => keyOf(line[field])).filter(hasKey);

/** Lines of dispatch notes: by way of them most orders become invoices. */
async function notesWith(condition: Condition[], call: AppServices['callServer']): Promise<Row[]> {
  const [[field, operator, value] = []] = condition;
  if (!field) return [];
  const query = listArguments({ filters: [{ field, operator, value }], limit: 500 });
  return (await resultForLoad<any>(call(`${documentKinds.IRS.table}_listele_ayrintili`, query))) ?? [];
}

/**
 * What a list of lines is restricted to when it was opened for one document: the lines that were made from its own, where that
 * one comes earlier on the road, and those that they came from, where it comes later. A document without such lines has none,
 * not all.
 */
export async function linkedTo(
  own: SifType,
  list: ListContext,
  call: AppServices['callServer'],
): Promise<RequestPart> {
  const { defaultParam: key, parameters } = list.screenParams.props;
  const from: SifType | undefined = parameters?.sifType;
  if (!from || from === own || !hasKey(key) || typeof key === 'object') return {};
  if (from === 'TLP' && own === 'TEK') return { filters: [['_key_scf_talep', '=', key]] };
  const opened = await resultForLoad<any>(
    call(methods.tsifmGetir, { key, sifType: from, sifTur: parameters.sifTur }),
  );
  const lines: Row[] = opened?.m_kalemler ?? [];
  const [note, order] = [linkOf('IRS'), linkOf('SIP')];
  if (ROAD.indexOf(from) < ROAD.indexOf(own)) {
    const made = among(linkOf(from), keysIn(lines, '_key'));
    const notes = from === 'SIP' && own === 'FAT' ? await notesWith(made, call) : [];
    const either = [...made, ...among(note, keysIn(notes, '_key'))];
    if (either.length > 1) return { searchTrees: [{ OR: either.map(condition => ({ AND: [condition] })) }] };
    return { filters: either.length ? either : NONE };
  }
  const notes =
    from === 'FAT' && own === 'SIP' ? await notesWith(among('_key', keysIn(lines, note)), call) : [];
  const origins = among('_key', [...keysIn(lines, linkOf(own)), ...keysIn(notes, order)]);
  return { filters: origins.length ? origins : NONE };
}
