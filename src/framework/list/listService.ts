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

/** What an open list asks of the server. Tests bring their own. */
export const listService = {
  fetchPage: (
    method: string,
    request: ListRequest,
    limit: number,
    offset: number,
    quietly = false,
  ): Promise<CallOutcome<Row[]>> =>
    webservice.call(method, { ...request, limit, offset }, quietly ? SILENT : undefined),

  /** The rows of the same query with this key, wherever they stand; undefined when nobody can say. */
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

  getFields: async (screen_code: string, params: Params = {}) =>
    resultOf(
      await webservice.call<ListFieldGroups>(
        'sis_dinamik_liste_ekran_alanlari_getir',
        { screen_code, params },
        SILENT,
      ),
    ),

  /** A saved filter, or the choice of searched fields: field name to value. */
  getSavedFilter: async (screen_code: string, design_name: string, params: Params = {}) =>
    resultOf(
      await webservice.call<CallArguments>(
        'sis_listeekran_dizayni_getir',
        { screen_code, design_name, params },
        SILENT,
      ),
    ),

  saveListScreenDesign: (screen_code: string, design_name: string, kart: CallArguments, params?: Params) =>
    showWhileSending(webservice.call(methods.dizaynKaydet, { screen_code, design_name, kart, params })),

  deleteListScreenDesign: (screen_code: string, design_name: string, params: Params = {}) =>
    showWhileSending(webservice.call('sis_listeekran_dizayni_sil', { screen_code, design_name, params })),

  getListDesign,

  call: ((method, args) => webservice.call(method, args)) as ServerCall,
};
export type ListService = typeof listService;

/** A few rows for a screen that needs them itself; undefined when they couldn't be read. */
export const fetchRows = async <R extends Row = Row>(
  method: string,
  query?: CallArguments,
): Promise<R[] | undefined> => {
  return rowsOf(await webservice.call<R[]>(method, listArguments(query)));
};

/** At most so many are read to be counted. */
const MAX_COUNTED = 100;
/** How much somebody has done in a record, for the question before it goes; nothing where that can't be read. */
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

/** What a list's `load` was answered: nothing where the user has no right to it. Without any answer it gives up. */
export async function resultForLoad<T>(call: Promise<CallOutcome<T>>): Promise<T | undefined> {
  const answer = await call;
  if (answer.state === 'unknown') throw new ListNotLoaded(translate._('Kayıt okunamadı.'));
  return resultOf(answer);
}

/** What completes a list, such as the name of the card that it belongs to. Whoever may not see it has his rows all the same. */
export const fetchForLoad = <T = Row>(method: string, args: CallArguments): Promise<T | undefined> =>
  resultForLoad(webservice.call<T>(method, args, { silent: true }));
