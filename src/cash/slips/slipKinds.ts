import { documentKinds } from '@/core/documentKinds';

/**
 * The kinds of cash slips, by the code that a slip carries as `turu`. Which fields a kind of slip has stands
 * here; what depends on what is typed, in `look` of Scf3101.ts.
 */
export interface SlipKind {
  name: string;
  /** Right to add one; a kind without it comes into being elsewhere. */
  addRight?: string;
  /** Which of the fields below the slip has. "*" must be filled, "!" can't be typed into. Other fields are common to all. */
  fields: string;
  /** Stands at the period's first moment, before all other slips. */
  isOpeningBalance?: true;
}

/** Fields that a slip only has where its kind names them. */
export const fieldsByKind = `
  _key_scf_carikart _key_sis_doviz_cari _key_scf_satiselemani _key_bcs_bankahesabi _key_scf_hizmetkart
  borc borc_cari alacak alacak_cari
  matrah kdvoran kdvdurum kdvtutari tevkifatorani tevkifattutari stopajorani stopajtutari ovtutari
  _key_ote_rezervasyonkarti odemeturu islemyapan
`
  .trim()
  .split(/\s+/);

const TAX_FIELDS =
  '*matrah *kdvoran kdvdurum !kdvtutari tevkifatorani !tevkifattutari stopajorani !stopajtutari ovtutari';
const STAY_FIELDS = '!_key_ote_rezervasyonkarti islemyapan odemeturu';

// Money that comes into the box is its debit ("borc"), money that goes out its credit ("alacak").
export const slipKinds: Record<string, SlipKind> = {
  TAH: {
    name: 'Cari Hesap Tahsilat',
    addRight: 'scf.scf3100.02.00.00',
    fields: '*_key_scf_carikart *borc borc_cari !_key_sis_doviz_cari _key_scf_satiselemani',
  },
  ODM: {
    name: 'Cari Hesap Ödeme',
    addRight: 'scf.scf3100.02.00.01',
    fields: '*_key_scf_carikart *alacak alacak_cari !_key_sis_doviz_cari _key_scf_satiselemani',
  },
  YAT: {
    name: 'Bankaya Yatırılan',
    addRight: 'scf.scf3100.02.01.00',
    fields: '*_key_bcs_bankahesabi *alacak alacak_cari !_key_sis_doviz_cari',
  },
  CEK: {
    name: 'Bankadan Çekilen',
    addRight: 'scf.scf3100.02.01.01',
    fields: '*_key_bcs_bankahesabi *borc borc_cari !_key_sis_doviz_cari',
  },
  ACBO: { name: 'Açılış (Borç)', addRight: 'scf.scf3100.02.02.00', fields: '*borc', isOpeningBalance: true },
  ACAL: {
    name: 'Açılış (Alacak)',
    addRight: 'scf.scf3100.02.02.01',
    fields: '*alacak',
    isOpeningBalance: true,
  },
  VRBO: { name: 'Virman (Borç)', addRight: 'scf.scf3100.02.02.02', fields: '*borc' },
  VRAL: { name: 'Virman (Alacak)', addRight: 'scf.scf3100.02.02.03', fields: '*alacak' },
  KFBO: { name: 'Kur Farkı (Borç)', fields: '*borc !dovizkuru !raporlamadovizkuru' },
  KFAL: { name: 'Kur Farkı (Alacak)', fields: '*alacak !dovizkuru !raporlamadovizkuru' },
  HZMT: {
    name: 'Gider(Hizmet) Fişi',
    addRight: 'scf.scf3100.02.02.06',
    fields: `*_key_scf_hizmetkart *alacak ${TAX_FIELDS}`,
  },
  OTAH: { name: 'Otel Tahsilat', fields: `*borc ${STAY_FIELDS}` },
  OODM: { name: 'Otel Ödeme', fields: `*alacak ${STAY_FIELDS}` },
};

export const slipKindNames: Record<string, string> = Object.fromEntries(
  Object.entries(slipKinds).map(([turu, { name }]) => [turu, name]),
);

/** In lists, where invoices that were paid in cash stand among the slips. */
export const cashRowKindNames: Record<string, string> = {
  ...Object.fromEntries(documentKinds.FAT.subKinds.map(({ turu, name }) => [turu, name])),
  ...slipKindNames,
};
