import { documentKinds } from '@/core/documentKinds';

/**
 * The kinds of cash slips, by the code that a slip carries as `turu`. Which fields a kind of slip has stands
 * here; what depends on what is typed, in `look` of Scf3101.ts.
 */
export interface SlipKind {
  name: string;
  /** Right to add one; a kind without it comes into being elsewhere. */
  right?: string;
  /** Which of the fields below the slip has. "*" must be filled, "!" can't be typed into. Other fields are common to all. */
  has: string;
  /** Stands at the period's first moment, before all other slips. */
  opening?: true;
}

/** Fields that a slip only has where its kind names them. */
export const ownFields = `
  _key_scf_carikart _key_sis_doviz_cari _key_scf_satiselemani _key_bcs_bankahesabi _key_scf_hizmetkart
  borc borc_cari alacak alacak_cari
  matrah kdvoran kdvdurum kdvtutari tevkifatorani tevkifattutari stopajorani stopajtutari ovtutari
  _key_ote_rezervasyonkarti odemeturu islemyapan
`
  .trim()
  .split(/\s+/);

const TAXES =
  '*matrah *kdvoran kdvdurum !kdvtutari tevkifatorani !tevkifattutari stopajorani !stopajtutari ovtutari';
const STAY = '!_key_ote_rezervasyonkarti islemyapan odemeturu';

// Money that comes into the box is its debit ("borc"), money that goes out its credit ("alacak").
export const slipKinds: Record<string, SlipKind> = {
  TAH: {
    name: 'Cari Hesap Tahsilat',
    right: 'scf.scf3100.02.00.00',
    has: '*_key_scf_carikart *borc borc_cari !_key_sis_doviz_cari _key_scf_satiselemani',
  },
  ODM: {
    name: 'Cari Hesap Ödeme',
    right: 'scf.scf3100.02.00.01',
    has: '*_key_scf_carikart *alacak alacak_cari !_key_sis_doviz_cari _key_scf_satiselemani',
  },
  YAT: {
    name: 'Bankaya Yatırılan',
    right: 'scf.scf3100.02.01.00',
    has: '*_key_bcs_bankahesabi *alacak alacak_cari !_key_sis_doviz_cari',
  },
  CEK: {
    name: 'Bankadan Çekilen',
    right: 'scf.scf3100.02.01.01',
    has: '*_key_bcs_bankahesabi *borc borc_cari !_key_sis_doviz_cari',
  },
  ACBO: { name: 'Açılış (Borç)', right: 'scf.scf3100.02.02.00', has: '*borc', opening: true },
  ACAL: { name: 'Açılış (Alacak)', right: 'scf.scf3100.02.02.01', has: '*alacak', opening: true },
  VRBO: { name: 'Virman (Borç)', right: 'scf.scf3100.02.02.02', has: '*borc' },
  VRAL: { name: 'Virman (Alacak)', right: 'scf.scf3100.02.02.03', has: '*alacak' },
  KFBO: { name: 'Kur Farkı (Borç)', has: '*borc !dovizkuru !raporlamadovizkuru' },
  KFAL: { name: 'Kur Farkı (Alacak)', has: '*alacak !dovizkuru !raporlamadovizkuru' },
  HZMT: {
    name: 'Gider(Hizmet) Fişi',
    right: 'scf.scf3100.02.02.06',
    has: `*_key_scf_hizmetkart *alacak ${TAXES}`,
  },
  OTAH: { name: 'Otel Tahsilat', has: `*borc ${STAY}` },
  OODM: { name: 'Otel Ödeme', has: `*alacak ${STAY}` },
};

export const slipNames: Record<string, string> = Object.fromEntries(
  Object.entries(slipKinds).map(([turu, { name }]) => [turu, name]),
);

/** In lists, where invoices that were paid in cash stand among the slips. */
export const rowNames: Record<string, string> = {
  ...Object.fromEntries(documentKinds.FAT.subKinds.map(({ turu, name }) => [turu, name])),
  ...slipNames,
};
