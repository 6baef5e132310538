import { createElement } from 'react';
import { data, defaultWarehouse, warehouseNameWithBranch } from '@/core/data';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import type { OrderToCompleteLine } from '@/core/records/production';
import { type DefinedForm, defineForm } from '@/framework/form/defineForm';
import { createDoneOutcome } from '@/framework/form/openedRecord';
import {
  choicesIn,
  keyOfSameName,
  optionEntriesIn,
  selectedKey,
  withSelectedKey,
} from '@/framework/form/optionEntries';
import { field, page } from '@/framework/form/template';
import type { FieldRule, FormDefinition, Values } from '@/framework/form/types';
import { yesNoChoices } from '@/framework/list/commonOptions';
import { PRODUCT } from '@/production/movements/movementKinds';
import { fetchUnitChoices, quantityInMainUnit } from '@/production/units';
import { DIMENSION_FIELDS } from './completionLines';

const PLANNED_UNIT = '_key_scf_stokkart_birimleri_plan';
const REAL_UNIT = '_key_scf_stokkart_birimleri_gercek';
/** Whether the customer's order gets the product and the lot. */
const ORDER_UPDATE_FIELDS = ['siparis_kalem_stok_guncelle', 'siparis_kalem_lot_guncelle'] as const;

const LOT_FIELDS = ['_key_scf_serilot', 'loten', 'lotno', 'lotturu'] as const;

const LINE_KINDS = [
  ['1', '+ Çıkan'],
  ['2', '- Giren'],
  ['3', '- Fire'],
  ['4', '+ Çıkan (Yan)'],
];
const OTHER_EMPTY_FIELDS = `_key_muh_masrafmerkezi _key_scf_stokkart anamiktar_gercek anamiktar_plan masrafmerkeziaciklama
  masrafmerkezikodu miktar_gercek miktar_kismi miktar_plan`;

/**
 * Returns a new line without a product and with quantities of 0, in the user's default warehouse. `comingIsEmriKey`:
 * its work order.
 */
const createLine = ({ kalemturu, turu, comingIsEmriKey }: Values): Partial<OrderToCompleteLine> => ({
  _key: 0,
  ...Object.fromEntries(
    [...OTHER_EMPTY_FIELDS.split(/\s+/), ...LOT_FIELDS, ...DIMENSION_FIELDS].map(name => [name, 0]),
  ),
  [PLANNED_UNIT]: [],
  [REAL_UNIT]: [],
  _key_sis_depo: defaultWarehouse()?._key ?? 0,
  _key_ure_is_emri: comingIsEmriKey || 0,
  kalemturu: turu === 'URETIMEMRI' ? [...LINE_KINDS, kalemturu] : kalemturu,
  stokaciklama: '',
  stokkodu: '',
  takip: '',
  ozelalanf: '',
});

/**
 * Takes over name, units and formula of the chosen product. Quantities stay, each in a unit of the same name, or in the
 * main unit if there is none.
 */
const productRule: FieldRule<OrderToCompleteLine> = {
  on: '_key_scf_stokkart',
  async run(form, app, { value, row }) {
    const product = row ?? (typeof value === 'object' ? value : undefined);
    if (!hasKey(keyOf(value)))
      return {
        set: {
          stokkodu: '',
          stokaciklama: '',
          takip: '',
          $plan: [],
          $gercek: [],
          [PLANNED_UNIT]: 0,
          [REAL_UNIT]: 0,
        },
      };
    const units = await fetchUnitChoices(keyOf(value), app, product?.birim_listesi);
    const mainUnit = product?.anabirimkey ?? units[0]?.[0];
    /** Returns the new product's unit with the same name as the unit in this field; its main unit if there is none. */
    const unitOfSameName = (
      field: typeof PLANNED_UNIT | typeof REAL_UNIT,
      choices: '$plan' | '$gercek',
    ): Key =>
      keyOf(
        keyOfSameName(
          form.values[field],
          optionEntriesIn(form.values[choices] ?? form.record[choices]),
          units,
          mainUnit,
        ),
      );
    const isStoredProduct = sameKey(keyOf(value), keyOf(form.record._key_scf_stokkart));
    return {
      overridesUser: true,
      set: {
        stokkodu: product?.stokkartkodu,
        stokaciklama: product?.aciklama,
        takip: product?.takip ?? '',
        ozelalanf: product?.ozelalanf ?? '',
        // A lot belongs to one product. It isn't taken over for another one.
        ...Object.fromEntries(
          LOT_FIELDS.filter(name => name in form.record).map(name => [
            name,
            isStoredProduct ? form.record[name] : 0,
          ]),
        ),
        $plan: units,
        $gercek: units,
        [PLANNED_UNIT]: unitOfSameName(PLANNED_UNIT, '$plan'),
        [REAL_UNIT]: unitOfSameName(REAL_UNIT, '$gercek'),
      },
    };
  },
};

/**
 * Returns the definition of the form for one line of an order that is about to be completed. The form sends nothing: it
 * hands the line back to the completion screen, which saves all lines. `fixedKind`: the line's kind where the opening
 * screen names none.
 */
const createDefinition = (
  code: string,
  title: string,
  fixedKind?: string,
): FormDefinition<OrderToCompleteLine> => ({
  code,
  title,
  saveQuestion: false,
  async template({ screenParams }) {
    const lineField = (name: string, title: string, type: string, more = {}) =>
      field(`ure_is_emri_kalemi.${name}`, title, type, more);
    const lookupField = (name: string, title: string, list: string, code: string) =>
      lineField(name, title, 'lookup', {
        targetscreenid: list,
        targetresultkey: code,
        infofields: ['aciklama'],
      });
    const fixed = { readonly: true };
    const yesNo = { widgetinit: yesNoChoices('E', 'H') as any };
    /** Returns a title that says which quantity is meant, in the wording of the form. */
    const titleOf = (what: string, which: string) => (fixedKind ? `${what}(${which})` : `${what} ${which}`);
    const warehouses = data.depoListIslem.map(row => [row._key, warehouseNameWithBranch(row)]);
    return [
      page('Genel', [
        lookupField('_key_scf_stokkart', 'Stok Kodu', 'scf2300', 'stokkartkodu'),
        lineField('miktar_plan', titleOf('Miktar', 'Planlanan'), 'numeric', fixed),
        lineField(PLANNED_UNIT, titleOf('Birim', 'Planlanan'), 'combo', fixed),
        lineField('miktar_gercek', titleOf('Miktar', 'Gerçekleşen'), 'numeric'),
        lineField(REAL_UNIT, titleOf('Birim', 'Gerçekleşen'), 'combo', fixedKind && fixed),
        lineField('miktar_kismi', titleOf('Miktar', 'Kısmi'), 'numeric', fixed),
        lookupField('_key_ure_is_emri', fixedKind ? 'İş Emri Bilgi' : 'İş Emri', 'ure3100', 'isemrikodu'),
        lineField('_key_sis_depo', 'Depo', 'combo', { widgetinit: warehouses as any }),
        ...(fixedKind ? [] : [lookupField('_key_muh_masrafmerkezi', 'Masraf Merkezi', 'muh1100', 'kodu')]),
        ...((screenParams.kalemturu ?? fixedKind) === PRODUCT
          ? [
              lineField(ORDER_UPDATE_FIELDS[0], 'Sipariş Stok Güncelle', 'combo', yesNo),
              lineField(ORDER_UPDATE_FIELDS[1], 'Sipariş Lot Güncelle', 'combo', yesNo),
            ]
          : []),
        ...((screenParams.dimensions ?? []) as [number, string][]).flatMap(([n, label]) => [
          lineField(`ozelalan${n}_plan`, `${label} (Plan)`, 'text', fixed),
          lineField(`ozelalan${n}_kismi`, `${label} (Kısmi)`, 'text', fixed),
          lineField(`ozelalan${n}_gercek`, `${label} (Gerçek)`, 'text', fixed),
        ]),
      ]),
    ];
  },
  api: {
    async read({ row, screenParams }) {
      const kind = screenParams.kalemturu ?? fixedKind;
      const given: Partial<OrderToCompleteLine> = screenParams.kalemInfo ?? row;
      const line = hasKey(given._key_scf_stokkart) ? given : createLine({ ...screenParams, kalemturu: kind });
      const { _key_scf_stokkart: _key, stokkodu: stokkartkodu, stokaciklama: aciklama } = line;
      return createDoneOutcome({
        ...line,
        _key_scf_stokkart: hasKey(_key) ? { _key, stokkartkodu, aciklama } : 0,
        $plan: line[PLANNED_UNIT],
        $gercek: line[REAL_UNIT],
        [PLANNED_UNIT]: selectedKey(line[PLANNED_UNIT]),
        [REAL_UNIT]: selectedKey(line[REAL_UNIT]),
        ...(kind === PRODUCT &&
          Object.fromEntries(ORDER_UPDATE_FIELDS.map(name => [name, (!fixedKind && line[name]) || 'H']))),
      });
    },
    add: async () => createDoneOutcome(),
  },
  fieldStates(form) {
    return {
      [PLANNED_UNIT]: { choices: choicesIn(form.values.$plan ?? form.record.$plan) },
      [REAL_UNIT]: { choices: choicesIn(form.values.$gercek ?? form.record.$gercek) },
    };
  },
  rules: [productRule],
  saveChecks: [form => (hasKey(keyOf(form.values._key_scf_stokkart)) ? undefined : 'Stok seçilmelidir')],
  prepareBody(_, form) {
    const line = { ...form.record, ...form.values };
    const made = withSelectedKey(line.$gercek, line[REAL_UNIT]);
    const planned = withSelectedKey(line.$plan, line[PLANNED_UNIT]);
    // If another product was chosen, the planned quantity has to be converted by its units.
    const isOther = '$plan' in form.values;
    const { $plan, $gercek, ...rest } = line;
    return {
      ...rest,
      _key_scf_stokkart: keyOf(line._key_scf_stokkart),
      _key_ure_is_emri: keyText(keyOf(line._key_ure_is_emri)) ? keyOf(line._key_ure_is_emri) : 0,
      _key_muh_masrafmerkezi: keyOf(line._key_muh_masrafmerkezi) || 0,
      [PLANNED_UNIT]: planned,
      [REAL_UNIT]: made,
      anamiktar_gercek: quantityInMainUnit(line.miktar_gercek, made) ?? line.anamiktar_gercek,
      ...(isOther && {
        anamiktar_plan: quantityInMainUnit(line.miktar_plan, planned) ?? line.anamiktar_plan,
      }),
    };
  },
});

/** Changes one line of an order that is about to be completed. */
export const CompletionLineForm = defineForm<OrderToCompleteLine>(
  createDefinition('Ure3201KalemiDetay', 'Kalem'),
);
/**
 * Defines the form for lines of one kind. It always opens to change its line, because the opening screen doesn't say
 * what to do.
 */
function defineFormForKind(code: string, title: string, kind: string): DefinedForm {
  const { def, draw } = defineForm<OrderToCompleteLine>(createDefinition(code, title, kind));
  return { def, draw: props => createElement(draw, { ...props, mod: 'Modify' }) };
}
/** Changes a line with a product that was made. */
export const ProducedLineForm = defineFormForKind('Ure3201UretilenKalemi', 'Üretilen', PRODUCT);
/** Changes a line with a material that was used. */
export const UsedLineForm = defineFormForKind('Ure3201SarfKalemi', 'Sarf', '2');
/** Changes a line with a product that was lost as waste. */
export const WasteLineForm = defineFormForKind('Ure3201FireKalemi', 'Fire', '3');
