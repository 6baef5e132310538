import {
  data,
  defaultWarehouse,
  type UserBranch,
  type UserWarehouse,
  warehouseNameWithBranch,
} from '@/core/data';
import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { fetchRows } from '@/framework/list/listService';
import {
  type Choice,
  type ListContext,
  type ListOption,
  NO_RESTRICTION,
  type RequestPart,
  type ValueOrGetter,
} from './types';

/** For `valueTexts` of `durum`: the state of a record. */
export const ACTIVE_TEXTS = { A: 'Aktif', P: 'Pasif' };

/** For `valueTexts`: whether a price includes tax. */
export const TAX_TEXTS = { D: 'Dahil', H: 'Hariç' };

/**
 * Returns the option for active, passive or all records. Lists begin with the active ones, and codes typed in forms
 * always find only these.
 */
export const statusOption = (title = 'Aktif - Pasif'): ListOption => ({
  key: 'durum',
  title,
  choices: [
    ['A', 'Aktif'],
    ['P', 'Pasif'],
    [NO_RESTRICTION, 'Hepsi'],
  ],
  initialValue: 'A',
  appliesToTypedCodes: true,
});

/** Returns the choices yes and no, with these values. */
export const yesNoChoices = (yes: string, no: string): Choice[] => [
  [yes, 'Evet'],
  [no, 'Hayır'],
];

/**
 * Returns an option with the choices yes and no, which the server gets as the parameter `key`: "True" or "False".
 * Without a choice, as at first if there is no `initialValue`, it gets nothing.
 */
export const yesNoOption = (
  key: string,
  title: string,
  initialValue?: ListOption['initialValue'],
): ListOption => ({
  key,
  title,
  choices: yesNoChoices('True', 'False'),
  initialValue,
  requestPart: value => (value ? { params: { [key]: value } } : {}),
});

/**
 * Returns a function that turns keys, separated by commas, into a condition on the field. Without keys no row matches:
 * the user may see none.
 */
const filterByKeys =
  (key: string) =>
  (keys: string): RequestPart =>
    keys ? { filters: [[key, keys.includes(',') ? 'IN' : '=', keys]] } : { matchesNothing: true };

/**
 * Returns an option for one of the `offeredBranches`, or for all that the user may see, which is chosen at first.
 * `allOfUser` returns the value of that choice: their keys, separated by commas.
 */
const createBranchOption = (
  key: string,
  allOfUser: (list: ListContext) => unknown,
  offeredBranches: (list: ListContext) => UserBranch[],
  requestPart?: ListOption['requestPart'],
): ListOption => ({
  key,
  title: 'Şube',
  limitsAccess: true,
  appliesToTypedCodes: true,
  choices: list => [
    [allOfUser(list), 'Yetkili Olduğum Şubeler'],
    ...offeredBranches(list).map((row): Choice => [keyText(row._key), row.subeadi]),
  ],
  initialValue: allOfUser,
  requestPart,
});

/** Returns the keys of the user's branches, and 0 for records without a branch. */
const allBranchesAndNone = () => `${data.yetkiliSubelerJson.value},0`;

interface BranchOptionSettings {
  /** Also lists records without a branch. */
  includesNone?: boolean;
  /** Which branches can be chosen one by one: all of the user's, or those whose movements he may see. */
  selectable?: 'all' | 'movements';
}

/** Returns the option for one or all of the user's branches. Records of other branches are never listed. */
export const branchOption = (
  key = '_key_sis_sube',
  { includesNone = false, selectable = 'all' }: BranchOptionSettings = {},
): ListOption =>
  createBranchOption(
    key,
    () => (includesNone ? allBranchesAndNone() : data.yetkiliSubelerJson.value),
    () => (selectable === 'all' ? data.subeler : data.subeListHareket),
  );

/**
 * Returns whether the list is a functional one. These go by the user's branches alone, and list records without a
 * branch.
 */
const isFunctional = ({ dialect }: ListContext) => dialect === 'functional';

/**
 * Adds 0, for records without a branch or warehouse, if the list is a tab: there all documents of one record are shown.
 */
const withNoneInTab = (keys: string, { tabLabel }: ListContext): string =>
  keys && tabLabel ? `${keys},0` : keys;

/**
 * Returns the option for lists of slips and documents: one of the branches whose movements the user may see, or all of
 * them, which is chosen at first. If he may see none, the list stays empty.
 */
export const movementBranchOption = (key = '_key_sis_sube'): ListOption =>
  createBranchOption(
    key,
    list =>
      isFunctional(list)
        ? allBranchesAndNone()
        : withNoneInTab(String(data.yetkiliSubelerHareketJson.value), list),
    list => (isFunctional(list) ? data.subeler : data.subeListHareket),
    filterByKeys(key),
  );

/**
 * Returns a `baseRequest` that lists only movements of warehouses whose movements the user may see. Functional lists
 * aren't restricted.
 */
export const inVisibleWarehouses =
  (key = '_key_sis_depo') =>
  (list: ListContext): RequestPart =>
    isFunctional(list)
      ? {}
      : filterByKeys(key)(withNoneInTab(data.depoListHareket.map(row => keyText(row._key)).join(','), list));

/** Returns the warehouses as choices, named with their branches. */
export const warehouseChoices = (rows: UserWarehouse[]): Choice[] =>
  rows.map(row => [keyText(row._key), warehouseNameWithBranch(row)]);

export interface WarehouseGroup {
  key: string;
  name: string;
  /** Keys of the warehouses in the group that the user may see. */
  visibleKeys: string[];
  /** True if the user may see all warehouses of the group. Only then may he see sums over it. */
  isFullyVisible: boolean;
}

/**
 * Asks the server for the groups of warehouses, also those without any of the `visibleWarehouses`. `[]` if there are
 * none, or after telling the user that they couldn't be read.
 */
export async function fetchWarehouseGroups(visibleWarehouses: UserWarehouse[]): Promise<WarehouseGroup[]> {
  const params = { __depoDetay: true, combo: true };
  const rows = await fetchRows('sis_depo_grubu_listele', {
    filters: [],
    sorts: [],
    params,
    limit: 50,
    offset: 0,
  });
  return (rows ?? []).map(row => {
    const groupKeys = String(row.depolar ?? '')
      .split(',')
      .filter(Boolean);
    const keys = visibleWarehouses.map(one => keyText(one._key)).filter(key => groupKeys.includes(key));
    const isFullyVisible = groupKeys.every(key => keys.includes(key));
    return { key: keyText(row._key), name: row.filtreadi, visibleKeys: keys, isFullyVisible };
  });
}

/**
 * Returns two options, for one warehouse and for a group of them. Choosing in one clears the other. At first the user's
 * default warehouse is chosen, unless `initialValue` says otherwise. A group in which he may see no warehouse matches
 * no row.
 */
export const warehouseOptions = (settings: {
  visibleWarehouses: () => UserWarehouse[];
  initialValue?: ValueOrGetter<string | undefined>;
  requestForOne(key: string, list: ListContext): RequestPart;
  requestForGroup(group: Pick<WarehouseGroup, 'key' | 'visibleKeys'>, list: ListContext): RequestPart;
  /** Offers only groups that the user may see completely, because the server adds up what they hold. */
  needsFullGroups?: true;
}): [ListOption, ListOption] => [
  {
    key: 'depo',
    title: 'Depo',
    clearsOption: 'depogrubu',
    choices: () => warehouseChoices(settings.visibleWarehouses()),
    initialValue:
      settings.initialValue ?? (() => keyText(defaultWarehouse(settings.visibleWarehouses())?._key)),
    requestPart: (value, list) => (value ? settings.requestForOne(String(value), list) : {}),
  },
  {
    key: 'depogrubu',
    title: 'Depo Grubu',
    clearsOption: 'depo',
    // The value has the keys of the group's warehouses, so that they needn't be fetched for the request.
    fetchChoices: async () => {
      const groups = (await fetchWarehouseGroups(settings.visibleWarehouses())).filter(
        one => one.isFullyVisible || !settings.needsFullGroups,
      );
      const choices = groups.map((one): Choice => [`${one.key}:${one.visibleKeys}`, one.name]);
      return choices.length ? choices : [['', 'Depo Grubu Yok']];
    },
    requestPart(value, list) {
      if (!value) return {};
      const [key = '', keys = ''] = String(value).split(':');
      return keys
        ? settings.requestForGroup({ key, visibleKeys: keys.split(',') }, list)
        : { matchesNothing: true };
    },
  },
];

/** Lets the user choose another fiscal period, or all of them, for this list only. */
export const fiscalPeriodOption: ListOption = {
  key: 'donem',
  title: 'Dönem',
  choices: () => [
    [0, 'Tüm Dönemler'],
    ...data.donemler.map((one): Choice => {
      const days = [one.baslangictarihi, one.bitistarihi].map(formatDay).join('/');
      return [one.donemkodu, `[${one.donemkodu}] ${days}${isYes(one.ontanimli) ? ' *' : ''}`];
    }),
  ],
  initialValue: () => Number(data.donem_kodu),
  requestPart: value => ({ fiscalPeriod: Number(value) || 'all' }),
};

/**
 * Lets the user choose types of upper operations, which are read from the server. Without a choice rows of all types
 * are listed.
 */
export const upperOperationsOption: ListOption = {
  key: 'ustIslemTuruKeys',
  title: 'Üst İşlem Türü',
  control: 'many',
  fetchChoices: async () => {
    const rows = await fetchRows(methods.ustIslem, {
      filters: [{ field: 'durum', operator: '=', value: 'A' }],
      limit: 0,
      offset: 0,
    });
    const types = (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
    return types.length ? [...types, ['0', 'Tanımlanmamış']] : [];
  },
  requestPart: (keys: unknown[]) => (keys?.length ? { params: { ustIslemTuruKeys: keys } } : {}),
};

/** The kinds of documents that can belong to a project, in the order of the server's numbers, which begin with 1. */
const DOCUMENT_KINDS = [
  'Teklif',
  'Sipariş',
  'İrsaliye',
  'Fatura',
  'Malzeme Fişi',
  'Talep',
  'Cari Hesap Fişi',
  'Kasa Fişi',
  'Banka Fişi',
  'Çek-Senet Bordrosu',
  'Servis Formu',
  'Personel Puantaj',
  'Demirbaş Amortisman',
  'Fırsat',
  'Görev',
  'Görüşme Notu',
  'Rezervasyon Fişi',
];

/** Lets the user choose kinds of documents, for lists of what belongs to a project. */
export const documentKindsOption: ListOption = {
  key: 'belgeturu',
  title: 'Fiş Türleri',
  control: 'many',
  choices: DOCUMENT_KINDS.map((name, at): Choice => [at + 1, name]),
  requestPart: (kinds: unknown[]) =>
    kinds?.length ? { params: { __whereOR: kinds.map(kind => ['belgeturu', '=', kind]) } } : {},
};
