import { showWhileSending } from '@/core/infoPanel';
import { sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import {
  type CallArguments,
  type CallOutcome,
  listArguments,
  resultOf,
  rowsOf,
  type ServerCall,
  SHORT_TIMEOUT_MS,
  webservice,
} from '@/core/webservice';
import type { ListFieldGroups } from '@/framework/rows/listFields';
import { getListDesign } from '@/framework/rows/storedDesign';
import { type ListRequest, PAGE_SIZE } from './listRequest';
import { ListNotLoaded, type Params, type Row } from './types';

const SILENT = { silent: true, ms: SHORT_TIMEOUT_MS };

/**
 * What an open list asks the server. Tests replace it. What a function reads is undefined without an answer, of which
 * the user isn't told; `fetchPage` tells him, unless `isQuiet`.
 */
export const listService = {
  fetchPage: (
    method: string,
    request: ListRequest,
    limit: number,
    offset: number,
    isQuiet = false,
  ): Promise<CallOutcome<Row[]>> =>
    webservice.call(method, { ...request, limit, offset }, isQuiet ? SILENT : undefined),

  /** Asks for the rows of the same request that have this key. */
  async fetchByKey(
    method: string,
    request: ListRequest,
    _key: unknown,
    ms = SHORT_TIMEOUT_MS,
  ): Promise<Row[] | undefined> {
    const filters = [...request.filters, { field: '_key', operator: '=', value: _key }];
    const args = { ...request, filters, limit: PAGE_SIZE, offset: 0 };
    const found = rowsOf(await webservice.call<Row[]>(method, args, { silent: true, ms }));
    return found?.filter(row => sameKey(row._key, _key));
  },

  /** Asks for the fields by which a list can be sorted and filtered. */
  getFields: async (screen_code: string, params: Params = {}) =>
    resultOf(
      await webservice.call<ListFieldGroups>(
        'sis_dinamik_liste_ekran_alanlari_getir',
        { screen_code, params },
        SILENT,
      ),
    ),

  /** Asks for a saved filter, or for the chosen search fields: a value for each field. */
  getSavedFilter: async (screen_code: string, design_name: string, params: Params = {}) =>
    resultOf(
      await webservice.call<CallArguments>(
        'sis_listeekran_dizayni_getir',
        { screen_code, design_name, params },
        SILENT,
      ),
    ),

  /** Stores a filter, or the chosen search fields, under the name `design_name`. `kart` has a value for each field. */
  saveListScreenDesign: (screen_code: string, design_name: string, kart: CallArguments, params?: Params) =>
    showWhileSending(webservice.call(methods.dizaynKaydet, { screen_code, design_name, kart, params })),

  /** Deletes a saved filter. */
  deleteListScreenDesign: (screen_code: string, design_name: string, params: Params = {}) =>
    showWhileSending(webservice.call('sis_listeekran_dizayni_sil', { screen_code, design_name, params })),

  getListDesign,

  call: ((method, args) => webservice.call(method, args)) as ServerCall,
};
export type ListService = typeof listService;

/** Asks the server for rows, at most as many as `limit` says. Undefined after telling the user that this has failed. */
export const fetchRows = async <R extends Row = Row>(
  method: string,
  query?: CallArguments,
): Promise<R[] | undefined> => {
  return rowsOf(await webservice.call<R[]>(method, listArguments(query)));
};

/** More rows than these aren't counted. */
const MAX_COUNTED = 100;
/**
 * Asks the server how many rows there are, for a question before something is deleted. Returns "Kalem: 3", or "Kalem:
 * 100+" from 100 on. Undefined if there are none, or no answer, of which the user isn't told.
 */
export async function describeRowCount(
  title: string,
  method: string,
  query: CallArguments,
): Promise<string | undefined> {
  const rows = rowsOf(
    await webservice.call<Row[]>(method, listArguments({ ...query, limit: MAX_COUNTED }), SILENT),
  );
  if (!rows?.length) return undefined;
  return `${translate._(title)}: ${rows.length}${rows.length < MAX_COUNTED ? '' : '+'}`;
}

/**
 * For `load`: returns what the call has brought, undefined if the server refused. Throws `ListNotLoaded` without an
 * answer, so that the user can try again.
 */
export async function resultForLoad<T>(call: Promise<CallOutcome<T>>): Promise<T | undefined> {
  const answer = await call;
  if (answer.state === 'unknown') throw new ListNotLoaded(translate._('Kayıt okunamadı.'));
  return resultOf(answer);
}

/**
 * For `load`: asks the server for something besides the rows, such as the record that they belong to. Undefined if the
 * user may not see it. Throws `ListNotLoaded` without an answer.
 */
export const fetchForLoad = <T = Row>(method: string, args: CallArguments): Promise<T | undefined> =>
  resultForLoad(webservice.call<T>(method, args, { silent: true }));
