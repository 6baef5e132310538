import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { rowDesign } from '@/framework/rows/rowDesign';
import type { FieldRule, FieldState, FieldStates, Form, LineFormDefinition, LinesTab, Values } from './types';
import { each } from './vouchers';

/** What cards of goods and of services have in common: units with ten prices, special taxes, withholding. */

/** A unit has ten prices, each with its currency and its VAT: { fiyat1: value, ... fiyat10: value }. */
export const ten = (name: string, value: unknown): Values =>
  Object.fromEntries(Array.from({ length: 10 }, (_, i) => [`${name}${i + 1}`, value]));

export const prices = (form: Form): Values => ({
  ...ten('kdvdurumu', form.parameter('scf.stok.kdvdurum') || 'H'),
  ...ten('_key_sis_doviz', form.defaults.currency),
});

/** The units of a card. The first is the main one: the others are told in it, and it stays. */
export const units = (
  lineForm: string,
): LinesTab & { valuesInCopy: NonNullable<LinesTab['valuesInCopy']> } => ({
  linesField: 'm_birimler',
  lineForm,
  removedMessage: 'Birim silindi.',
  initialLines: form => [{ anabirim: '1', ...ten('fiyat', '0'), ...prices(form) }],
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
const stays = (form: Form, name: string): FieldState => ({
  required: !toBigOrZero(form.record[name]).eq(0) || undefined,
});

export const vatRates = (form: Form): FieldStates =>
  Object.fromEntries(['kdvsatis', 'kdvsatistoptan', 'kdvalis'].map(name => [name, stays(form, name)]));

export const unitLine: Omit<LineFormDefinition, 'code'> = {
  initialValues: prices,
  // A price in lira isn't one in dollars, nor "times 12" "one twelfth".
  mergeTogether: [
    'oranlama miktar',
    ...Array.from({ length: 10 }, (_, i) => `fiyat${i + 1} _key_sis_doviz${i + 1} kdvdurumu${i + 1}`),
  ],
  fieldStates: form => ({
    _key_sis_stok_birim_listesi: { required: true },
    // All others are told in the main unit.
    oranlama: { shown: form.lineIndex > 0 },
    miktar: { shown: form.lineIndex > 0, ...stays(form, 'miktar') },
    ...Object.fromEntries(Object.keys(ten('fiyat', '')).map(name => [name, stays(form, name)])),
  }),
  prepareBody: (unit, form) => ({ ...unit, anabirim: form.lineIndex ? '0' : '1' }),
};

/** The units that goods are counted in, each with how many main ones it is (`carpan`). */
export async function readUnits(
  stock: unknown,
  io: Pick<AppServices, 'callServer'>,
): Promise<Values[] | undefined> {
  if (!hasKey(stock)) return undefined;
  const filters = [{ field: '_key_scf_stokkart', operator: '=', value: stock }];
  const args = { filters, sorts: [], params: {}, limit: 500, offset: 0 };
  return io.callServer('scf_stokkart_birimleri_listele', args).then(resultOf);
}

/** The main unit of a new card is the first of the company's units until the user says otherwise. */
export const firstUnit: FieldRule = {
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

export const withholdingRate: FieldRule = {
  on: 'kdvtevkifatkodu',
  run: (_, __, { row }) => row && { set: { kdvtevkifatorani: row.orani } },
};

const taxes = (how: unknown, side: '' | '_satis'): FieldStates => ({
  ...each(`ov_oran${side} ov_kdv_oran${side}`, {
    shown: how === '-' || how === '2' ? 'hiddenAndNotSent' : true,
  }),
  ...each(`ov_tutar${side} ov_kdv_tutar${side} ov_tutar${side}2`, {
    shown: how === '-' || how === '1' ? 'hiddenAndNotSent' : true,
  }),
});
/** Special consumption tax on what is bought and sold: by rate, by amount, or both. */
export const specialTaxes = (form: Form): FieldStates => ({
  ...taxes(form.values.ov_uygulama, ''),
  ...taxes(form.values.ov_uygulama_satis, '_satis'),
});
