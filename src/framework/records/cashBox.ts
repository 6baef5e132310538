import { data, ownBranch } from '@/core/data';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { type Call, type CallOptions, listArgs, resultOf, rowsOf } from '@/core/webservice';
import type { Form, Maybe, Patch, Rule, Values } from '../form/types';
import type { Io } from '../io';
import { type Said, unusual } from '../question/rules';
import { foreignOf } from './currencies';

const CURRENCY = '_key_sis_doviz';

/** The user's own cash box, as a lookup keeps it. */
export async function readOwnBox(call: Call, options?: CallOptions): Promise<Values | undefined> {
  const key = data.ontanimli__key_scf_kasakart;
  const box = hasKey(key) && resultOf<Values>(await call('scf_kasakart_getir', { key }, options));
  if (!box) return undefined;
  const { kasakartkodu, adi, _key_sis_sube, _key_sis_doviz } = box;
  return { _key: keyText(key), kasakartkodu, adi, _key_sis_sube, _key_sis_doviz };
}

/** What a form remembers of the chosen box: its field keeps only key and name. */
export const heldIn = (box: Values | undefined): Values => ({
  $kasadovizi: keyOf(box?.[CURRENCY]),
  $kasasubesi: keyOf(box?._key_sis_sube),
});

/** A box holds one currency, and brings it along. Whoever has chosen another knows better. */
export function currencyOfBox(f: Form, box: Values | undefined): Values {
  const currency = keyOf(box?.[CURRENCY]);
  return hasKey(currency) && !f.typed(CURRENCY) ? { [CURRENCY]: currency } : {};
}

/**
 * So does a currency its box: the user's own, else the only one of that branch. Whoever has chosen a box knows better, and among
 * several nobody else can tell.
 */
export async function boxOfCurrency(
  f: Form,
  io: Pick<Io, 'call'>,
  currency: unknown,
  name: string,
  branch?: string,
): Promise<Maybe<Patch>> {
  if (!hasKey(currency) || f.typed(name)) return undefined;
  const chosen = branch && keyOf(f.v[branch]);
  const _key_sis_sube = keyText([f.v.$kasasubesi, chosen, ownBranch()].find(hasKey));
  const held = { [CURRENCY]: keyText(currency), _key_sis_sube };
  const filters = Object.entries({ durum: 'A', ...held }).map(([field, value]) => ({
    field,
    operator: '=',
    value,
  }));
  const query = listArgs({ filters, sorts: [], params: { bakiyeleriHesapla: false }, limit: 25, offset: 0 });
  // Without an answer the question before the save names the box: nobody waits a minute for it.
  const answer = await io.call<Values[]>('scf_kasakart_listele', query, { silent: true, ms: 6000 });
  const found = rowsOf(answer) ?? [];
  const boxes = found.filter(box => !box[CURRENCY] || sameKey(keyOf(box[CURRENCY]), currency));
  const known = [keyOf(f.v[name]), data.ontanimli__key_scf_kasakart].flatMap(
    key => boxes.find(box => sameKey(box._key, key)) ?? [],
  );
  const [box] = known.length || boxes.length > 1 ? known : boxes;
  return box && { set: { [name]: { ...box, ...held, _key: keyText(box._key) } } };
}

/** The same as a rule, for whoever chooses the currency first. `branch` is the field for it, where a form has one. */
export const currencyBringsBox = (name: string, branch?: string): Rule => ({
  on: CURRENCY,
  fills: [name],
  run: (f, io, { value }) => boxOfCurrency(f, io, keyOf(value), name, branch),
});

/** A new slip begins with the user's own box. */
export const beginsInOwnBox = (name: string): Rule => ({
  on: 'open',
  fills: [name],
  async run(f, io) {
    if (f.mode !== 'New' || hasKey(keyOf(f.v[name]))) return;
    const own = await readOwnBox(io.call);
    return own && { set: { [name]: own } };
  },
});

export const moneyName = (currency: unknown): string =>
  foreignOf('scf_kasaislemleri.borc', { [CURRENCY]: currency }) || data.anadovizadi;

/** Money in a box that holds another: in the evening it is missing in one drawer, and too much in the other. */
export function inOtherBox(currency: unknown, held: unknown, name: unknown): Said {
  const [money, other] = [currency, held].map(moneyName);
  if (!hasKey(held) || money === other) return undefined;
  return unusual(translate._('%s, %s kasasına işlenecek: %s', { r: [money!, other!, String(name ?? '')] }));
}
