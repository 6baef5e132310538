import { data } from '@/core/data';
import { showDay } from '@/core/days';
import { hasKey, keyOf, type Row, sameKey } from '@/core/keys';
import { amount, type Big, over, total } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type Call, type CallOptions, resultOf } from '@/core/webservice';
import type { Form, Maybe, Rule } from '../form/types';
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

/** What a guest ("E") or his agency ("A") owes, by currency. One that can't be read isn't a balance of 0. */
export async function readAccount(
  _key: unknown,
  call: Call,
  options?: CallOptions,
  odemeturu: 'E' | 'A' = 'E',
): Promise<Row[] | undefined> {
  const params = { tableWhere: [], _key, odemeturu };
  const rows = resultOf<Row[]>(await call('ote_rezervasyonkarti_bakiye_ozet', { params }, options));
  return Array.isArray(rows) ? rows : undefined;
}

/** The same in the main currency; below 0 what was paid too much. */
export const owedOn = (account: Row[] | undefined): string | undefined =>
  account && total(account, 'alt_yerelbakiye').toFixed();
export const balanceOf = async (...asked: Parameters<typeof readAccount>) =>
  owedOn(await readAccount(...asked));

/** A balance that was partly settled at other rates may say nothing of any. */
const isNear = (rate: Big, today: string | undefined) =>
  !today || rate.div(amount(today)).minus(1).abs().lt(0.1);

/**
 * A room's account has one rate: what a guest was charged in dollars he pays in the same dollars, whatever they are worth by
 * now. `rule` fetches a rate; `accountOf` answers nothing for money that isn't a room's.
 */
export const atRoomRate = (
  rule: Rule,
  accountOf: (f: Form) => Maybe<Row[] | Promise<Row[] | undefined>>,
  nameOf = (_: Form, currency: unknown): unknown =>
    data.dovizKurList.find(one => sameKey(one._key, currency))?.adi,
): Rule => ({
  ...rule,
  run(f, io, change) {
    const account = accountOf(f);
    if (!account) return rule.run(f, io, change);
    const rate: Io['rate'] = async (currency, day) => {
      const [today, rows] = await Promise.all([io.rate(currency, day, 'ote.folyoislem.dovizkuru'), account]);
      const { alt_yerelbakiye, alt_borc, alt_alacak } =
        rows?.find(one => one.dovizadi === nameOf(f, keyOf(currency))) ?? {};
      const own = over(amount(alt_yerelbakiye), amount(alt_borc).minus(amount(alt_alacak)));
      return own.gt(0) && isNear(own, today) ? own.toFixed(10) : today;
    };
    return rule.run(f, { ...io, rate }, change);
  },
});

/** The minibar or a meal is often entered while its guest pays at the desk: nobody would collect it any more. */
export async function mayCharge(charged: unknown, { call, ask }: Pick<Io, 'call' | 'ask'>): Promise<boolean> {
  const key = keyOf(charged);
  const stay = hasKey(key) && (await stayOf(key, call));
  if (!stay || !isOver(stay)) return true;
  const text = `${describeStay(stay)}\n\n${translate._('Bu misafirin check-out işlemi yapılmış, hesabı kapanmış. Yine de kaydedilsin mi?')}`;
  return (await ask('Misafir Ayrılmış', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}
