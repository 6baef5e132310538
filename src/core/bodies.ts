/*
 * Builds the bodies of server calls: an object whose single field is the method's name and whose
 * value holds the arguments. Nothing is sent from here. `body` adds the session, company and
 * period, `bare` only the session id; the exported tables build on them, apart from the login,
 * which has no session yet. `data` is read when a body is built, so a body belongs to the login
 * and company of that moment and has to be built anew after a change.
 */
import { appinfo } from './appinfo';
import { data, type ListFilterEntry, type ListSortEntry } from './data';
import type { Key } from './keys';
import { methods } from './methods';

/** One field: the server's method with its arguments. */
export type WsRequestBody = Record<string, Record<string, unknown>>;

interface ListQuery {
  filters?: ListFilterEntry[] | '';
  sorts?: ListSortEntry[] | '';
  params?: Record<string, unknown> | '';
  limit?: number | '';
  offset?: number | '';
}

/**
 * A function rather than a constant, because these three change while the app runs. `body` spreads
 * the arguments after them, so an argument of the same name wins.
 */
const session = () => ({
  session_id: data.session_id,
  firma_kodu: data.firma_kodu,
  donem_kodu: data.donem_kodu,
});

/** A call on the company's data. */
const body = (method: string, args: Record<string, unknown> = {}): WsRequestBody => ({
  [method]: { ...session(), ...args },
});

/**
 * For calls that carry no company or period unless these are passed as arguments.
 */
const bare = (method: string, args: Record<string, unknown> = {}): WsRequestBody => ({
  [method]: { session_id: data.session_id, ...args },
});

const document = (method: string, tsifm_key: Key, args: Record<string, unknown> = {}): WsRequestBody =>
  bare(method, { tsifm_key, ...args });

export const WebServiceBody = {
  body,
  // Unused parts are sent as '' and `query` replaces only those it names: `{ limit: 1 }` leaves
  // the other four ''. A field given as undefined counts as named and takes the '' away.
  getDataList: (method: string, query: ListQuery = {}) =>
    body(method, { filters: '', sorts: '', params: '', limit: '', offset: '', ...query }),
  getDataWithKey: (key: Key, method: string, extra: Record<string, unknown> = {}) =>
    body(method, { key, ...extra }),
  getDataWithKeyParams: (key: Key, method: string, params: unknown = '') => body(method, { key, params }),
  getDataWithParam: (method: string, params: unknown = {}) => body(method, { params }),
  // Adding and updating have the same shape; the method makes the difference. For an update the
  // record itself carries `_key`, as in `updateScreenListDesign`.
  dataAdd: (kart: unknown, method: string) => body(method, { kart }),
  dataUpdate: (kart: unknown, method: string) => body(method, { kart }),
  dataDeleteWithKey: (key: Key, method: string, params: unknown = '') => body(method, { key, params }),
  getDataDynamicListScreen: (screen_code: string, method: string, params: unknown = {}) =>
    body(method, { screen_code, params }),
  getDataDynamicScreen: (screen_name: string, screen_type: string, method: string, params: unknown = {}) =>
    body(method, { screen_name, screen_type, params }),
  // The default is read at each call, so it follows the open company. It replaces undefined, but
  // not null.
  getSystemData: (method: string, firma_kodu: unknown = data.firma_kodu) => bare(method, { firma_kodu }),
  /** The next free document number. */
  getKeyeditKey: (of: {
    table_name: string;
    column_name: string;
    template_type: string;
    tarih: string;
    statu: unknown;
    on_eki: string;
    /**
     * Without filters or a category, [] and '' are sent. `subekey` and `depokey` have no default,
     * so they are missing from the body if they aren't given.
     */
    filters?: unknown[];
    subekey?: unknown;
    depokey?: unknown;
    kategori?: unknown;
  }) => body('sis_numara_getir', { kasakey: 0, kategori: '', efaturasenaryosu: '', filters: [], ...of }),
  getDinamikListeEkranlari: (screen_code: string) =>
    body('sis_dinamik_liste_ekran_alanlari_getir', { screen_code }),
  getListeEkranDizayni: (screen_code: string, design_name: string, params: unknown = {}) =>
    body('sis_listeekran_dizayni_getir', { screen_code, design_name, params }),
  deleteListeEkranDizayni: (screen_code: string, design_name: string, params: unknown = {}) =>
    body('sis_listeekran_dizayni_sil', { screen_code, design_name, params }),
};

export const SisWebServiceBody = {
  // Blanks around the name and password are cut, so a login typed with a trailing blank still
  // matches; the two-factor code is sent as it stands.
  getLogin: (disconnect_same_user: boolean): WsRequestBody => ({
    login: {
      username: data.datalogin.user_name.trim(),
      password: data.datalogin.password.trim(),
      disconnect_same_user,
      lang: data.lang,
      params: { twoFactorCode: data.datalogin.twoFactorCode, mobile_version: appinfo.VERSION },
    },
  }),
  // The argument overrides the present session id, so a session other than the one in `data` can
  // be ended.
  getLogout: (session_id = data.session_id) => bare(methods.logout, { session_id }),
  getPing: () => bare('sis_ping'),
  getUyeBilgi: () => body(methods.uyeBilgi),
  getSunucuId: () => bare('sis_sunucu_id_getir'),
  getFirmaListele: (proof: string) => bare('sis_firma_listele', { filters: proof }),
  getFirmaDonem: () => bare(methods.firmaDonem),
  // `of` replaces the company and period of the session, so rates can be requested for a company
  // that isn't the open one.
  dovizKuruListele: (of: { firma_kodu: number; donem_kodu: number }) => body(methods.dovizKurlari, of),
  dovizListele: () => body(methods.dovizListele),
  ceviriGetir: (adet: number) => body(methods.ceviri, { adet }),
  tokenKaydet: (token: string) => body(methods.token, { token }),
  setSifreDegistir: (of: { parolaeski: string; parola: string; parolatekrar: string }) =>
    body(methods.parolaDegistir, of),
  getOkunmayanMesaj: () => body(methods.okunmayanMesaj),
  ustIslemListele: () => body(methods.ustIslem),
  tnbBilgiGetir: (numara: string, sorgu: string, tur: 'tckn' | 'vkn') =>
    body(methods.mukellef, { numara, sorgu, tur }),
  saveListeEkranDizayni: (screen_code: string, design_name: string, kart: unknown, params?: unknown) =>
    body(methods.dizaynKaydet, { screen_code, design_name, kart, params }),
  // `data.kullaniciKey` is filled by `userRecord`, which has to be loaded before the three methods
  // for this preference are used.
  getScreenListDesign: (tercihkodu: string) =>
    body('sis_kullanici_tercihi_listele', {
      filters: [
        { field: '_key_sis_kullanici', operator: '=', value: data.kullaniciKey },
        { field: 'tercihkodu', operator: '=', value: tercihkodu },
      ],
      sorts: '',
      params: '',
      limit: 1,
      offset: 0,
    }),
  updateScreenListDesign: (_key: Key, tercihkodu: string, tercih: string) =>
    body('sis_kullanici_tercihi_guncelle', {
      kart: { _key, _key_sis_kullanici: data.kullaniciKey, tercihkodu, tercih },
    }),
  addScreenListDesign: (tercihkodu: string, tercih: string) =>
    body('sis_kullanici_tercihi_ekle', {
      kart: { _key_sis_kullanici: data.kullaniciKey, tercihkodu, tercih },
    }),
  awsDosyaListele: (_key_kayit: Key) => body(methods.fotografListele, { _key_kayit }),
  awsDosyaEkle: (of: {
    kayitturu: string;
    _key_kayit: Key;
    order_id: number;
    icerik: string;
    ek_bilgi: string;
  }) => body(methods.fotografEkle, of),
  awsDosyaGuncelle: (of: {
    key: Key;
    kayitturu: string;
    _key_kayit: Key;
    order_id: number;
    ek_bilgi: string;
  }) => body(methods.fotografGuncelle, of),
  awsDosyaSil: (key: Key, params: { extraInfo: string; kayitturu: string }) =>
    body(methods.fotografSil, { key, params }),
};

/**
 * Character 29 is the separator that GS1 barcodes carry between fields of variable length. It is
 * removed from `no` before the rows are sent.
 */
const GROUP_SEPARATOR = String.fromCharCode(29);

/**
 * `no` must be text, since separators are stripped from it. That happens on a copy, so the
 * caller's rows stay as they are.
 */
interface BarcodeRow {
  no: string;
  [field: string]: unknown;
}

/**
 * Barcode rows A, B, C are sent as C, B, A, so that they are added in the order A, B, C. A missing
 * index becomes null, while 0 stays 0. For the campaign price both end dates count as inside; the
 * lowest `oncelik` comes first, and among equals the latest `bastarih`.
 */
export const ScfWebServiceBody = {
  document,
  /** The session adds the last row first. */
  getTSIFMBarkodIslem: (
    key: Key,
    islem_tipi: string,
    rows: BarcodeRow[],
    index?: number,
    params: unknown = {},
  ) =>
    document(methods.tsifmBarkodIslem, key, {
      islem_tipi,
      barkod_seri_bilgisi: rows
        .map(row => ({ ...row, no: row.no.replaceAll(GROUP_SEPARATOR, '') }))
        .reverse(),
      kalem_index: index ?? null,
      stokBilgiGosterme: data.isStokBilgiGöstermeModu || '',
      params,
    }),
  /** The campaign price of an item in a branch on a day: the first row is the one in force. */
  getScfFiyatKartListele: (subeKey: Key, stokKey: Key, day: string) =>
    WebServiceBody.getDataList('scf_fiyatkart_listele', {
      filters: [
        { field: '_key_scf_kampanya', operator: '!=', value: '0' },
        { field: '_key_sis_sube', operator: '=', value: subeKey },
        { field: '_key_scf_carikart', operator: '=', value: '0' },
        { field: 'turu', operator: 'IN', value: 'MS, MF, MA' },
        { field: '_key_scf_kart', operator: '=', value: stokKey },
        { field: 'bastarih', operator: '<=', value: day },
        { field: 'bittarih', operator: '>=', value: day },
      ],
      sorts: [
        { field: 'oncelik', sorttype: 'ASC' },
        { field: 'bastarih', sorttype: 'DESC' },
      ],
      limit: 1,
      offset: 0,
    }),
  getScfBarkodOkut: (barkodtipi: string, barkodlist: string[]) =>
    body(methods.barkodOku, { barkodtipi, barkodlist }),
  getDovizKuruListele: (_key_sis_doviz: Key, tarih: string) =>
    body(methods.dovizKuru, { _key_sis_doviz, tarih }),
  getKareBarkodListele: (filters: ListFilterEntry[]) =>
    WebServiceBody.getDataList(methods.kareBarkodListele, { filters }),
  cariVadeBakiyeListele: (key: Key, params: unknown) => body(methods.cariVadeBakiye, { key, params }),
  getStokVaryantMiktarlariListele: (params: unknown) => body(methods.stokVaryantMiktar, { params }),
  // Two shapes for two steps: `ceptel` alone, or a code together with `requestId` and `verify`.
  iysKontrol: (fields: { ceptel: string } | { verificationCode: string; requestId: unknown; verify: true }) =>
    body(methods.iletiOnayi, fields),
};
