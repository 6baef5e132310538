/**
 * How the two demo companies are set up. They differ wherever real companies do, so that tests in the second one find what works in the
 * first one by chance only: because of its keys, or because a user's branch is also the first of the list. Customers, products and users
 * are the same, so whatever is tested in one company can be tested in the other.
 */
import type { Row } from './core.ts';

const CURRENCY_NAMES = ['lira', 'dollar', 'euro', 'pound'] as const;
export type CurrencyName = (typeof CURRENCY_NAMES)[number];

/**
 * Where a user works, by warehouse codes. Usually that is wherever his role works, beginning with the company's oldest
 * warehouse.
 */
interface Workplace {
  /** The warehouse with which his documents begin; '' is none. */
  ownWarehouse?: string;
  /** The only warehouse that he can use. */
  onlyWarehouse?: string;
  /** He isn't told how many pieces are in the warehouses. */
  hidesQuantities?: true;
}

interface CompanySetup {
  name: string;
  /** The record keys that the company gives out begin after this one. */
  lastKeyBefore: bigint;
  /** Keys of single records that don't follow the others, by the records' codes. */
  fixedKeys: Record<string, bigint>;
  currencyKeys: Record<CurrencyName, bigint>;
  /** What the company's lists call its main currency. */
  mainCurrencyName: string;
  /** Branches with the names of their warehouses, the oldest first. */
  branches: [code: string, name: string, warehouses: string[]][];
  /** The month in which its fiscal years begin: 1 to 12. */
  firstMonthOfYear: number;
  /** By user name. Who is missing works wherever his role does. */
  workplaces: Record<string, Workplace>;
  /** Code of the cash box that is proposed to its users. */
  defaultCashBox: string;
  /** Payment plans that can be chosen where a sale is paid, by their names. */
  paymentPlansForSales: RegExp;
  /** Returns whether the exchange rates of a day are published at this time of the day ("09:00"). */
  hasRates(day: string, time: string): boolean;
  /** Products without stock, by their codes. */
  soldOut: RegExp;
  /** Products without a price, by their codes: the user has to enter it. */
  withoutPrice: RegExp;
  /** Products on special offer, by their codes. */
  onSpecialOffer: RegExp;
  /** Dishes that are cheaper at certain hours, by their names. */
  inHappyHour: RegExp;
  /** Whether the prices of the first price list include VAT. */
  pricesIncludeVat: boolean;
  /** Whether goods can also be sent to branches in which the user doesn't work. */
  canSendToAnyBranch: boolean;
  /** Whether form templates leave it to the app to fill the choices of branches, warehouses and fixed lists. */
  leavesOutChoices: boolean;
  /** Fields that are mandatory besides the usual ones, as "table.field". */
  mandatoryFields: string[];
  /** Fields that can't be edited besides the usual ones, as "table.field". */
  readOnlyFields: string[];
  /** Company parameters that differ from the usual ones. */
  parameters: Record<string, string | number>;
  /** Titles of its own reports, by the codes of the standard reports that they replace. */
  reportTitles: Record<string, string>;
  /** Rights that a role doesn't have here, and methods that are refused to it, although it has them elsewhere. */
  refusedByRole: Record<string, RegExp>;
}

const firstCompany: CompanySetup = {
  name: 'Yelduran Grup Ticaret ve Turizm A.Ş.',
  lastKeyBefore: 9223365439785137000n,
  fixedKeys: { K01: 4142n, '01': 3829n, '02': 3835n, '03': 3840n, '04': 3843n },
  currencyKeys: { lira: 9223365439785136625n, dollar: 1835n, euro: 1837n, pound: 1839n },
  mainCurrencyName: 'TL',
  branches: [
    ['01', 'Merkez', ['Merkez Depo', 'Mağaza', 'İade Deposu']],
    ['02', 'Sahil', ['Sahil Depo', 'Otel Ambarı']],
    ['03', 'Atölye', ['Üretim Deposu']],
    ['04', 'Havalimanı', ['Havalimanı Reyonu']],
  ],
  firstMonthOfYear: 1,
  workplaces: {},
  defaultCashBox: 'K01',
  paymentPlansForSales: /./,
  hasRates: () => true,
  soldOut: /^$/,
  withoutPrice: /^$/,
  onSpecialOffer: /^KRT-004$/,
  inHappyHour: /^$/,
  pricesIncludeVat: true,
  canSendToAnyBranch: false,
  leavesOutChoices: false,
  mandatoryFields: [],
  readOnlyFields: [],
  parameters: {},
  reportTitles: {},
  refusedByRole: {},
};

const CITIES =
  'Adana Ankara Antalya Bursa Denizli Eskişehir Gaziantep Isparta İstanbul İzmir Kayseri Konya Muğla Şanlıurfa Van';
/**
 * A chain of shops: its oldest branches aren't the first ones of any list, and all have warehouses of the same names.
 */
const branchNumbers = [50, 17, 2, ...Array.from({ length: 60 }, (_, i) => i + 1)];
const createBranch = (n: number): CompanySetup['branches'][number] => {
  const code = String(n).padStart(3, '0');
  return [
    code,
    `Şube ${code} ${CITIES.split(' ')[(n * 7) % 15]}`,
    ['Mağaza Depo', 'Araç Depo', 'İade Deposu'],
  ];
};

const secondCompany: CompanySetup = {
  name: 'Yelduran Deneme Ltd. Şti.',
  lastKeyBefore: 9223365441120000000n,
  fixedKeys: { GS1: 9223365441119000021n },
  currencyKeys: {
    lira: 2204n,
    dollar: 9223365441119000011n,
    euro: 9223365441119000012n,
    pound: 9223365441119000013n,
  },
  mainCurrencyName: 'TRY',
  branches: [...new Set(branchNumbers)].map(createBranch),
  firstMonthOfYear: 7,
  workplaces: {
    satis: { ownWarehouse: '171' },
    depo: { onlyWarehouse: '501' },
    onburo: { hidesQuantities: true },
    muhasebe: { ownWarehouse: '' },
  },
  defaultCashBox: 'K02',
  paymentPlansForSales: /NAKIT|KREDİ KARTI/,
  // There are none on Sundays, and on other days none before nine o'clock.
  hasRates: (day, time) => new Date(`${day}T12:00`).getDay() !== 0 && time >= '09:00',
  soldOut: /^(KRT-01[05]|GDA-03[03]|HRD-04[48])$/,
  withoutPrice: /^(KRT-012|GDA-028|HRD-050)$/,
  onSpecialOffer: /^(KRT-00[4-9]|GDA-02\d)$/,
  inHappyHour: /Kebap|Limonata/,
  pricesIncludeVat: false,
  canSendToAnyBranch: true,
  leavesOutChoices: true,
  mandatoryFields: ['scf_marka.marka', 'gts_notlar.konu'],
  readOnlyFields: ['scf_carikart.uyarinotu'],
  parameters: {
    'bcs.bordro.not.bilgi': 'H',
    'bcs.fisno.enabled': 'E',
    'efa.earsiv.entegratoregonderim': 'H',
    'mob.uretim.dara': 'E',
    'mob.uretim.hareketkodu': 'E',
    'mob.yazdirma.irsaliye': 'H',
    'mob.yazdirma.malzemefisi': 'H',
    'muh.muhasebefisi.mfdurumusabitleme': 'E',
    'muh.muhasebefisi.otomatiksatiraciklamasi': 'E',
    'muh.muhasebefisi.otomatiksatiraciklamasiformati': '[fisno] [aciklama] [tarih]',
    'muh.muhasebefisi.yazdirmasorusu': 'H',
    'ote.cin.cinnotuuyarisi': 'H',
    'ote.cout.alacakbakiyeuyari': 'H',
    'ote.cout.konaklamaekstresiyaz': 'yazdirma',
    'ote.folyoislem.dovizkuru': 1,
    'ote.folyoislem.odemeturuacentetext': 'Firma',
    'ote.misafirkartikodu.enabled': 'H',
    'ote.rezkart.odatipikontrol': 2,
    'ote.rezkart.rezervasyonnokontrol': 1,
    'ote.rezkart.vouchernokontrol': 1,
    'per.bordro.puantajdegistirme': 'E',
    'per.personel.eksikgunkontrolu': 'E',
    'per.personelizin.yillikizinhaketmedenkullanma': 'E',
    'rst.doviz.restoran': 1,
    'rst.restoran.05porsiyon': '0,5',
    'rst.restoran.15porsiyon': '1,5',
    'rst.restoran.20porsiyonlabel': '',
    'rst.restoran.cariindirimiuygula': 'E',
    'rst.restoran.kampanyaaktif': 'E',
    'rst.restoran.masabilgisicarisecimsekli': '',
    'rst.restoran.masabilgisiodenmezsecimsekli': '',
    'rst.restoran.masafiyattipi': 'fiyat1',
    'rst.restoran.selfservisfiyattipi': 'fiyat2',
    'scf.belgeno.fatura': 'E',
    'scf.belgeno.siparis': 'E',
    'scf.belgeno.kasafisi': 'H',
    'scf.cari.carikodsubekontrolu': 'E',
    'scf.cari.hareketler.siparisleridahilet': 'E',
    'scf.cari.not.bilgi': 'H',
    'scf.cariliste.irsaliyeleridahilet': 'H',
    'scf.fatura.satis.maxkalem': 40,
    'scf.fiyat.uretimfisi': '12',
    'scf.fiyatgor.fiyatgor_1': 'fiyat2',
    'scf.fiyatgor.fiyatgor_3': 'fiyat10',
    'scf.fiyatgor.kdvharicfiyat': 'E',
    'scf.kasafisi.giderfisi_ontanimlikdv_orani': 10,
    'scf.rafyeri.belgekalemleri.siralama': '',
    'scf.sif.barkod': 'B',
    'scf.sif.farklibarkodokutuncastokayir': 'E',
    'scf.sif.hizlisatis.odemeplanikutulari': 'H',
    'scf.sif.lot.lotdepomiktari': 'H',
    'scf.sif.ontanimlibarkod': '9223365441119000021',
    'scf.sif.pasifurun': 3,
    'scf.sif.stokbilgigostermodu.fiyat2': 'fiyat10',
    'scf.sif.stopaj.satis': 'E',
    'scf.siparis.bekleyenmiktarsatiskontrol': 2,
    'scf.siparis.sevkedilmissiparis.birimfiyatdegistirme': 'E',
    'scf.stok.kdvdurum': '',
    'scf.stok.stoktakilerigoster': 'E',
    'scf.teklif.onay.ontanimli': 'ANALIZ',
    'shy.servisformu.fisnumarasidegissin': 'H',
    'shy.servisformu.irsaliyeturumalzemecikis': 2,
    'shy.servisformu.karsiseri': 'E',
    'shy.servisformu.surecnotugoster': 'H',
    'sis.doviz.genel': 1,
    'sis.ondalik.miktar': 3,
    'sis.sistem.herzamanbuyukharf': 'E',
    'ure.ure.uretimemri.gerceklesen.soru': 'E',
  },
  reportTitles: { scf3101a: 'Yelduran Tahsilat Makbuzu' },
  refusedByRole: {
    satis: /^gen\.scf\.scf[23]000|^gen\.sis\.sis1250\.06|^scf\.scf2100\.1[45]/,
    muhasebe: /^gen\.scf\.scf1100\.03/,
    onburo: /^ote\.ote3100|^scf_odeme_plani_/,
    kat: /^ote\.ote3200\.02|^ote_(toplu_)?arizaformu_ekle$/,
    teknisyen: /^sis_kullanici_listele$|^shy\.shy1000\.06|^gts\.gts1000\.18|^gts\.gts2000/,
    uretim: /^ure\.ure3000\.0[2-4]/,
  },
};

const companies = [firstCompany, secondCompany];
/** Returns the setup of company 1 or 2. */
export const companyOf = ({ company }: { company: number }): CompanySetup => companies[company - 1]!;
/** Returns whether this company refuses a right or a method to a role that usually has it. */
export const isRefusedToRole = (db: { company: number }, role: string, rightOrMethod: string): boolean =>
  !!companyOf(db).refusedByRole[role]?.test(rightOrMethod);
/** Returns where a user works; {} if it is wherever his role does. */
export const workplaceOf = (db: { company: number }, user: Row): Workplace =>
  companyOf(db).workplaces[user.kullaniciadi] ?? {};
