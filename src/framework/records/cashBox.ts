import { data, defaultBranch } from '@/core/data';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import type { CashBox, CashBoxRow } from '@/core/records/cash';
import { translate } from '@/core/translate';
import { type CallOptions, listArguments, resultOf, rowsOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import type { FieldRule, Form, FormPatch, Maybe, Values } from '../form/types';
import { foreignCurrencyOf } from './amountCurrency';

const CURRENCY = '_key_sis_doviz';

/**
 * Fetches the cash box that is set as the user's own, as a lookup value with its currency and branch. Undefined if he
 * has none or there is no answer, of which he is told unless `options` say otherwise. Sets nothing in a form.
 */
export async function fetchUserCashBox(
  call: ServerCall,
  options?: CallOptions,
): Promise<Partial<CashBox> | undefined> {
  const key = data.ontanimli__key_scf_kasakart;
  const box = hasKey(key) && resultOf<CashBox>(await call('scf_kasakart_getir', { key }, options));
  if (!box) return undefined;
  const { kasakartkodu, adi, _key_sis_sube, _key_sis_doviz } = box;
  return { _key: keyText(key), kasakartkodu, adi, _key_sis_sube, _key_sis_doviz };
}

/**
 * Returns currency and branch of a cash box as hidden form values, because the lookup field keeps only key and name.
 */
export const rememberedBoxValues = (box: Partial<CashBox | CashBoxRow> | undefined): Values => ({
  $kasadovizi: keyOf(box?.[CURRENCY]),
  $kasasubesi: keyOf(box?._key_sis_sube),
});

/** Returns the cash box's currency as form values; {} if the user has chosen a currency himself. */
export function currencyFromBox(form: Form, box: Partial<CashBox | CashBoxRow> | undefined): Values {
  const currency = keyOf(box?.[CURRENCY]);
  return hasKey(currency) && !form.lastSetByUser(CURRENCY) ? { [CURRENCY]: currency } : {};
}

/**
 * Searches the server for a cash box of the present branch with this currency: the one chosen or the user's own if it
 * fits, else the only one there is. Returns the change for the form, and doesn't make it. Undefined if none or several
 * fit, without an answer, or if the user has chosen a box himself. He is told nothing.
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
  // The user doesn't wait long for the answer: the question before saving names the cash box in any case.
  const answer = await app.callServer<CashBoxRow[]>('scf_kasakart_listele', query, {
    silent: true,
    ms: 6000,
  });
  const found = rowsOf(answer) ?? [];
  const boxes = found.filter(box => !box[CURRENCY] || sameKey(keyOf(box[CURRENCY]), currency));
  const known = [keyOf(form.values[boxField]), data.ontanimli__key_scf_kasakart].flatMap(
    key => boxes.find(box => sameKey(box._key, key)) ?? [],
  );
  const [box] = known.length || boxes.length > 1 ? known : boxes;
  return box && { set: { [boxField]: { ...box, ...held, _key: keyText(box._key) } } };
}

/**
 * Returns a rule that sets the cash box when the currency changes. `branchField`: the form's field for the branch, if
 * any.
 */
export const chooseBoxForCurrencyRule = (boxField: string, branchField?: string): FieldRule => ({
  on: CURRENCY,
  fillsLookups: [boxField],
  run: (form, app, { value }) => fetchBoxForCurrency(form, app, keyOf(value), boxField, branchField),
});

/**
 * Returns a rule that sets the user's own cash box in `boxField` when a form for a new record opens, without a
 * question. Leaves the field as it is if it has a cash box already, if he has none of his own, or without an answer,
 * which he is told.
 */
export const userCashBoxRule = (boxField: string): FieldRule => ({
  on: 'open',
  fillsLookups: [boxField],
  async run(form, app) {
    if (form.mode !== 'New' || hasKey(keyOf(form.values[boxField]))) return;
    const own = await fetchUserCashBox(app.callServer);
    return own && { set: { [boxField]: own } };
  },
});

/** Returns the name of a currency given by its key; the main currency's if there is none. */
export const currencyName = (currency: unknown): string =>
  foreignCurrencyOf('scf_kasaislemleri.borc', { [CURRENCY]: currency }) || data.anadovizadi;

/**
 * Returns a warning for the question before a save if the money has another currency than the cash box; the user can
 * save all the same. Undefined if they are the same, or if the box's currency isn't known. `currency`, `boxCurrency`:
 * keys; without `currency` the main one.
 */
export function warnIfOtherCurrency(currency: unknown, boxCurrency: unknown, boxName: unknown): RuleAnswer {
  const [money, other] = [currency, boxCurrency].map(currencyName);
  if (!hasKey(boxCurrency) || money === other) return undefined;
  return warning(
    translate._('%s, %s kasasına işlenecek: %s', { r: [money!, other!, String(boxName ?? '')] }),
  );
}
