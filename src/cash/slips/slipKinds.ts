import { documentKinds } from '@/core/documentKinds';
import type { CashSlip } from '@/core/records/cash';
import type { Form } from '@/framework/form/types';

type Field = keyof CashSlip;

/** A kind of cash slip, such as a collection from an account. */
export interface SlipKind {
  name: string;
  /** The right to add such a slip. Undefined if users can't add one here. */
  addRight?: string;
  /**
   * Which of the `kindSpecificFields` such a slip has. A name with "*" is required, one with "!" is locked. What also
   * depends on the values is in `fieldStates` of cashSlipForm.ts.
   */
  fields: readonly `${'' | '*' | '!'}${Field}`[];
  /** Dated at the first moment of the fiscal period, before all other slips. */
  isOpeningBalance?: true;
}

/** Fields that a slip only has if its kind names them. All other fields are on every slip. */
export const kindSpecificFields: readonly Field[] = [
  '_key_scf_carikart',
  '_key_sis_doviz_cari',
  '_key_scf_satiselemani',
  '_key_bcs_bankahesabi',
  '_key_scf_hizmetkart',
  'borc',
  'borc_cari',
  'alacak',
  'alacak_cari',
  'matrah',
  'kdvoran',
  'kdvdurum',
  'kdvtutari',
  'tevkifatorani',
  'tevkifattutari',
  'stopajorani',
  'stopajtutari',
  'ovtutari',
  '_key_ote_rezervasyonkarti',
  'odemeturu',
  'islemyapan',
];

const TAX_FIELDS = [
  '*matrah',
  '*kdvoran',
  'kdvdurum',
  '!kdvtutari',
  'tevkifatorani',
  '!tevkifattutari',
  'stopajorani',
  '!stopajtutari',
  'ovtutari',
] as const;
const STAY_FIELDS = ['!_key_ote_rezervasyonkarti', 'islemyapan', 'odemeturu'] as const;

/**
 * By the code that a slip has as `turu`. Money that comes into the cash box is its debit ("borc"), money that goes out
 * its credit ("alacak").
 */
export const slipKinds: Record<string, SlipKind> = {
  TAH: {
    name: 'Cari Hesap Tahsilat',
    addRight: 'scf.scf3100.02.00.00',
    fields: ['*_key_scf_carikart', '*borc', 'borc_cari', '!_key_sis_doviz_cari', '_key_scf_satiselemani'],
  },
  ODM: {
    name: 'Cari Hesap Ödeme',
    addRight: 'scf.scf3100.02.00.01',
    fields: ['*_key_scf_carikart', '*alacak', 'alacak_cari', '!_key_sis_doviz_cari', '_key_scf_satiselemani'],
  },
  YAT: {
    name: 'Bankaya Yatırılan',
    addRight: 'scf.scf3100.02.01.00',
    fields: ['*_key_bcs_bankahesabi', '*alacak', 'alacak_cari', '!_key_sis_doviz_cari'],
  },
  CEK: {
    name: 'Bankadan Çekilen',
    addRight: 'scf.scf3100.02.01.01',
    fields: ['*_key_bcs_bankahesabi', '*borc', 'borc_cari', '!_key_sis_doviz_cari'],
  },
  ACBO: {
    name: 'Açılış (Borç)',
    addRight: 'scf.scf3100.02.02.00',
    fields: ['*borc'],
    isOpeningBalance: true,
  },
  ACAL: {
    name: 'Açılış (Alacak)',
    addRight: 'scf.scf3100.02.02.01',
    fields: ['*alacak'],
    isOpeningBalance: true,
  },
  VRBO: { name: 'Virman (Borç)', addRight: 'scf.scf3100.02.02.02', fields: ['*borc'] },
  VRAL: { name: 'Virman (Alacak)', addRight: 'scf.scf3100.02.02.03', fields: ['*alacak'] },
  KFBO: { name: 'Kur Farkı (Borç)', fields: ['*borc', '!dovizkuru', '!raporlamadovizkuru'] },
  KFAL: { name: 'Kur Farkı (Alacak)', fields: ['*alacak', '!dovizkuru', '!raporlamadovizkuru'] },
  HZMT: {
    name: 'Gider(Hizmet) Fişi',
    addRight: 'scf.scf3100.02.02.06',
    fields: ['*_key_scf_hizmetkart', '*alacak', ...TAX_FIELDS],
  },
  OTAH: { name: 'Otel Tahsilat', fields: ['*borc', ...STAY_FIELDS] },
  OODM: { name: 'Otel Ödeme', fields: ['*alacak', ...STAY_FIELDS] },
};

/** Names of the kinds, by their code. */
export const slipKindNames: Record<string, string> = Object.fromEntries(
  Object.entries(slipKinds).map(([turu, { name }]) => [turu, name]),
);

/** Names of the kinds, also of invoices: lists show those that were paid in cash, too. */
export const cashRowKindNames: Record<string, string> = {
  ...Object.fromEntries(documentKinds.FAT.subKinds.map(({ turu, name }) => [turu, name])),
  ...slipKindNames,
};

/**
 * Returns the code of the kind that an open slip has, such as "TAH". A new slip has the kind that it was opened with.
 */
export const kindCodeOf = (form: Form<CashSlip>): CashSlip['turu'] =>
  form.record.turu ?? form.screenParams.fisTuru ?? form.values.turu;

/** Returns the kind of an open slip. A kind that the app doesn't know has all fields. */
export const kindOf = (form: Form<CashSlip>): SlipKind =>
  slipKinds[kindCodeOf(form)] ?? { name: '', fields: kindSpecificFields };
