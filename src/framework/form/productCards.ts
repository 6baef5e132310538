import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { ProductUnitRow } from '@/core/records/stock';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { rowDesign } from '@/framework/rows/rowDesign';
import type { FieldRule, FieldState, FieldStates, Form, LineFormDefinition, LinesTab, Values } from './types';
import { statesFor } from './vouchers';

/** What the forms of products and of services share: units with ten prices each, special taxes, withholding. */

/** Returns the value for each of a unit's ten prices: { fiyat1: value, … fiyat10: value } for the field 'fiyat'. */
export const forTenPrices = (field: string, value: unknown): Values =>
  Object.fromEntries(Array.from({ length: 10 }, (_, i) => [`${field}${i + 1}`, value]));

/** Returns currency and VAT setting for the ten prices of a new unit: the company's. */
export const initialPriceSettings = (form: Form): Values => ({
  ...forTenPrices('kdvdurumu', form.parameter('scf.stok.kdvdurum') || 'H'),
  ...forTenPrices('_key_sis_doviz', form.defaults.currency),
});

type UnitsTab = LinesTab<{ m_birimler: Values[] }, 'm_birimler'>;
/**
 * Creates the tab with the units of a product or service. Its first line is the main unit: a new record begins with it,
 * with all prices at 0, and the user can't remove it.
 */
export const createUnitsTab = (
  lineForm: string,
): UnitsTab & { valuesInCopy: NonNullable<UnitsTab['valuesInCopy']> } => ({
  linesField: 'm_birimler',
  lineForm,
  removedMessage: 'Birim silindi.',
  initialLines: form => [{ anabirim: '1', ...forTenPrices('fiyat', '0'), ...initialPriceSettings(form) }],
  findRemovalProblem: index => (index === 0 ? 'Ana birim silinemez' : undefined),
  valuesInCopy: (_, i) => (i ? { anabirim: '0' } : { anabirim: '1', oranlama: undefined, miktar: undefined }),
  choiceTexts: { oranlama: { CP: 'X', BL: '/' } },
  card: rowDesign(
    ['_key_sis_stok_birim_listesi.birimadi #FF6D00 14 bold', 'yok', 'oranlama+miktar 14 right miktar'],
    ['"Fiyat 1:" 14', 'fiyat1+_key_sis_doviz1 14 bold 2 para', 'kdvdurumu1 14 right'],
    ['"Fiyat 2:" 14', 'fiyat2+_key_sis_doviz2 14 2 para', 'kdvdurumu2 14 right'],
  ),
});

/**
 * Makes a number required if the stored record has one other than 0. Emptied by mistake, it would make the next sale
 * free, or free of tax; who means 0 can type it.
 */
const requiredIfSet = (form: Form, field: string): FieldState => ({
  required: !toBigOrZero(form.record[field]).eq(0) || undefined,
});

/** Returns the states of the VAT fields: required if the stored record has a rate other than 0. */
export const vatRateStates = (form: Form): FieldStates =>
  Object.fromEntries(
    ['kdvsatis', 'kdvsatistoptan', 'kdvalis'].map(name => [name, requiredIfSet(form, name)]),
  );

/** The form of one unit. Number and prices that the stored unit has can't be emptied. */
export const unitLineForm: Omit<LineFormDefinition, 'code' | 'tabs'> = {
  initialValues: initialPriceSettings,
  // A price belongs to its currency, and a quantity to its "times" or "divided by".
  mergeTogether: [
    'oranlama miktar',
    ...Array.from({ length: 10 }, (_, i) => `fiyat${i + 1} _key_sis_doviz${i + 1} kdvdurumu${i + 1}`),
  ],
  fieldStates: form => ({
    _key_sis_stok_birim_listesi: { required: true },
    // The quantity of a unit in the main one: that has none itself.
    oranlama: { shown: form.lineIndex > 0 },
    miktar: { shown: form.lineIndex > 0, ...requiredIfSet(form, 'miktar') },
    ...Object.fromEntries(
      Object.keys(forTenPrices('fiyat', '')).map(name => [name, requiredIfSet(form, name)]),
    ),
  }),
  prepareBody: (unit, form) => ({ ...unit, anabirim: form.lineIndex ? '0' : '1' }),
};

/**
 * Fetches the units of a product, each with its quantity in the main unit (`carpan`: "12" for a box of 12). Undefined
 * without a product, or if the server refuses or doesn't answer, which the user has been told.
 */
export async function fetchProductUnits(
  productKey: unknown,
  app: Pick<AppServices, 'callServer'>,
): Promise<ProductUnitRow[] | undefined> {
  if (!hasKey(productKey)) return undefined;
  const filters = [{ field: '_key_scf_stokkart', operator: '=', value: productKey }];
  const args = { filters, sorts: [], params: {}, limit: 500, offset: 0 };
  return app.callServer<ProductUnitRow[]>('scf_stokkart_birimleri_listele', args).then(resultOf);
}

/** Rule: sets the main unit of a new record to the company's first unit, unless the user has chosen one by then. */
export const presetMainUnit: FieldRule = {
  on: 'open',
  async run(form, app) {
    if (form.mode !== 'New') return;
    const found = resultOf(await app.callServer('sis_stok_birim_listesi_listele', { filters: [], limit: 1 }));
    const _key_sis_stok_birim_listesi = found?.[0];
    if (!_key_sis_stok_birim_listesi) return;
    return {
      lines: {
        m_birimler: (unit, i) =>
          i || keyOf(unit._key_sis_stok_birim_listesi) ? undefined : { _key_sis_stok_birim_listesi },
      },
    };
  },
};

/** Rule: sets the rate that belongs to the chosen withholding code. */
export const copyWithholdingRate: FieldRule = {
  on: 'kdvtevkifatkodu',
  run: (_, __, { row }) => row && { set: { kdvtevkifatorani: row.orani } },
};

/**
 * Returns states that hide the fields of special consumption tax that `method` doesn't use: '1' is by rate, '2' by
 * amount, '-' none, anything else both. What is hidden isn't sent. `suffix`: '' for purchases, '_satis' for sales.
 */
const specialTaxStatesOf = (method: unknown, suffix: '' | '_satis'): FieldStates => ({
  ...statesFor(`ov_oran${suffix} ov_kdv_oran${suffix}`, {
    shown: method === '-' || method === '2' ? 'hiddenAndNotSent' : true,
  }),
  ...statesFor(`ov_tutar${suffix} ov_kdv_tutar${suffix} ov_tutar${suffix}2`, {
    shown: method === '-' || method === '1' ? 'hiddenAndNotSent' : true,
  }),
});
/**
 * Returns states that show the fields of special consumption tax, on purchases and on sales, that the chosen methods
 * use, and hide the others.
 */
export const specialTaxStates = (form: Form): FieldStates => ({
  ...specialTaxStatesOf(form.values.ov_uygulama, ''),
  ...specialTaxStatesOf(form.values.ov_uygulama_satis, '_satis'),
});
