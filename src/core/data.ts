import { findRowByKey, hasKey, type Key, keyOf, type Row, sameKey } from './keys';

export interface ListFilterEntry {
  field: string;
  operator: '=' | '!=' | '!' | '<' | '<=' | '>' | '>=' | 'IN' | 'NOT IN' | 'LIKE' | 'ANY' | '';
  value: unknown;
}
export interface ListSortEntry {
  field: string;
  sorttype: 'ASC' | 'DESC';
}

export interface Depo {
  _key: Key;
  depoadi: string;
  subeadi?: string;
  hareket_gorebilme?: unknown;
  islem_yapabilme?: unknown;
  miktar_gorebilme?: unknown;
  [field: string]: unknown;
}
export interface Sube {
  _key: Key;
  subeadi: string;
  depolar: Depo[];
  aktifpasif?: unknown;
}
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

/** Who is connected, and how. Cleared at logout, but for the values that the next login offers again. */
const connection = () => ({
  session_id: '',
  /** A company and a period are chosen: the main part of the app is in use. */
  loginInfo: false,
  isPanelAvailable: false,
});

/** What the company's row and the session setup bring. Written in one step, never by halves. */
export const createCompanyData = () => ({
  firmsInfo: {} as Record<string, any>,
  firma_kodu: '' as number | '',
  firma_adi: '',
  donem_kodu: '' as number | '',
  donem_adi: '',
  donem_baslangic_tarihi: '',
  donem_bitis_tarihi: '',
  /** The day on which the user has chosen this period. */
  periodChosen: '',
  donemler: [] as PeriodRecord[],
  donemlerAllData: [] as Record<string, any>[],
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
  subeler: [] as Sube[],
  depolar: [] as Depo[],
  subeListHareket: [] as Sube[],
  depoListHareket: [] as Depo[],
  subeListIslem: [] as Sube[],
  depoListIslem: [] as Depo[],
  subeListMiktar: [] as Sube[],
  depoListMiktar: [] as Depo[],
  yetkiliSubelerJson: { field: '_key_sis_sube', operator: 'IN', value: '' } as ListFilterEntry,
  yetkiliSubelerHareketJson: { field: '_key_sis_sube', operator: 'IN', value: '' } as ListFilterEntry,
  /** By company and name: "1.sis.ondalik.para". See core/parameters.ts. */
  parameters: {} as Record<string, unknown>,
  firmaYetkiListesi: {} as Record<string, boolean>,
  /** As the server sent it. */
  menu: undefined as unknown,
});
export type CompanyData = ReturnType<typeof createCompanyData>;

const login = () => ({
  uye_kodu: '',
  user_name: '',
  password: '',
  twoFactorCode: undefined as string | undefined,
});

const user = () => ({
  kullaniciList: [] as Record<string, any>[],
  kullaniciKey: undefined as Key | undefined,
  kullaniciDict: undefined as Record<string, any> | undefined,
  /** The member server is a master server. */
  testUser: false,
  /** Rates of the company's currencies; they stay when the same company is chosen again. */
  dovizKurList: [] as CurrencyRateRow[],
});

/** Switched in the settings, or by what the user has found; kept on the device under "@erp:" and the name. */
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
 * The session. Screens read it when they draw; changing it redraws nothing. Only core/login.ts,
 * core/webservice.ts and the settings write it.
 */
export const data = {
  // The getters stand before the spread values: the tests' compiler would copy what they give at first.
  get user_name(): string {
    return this.datalogin.user_name;
  },
  get uye_kodu(): string {
    return this.datalogin.uye_kodu;
  },
  lang: 'tr',
  disconnect_same_user: false,
  ...connection(),
  ...createCompanyData(),
  ...user(),
  ...options,
  /** Raised by every logout: a reply to a call made before belongs to nobody any more. */
  loginNumber: 0,
  /** Raised by every re-login: what lived in the old server session, such as an open document, is gone. */
  reloginNumber: 0,
  /** The last login ended as its user wished, who had agreed to lose what stood on the screens. */
  userGaveUpChanges: false,
  /** What the login form holds; the address of every call and the re-login come from here. */
  datalogin: login(),

  /** Nothing of one user or company may be left for the next. Member code and user name are offered again. */
  setLogoutDefaultObject(): void {
    Object.assign(this, connection(), createCompanyData(), user());
    this.loginNumber++;
    this.datalogin = { ...login(), uye_kodu: this.datalogin.uye_kodu, user_name: this.datalogin.user_name };
  },
};

/** The user, where people are named by their keys. Not everybody knows his own. */
export const userKeys = (): Key[] => (hasKey(data.kullaniciKey) ? [data.kullaniciKey!] : []);

/** Whether this user has stored a row; undefined where it doesn't say so. */
export function isStoredByUser(row: Row): boolean | undefined {
  const by = keyOf(row._user);
  if (hasKey(by) && hasKey(data.kullaniciKey)) return sameKey(by, data.kullaniciKey);
  const name = row.ekleyenkullaniciadi;
  const upper = (text: unknown) => String(text).trim().toLocaleUpperCase('tr');
  return name ? upper(name) === upper(data.datalogin.user_name) : undefined;
}

/** A branch's warehouses, to choose from. Undefined without a branch, or with one that isn't the user's. */
export const warehouseChoices = (branch: unknown): [key: Key, name: string][] | undefined =>
  data.subeler
    .find(one => sameKey(one._key, keyOf(branch)))
    ?.depolar.map(depot => [depot._key, depot.depoadi]);

/** A warehouse with its branch. */
export const warehouseNameWithBranch = ({ subeadi, depoadi }: Depo): string =>
  subeadi ? `${subeadi} - ${depoadi}` : depoadi;

/** Warehouses as the server names them: where branches call theirs alike, with the branch. */
export const withDistinctNames = <K>(
  warehouses: readonly (readonly [key: K, name: string])[],
): [K, string][] =>
  warehouses.map(([key, name]) => {
    const isUnique = warehouses.filter(other => other[1] === name).length === 1;
    const warehouse = isUnique ? undefined : findRowByKey(data.depolar, key);
    return [key, warehouse ? warehouseNameWithBranch(warehouse) : name];
  });

/** The branch of a warehouse. Undefined where it isn't one of the user's. */
export const branchOfWarehouse = (warehouse: unknown): Key | undefined =>
  data.subeler.find(one => one.depolar.some(depot => sameKey(depot._key, keyOf(warehouse))))?._key;

/**
 * Where a new record begins: in the user's own branch if he may work there, else in the first in which he may. Who works in no
 * warehouse, such as a bookkeeper, may work in all of his branches.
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

/** The same for warehouses: of all in which he may work, or of some. One of his own branch goes before the others. */
export function defaultWarehouse(warehouses: Depo[] = data.depoListIslem): Depo | undefined {
  const own = findRowByKey(warehouses, data.ontanimli__key_sis_depo);
  return (
    own ?? warehouses.find(one => sameKey(branchOfWarehouse(one._key), defaultBranch())) ?? warehouses[0]
  );
}

/** The warehouse that comes with a branch. The one that was chosen `before` stays if it is there. */
export function defaultWarehouseIn(branch: unknown, current?: unknown): Key | undefined {
  if (hasKey(keyOf(current)) && sameKey(branchOfWarehouse(current), keyOf(branch))) return keyOf(current);
  const inside = (branches: Sube[]) => findRowByKey(branches, keyOf(branch))?.depolar ?? [];
  const open = inside(data.subeListIslem);
  return defaultWarehouse(open.length ? open : inside(data.subeler))?._key;
}

/** Company and period, where the server wants them among a call's own parameters as well. */
export const companyAndPeriodArguments = () => ({ __firma: data.firma_kodu, __donem: data.donem_kodu });
