import { hasKey, keyOf } from '@/core/keys';
import { amount } from '@/core/numbers';
import type { Form, Values } from '@/framework/form/types';

interface SlipKind {
  /** How the server spells the kind in its lists. */
  long: string;
  name: string;
  /** Right to add one; a kind without it comes into being elsewhere. */
  right?: string;
  /** The side on which the bank stands in a transfer from or to an account. */
  side?: 'borc' | 'alacak';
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

/** The code of a kind that lists name in either way. */
export const codeOf = (turu: unknown): string =>
  Object.keys(slipKinds).find(code => code === turu || slipKinds[code]!.long === turu) ?? String(turu ?? '');

/** The kind of the slip, also for its lines. */
export const kindOf = (f: Form): string => codeOf(f.opener.fisTur ?? (f.up ?? f).v.turu);

/** A movement of an account names its slip beside itself. */
export const slipKey = (row: Values) =>
  hasKey(row._key_bcs_banka_fisi) ? row._key_bcs_banka_fisi : row._key;

export const AMOUNTS = ['borc', 'alacak', 'borc_cari', 'alacak_cari', 'kurfarkiborc', 'kurfarkialacak'];

/** The amounts that a line of this kind doesn't have. */
export function hiddenAmounts(code: string): string[] {
  const side = slipKinds[code]?.side;
  const own =
    code === 'KF' ? ['kurfarkiborc', 'kurfarkialacak'] : side ? [side, `${side}_cari`] : ['borc', 'alacak'];
  return [...AMOUNTS.filter(name => !own.includes(name)), ...(side ? [] : ['_key_sis_doviz_cari'])];
}

/** What follows when an amount was typed. An account is moved by exactly what moved at the bank. */
export function following(code: string, name: string, value: unknown): Values {
  if (amount(value).eq(0)) return {};
  if (code === 'BNK') return name === 'borc' ? { alacak: '0.00' } : name === 'alacak' ? { borc: '0.00' } : {};
  const side = slipKinds[code]?.side;
  if (name === side) return { [`${side}_cari`]: value };
  return side && name === `${side}_cari` ? { [side]: value } : {};
}

/** A line books one amount on a bank account; a transfer also names who sent or got it. */
export function isComplete(code: string, line: Values): boolean {
  const [debit, credit] = [amount(line.borc), amount(line.alacak)];
  const side = slipKinds[code]?.side;
  const booked = side
    ? amount(line[side]).gt(0) && hasKey(keyOf(line._key_scf_cari))
    : (debit.eq(0) && credit.gt(0)) || (credit.eq(0) && debit.gt(0));
  return code !== 'KF' && booked && hasKey(keyOf(line._key_bcs_bankahesabi));
}
