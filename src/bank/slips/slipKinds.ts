import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { Form, Values } from '@/framework/form/types';

export type Side = 'borc' | 'alacak';

interface SlipKind {
  /** How the server spells the kind in its lists. */
  nameInLists: string;
  name: string;
  /** Right to add one; a kind without it comes into being elsewhere. */
  addRight?: string;
  /** The side on which the bank stands in a transfer from or to an account. */
  transferSide?: Side;
}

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

export const slipKindNames: Record<string, string> = Object.fromEntries(
  Object.entries(slipKinds).map(([code, { name }]) => [code, name]),
);

export const transferSideOf = (code: string): Side | undefined => slipKinds[code]?.transferSide;

/** The code of a kind that lists name in either way. */
export const findKindCode = (turu: unknown): string =>
  Object.keys(slipKinds).find(code => code === turu || slipKinds[code]!.nameInLists === turu) ??
  String(turu ?? '');

/** The kind of the slip, also for its lines. */
export const kindCodeOf = (form: Form): string =>
  findKindCode(form.screenParams.fisTur ?? (form.parentForm ?? form).values.turu);

/** A movement of an account names its slip beside itself. */
export const slipKeyOf = (row: Values) =>
  hasKey(row._key_bcs_banka_fisi) ? row._key_bcs_banka_fisi : row._key;

const AMOUNT_FIELDS = ['borc', 'alacak', 'borc_cari', 'alacak_cari', 'kurfarkiborc', 'kurfarkialacak'];

/** The amounts that a line of this kind doesn't have. */
export function fieldsToHide(code: string): string[] {
  const side = transferSideOf(code);
  const own =
    code === 'KF' ? ['kurfarkiborc', 'kurfarkialacak'] : side ? [side, `${side}_cari`] : ['borc', 'alacak'];
  return [...AMOUNT_FIELDS.filter(name => !own.includes(name)), ...(side ? [] : ['_key_sis_doviz_cari'])];
}

/** A line books one amount on a bank account; a transfer also names who sent or got it. */
export function isLineComplete(code: string, line: Values): boolean {
  const [debit, credit] = [toBigOrZero(line.borc), toBigOrZero(line.alacak)];
  const side = transferSideOf(code);
  const booked = side
    ? toBigOrZero(line[side]).gt(0) && hasKey(keyOf(line._key_scf_cari))
    : (debit.eq(0) && credit.gt(0)) || (credit.eq(0) && debit.gt(0));
  return code !== 'KF' && booked && hasKey(keyOf(line._key_bcs_bankahesabi));
}
