import { documentKinds, type SifType } from '@/core/documentKinds';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { listArguments } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { resultForLoad } from '@/framework/list/listService';
import type { Condition, ListContext, RequestPart, Row } from '@/framework/list/types';

/** In the order in which one becomes the next. */
const DOCUMENT_ORDER: SifType[] = ['TLP', 'TEK', 'SIP', 'TSL', 'IRS', 'FAT'];
const NONE: Condition[] = [['_key', '=', '0']];

const sourceLineField = (type: SifType) => `_key_${documentKinds[type].table}_kalemi`;

const keyFilter = (field: string, keys: unknown[]): Condition[] =>
  keys.length ? [[field, 'IN', keys.map(keyText).join(',')]] : [];

const linkedKeys = (lines: Row[], field: string): unknown[] =>
  lines.map(line => keyOf(line[field])).filter(hasKey);

/** Lines of dispatch notes: by way of them most orders become invoices. */
async function fetchDispatchNoteLines(
  condition: Condition[],
  callServer: AppServices['callServer'],
): Promise<Row[]> {
  const [[field, operator, value] = []] = condition;
  if (!field) return [];
  const query = listArguments({ filters: [{ field, operator, value }], limit: 500 });
  return (await resultForLoad<any>(callServer(`${documentKinds.IRS.table}_listele_ayrintili`, query))) ?? [];
}

/**
 * What a list of lines is restricted to when it was opened for one document: the lines that were made from its own, where that
 * one comes earlier on the road, and those that they came from, where it comes later. A document without such lines has none,
 * not all.
 */
export async function fetchLinkedLinesFilter(
  listedType: SifType,
  list: ListContext,
  callServer: AppServices['callServer'],
): Promise<RequestPart> {
  const { defaultParam: key, parameters } = list.screenParams.props;
  const openedFrom: SifType | undefined = parameters?.sifType;
  if (!openedFrom || openedFrom === listedType || !hasKey(key) || typeof key === 'object') return {};
  if (openedFrom === 'TLP' && listedType === 'TEK') return { filters: [['_key_scf_talep', '=', key]] };
  const opened = await resultForLoad<any>(
    callServer(methods.tsifmGetir, { key, sifType: openedFrom, sifTur: parameters.sifTur }),
  );
  const lines: Row[] = opened?.m_kalemler ?? [];
  const [note, order] = [sourceLineField('IRS'), sourceLineField('SIP')];
  if (DOCUMENT_ORDER.indexOf(openedFrom) < DOCUMENT_ORDER.indexOf(listedType)) {
    const made = keyFilter(sourceLineField(openedFrom), linkedKeys(lines, '_key'));
    const notes =
      openedFrom === 'SIP' && listedType === 'FAT' ? await fetchDispatchNoteLines(made, callServer) : [];
    const either = [...made, ...keyFilter(note, linkedKeys(notes, '_key'))];
    if (either.length > 1) return { searchTrees: [{ OR: either.map(condition => ({ AND: [condition] })) }] };
    return { filters: either.length ? either : NONE };
  }
  const notes =
    openedFrom === 'FAT' && listedType === 'SIP'
      ? await fetchDispatchNoteLines(keyFilter('_key', linkedKeys(lines, note)), callServer)
      : [];
  const origins = keyFilter('_key', [
    ...linkedKeys(lines, sourceLineField(listedType)),
    ...linkedKeys(notes, order),
  ]);
  return { filters: origins.length ? origins : NONE };
}
