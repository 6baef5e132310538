import { isYes } from '@/core/flags';
import type { Product, ProductUnit } from '@/core/records/stock';
import { defineForm } from '@/framework/form/defineForm';
import {
  copyWithholdingRate,
  createUnitsTab,
  forTenPrices,
  initialPriceSettings,
  presetMainUnit,
  specialTaxStates,
  vatRateStates,
} from '@/framework/form/productCards';
import type { Form, LinesTabOf, NewValues, Values } from '@/framework/form/types';
import { PRODUCT_KINDS } from './productKinds';

// Loaded together with the product's form, so that a line can be opened without a connection.
export * from './productBarcodeForm';
export * from './productLineForms';

const MEASURES = 'alan boy en yukseklik brutagirlik netagirlik bruthacim nethacim desi';
const UNITS_OF_MEASURES =
  'alanbirim boybirim enbirim yukseklikbirim brutagirlikbirim netagirlikbirim bruthacimbirim nethacimbirim';
/** Returns an object with the same value for each of these names, which are separated by spaces. */
const forEachName = (names: string, value: string): Values =>
  Object.fromEntries(names.split(' ').map(name => [name, value]));

/**
 * Returns the main unit that a new product starts with, with all prices 0. If the product is made for a scanned
 * barcode, the unit has that barcode.
 */
const createMainUnit = (form: Form): NewValues<ProductUnit> => ({
  anabirim: '1',
  ...forTenPrices('fiyat', '0'),
  ...forEachName('fiyat1 fiyat4 fiyat5', '0.0'),
  ...initialPriceSettings(form),
  ...forEachName(MEASURES, '0'),
  ...forEachName(UNITS_OF_MEASURES, '1'),
  ...forEachName('b2bgoster posgoster webgoster', 'H'),
  m_barkodlar: form.screenParams._barkodNo
    ? [{ _key: 0, barkod: form.screenParams._barkodNo, ondalik: '0.00', teraziyegonder: 'E', turu: 'S' }]
    : [],
});

const unitsTab = createUnitsTab('Scf2101Birimler');
const tabs: LinesTabOf<Product>[] = [
  {
    ...unitsTab,
    initialLines: form => [createMainUnit(form)],
    // A barcode belongs to one product.
    valuesInCopy: (unit: Values, i: number, form: Form) => ({
      ...unitsTab.valuesInCopy(unit, i, form),
      m_barkodlar: [],
    }),
  },
  { linesField: 'm_tedarikciler', lineForm: 'Scf2101Tedarikciler', removedMessage: 'Tedarikçi silindi.' },
  { linesField: 'm_alternatifler', lineForm: 'Scf2101Alternatifler', removedMessage: 'Alternatif silindi.' },
  { linesField: 'm_ekmalzemeler', lineForm: 'Scf2101EkMalzemeler', removedMessage: 'Ek Malzeme silindi.' },
  { linesField: 'm_kategoriler', lineForm: 'Scf2101Kategoriler', removedMessage: 'Ürün ağacı silindi.' },
];

/**
 * Returns the kinds that the user may choose, with their texts: those that he may add, and the product's present one.
 */
const selectableKinds = (form: Form<Product>): [Product['stokkartturu'], string][] =>
  PRODUCT_KINDS.filter(([, , right, kind]) => form.hasRight(right) || kind === form.record.stokkartturu).map(
    ([, text, , kind]) => [kind, text],
  );

/** Users add and change products with their units, barcodes, suppliers and categories. */
export const ProductForm = defineForm<Product>({
  code: 'Scf2101',
  leadingFields: ['aciklama'],
  title: 'Stok Kart Bilgileri',
  template: ['scf2101', 'SHS'],
  api: 'scf_stokkart',
  emptiedInCopy: ['stokkartkodu'],
  tabs,
  initialValues(form) {
    const kinds = selectableKinds(form).map(([kind]) => kind);
    return { stokkartturu: kinds.find(kind => kind === form.screenParams.stokkartturu) ?? kinds[0] };
  },
  fieldStates(form) {
    const kinds = selectableKinds(form);
    const { takip, seriuretim } = form.values;
    return {
      stokkartkodu: { required: true },
      stokkartturu: kinds.length ? { choices: kinds } : undefined,
      seriuretim: { shown: takip === '-' ? 'hiddenAndNotSent' : true },
      seriprefix: { shown: takip === '-' || !isYes(seriuretim, true) ? 'hiddenAndNotSent' : true },
      ...vatRateStates(form),
      ...specialTaxStates(form),
    };
  },
  rules: [
    presetMainUnit,
    copyWithholdingRate,
    {
      on: '_key_rst_menugrubu',
      run(_, app, { row }) {
        if (!isYes(row?.anamenu)) return;
        void app.askUser('Uyarı', 'Ana menü seçemezsiniz!', ['Tamam'], 'Information');
        return { set: { _key_rst_menugrubu: null } };
      },
    },
  ],
});
