import { showDay } from '@/core/days';
import { hasKey, keyOf, type Row } from '@/core/keys';
import { total } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type Call, type CallOptions, resultOf } from '@/core/webservice';
import type { Io } from '../io';

/** Who lives there, where and until when: whoever posts sees that it is the right folio. */
export function describeStay({ m_misafirler, _key_ote_oda, _key_ote_pansiyon, ...stay }: Row): string {
  const [guest] = m_misafirler ?? [];
  return [
    guest && `${guest.adi} ${guest.soyadi}`,
    _key_ote_oda?.odano,
    `${showDay(stay.gelistarihi)}-${showDay(stay.ayrilistarihi)}`,
    _key_ote_pansiyon?.aciklama,
  ]
    .filter(Boolean)
    .join('/');
}

const stayOf = async (key: unknown, call: Call): Promise<Row | undefined> =>
  resultOf<Row>(await call('ote_rezervasyonkarti_getir', { key }, { silent: true }));
const isOver = ({ durum }: Row): boolean => durum === 'A';

/** Whether a hotel's guest has checked out by now; undefined when nobody can say. */
export async function hasLeft(key: unknown, call: Call): Promise<boolean | undefined> {
  const stay = await stayOf(key, call);
  return stay && isOver(stay);
}

/** For whoever takes away a posting: what was paid for it, or is owed again, is on an account that nobody looks at any more. */
export const closedAccount = async (key: unknown, call: Call): Promise<string> =>
  hasKey(key) && (await hasLeft(key, call)) ? translate._('Misafir ayrılmış, hesabı kapanmış.') : '';

/**
 * What a guest ("E") or his agency ("A") still owes, in the main currency; below 0 what was paid too much. One that can't be
 * read isn't a balance of 0.
 */
export async function balanceOf(
  key: unknown,
  call: Call,
  options?: CallOptions,
  odemeturu: 'E' | 'A' = 'E',
): Promise<string | undefined> {
  const params = { tableWhere: [], _key: key, odemeturu };
  const rows = resultOf(await call('ote_rezervasyonkarti_bakiye_ozet', { params }, options));
  return Array.isArray(rows) ? total(rows, 'alt_yerelbakiye').toFixed() : undefined;
}

/** The minibar or a meal is often entered while its guest pays at the desk: nobody would collect it any more. */
export async function mayCharge(charged: unknown, { call, ask }: Pick<Io, 'call' | 'ask'>): Promise<boolean> {
  const key = keyOf(charged);
  const stay = hasKey(key) && (await stayOf(key, call));
  if (!stay || !isOver(stay)) return true;
  const text = `${describeStay(stay)}\n\n${translate._('Bu misafirin check-out işlemi yapılmış, hesabı kapanmış. Yine de kaydedilsin mi?')}`;
  return (await ask('Misafir Ayrılmış', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}
