import { type Depo, data, defaultWarehouse, type Sube, warehouseNameWithBranch } from '@/core/data';
import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { readRows } from '@/framework/list/service';
import {
  type Choice,
  type ListContext,
  type ListOption,
  NO_RESTRICTION,
  type PerOpening,
  type RequestPart,
} from './types';

/** What the letters of a record's state mean. */
export const ACTIVE = { A: 'Aktif', P: 'Pasif' };

/** What the letter behind a price says. */
export const TAX = { D: 'Dahil', H: 'Hariç' };

/** Active, passive or all records; active ones at first. */
export const status = (title = 'Aktif - Pasif', key = 'durum'): ListOption => ({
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

export const YES_NO = (yes: string, no: string): Choice[] => [
  [yes, 'Evet'],
  [no, 'Hayır'],
];

/** What the server leaves out of its sums, or counts in: sent as a parameter of that name. */
export const yesNo = (key: string, title: string, initialValue?: ListOption['initialValue']): ListOption => ({
  key,
  title,
  choices: YES_NO('True', 'False'),
  initialValue,
  requestPart: value => (value ? { params: { [key]: value } } : {}),
});

/** Nobody's rows are shown to who may see none. */
const within =
  (key: string) =>
  (keys: string): RequestPart =>
    keys ? { filters: [[key, keys.includes(',') ? 'IN' : '=', keys]] } : { matchesNothing: true };

/** All of the user's branches, or one of them. */
const branchOption = (
  key: string,
  own: (list: ListContext) => unknown,
  offered: (list: ListContext) => Sube[],
  requestPart?: ListOption['requestPart'],
): ListOption => ({
  key,
  title: 'Şube',
  limitsAccess: true,
  appliesToTypedCodes: true,
  choices: list => [
    [own(list), 'Yetkili Olduğum Şubeler'],
    ...offered(list).map((row): Choice => [keyText(row._key), row.subeadi]),
  ],
  initialValue: own,
  requestPart,
});

const allBranches = () => `${data.yetkiliSubelerJson.value},0`;

interface BranchChoice {
  /** Lets records without a branch in. */
  none?: boolean;
  /** Which of them can be chosen one by one: all, or those whose movements the user may see. */
  offered?: 'all' | 'movements';
}

export const branches = (
  key = '_key_sis_sube',
  { none = false, offered = 'all' }: BranchChoice = {},
): ListOption =>
  branchOption(
    key,
    () => (none ? allBranches() : data.yetkiliSubelerJson.value),
    () => (offered === 'all' ? data.subeler : data.subeListHareket),
  );

/** Functional lists go by the user's branches alone, and show what has none. */
const isFunctional = ({ dialect }: ListContext) => dialect === 'functional';

/** A record's own documents, in a tab, are looked at as a whole: what has no branch or warehouse is among them. */
const withNone = (keys: string, { tabLabel }: ListContext): string => (keys && tabLabel ? `${keys},0` : keys);

/** For slips and documents: the branches whose movements the user may see, or one of them. */
export const movementBranches = (key = '_key_sis_sube'): ListOption =>
  branchOption(
    key,
    list =>
      isFunctional(list) ? allBranches() : withNone(String(data.yetkiliSubelerHareketJson.value), list),
    list => (isFunctional(list) ? data.subeler : data.subeListHareket),
    within(key),
  );

/** For `base`: nothing but what moved in the warehouses whose movements the user may see. */
export const movementWarehouses =
  (key = '_key_sis_depo') =>
  (list: ListContext): RequestPart =>
    isFunctional(list)
      ? {}
      : within(key)(withNone(data.depoListHareket.map(row => keyText(row._key)).join(','), list));

/** As choices, with their branch: of those whose quantities, or whose movements, the user may see. */
export const warehouseChoices = (rows: Depo[]): Choice[] =>
  rows.map(row => [keyText(row._key), warehouseNameWithBranch(row)]);

/** What a group of warehouses holds, as far as the user may see it. */
export interface WarehouseGroup {
  key: string;
  name: string;
  warehouses: string[];
  /** He may see all that is in it: only then he may read one sum. */
  isWhole: boolean;
}

export async function warehouseGroups(seen: Depo[]): Promise<WarehouseGroup[]> {
  const params = { __depoDetay: true, combo: true };
  const rows = await readRows('sis_depo_grubu_listele', {
    filters: [],
    sorts: [],
    params,
    limit: 50,
    offset: 0,
  });
  return (rows ?? []).map(row => {
    const inside = String(row.depolar ?? '')
      .split(',')
      .filter(Boolean);
    const keys = seen.map(one => keyText(one._key)).filter(key => inside.includes(key));
    const isWhole = inside.every(key => keys.includes(key));
    return { key: keyText(row._key), name: row.filtreadi, warehouses: keys, isWhole };
  });
}

/** One warehouse, or a group of them: a choice in one option clears the other. */
export const warehouses = (p: {
  seen: () => Depo[];
  start?: PerOpening<string | undefined>;
  one(key: string, list: ListContext): RequestPart;
  group(group: Pick<WarehouseGroup, 'key' | 'warehouses'>, list: ListContext): RequestPart;
  /** The server adds up what is in a group. */
  sums?: true;
}): [ListOption, ListOption] => [
  {
    key: 'depo',
    title: 'Depo',
    excludes: 'depogrubu',
    choices: () => warehouseChoices(p.seen()),
    initialValue: p.start ?? (() => keyText(defaultWarehouse(p.seen())?._key)),
    requestPart: (value, list) => (value ? p.one(String(value), list) : {}),
  },
  {
    key: 'depogrubu',
    title: 'Depo Grubu',
    excludes: 'depo',
    // The choice carries the group's warehouses, so that nothing has to be read before it can be asked for.
    readChoices: async () => {
      const groups = (await warehouseGroups(p.seen())).filter(one => one.isWhole || !p.sums);
      const choices = groups.map((one): Choice => [`${one.key}:${one.warehouses}`, one.name]);
      return choices.length ? choices : [['', 'Depo Grubu Yok']];
    },
    requestPart(value, list) {
      if (!value) return {};
      const [key = '', keys = ''] = String(value).split(':');
      return keys ? p.group({ key, warehouses: keys.split(',') }, list) : { matchesNothing: true };
    },
  },
];

/** Another period than the session's: it holds for this list only. */
export const period: ListOption = {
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
export const upperOperations: ListOption = {
  key: 'ustIslemTuruKeys',
  title: 'Üst İşlem Türü',
  control: 'many',
  readChoices: async () => {
    const rows = await readRows(methods.ustIslem, {
      filters: [{ field: 'durum', operator: '=', value: 'A' }],
      limit: 0,
      offset: 0,
    });
    const types = (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
    return types.length ? [...types, ['0', 'Tanımlanmamış']] : [];
  },
  requestPart: (keys: unknown[]) => (keys?.length ? { params: { ustIslemTuruKeys: keys } } : {}),
};

const RELATED = [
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
export const slipKinds: ListOption = {
  key: 'belgeturu',
  title: 'Fiş Türleri',
  control: 'many',
  choices: RELATED.map((name, at): Choice => [at + 1, name]),
  requestPart: (kinds: unknown[]) =>
    kinds?.length ? { params: { __whereOR: kinds.map(kind => ['belgeturu', '=', kind]) } } : {},
};
