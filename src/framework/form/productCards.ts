import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { rowDesign } from '@/framework/rows/rowDesign';
import type { FieldRule, FieldState, FieldStates, Form, LineFormDefinition, LinesTab, Values } from './types';
import { statesFor } from './vouchers';

/** What cards of goods and of services have in common: units with ten prices, special taxes, withholding. */

/** A unit has ten prices, each with its currency and its VAT: { fiyat1: value, ... fiyat10: value }. */
export const forTenPrices = (field: string, value: unknown): Values =>
  Object.fromEntries(Array.from({ length: 10 }, (_, i) => [`${field}${i + 1}`, value]));

export const initialPriceSettings = (form: Form): Values => ({
  ...forTenPrices('kdvdurumu', form.parameter('scf.stok.kdvdurum') || 'H'),
  ...forTenPrices('_key_sis_doviz', form.defaults.currency),
});

/** The units of a card. The first is the main one: the others are told in it, and it stays. */
export const createUnitsTab = (
  lineForm: string,
): LinesTab & { valuesInCopy: NonNullable<LinesTab['valuesInCopy']> } => ({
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

/** Emptied, it would make the next sale free, or free of tax. Who means 0 types it. */
const requiredIfSet = (form: Form, field: string): FieldState => ({
  required: !toBigOrZero(form.record[field]).eq(0) || undefined,
});

export const vatRateStates = (form: Form): FieldStates =>
  Object.fromEntries(
    ['kdvsatis', 'kdvsatistoptan', 'kdvalis'].map(name => [name, requiredIfSet(form, name)]),
  );

export const unitLineForm: Omit<LineFormDefinition, 'code'> = {
  initialValues: initialPriceSettings,
  // A price in lira isn't one in dollars, nor "times 12" "one twelfth".
  mergeTogether: [
    'oranlama miktar',
    ...Array.from({ length: 10 }, (_, i) => `fiyat${i + 1} _key_sis_doviz${i + 1} kdvdurumu${i + 1}`),
  ],
  fieldStates: form => ({
    _key_sis_stok_birim_listesi: { required: true },
    // All others are told in the main unit.
    oranlama: { shown: form.lineIndex > 0 },
    miktar: { shown: form.lineIndex > 0, ...requiredIfSet(form, 'miktar') },
    ...Object.fromEntries(
      Object.keys(forTenPrices('fiyat', '')).map(name => [name, requiredIfSet(form, name)]),
    ),
  }),
  prepareBody: (unit, form) => ({ ...unit, anabirim: form.lineIndex ? '0' : '1' }),
};

/** The units that goods are counted in, each with how many main ones it is (`carpan`). */
export async function fetchProductUnits(
  productKey: unknown,
  app: Pick<AppServices, 'callServer'>,
): Promise<Values[] | undefined> {
  if (!hasKey(productKey)) return undefined;
  const filters = [{ field: '_key_scf_stokkart', operator: '=', value: productKey }];
  const args = { filters, sorts: [], params: {}, limit: 500, offset: 0 };
  return app.callServer('scf_stokkart_birimleri_listele', args).then(resultOf);
}

/** The main unit of a new card is the first of the company's units until the user says otherwise. */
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

export const copyWithholdingRate: FieldRule = {
  on: 'kdvtevkifatkodu',
  run: (_, __, { row }) => row && { set: { kdvtevkifatorani: row.orani } },
};

const specialTaxStatesOf = (method: unknown, suffix: '' | '_satis'): FieldStates => ({
  ...statesFor(`ov_oran${suffix} ov_kdv_oran${suffix}`, {
    shown: method === '-' || method === '2' ? 'hiddenAndNotSent' : true,
  }),
  ...statesFor(`ov_tutar${suffix} ov_kdv_tutar${suffix} ov_tutar${suffix}2`, {
    shown: method === '-' || method === '1' ? 'hiddenAndNotSent' : true,
  }),
});
/** Special consumption tax on what is bought and sold: by rate, by amount, or both. */
export const specialTaxStates = (form: Form): FieldStates => ({
  ...specialTaxStatesOf(form.values.ov_uygulama, ''),
  ...specialTaxStatesOf(form.values.ov_uygulama_satis, '_satis'),
});
