import { type Depo, data, defaultWarehouse, type Sube, warehouseNameWithBranch } from '@/core/data';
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

/** What the letters of a record's state mean. */
export const ACTIVE_TEXTS = { A: 'Aktif', P: 'Pasif' };

/** What the letter behind a price says. */
export const TAX_TEXTS = { D: 'Dahil', H: 'Hariç' };

/** Active, passive or all records; active ones at first. */
export const statusOption = (title = 'Aktif - Pasif', key = 'durum'): ListOption => ({
  key,
  title,
  choices: [
    ['A', 'Aktif'],
    ['P', 'Pasif'],
    [NO_RESTRICTION, 'Hepsi'],
  ],
  initialValue: 'A',
  appliesToTypedCodes: true,
});

export const yesNoChoices = (yes: string, no: string): Choice[] => [
  [yes, 'Evet'],
  [no, 'Hayır'],
];

/** What the server leaves out of its sums, or counts in: sent as a parameter of that name. */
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

/** Nobody's rows are shown to who may see none. */
const filterByKeys =
  (key: string) =>
  (keys: string): RequestPart =>
    keys ? { filters: [[key, keys.includes(',') ? 'IN' : '=', keys]] } : { matchesNothing: true };

/** All of the user's branches, or one of them. */
const createBranchOption = (
  key: string,
  allOfUser: (list: ListContext) => unknown,
  offeredBranches: (list: ListContext) => Sube[],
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

const allBranchesAndNone = () => `${data.yetkiliSubelerJson.value},0`;

interface BranchOptionSettings {
  /** Lets records without a branch in. */
  includesNone?: boolean;
  /** Which of them can be chosen one by one: all, or those whose movements the user may see. */
  selectable?: 'all' | 'movements';
}

export const branchOption = (
  key = '_key_sis_sube',
  { includesNone = false, selectable = 'all' }: BranchOptionSettings = {},
): ListOption =>
  createBranchOption(
    key,
    () => (includesNone ? allBranchesAndNone() : data.yetkiliSubelerJson.value),
    () => (selectable === 'all' ? data.subeler : data.subeListHareket),
  );

/** Functional lists go by the user's branches alone, and show what has none. */
const isFunctional = ({ dialect }: ListContext) => dialect === 'functional';

/** A record's own documents, in a tab, are looked at as a whole: what has no branch or warehouse is among them. */
const withNoneInTab = (keys: string, { tabLabel }: ListContext): string =>
  keys && tabLabel ? `${keys},0` : keys;

/** For slips and documents: the branches whose movements the user may see, or one of them. */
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

/** For `base`: nothing but what moved in the warehouses whose movements the user may see. */
export const inVisibleWarehouses =
  (key = '_key_sis_depo') =>
  (list: ListContext): RequestPart =>
    isFunctional(list)
      ? {}
      : filterByKeys(key)(withNoneInTab(data.depoListHareket.map(row => keyText(row._key)).join(','), list));

/** As choices, with their branch: of those whose quantities, or whose movements, the user may see. */
export const warehouseChoices = (rows: Depo[]): Choice[] =>
  rows.map(row => [keyText(row._key), warehouseNameWithBranch(row)]);

/** What a group of warehouses holds, as far as the user may see it. */
export interface WarehouseGroup {
  key: string;
  name: string;
  visibleKeys: string[];
  /** He may see all that is in it: only then he may read one sum. */
  isFullyVisible: boolean;
}

export async function fetchWarehouseGroups(visibleWarehouses: Depo[]): Promise<WarehouseGroup[]> {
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

/** One warehouse, or a group of them: a choice in one option clears the other. */
export const warehouseOptions = (settings: {
  visibleWarehouses: () => Depo[];
  initialValue?: ValueOrGetter<string | undefined>;
  requestForOne(key: string, list: ListContext): RequestPart;
  requestForGroup(group: Pick<WarehouseGroup, 'key' | 'visibleKeys'>, list: ListContext): RequestPart;
  /** The server adds up what is in a group. */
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
    // The choice carries the group's warehouses, so that nothing has to be read before it can be asked for.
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

/** Another period than the session's: it holds for this list only. */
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

/** Every type ticked restricts nothing. */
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

/** The kinds of documents that can belong to a project, keyed from 1. */
export const documentKindsOption: ListOption = {
  key: 'belgeturu',
  title: 'Fiş Türleri',
  control: 'many',
  choices: DOCUMENT_KINDS.map((name, at): Choice => [at + 1, name]),
  requestPart: (kinds: unknown[]) =>
    kinds?.length ? { params: { __whereOR: kinds.map(kind => ['belgeturu', '=', kind]) } } : {},
};
