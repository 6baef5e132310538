import { type Depo, data, fullName, ownWarehouse, type Sube } from '@/core/data';
import { showDay } from '@/core/days';
import { isSet } from '@/core/flags';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { readRows } from '@/framework/list/service';
import { ALL, type Choice, type Ctx, type From, type Option, type Part } from './types';

/** What the letters of a record's state mean. */
export const ACTIVE = { A: 'Aktif', P: 'Pasif' };

/** What the letter behind a price says. */
export const TAX = { D: 'Dahil', H: 'Hariç' };

/** Active, passive or all records; active ones at first. */
export const status = (title = 'Aktif - Pasif', key = 'durum'): Option => ({
  key,
  title,
  choices: [
    ['A', 'Aktif'],
    ['P', 'Pasif'],
    [ALL, 'Hepsi'],
  ],
  start: 'A',
  offers: true,
});

export const YES_NO = (yes: string, no: string): Choice[] => [
  [yes, 'Evet'],
  [no, 'Hayır'],
];

/** What the server leaves out of its sums, or counts in: sent as a parameter of that name. */
export const yesNo = (key: string, title: string, start?: Option['start']): Option => ({
  key,
  title,
  choices: YES_NO('True', 'False'),
  start,
  part: value => (value ? { params: { [key]: value } } : {}),
});

/** Nobody's rows are shown to who may see none. */
const within =
  (key: string) =>
  (keys: string): Part =>
    keys ? { filters: [[key, keys.includes(',') ? 'IN' : '=', keys]] } : { none: true };

/** All of the user's branches, or one of them. */
const branchOption = (
  key: string,
  own: (c: Ctx) => unknown,
  offered: (c: Ctx) => Sube[],
  part?: Option['part'],
): Option => ({
  key,
  title: 'Şube',
  scope: true,
  offers: true,
  choices: c => [
    [own(c), 'Yetkili Olduğum Şubeler'],
    ...offered(c).map((row): Choice => [keyText(row._key), row.subeadi]),
  ],
  start: own,
  part,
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
): Option =>
  branchOption(
    key,
    () => (none ? allBranches() : data.yetkiliSubelerJson.value),
    () => (offered === 'all' ? data.subeler : data.subeListHareket),
  );

/** Functional lists go by the user's branches alone, and show what has none. */
const isFunctional = ({ dialect }: Ctx) => dialect === 'functional';

/** A record's own documents, in a tab, are looked at as a whole: what has no branch or warehouse is among them. */
const withNone = (keys: string, { tab }: Ctx): string => (keys && tab ? `${keys},0` : keys);

/** For slips and documents: the branches whose movements the user may see, or one of them. */
export const movementBranches = (key = '_key_sis_sube'): Option =>
  branchOption(
    key,
    c => (isFunctional(c) ? allBranches() : withNone(String(data.yetkiliSubelerHareketJson.value), c)),
    c => (isFunctional(c) ? data.subeler : data.subeListHareket),
    within(key),
  );

/** For `base`: nothing but what moved in the warehouses whose movements the user may see. */
export const movementWarehouses =
  (key = '_key_sis_depo') =>
  (c: Ctx): Part =>
    isFunctional(c)
      ? {}
      : within(key)(withNone(data.depoListHareket.map(row => keyText(row._key)).join(','), c));

/** As choices, with their branch: of those whose quantities, or whose movements, the user may see. */
export const warehouseChoices = (rows: Depo[]): Choice[] =>
  rows.map(row => [keyText(row._key), fullName(row)]);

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
  start?: From<string | undefined>;
  one(key: string, c: Ctx): Part;
  group(group: Pick<WarehouseGroup, 'key' | 'warehouses'>, c: Ctx): Part;
  /** The server adds up what is in a group. */
  sums?: true;
}): [Option, Option] => [
  {
    key: 'depo',
    title: 'Depo',
    or: 'depogrubu',
    choices: () => warehouseChoices(p.seen()),
    start: p.start ?? (() => keyText(ownWarehouse(p.seen())?._key)),
    part: (value, c) => (value ? p.one(String(value), c) : {}),
  },
  {
    key: 'depogrubu',
    title: 'Depo Grubu',
    or: 'depo',
    // The choice carries the group's warehouses, so that nothing has to be read before it can be asked for.
    read: async () => {
      const groups = (await warehouseGroups(p.seen())).filter(one => one.isWhole || !p.sums);
      const choices = groups.map((one): Choice => [`${one.key}:${one.warehouses}`, one.name]);
      return choices.length ? choices : [['', 'Depo Grubu Yok']];
    },
    part(value, c) {
      if (!value) return {};
      const [key = '', keys = ''] = String(value).split(':');
      return keys ? p.group({ key, warehouses: keys.split(',') }, c) : { none: true };
    },
  },
];

/** Another period than the session's: it holds for this list only. */
export const period: Option = {
  key: 'donem',
  title: 'Dönem',
  choices: () => [
    [0, 'Tüm Dönemler'],
    ...data.donemler.map((one): Choice => {
      const days = [one.baslangictarihi, one.bitistarihi].map(showDay).join('/');
      return [one.donemkodu, `[${one.donemkodu}] ${days}${isSet(one.ontanimli) ? ' *' : ''}`];
    }),
  ],
  start: () => Number(data.donem_kodu),
  part: value => ({ period: Number(value) || 'all' }),
};

/** Every type ticked restricts nothing. */
export const upperOperations: Option = {
  key: 'ustIslemTuruKeys',
  title: 'Üst İşlem Türü',
  as: 'many',
  read: async () => {
    const rows = await readRows(methods.ustIslem, {
      filters: [{ field: 'durum', operator: '=', value: 'A' }],
      limit: 0,
      offset: 0,
    });
    const types = (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
    return types.length ? [...types, ['0', 'Tanımlanmamış']] : [];
  },
  part: (keys: unknown[]) => (keys?.length ? { params: { ustIslemTuruKeys: keys } } : {}),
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
export const slipKinds: Option = {
  key: 'belgeturu',
  title: 'Fiş Türleri',
  as: 'many',
  choices: RELATED.map((name, at): Choice => [at + 1, name]),
  part: (kinds: unknown[]) =>
    kinds?.length ? { params: { __whereOR: kinds.map(kind => ['belgeturu', '=', kind]) } } : {},
};
