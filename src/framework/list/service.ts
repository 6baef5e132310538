import { WebServiceBody } from '@/core/bodies';
import type { Key } from '@/core/keys';
import { methods } from '@/core/methods';
import { isCode, type Outcome, webservice } from '@/core/webservice';
import type { ListFieldGroups } from '../rows/fields';
import { getListDesign } from '../rows/stored';
import type { ListRequest } from './request';
import type { Params, Row } from './types';

type Values = Record<string, unknown>;

async function result<T>(module: string, method: string, args: Values, silent = false): Promise<T | null> {
  const answer = await webservice.call<T>(WebServiceBody.body(method, args), module, { silent });
  return answer.state === 'done' ? (answer.reply.result ?? null) : null;
}

/** The calls of a list, for the engine and for screens that read a few rows themselves. */
export const listService = {
  page: (
    module: string,
    method: string,
    request: ListRequest,
    limit: number,
    offset: number,
  ): Promise<Outcome<Row[]>> =>
    webservice.call(WebServiceBody.body(method, { ...request, limit, offset }), module),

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

  deleteWithKey: (module: string, method: string, key: Key, params: unknown = '') =>
    webservice.call(WebServiceBody.dataDeleteWithKey(key, method, params), module),

  /** A saved filter, or the choice of searched fields: field name to value. */
  getSavedFilter: (screen_code: string, design_name: string) =>
    result<Values>('sis', 'sis_listeekran_dizayni_getir', { screen_code, design_name, params: {} }, true),

  saveListScreenDesign: async (screen_code: string, design_name: string, kart: Values): Promise<boolean> =>
    isCode(
      await webservice._getir(
        WebServiceBody.body(methods.dizaynKaydet, { screen_code, design_name, kart }),
        'sis',
      ),
      200,
    ),

  deleteListScreenDesign: (screen_code: string, design_name: string) =>
    webservice.call(WebServiceBody.deleteListeEkranDizayni(screen_code, design_name), 'sis'),

  getListDesign,

  getUstIslemListesi: (filters: unknown = '') =>
    listService.getListData('sis', methods.ustIslem, filters, '', '', 0),
};
export type ListService = typeof listService;
