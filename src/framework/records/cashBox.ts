import { data, defaultBranch } from '@/core/data';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { type CallOptions, listArguments, resultOf, rowsOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import type { FieldRule, Form, FormPatch, Maybe, Values } from '../form/types';
import { foreignCurrencyOf } from './amountCurrency';

const CURRENCY = '_key_sis_doviz';

/** The user's own cash box, as a lookup keeps it. */
export async function fetchUserCashBox(call: ServerCall, options?: CallOptions): Promise<Values | undefined> {
  const key = data.ontanimli__key_scf_kasakart;
  const box = hasKey(key) && resultOf<Values>(await call('scf_kasakart_getir', { key }, options));
  if (!box) return undefined;
  const { kasakartkodu, adi, _key_sis_sube, _key_sis_doviz } = box;
  return { _key: keyText(key), kasakartkodu, adi, _key_sis_sube, _key_sis_doviz };
}

/** What a form remembers of the chosen box: its field keeps only key and name. */
export const rememberedBoxValues = (box: Values | undefined): Values => ({
  $kasadovizi: keyOf(box?.[CURRENCY]),
  $kasasubesi: keyOf(box?._key_sis_sube),
});

/** A box holds one currency, and brings it along. Whoever has chosen another knows better. */
export function currencyFromBox(form: Form, box: Values | undefined): Values {
  const currency = keyOf(box?.[CURRENCY]);
  return hasKey(currency) && !form.lastSetByUser(CURRENCY) ? { [CURRENCY]: currency } : {};
}

/**
 * So does a currency its box: the user's own, else the only one of that branch. Whoever has chosen a box knows better, and among
 * several nobody else can tell.
 */
export async function fetchBoxForCurrency(
  form: Form,
  app: Pick<AppServices, 'callServer'>,
  currency: unknown,
  boxField: string,
  branchField?: string,
): Promise<Maybe<FormPatch>> {
  if (!hasKey(currency) || form.lastSetByUser(boxField)) return undefined;
  const chosen = branchField && keyOf(form.values[branchField]);
  const _key_sis_sube = keyText([form.values.$kasasubesi, chosen, defaultBranch()].find(hasKey));
  const held = { [CURRENCY]: keyText(currency), _key_sis_sube };
  const filters = Object.entries({ durum: 'A', ...held }).map(([field, value]) => ({
    field,
    operator: '=',
    value,
  }));
  const query = listArguments({
    filters,
    sorts: [],
    params: { bakiyeleriHesapla: false },
    limit: 25,
    offset: 0,
  });
  // Without an answer the question before the save names the box: nobody waits a minute for it.
  const answer = await app.callServer<Values[]>('scf_kasakart_listele', query, { silent: true, ms: 6000 });
  const found = rowsOf(answer) ?? [];
  const boxes = found.filter(box => !box[CURRENCY] || sameKey(keyOf(box[CURRENCY]), currency));
  const known = [keyOf(form.values[boxField]), data.ontanimli__key_scf_kasakart].flatMap(
    key => boxes.find(box => sameKey(box._key, key)) ?? [],
  );
  const [box] = known.length || boxes.length > 1 ? known : boxes;
  return box && { set: { [boxField]: { ...box, ...held, _key: keyText(box._key) } } };
}

/** The same as a rule, for whoever chooses the currency first. `branch` is the field for it, where a form has one. */
export const chooseBoxForCurrency = (boxField: string, branchField?: string): FieldRule => ({
  on: CURRENCY,
  fillsLookups: [boxField],
  run: (form, app, { value }) => fetchBoxForCurrency(form, app, keyOf(value), boxField, branchField),
});

/** A new slip begins with the user's own box. */
export const beginWithUserCashBox = (boxField: string): FieldRule => ({
  on: 'open',
  fillsLookups: [boxField],
  async run(form, app) {
    if (form.mode !== 'New' || hasKey(keyOf(form.values[boxField]))) return;
    const own = await fetchUserCashBox(app.callServer);
    return own && { set: { [boxField]: own } };
  },
});

export const currencyName = (currency: unknown): string =>
  foreignCurrencyOf('scf_kasaislemleri.borc', { [CURRENCY]: currency }) || data.anadovizadi;

/** Money in a box that holds another: in the evening it is missing in one drawer, and too much in the other. */
export function warnIfOtherCurrency(currency: unknown, boxCurrency: unknown, boxName: unknown): RuleAnswer {
  const [money, other] = [currency, boxCurrency].map(currencyName);
  if (!hasKey(boxCurrency) || money === other) return undefined;
  return warning(
    translate._('%s, %s kasasına işlenecek: %s', { r: [money!, other!, String(boxName ?? '')] }),
  );
}
