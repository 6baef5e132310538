/** Company parameters. */
import { companyOf } from '../companies.ts';

/**
 * All parameters by their codes; "E" is yes, "H" is no. Areas add their own, and the second company has other values
 * for many of them.
 */
export const parameters: Record<string, string | number> = {
  'sis.sistem.herzamanbuyukharf': 'H',
  'sis.doviz.genel': 0,
  'sis.doviz.raporlama': 0,
  'sis.ondalik.miktar': 2,
  'sis.ondalik.para': 2,
  'sis.ondalik.doviz': 4,
  'sis.ondalik.listepara': 2,

  'sms.sms.cari_yenialici': 'H',
  'scf.cari.carikodsubekontrolu': 'H',
  'scf.cari.not.bilgi': 'E',
  'scf.cariliste.irsaliyeleridahilet': 'E',
  'scf.cari.hareketler.siparisleridahilet': 'H',
  // New customers have no credit limit.
  'scf.cari.risk.ontanimli': 0,
  'scf.cari.risk.ontanimli.turu': '',
  'scf.cari.risk.ontanimli.islemi': '',
  'scf.cari.risk.ontanimli.islemi.irs': '',
  'scf.cari.risk.ontanimli.islemi.sip': '',
  'scf.satiselemani.kullanici.cari': 'E',
  'scf.satiselemani.kullanici': 'E',
  'scf.satiselemani.islem.sec': 'E',

  'scf.stok.kdvdurum': 'H',
  'scf.fiyat.uretimfisi': '1',
  'scf.stok.stoktakilerigoster': 'H',
  'scf.stok.barkod.eanonnumara': '20',
  'scf.stok.barkod.ondalik': 3,
  'scf.fiyatgor.fiyatgor_1': 'fiyat1',
  'scf.fiyatgor.fiyatgor_2': 'fiyat2',
  'scf.fiyatgor.fiyatgor_3': 'yok',
  'scf.fiyatgor.gorsel': 'fiyat1',
  'scf.fiyatgor.kdvharicfiyat': 'H',
  'scf.hizmet.satiskdvorani': 20,
  'scf.hizmet.satiskdvoranitoptan': 20,
  'scf.hizmet.aliskdvorani': 20,

  // Metres between the user and the customer at which a visit may begin; 0: anywhere.
  'mob.mob.rotamesafesi': 0,
  'dag.rota.ziyaret.ziyaretlersiraliolsun': 'H',
  'dag.rota.ziyaret.carilerbitmedengunbitirilmesin': 'H',
};

/** What tests have set since; it wins over everything else, in both companies. */
const changedParameters: typeof parameters = {};
/** Changes parameters in both companies. */
export const setParameters = (more: typeof parameters) => Object.assign(changedParameters, more);
export const resetParameters = () => {
  for (const name of Object.keys(changedParameters)) delete changedParameters[name];
};

export const parametersOf = (db: { company: number }): typeof parameters => ({
  ...parameters,
  ...companyOf(db).parameters,
  ...changedParameters,
});
/** Returns one parameter of a company as text; "" if it has none. */
export const parameterValue = (db: { company: number }, name: string): string =>
  String(changedParameters[name] ?? companyOf(db).parameters[name] ?? parameters[name] ?? '');
