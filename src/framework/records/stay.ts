import { hasKey, keyOf, type Row } from '@/core/keys';
import { total } from '@/core/numbers';
import { type Call, type CallOptions, resultOf } from '@/core/webservice';
import type { Io } from '../io';

/** Whether a hotel's guest has checked out by now; undefined when nobody can say. */
export async function hasLeft(key: unknown, call: Call): Promise<boolean | undefined> {
  const stay = resultOf<Row>(await call('ote_rezervasyonkarti_getir', { key }, { silent: true }));
  return stay && stay.durum === 'A';
}

/** What a guest still owes, in the main currency; below 0 what he has paid too much. One that can't be read isn't a balance of 0. */
export async function balanceOf(
  key: unknown,
  call: Call,
  options?: CallOptions,
): Promise<string | undefined> {
  const params = { tableWhere: [], _key: key, odemeturu: 'E' };
  const rows = resultOf(await call('ote_rezervasyonkarti_bakiye_ozet', { params }, options));
  return Array.isArray(rows) ? total(rows, 'alt_yerelbakiye').toFixed() : undefined;
}

/** The minibar or a meal is often entered while its guest pays at the desk: nobody would collect it any more. */
export async function mayCharge(stay: unknown, { call, ask }: Pick<Io, 'call' | 'ask'>): Promise<boolean> {
  const key = keyOf(stay);
  if (!hasKey(key) || !(await hasLeft(key, call))) return true;
  const text = 'Bu misafirin check-out işlemi yapılmış, hesabı kapanmış. Yine de kaydedilsin mi?';
  return (await ask('Misafir Ayrılmış', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}
