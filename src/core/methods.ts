/**
 * Names of methods that only the server's makers can confirm. The demo server reads them here, too. This file imports
 * nothing.
 */
export const methods = {
  logout: 'logout',
  uyeBilgi: 'sis_uye_bilgisi_getir',
  firmaDonem: 'sis_firma_donem_listele',
  dovizKurlari: 'sis_doviz_kuru_listele',
  dovizKuru: 'sis_doviz_kuru_getir',
  dovizListele: 'sis_doviz_listele',
  ceviri: 'sis_ceviri_getir',
  token: 'sis_cihaz_token_kaydet',
  parolaDegistir: 'sis_parola_degistir',
  okunmayanMesaj: 'sis_okunmayan_mesaj_sayisi_getir',
  ustIslem: 'sis_ust_islem_turu_listele',
  mukellef: 'sis_mukellef_bilgisi_getir',
  fotografListele: 'sis_kayit_fotografi_listele',
  fotografEkle: 'sis_kayit_fotografi_ekle',
  fotografGuncelle: 'sis_kayit_fotografi_guncelle',
  fotografSil: 'sis_kayit_fotografi_sil',
  dizaynKaydet: 'sis_listeekran_dizayni_kaydet',
  iletiOnayi: 'msj_ileti_onayi_kontrol',
  tsifmGetir: 'tsifm_getir',
  tsifmIslem: 'tsifm_islem',
  tsifmDegistir: 'tsifm_degistir',
  tsifmKalemIslem: 'tsifm_kalem_islem',
  tsifmKalemDegistir: 'tsifm_kalem_degistir',
  tsifmKalemDetayIslem: 'tsifm_kalem_detay_islem',
  tsifmKalemEkle: 'tsifm_kalem_ekle',
  tsifmAltIslem: 'tsifm_alt_islem',
  tsifmAltDegistir: 'tsifm_alt_degistir',
  tsifmBarkodIslem: 'tsifm_barkod_islem',
  tsifmFisAktar: 'tsifm_fis_aktar',
  tsifmEkMalzemeEkle: 'tsifm_ek_malzeme_ekle',
  tsifmPromosyonListele: 'tsifm_promosyon_listele',
  tsifmPromosyonUygula: 'tsifm_promosyon_uygula',
  tsifmPromosyonKaldir: 'tsifm_promosyon_kaldir',
  cariVadeBakiye: 'scf_cari_vade_bakiye_listele',
  uretimFisiFiyat: 'scf_uretim_fisi_fiyat_hesapla',
  stokVaryantMiktar: 'scf_stok_varyant_miktarlari_listele',
  irsaliyeFaturalandir: 'scf_irsaliye_faturalandir',
  siparisDonustur: 'scf_siparis_donustur',
  barkodOku: 'scf_barkod_okut',
  kareBarkodListele: 'scf_karebarkod_listele',
  rafYeriFisiGetir: 'scf_rafyeri_fisi_getir',
  rafYeriFisiListele: 'scf_rafyeri_fisi_listele',
  rafYeriFisiEkle: 'scf_rafyeri_fisi_ekle',
  rafYeriFisiGuncelle: 'scf_rafyeri_fisi_guncelle',
  rafYeriFisiIslem: 'scf_rafyeri_fisi_islem',
  rafYeriTakipliDepolar: 'scf_rafyeri_takipli_depo_listele',
  rafYeriStokMiktar: 'scf_rafyeri_stok_miktar_listele',
  rafYeriSeriLotMiktar: 'scf_rafyeri_serilot_miktar_listele',
  sevkAraciSil: 'scf_sevkaraci_sil',
  puantajPersonel: 'per_puantaj_personel_getir',
  teslimatFisiListele: 'scf_teslimat_fisi_listele',
  tamamlamaGetir: 'ure_tamamlama_getir',
  otelGrafik: 'ote_grafik_getir',
  folyoIslemSil: 'ote_folyoislem_sil',
  servisImzaListele: 'shy_servisformu_imza_listele',
} as const;

/** Methods whose module isn't their first word. */
const MODULES: Record<string, string> = { login: 'sis', [methods.logout]: 'sis', tsifm: 'scf', crm: 'scf' };

/** Returns the server's module of a method, which is part of the address of a call. */
export function moduleOf(method: string): string {
  const word = method.split('_')[0] ?? '';
  return MODULES[word] ?? word;
}

/** Kinds of shelf slips. */
export const shelfSlipKinds = { entry: '1', exit: '2', transfer: '3' } as const;
/** Whether a shelf slip is still being worked on. */
export const shelfSlipStates = { open: '1', done: '2' } as const;
/** What is booked on a guest's folio: a charge, a refund, or the settlement of an agency's credit. */
export const folioKinds = { charge: 'F', refund: 'I', credit: 'K' } as const;
/** The kind of document for which a shelf slip collects or stores goods. */
export const shelfSlipSources = { none: '0', IRS: '1', FAT: '2', SIP: '3', MAL: '4' } as const;
/** What the documents of a shelf slip become when it is closed. */
export const shelfBatches = {
  notesOut: 'TOPLU_FATURALAMA_SATIS',
  ordersOut: { FAT: 'TOPLU_FATURALANDIRMA3', IRS: 'TOPLU_IRSALIYELENDIRME2' },
  ordersIn: { FAT: 'TOPLU_FATURALANDIRMA4', IRS: 'TOPLU_IRSALIYELENDIRME3' },
} as const;
/** Whether the new documents get numbers from the server or one that the user has typed. */
export const batchNumbers = { drawn: 'S', typed: 'F' } as const;
/** Whether a company prints the documents that a closed shelf slip has made. */
export const shelfPrinting = { ask: 'S', print: 'E', none: 'H' } as const;
/** The price at which a stocktake or production slip is valued. */
export const priceKinds: [key: string, label: string][] = [
  ...Array.from({ length: 10 }, (_, at): [string, string] => [String(at + 1), `Fiyat ${at + 1}`]),
  ['11', 'Ortalama Maliyet'],
  ['12', 'Son Alış Fiyatı'],
];

/** Returns a report's code and the right to it. */
const employeeReport = (code: string, right = 'per.per1000.00') => ({ code, right });
/**
 * Reports about an employee. Those whose codes are words aren't known yet; the server refuses them, where a guessed
 * code could print another report about a person.
 */
export const employeeReports = {
  belirliissozlesmesi: employeeReport('per_belirli_is_sozlesmesi'),
  belirsizsureliissozlesmesi: employeeReport('per_belirsiz_is_sozlesmesi'),
  iscibildirimlistesi: employeeReport('per_isci_bildirim', 'per.per9000.01'),
  sigortaliisegirisbildirgesi: employeeReport('per_ise_giris', 'per.per9000.02'),
  iscicikisbildirimlistesi: employeeReport('per_isci_cikis', 'per.per9000.03'),
  istenayrilmabildirgesi: employeeReport('per_isten_ayrilma', 'per.per9000.04'),
  istifadilekcesi: employeeReport('per_istifa'),
  ibraname: employeeReport('per_ibraname'),
  kidemihbartazminatbordrosu: employeeReport('per1030a', 'per.per9000.05'),
  personelcalismabelgesi: employeeReport('per_calisma_belgesi'),
  vizitekagidi: employeeReport('per_vizite', 'per.per9000.06'),
  vizitekagidiescocukicin: employeeReport('per_vizite_yakin', 'per.per9000.06'),
  sigortakolutercihbildirimi: employeeReport('per_sigorta_kolu', 'per.per9000.07'),
  ucretliizinistekformu: employeeReport('per9013a', 'per.per9000.19'),
  ucretsizizinistekformu: employeeReport('per9012a', 'per.per9000.18'),
  ihtarname: employeeReport('per_ihtarname'),
  devamsizliktutanagi: employeeReport('per_devamsizlik'),
  personelisedavetyazisi: employeeReport('per_ise_davet'),
  personelailedurumubildirimi: employeeReport('per_aile_durumu'),
  calisanlaraaitkimlikbildirmebelgesi: employeeReport('per_kimlik_bildirme'),
} as const;

/** Reports about a month's timesheets. Their codes aren't confirmed yet. */
export const payrollReports = {
  per_bordro_listesi: 'Bordro Listesi Dökümü',
  per_asgari_gecim_indirimi: 'Asgari Geçim İndirim Bordrosu',
  per_aylik_bordro_icmal: 'Aylık Bordro İcmal Raporu',
  per_muhtasar: 'Muhtasar Raporu',
  per_departman_tahakkuk: 'Departman Tahakkuk Özeti',
  per_aylik_prim_hizmet: 'Aylık Prim Ve Hizmet Belgesi',
  per_sosyal_guvenlik_destekleme: 'Sosyal Güvenlik Destekleme Primi',
} as const;

/** Fields of a year of leave: earned, taken and remaining days. */
export const leaveDayFields = { earned: 'hakedilengun', taken: 'kullanilangun', left: 'kalangun' } as const;

/** What can be done with a restaurant bill: the first field of the parameters of `rst_menu_getir`. */
export const billActions = {
  take: 'hesapal',
  cancel: 'hesapiptal',
  amounts: 'masakisidegerleri',
  course: 'marsyazdir',
} as const;
/** A campaign of this price kind has a price of its own. Other kinds are the number of a price. */
export const FIXED_CAMPAIGN_PRICE = 'S';

/** How urgent a service form is. */
export const servicePriorities: [key: string, label: string][] = [
  ['0', 'Düşük'],
  ['1', 'Normal'],
  ['2', 'Acil'],
];
