import { hasKey, keyOf, type Row } from '@/core/keys';
import { type Call, resultOf } from '@/core/webservice';
import type { Io } from '../io';

/** Whether a hotel's guest has checked out by now; undefined when nobody can say. */
export async function hasLeft(key: unknown, call: Call): Promise<boolean | undefined> {
  const stay = resultOf<Row>(await call('ote_rezervasyonkarti_getir', { key }, { silent: true }));
  return stay && stay.durum === 'A';
}

/** The minibar or a meal is often entered while its guest pays at the desk: nobody would collect it any more. */
export async function mayCharge(stay: unknown, { call, ask }: Pick<Io, 'call' | 'ask'>): Promise<boolean> {
  const key = keyOf(stay);
  if (!hasKey(key) || !(await hasLeft(key, call))) return true;
  const text = 'Bu misafirin check-out işlemi yapılmış, hesabı kapanmış. Yine de kaydedilsin mi?';
  return (await ask('Misafir Ayrılmış', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}
