/*
 * Builds the request bodies for a list's server calls and sends them through `webservice`. The
 * methods differ in how a failure reaches the caller. `page`, `send` and `deleteListScreenDesign`
 * hand on the whole outcome, while those that go through `result` reduce it to the data or null.
 * `read` goes one step further and turns that null into an `Unread` exception.
 */
import { WebServiceBody } from '@/core/bodies';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import { isCode, type Outcome, webservice } from '@/core/webservice';
import type { ListFieldGroups } from '../rows/fields';
import { getListDesign } from '../rows/stored';
import type { ListRequest } from './request';
import { type Params, type Row, Unread } from './types';

type Values = Record<string, unknown>;

/**
 * Null stands for a call that wasn't done as well as for a reply without a result, so callers
 * can't tell the two apart.
 */
async function result<T>(module: string, method: string, args: Values, silent = false): Promise<T | null> {
  const answer = await webservice.call<T>(WebServiceBody.body(method, args), module, { silent });
  return answer.state === 'done' ? (answer.reply.result ?? null) : null;
}

/** The calls of a list, for the engine and for screens that read a few rows themselves. */
export const listService = {
  // `limit` and `offset` are spread in last, so they win over fields of the same name in
  // `request`.
  page: (
    module: string,
    method: string,
    request: ListRequest,
    limit: number,
    offset: number,
  ): Promise<Outcome<Row[]>> =>
    webservice.call(WebServiceBody.body(method, { ...request, limit, offset }), module),

  // Without a `limit` it asks for 25 rows, so a caller that needs more has to pass one or go on
  // with `offset`.
  getListData: <T = Row>(
    module: string,
    method: string,
    filters: unknown = '',
    sorts: unknown = '',
    params: unknown = '',
    limit = 25,
    offset = 0,
  ) => result<T[]>(module, method, { filters, sorts, params, limit, offset }),

  getFields: (screen_code: string, params: Params = {}) =>
    result<ListFieldGroups>('sis', 'sis_dinamik_liste_ekran_alanlari_getir', { screen_code, params }, true),

  getDataWithParam: <T = any>(module: string, method: string, params: unknown = '') =>
    result<T>(module, method, { params }),

  saveDataWithParam: (module: string, method: string, params: unknown = '') =>
    webservice._getir(WebServiceBody.body(method, { params }), module),

  /** The record that a list belongs to. Without it the list would show everybody's rows, so `load` gives up. */
  async read<T = Row>(method: string, key: unknown, module = method.slice(0, 3)): Promise<T> {
    // By default the module is the method's first three characters: `sis_abc` goes to `sis`. Pass
    // `module` where they differ.
    const record = await result<T>(module, method, { key });
    if (!record) throw new Unread(translate._('Kayıt okunamadı.'));
    return record;
  },

  send: (module: string, method: string, args: Params) =>
    webservice.call(WebServiceBody.body(method, args), module),

  /** A saved filter, or the choice of searched fields: field name to value. */
  getSavedFilter: (screen_code: string, design_name: string, params: Params = {}) =>
    result<Values>('sis', 'sis_listeekran_dizayni_getir', { screen_code, design_name, params }, true),

  // Gives true only for code 200; with another code the caller gets false and not the server's
  // reason.
  saveListScreenDesign: async (
    screen_code: string,
    design_name: string,
    kart: Values,
    params?: Params,
  ): Promise<boolean> =>
    isCode(
      await webservice._getir(
        WebServiceBody.body(methods.dizaynKaydet, { screen_code, design_name, kart, params }),
        'sis',
      ),
      200,
    ),

  deleteListScreenDesign: (screen_code: string, design_name: string, params?: Params) =>
    webservice.call(WebServiceBody.deleteListeEkranDizayni(screen_code, design_name, params), 'sis'),

  getListDesign,

  // Passes 0 explicitly, as the default limit of 25 would apply otherwise.
  getUstIslemListesi: (filters: unknown = '') =>
    listService.getListData('sis', methods.ustIslem, filters, '', '', 0),
};
export type ListService = typeof listService;
