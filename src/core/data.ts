import { findRowByKey, hasKey, type Key, keyOf, type Row, sameKey } from './keys';
import type { Company, UserRow } from './records/system';
import { isSameCode } from './spelling';

export interface ListFilterEntry {
  field: string;
  operator: '=' | '!=' | '!' | '<' | '<=' | '>' | '>=' | 'IN' | 'NOT IN' | 'LIKE' | 'ANY' | '';
  value: unknown;
}
/** Returns the condition that a field has this value. */
export const equalsFilter = (field: string, value: unknown): ListFilterEntry => ({
  field,
  operator: '=',
  value,
});
export interface ListSortEntry {
  field: string;
  sorttype: 'ASC' | 'DESC';
}

/** A warehouse of the company, with what the user may do there. */
export interface UserWarehouse {
  _key: Key;
  /** Name of the warehouse. */
  depoadi: string;
  /** Name of its branch. */
  subeadi?: string;
  /** Whether the user may see its movements. */
  hareket_gorebilme?: unknown;
  /** Whether the user may enter documents there. */
  islem_yapabilme?: unknown;
  /** Whether the user may see its stock levels. */
  miktar_gorebilme?: unknown;
}
/** A branch of the company, with its warehouses. */
export interface UserBranch {
  _key: Key;
  /** Name of the branch. */
  subeadi: string;
  depolar: UserWarehouse[];
  /** 1 if the branch is active. */
  aktifpasif?: unknown;
}
/** Devices store it, so its fields keep their names. */
export interface PeriodRecord {
  _key: Key;
  donemkodu: number;
  baslangictarihi: string;
  bitistarihi: string;
  ontanimli: string;
}
interface AuthorityCodeRow {
  key: Key;
  kodu: string;
  aciklama: string;
}
export interface CurrencyRateRow {
  _key: Key;
  adi: string;
  kur1?: string;
  kur2?: string;
  kur3?: string;
  kur4?: string;
}

/** Returns the state before a login: nobody is connected. */
const createConnectionState = () => ({
  session_id: '',
  /** A company and a fiscal period have been chosen. */
  loginInfo: false,
});

/** Returns empty data of a company. `openCompany` fills all of it in one step. */
export const createCompanyData = () => ({
  firmsInfo: {} as Partial<Company>,
  firma_kodu: '' as number | '',
  firma_adi: '',
  donem_kodu: '' as number | '',
  donem_adi: '',
  donem_baslangic_tarihi: '',
  donem_bitis_tarihi: '',
  /** The day on which the user has chosen the fiscal period. */
  periodChosen: '',
  donemler: [] as PeriodRecord[],
  anadovizadi: '',
  anadovizkey: '',
  raporlamadovizkey: '',
  ulkeler: undefined as unknown,
  tanimli__key_nuv_bayi: 0 as Key,
  ontanimli_sube_key: 0 as Key,
  ontanimli__key_sis_depo: 0 as Key,
  ontanimli__key_scf_kasakart: 0 as Key,
  ontanimli__key_scf_satiselemani: 0 as Key,
  ontanimli__key_sis_departman: 0 as Key,
  ontanimli__key_scf_carikart: 0 as Key,
  ontanimli__key_scf_sevkaraci: 0 as Key,
  ontanimli__key_pos_pos_tanimi: 0 as Key,
  ontanimli__key_rst_garson: 0 as Key,
  ontanimli__key_ure_is_istasyonu: 0 as Key,
  ontanimli__key_sis_ust_islem_turu: 0 as Key,
  ontanimli__ustiskodu: '' as unknown,
  ontanimli__ustisaciklama: '',
  ontanimli__earsivxsltkey: 0 as Key,
  ontanimli__efaturaxsltkey: 0 as Key,
  ontanimli__eirsaliyexsltkey: 0 as Key,
  efatura_entegrator_gbpk: '',
  eirsaliye_entegrator_gbpk: '',
  ontanimliyetkikodlari: {} as Record<string, AuthorityCodeRow[]>,
  /** All branches and warehouses of the company. */
  subeler: [] as UserBranch[],
  depolar: [] as UserWarehouse[],
  /** Those whose movements the user may see. */
  subeListHareket: [] as UserBranch[],
  depoListHareket: [] as UserWarehouse[],
  /** Those in which the user may enter documents. */
  subeListIslem: [] as UserBranch[],
  depoListIslem: [] as UserWarehouse[],
  /** Those whose stock levels the user may see. */
  subeListMiktar: [] as UserBranch[],
  depoListMiktar: [] as UserWarehouse[],
  yetkiliSubelerJson: { field: '_key_sis_sube', operator: 'IN', value: '' } as ListFilterEntry,
  yetkiliSubelerHareketJson: { field: '_key_sis_sube', operator: 'IN', value: '' } as ListFilterEntry,
  /** By company and name, "1.sis.ondalik.para". Read them with `parameter()`. */
  parameters: {} as Record<string, unknown>,
  /** The user's rights. Read them with `hasRight()`. */
  firmaYetkiListesi: {} as Record<string, boolean>,
  /** The main menu as the server sent it. */
  menu: undefined as unknown,
});
export type CompanyData = ReturnType<typeof createCompanyData>;

/** Returns an empty login form: nobody has entered anything. */
const createLoginForm = () => ({
  uye_kodu: '',
  user_name: '',
  password: '',
  twoFactorCode: undefined as string | undefined,
});

/** Returns empty data of a user. */
const createUserData = () => ({
  kullaniciList: [] as UserRow[],
  kullaniciKey: undefined as Key | undefined,
  kullaniciDict: undefined as Partial<UserRow> | undefined,
  /** The member code belongs to a master server. */
  testUser: false,
  /** Today's rates of the company's currencies. */
  dovizKurList: [] as CurrencyRateRow[],
});

/**
 * The user's settings on this device. Stored under "@erp:" and the name. Devices store it, so its fields keep their
 * names.
 */
export const options = {
  isFavMenuDefaultEnabled: false,
  isListMenuDesignDefaultEnabled: false,
  isDynamicViewDesignVertical: false,
  isDepoMiktarScreenDefaultEnabled: false,
  isStokBilgiGöstermeModu: false,
  isUpcBarcodeMode: false,
  isRowMenuFound: false,
};
export type OptionName = keyof typeof options;

/**
 * Who is logged in, his company, fiscal period and settings. Changing it doesn't draw any component again. Only
 * core/login, core/webservice.ts, core/backgroundData.ts and the settings change it.
 */
export const data = {
  // The getters must stand before the spread values, or the tests' compiler would copy their first results.
  get user_name(): string {
    return this.datalogin.user_name;
  },
  get uye_kodu(): string {
    return this.datalogin.uye_kodu;
  },
  lang: 'tr',
  disconnect_same_user: false,
  ...createConnectionState(),
  ...createCompanyData(),
  ...createUserData(),
  ...options,
  /** Grows with every logout. A reply to a call made before it is ignored. */
  loginNumber: 0,
  /** Grows with every automatic new login. What the server held for the old one, such as an open document, is gone. */
  reloginNumber: 0,
  /** At the last logout the user agreed to lose unsaved changes. */
  userGaveUpChanges: false,
  /** What the user has entered to log in. Gives the server's address and is used for new logins. */
  datalogin: createLoginForm(),

  /** Clears everything about user and company at a logout. Member code and user name stay for the login form. */
  setLogoutDefaultObject(): void {
    Object.assign(this, createConnectionState(), createCompanyData(), createUserData());
    this.loginNumber++;
    this.datalogin = {
      ...createLoginForm(),
      uye_kodu: this.datalogin.uye_kodu,
      user_name: this.datalogin.user_name,
    };
  },
};

/** Returns the user's key in a list; [] if it isn't known, as he may not be allowed to read the users. */
export const userKeys = (): Key[] => (hasKey(data.kullaniciKey) ? [data.kullaniciKey!] : []);

/**
 * Returns the user with this login name, however it is spelt: "SATIS" is "satis". Where two users' names differ only in
 * that, the exact name wins. Undefined if there is none, or if the user may not read users.
 */
export const findUserByName = (name: string): UserRow | undefined =>
  data.kullaniciList.find(({ kullaniciadi }) => kullaniciadi === name) ??
  data.kullaniciList.findLast(({ kullaniciadi }) => isSameCode(kullaniciadi, name));

/** Returns whether this is the present user's login name, however it is spelt. */
export function isOwnUserName(name: string): boolean {
  const key = findUserByName(name)?._key;
  return hasKey(key) && hasKey(data.kullaniciKey)
    ? sameKey(key, data.kullaniciKey)
    : isSameCode(name, data.user_name);
}

/**
 * Returns whether it was the user who added this record, whoever has changed it since. Undefined if the record doesn't
 * say who.
 */
export function isStoredByUser(row: Row): boolean | undefined {
  const by = keyOf(row._user);
  if (hasKey(by) && hasKey(data.kullaniciKey)) return sameKey(by, data.kullaniciKey);
  const name = row.ekleyenkullaniciadi;
  return name ? isOwnUserName(String(name)) : undefined;
}

/** Returns the key and name of each warehouse in a branch. Undefined if the branch isn't one of the user's. */
export const warehouseChoices = (branch: unknown): [key: Key, name: string][] | undefined =>
  data.subeler
    .find(one => sameKey(one._key, keyOf(branch)))
    ?.depolar.map(depot => [depot._key, depot.depoadi]);

/** Returns whether the user may book in a warehouse. True for all of them if the server names none where he may. */
export const mayBookIn = (warehouse: unknown): boolean =>
  !data.depoListIslem.length || !!findRowByKey(data.depoListIslem, keyOf(warehouse));

/** Does the same as `warehouseChoices`, but only for warehouses in which the user may book. */
export const bookableWarehouses = (branch: unknown): [key: Key, name: string][] | undefined =>
  warehouseChoices(branch)?.filter(([key]) => mayBookIn(key));

/** Returns "branch - warehouse", or only the warehouse if its branch isn't known. */
export const warehouseNameWithBranch = ({ subeadi, depoadi }: UserWarehouse): string =>
  subeadi ? `${subeadi} - ${depoadi}` : depoadi;

/** Returns the same warehouses; where several have the same name, the branch is added to it. */
export const withDistinctNames = <K>(
  warehouses: readonly (readonly [key: K, name: string])[],
): [K, string][] =>
  warehouses.map(([key, name]) => {
    const isUnique = warehouses.filter(other => other[1] === name).length === 1;
    const warehouse = isUnique ? undefined : findRowByKey(data.depolar, key);
    return [key, warehouse ? warehouseNameWithBranch(warehouse) : name];
  });

/** Returns the key of a warehouse's branch. Undefined if it isn't in one of the user's branches. */
export const branchOfWarehouse = (warehouse: unknown): Key | undefined =>
  data.subeler.find(one => one.depolar.some(depot => sameKey(depot._key, keyOf(warehouse))))?._key;

/**
 * Returns the key of the branch for a new record: the user's default branch, else that of his default warehouse, else
 * the first. Chooses among those where he may work, or all if that is none. Undefined if he has no branch.
 */
export function defaultBranch(): Key | undefined {
  const { subeler, subeListIslem } = data;
  const open = subeler.filter(
    ({ _key, depolar }) => !subeListIslem.length || !depolar.length || findRowByKey(subeListIslem, _key),
  );
  const preferred =
    findRowByKey(open, data.ontanimli_sube_key) ??
    findRowByKey(open, branchOfWarehouse(data.ontanimli__key_sis_depo));
  return (preferred ?? open[0])?._key;
}

/**
 * Returns the warehouse for a new record: the user's default, else one in his default branch, else the first. Chooses
 * among `warehouses`: those where he may work, if not given. Undefined if there is none.
 */
export function defaultWarehouse(
  warehouses: UserWarehouse[] = data.depoListIslem,
): UserWarehouse | undefined {
  const preferred = findRowByKey(warehouses, data.ontanimli__key_sis_depo);
  return (
    preferred ??
    warehouses.find(one => sameKey(branchOfWarehouse(one._key), defaultBranch())) ??
    warehouses[0]
  );
}

/**
 * Returns the key of the warehouse to select after a branch was chosen: `current` if it belongs to that branch, else
 * the user's default one there, else the first; if possible one where he may work. Undefined if the user has none
 * there.
 */
export function defaultWarehouseIn(branch: unknown, current?: unknown): Key | undefined {
  if (hasKey(keyOf(current)) && sameKey(branchOfWarehouse(current), keyOf(branch))) return keyOf(current);
  const inside = (branches: UserBranch[]) => findRowByKey(branches, keyOf(branch))?.depolar ?? [];
  const open = inside(data.subeListIslem);
  return defaultWarehouse(open.length ? open : inside(data.subeler))?._key;
}

/** Returns the company and fiscal period for methods that want them within their parameters. */
export const companyAndPeriodArguments = () => ({ __firma: data.firma_kodu, __donem: data.donem_kodu });
