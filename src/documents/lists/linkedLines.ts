import { documentKinds, type SifType } from '@/core/documentKinds';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import type { AnyDocumentHeader, DispatchNoteLineRow } from '@/core/records/documents';
import { listArguments } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { resultForLoad } from '@/framework/list/listService';
import type { Condition, ListContext, RequestPart, Row } from '@/framework/list/types';

/** The types of documents in the order in which one is made from the other. */
const DOCUMENT_ORDER: SifType[] = ['TLP', 'TEK', 'SIP', 'TSL', 'IRS', 'FAT'];
/** Matches no row. */
const NONE: Condition[] = [['_key', '=', '0']];

/** Returns the field that links a line to the line of this type that it was made from. */
const sourceLineField = (type: SifType) => `_key_${documentKinds[type].table}_kalemi`;

/** Returns the condition that a field has one of these keys. [] if there are none. */
const keyFilter = (field: string, keys: unknown[]): Condition[] =>
  keys.length ? [[field, 'IN', keys.map(keyText).join(',')]] : [];

/** Returns the keys in a field of these lines, without empty ones. */
const linkedKeys = (lines: Row[], field: string): unknown[] =>
  lines.map(line => keyOf(line[field])).filter(hasKey);

/**
 * Fetches the lines of dispatch notes that meet a condition, 500 at most: most orders become invoices by way of
 * dispatch notes. [] without a condition, or if the user may not see them. Throws `ListNotLoaded` without an answer;
 * the list then lets him try again.
 */
async function fetchDispatchNoteLines(
  condition: Condition[],
  callServer: AppServices['callServer'],
): Promise<DispatchNoteLineRow[]> {
  const [[field, operator, value] = []] = condition;
  if (!field) return [];
  const query = listArguments({ filters: [{ field, operator, value }], limit: 500 });
  return (
    (await resultForLoad<DispatchNoteLineRow[]>(
      callServer(`${documentKinds.IRS.table}_listele_ayrintili`, query),
    )) ?? []
  );
}

/**
 * Returns what restricts a list of lines to those linked with the document that it was opened for: made from its lines,
 * or the ones that its lines were made from. Reads that document from the server. Matches no line if none is linked.
 * {}, so all lines, if the list wasn't opened for a document. Throws `ListNotLoaded` without an answer.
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
  const opened = await resultForLoad<AnyDocumentHeader>(
    callServer(methods.tsifmGetir, { key, sifType: openedFrom, sifTur: parameters.sifTur }),
  );
  const lines = opened?.m_kalemler ?? [];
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
