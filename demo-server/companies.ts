/**
 * How the two companies are set up. They differ wherever real ones do: what holds in the first only because of its keys, or because
 * a user's own branch is also the first of the list, shows in the second. Customers, goods and people are the same, so whatever is
 * done in one can be done in the other.
 */
import type { Row } from './core.ts';

const CURRENCY_NAMES = ['lira', 'dollar', 'euro', 'pound'] as const;
export type CurrencyName = (typeof CURRENCY_NAMES)[number];

/** Where somebody works, by the codes of warehouses; usually wherever his role does, beginning with the company's oldest. */
interface Workplace {
  /** '' is nobody's own. */
  ownWarehouse?: string;
  onlyWarehouse?: string;
  /** How many pieces are there isn't told to him. */
  hidesQuantities?: true;
}

interface CompanySetup {
  name: string;
  /** Its records have later keys than this, but for a few. */
  lastKeyBefore: bigint;
  /** Those few, by their codes. */
  fixedKeys: Record<string, bigint>;
  currencyKeys: Record<CurrencyName, bigint>;
  /** What its people call the main currency. */
  mainCurrencyName: string;
  /** With their warehouses, from the oldest on. */
  branches: [code: string, name: string, warehouses: string[]][];
  /** The month with which its books begin. */
  firstMonthOfYear: number;
  workplaces: Record<string, Workplace>;
  /** A user's own cash box. */
  defaultCashBox: string;
  /** Payment plans that are offered where a sale is paid. */
  paymentPlansForSales: RegExp;
  /** Whether that day's rates are known at that time. */
  hasRates(day: string, time: string): boolean;
  /** Goods that are sold out. */
  soldOut: RegExp;
  /** Goods whose price is asked for. */
  withoutPrice: RegExp;
  /** Goods and dishes on offer. */
  onSpecialOffer: RegExp;
  inHappyHour: RegExp;
  /** Whether the first price list has its VAT in it. */
  pricesIncludeVat: boolean;
  /** Goods are sent to its other branches, too, by people who don't work there. */
  canSendToAnyBranch: boolean;
  /** Form descriptions name branches, warehouses and fixed lists, but leave it to the client to fill them in. */
  leavesOutChoices: boolean;
  /** Fields that have to be filled, and those that nobody types into, besides the usual ones. */
  mandatoryFields: string[];
  readOnlyFields: string[];
  parameters: Record<string, string | number>;
  /** Titles of its own reports, by the standard ones that they stand for. */
  reportTitles: Record<string, string>;
  /** Rights that its roles don't hold, and calls that it refuses them. */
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
/** A chain: the oldest branches aren't the first of any list, and each has warehouses of the same names. */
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
  // On Sundays nobody publishes any, on other days not before nine.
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
export const companyOf = ({ company }: { company: number }): CompanySetup => companies[company - 1]!;
export const isRefusedToRole = (db: { company: number }, role: string, rightOrMethod: string): boolean =>
  !!companyOf(db).refusedByRole[role]?.test(rightOrMethod);
export const workplaceOf = (db: { company: number }, user: Row): Workplace =>
  companyOf(db).workplaces[user.kullaniciadi] ?? {};
