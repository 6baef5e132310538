import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { Form, Values } from '@/framework/form/types';

export type Side = 'borc' | 'alacak';

interface SlipKind {
  /** How the server spells the kind in its lists. */
  long: string;
  name: string;
  /** Right to add one; a kind without it comes into being elsewhere. */
  right?: string;
  /** The side on which the bank stands in a transfer from or to an account. */
  side?: Side;
}

export const slipKinds: Record<string, SlipKind> = {
  BNK: { long: 'Banka Fişi (Banka)', name: 'Banka Fişi', right: 'bcs.bcs1100.02.00' },
  VRM: { long: 'Virman (Banka)', name: 'Virman', right: 'bcs.bcs1100.02.01' },
  GEHVL: {
    long: 'Gelen Havale (Banka)',
    name: 'Gelen Havale',
    right: 'bcs.bcs1100.02.02',
    side: 'borc',
  },
  GOHVL: {
    long: 'Gönderilen Havale (Banka)',
    name: 'Gönderilen Havale',
    right: 'bcs.bcs1100.02.03',
    side: 'alacak',
  },
  ACLS: { long: 'Açılış Fişi (Banka)', name: 'Açılış Fişi', right: 'bcs.bcs1100.02.04' },
  KF: { long: 'Kur Farkı Fişi (Banka)', name: 'Kur Farkı Fişi' },
};

export const slipNames: Record<string, string> = Object.fromEntries(
  Object.entries(slipKinds).map(([code, { name }]) => [code, name]),
);

export const sideOf = (code: string): Side | undefined => slipKinds[code]?.side;

/** The code of a kind that lists name in either way. */
export const codeOf = (turu: unknown): string =>
  Object.keys(slipKinds).find(code => code === turu || slipKinds[code]!.long === turu) ?? String(turu ?? '');

/** The kind of the slip, also for its lines. */
export const kindOf = (form: Form): string =>
  codeOf(form.screenParams.fisTur ?? (form.parentForm ?? form).values.turu);

/** A movement of an account names its slip beside itself. */
export const slipKey = (row: Values) =>
  hasKey(row._key_bcs_banka_fisi) ? row._key_bcs_banka_fisi : row._key;

const AMOUNTS = ['borc', 'alacak', 'borc_cari', 'alacak_cari', 'kurfarkiborc', 'kurfarkialacak'];

/** The amounts that a line of this kind doesn't have. */
export function hiddenAmounts(code: string): string[] {
  const side = sideOf(code);
  const own =
    code === 'KF' ? ['kurfarkiborc', 'kurfarkialacak'] : side ? [side, `${side}_cari`] : ['borc', 'alacak'];
  return [...AMOUNTS.filter(name => !own.includes(name)), ...(side ? [] : ['_key_sis_doviz_cari'])];
}

/** A line books one amount on a bank account; a transfer also names who sent or got it. */
export function isComplete(code: string, line: Values): boolean {
  const [debit, credit] = [toBigOrZero(line.borc), toBigOrZero(line.alacak)];
  const side = sideOf(code);
  const booked = side
    ? toBigOrZero(line[side]).gt(0) && hasKey(keyOf(line._key_scf_cari))
    : (debit.eq(0) && credit.gt(0)) || (credit.eq(0) && debit.gt(0));
  return code !== 'KF' && booked && hasKey(keyOf(line._key_bcs_bankahesabi));
}
