import { hasKey, type Key, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { BankMovement, BankSlip, BankSlipLine } from '@/core/records/bank';
import type { Form, FormValues } from '@/framework/form/types';

/** Debit or credit. */
export type Side = 'borc' | 'alacak';

/** A kind of bank slip, such as an incoming transfer. */
interface SlipKind {
  /** What the server's lists call the kind. */
  nameInLists: string;
  name: string;
  /** The right to add such a slip. Undefined if users can't add one here. */
  addRight?: string;
  /** Only for transfers from or to a customer or supplier: the side on which the bank account is booked. */
  transferSide?: Side;
}

/** By the code that a slip has as `turu`. */
export const slipKinds: Record<string, SlipKind> = {
  BNK: { nameInLists: 'Banka Fişi (Banka)', name: 'Banka Fişi', addRight: 'bcs.bcs1100.02.00' },
  VRM: { nameInLists: 'Virman (Banka)', name: 'Virman', addRight: 'bcs.bcs1100.02.01' },
  GEHVL: {
    nameInLists: 'Gelen Havale (Banka)',
    name: 'Gelen Havale',
    addRight: 'bcs.bcs1100.02.02',
    transferSide: 'borc',
  },
  GOHVL: {
    nameInLists: 'Gönderilen Havale (Banka)',
    name: 'Gönderilen Havale',
    addRight: 'bcs.bcs1100.02.03',
    transferSide: 'alacak',
  },
  ACLS: { nameInLists: 'Açılış Fişi (Banka)', name: 'Açılış Fişi', addRight: 'bcs.bcs1100.02.04' },
  KF: { nameInLists: 'Kur Farkı Fişi (Banka)', name: 'Kur Farkı Fişi' },
};

/** Names of the kinds, by their code. */
export const slipKindNames: Record<string, string> = Object.fromEntries(
  Object.entries(slipKinds).map(([code, { name }]) => [code, name]),
);

export const transferSideOf = (kindCode: BankSlip['turu']): Side | undefined =>
  slipKinds[kindCode]?.transferSide;

/**
 * Finds the code of a kind by what a list says, which is the code or `nameInLists`: "GEHVL" for "Gelen Havale (Banka)".
 * Returns an unknown text as it is, "" for none.
 */
export const findKindCode = (turu: unknown): BankSlip['turu'] =>
  (Object.keys(slipKinds).find(code => code === turu || slipKinds[code]!.nameInLists === turu) ??
    String(turu ?? '')) as BankSlip['turu'];

/** Returns the code of the slip's kind. Also takes the form of a line. */
export const kindCodeOf = (
  form: Pick<Form<BankSlip>, 'values' | 'parentForm' | 'screenParams'>,
): BankSlip['turu'] => findKindCode(form.screenParams.fisTur ?? (form.parentForm ?? form).values.turu);

/**
 * Returns the key of a row's bank slip, also if the row is a movement or line of that slip and has a key of its own.
 */
export const slipKeyOf = (row: Pick<BankMovement, '_key' | '_key_bcs_banka_fisi'>): Key =>
  hasKey(row._key_bcs_banka_fisi) ? row._key_bcs_banka_fisi! : row._key;

const AMOUNT_FIELDS: (keyof BankSlipLine)[] = [
  'borc',
  'alacak',
  'borc_cari',
  'alacak_cari',
  'kurfarkiborc',
  'kurfarkialacak',
];

/**
 * Returns the names of the fields for amounts and their currency that a line of this kind of slip doesn't have. A
 * transfer keeps the amount on its own side, also in the account's currency; exchange differences keep their own two
 * amounts. All other kinds, unknown ones included, keep debit and credit.
 */
export function fieldsToHide(kindCode: BankSlip['turu']): (keyof BankSlipLine)[] {
  const side = transferSideOf(kindCode);
  const shownFields: (keyof BankSlipLine)[] =
    kindCode === 'KF'
      ? ['kurfarkiborc', 'kurfarkialacak']
      : side
        ? [side, `${side}_cari`]
        : ['borc', 'alacak'];
  return [
    ...AMOUNT_FIELDS.filter(name => !shownFields.includes(name)),
    ...(side ? [] : (['_key_sis_doviz_cari'] as const)),
  ];
}

/**
 * Returns whether a line can be saved: it needs a bank account and an amount above 0 on one side only. A transfer needs
 * the amount on its own side, and the customer or supplier. Always false for exchange differences ('KF'), which users
 * can't enter.
 */
export function isLineComplete(kindCode: BankSlip['turu'], line: FormValues<BankSlipLine>): boolean {
  const [debit, credit] = [toBigOrZero(line.borc), toBigOrZero(line.alacak)];
  const side = transferSideOf(kindCode);
  const hasAmount = side
    ? toBigOrZero(line[side]).gt(0) && hasKey(keyOf(line._key_scf_cari))
    : (debit.eq(0) && credit.gt(0)) || (credit.eq(0) && debit.gt(0));
  return kindCode !== 'KF' && hasAmount && hasKey(keyOf(line._key_bcs_bankahesabi));
}
