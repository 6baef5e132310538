import { hasKey, keyOf, keyText } from '@/core/keys';
import { defineLineForm } from '@/framework/form/defineForm';
import { unitLineForm } from '@/framework/form/productCards';
import type { FieldRule, FieldState } from '@/framework/form/types';

/** Users enter a unit of a product: its size, prices and barcodes. */
export const ProductUnitForm = defineLineForm({
  ...unitLineForm,
  code: 'Scf2101Birimler',
  tabs: [
    {
      linesField: 'm_barkodlar',
      lineForm: 'Scf2101Barkodlar',
      removedMessage: 'Barkod silindi.',
      card: ['barkod', 'turu'],
    },
  ],
});

/** Users enter a supplier of a product. */
export const SupplierLineForm = defineLineForm({ code: 'Scf2101Tedarikciler' });

const quantityOfOne = () => ({ miktar: '1' });
/** Users enter a product that can replace this one. */
export const AlternativeLineForm = defineLineForm({
  code: 'Scf2101Alternatifler',
  initialValues: quantityOfOne,
});
/** Users enter a product that comes with this one. */
export const ExtraMaterialLineForm = defineLineForm({
  code: 'Scf2101EkMalzemeler',
  initialValues: quantityOfOne,
});

const LEVELS = [1, 2, 3, 4, 5, 6];
/** Returns the field for one level of the category tree; 1 is the highest. */
const levelField = (levelNumber: number) => `_key_scf_malzeme_kategori_${levelNumber}`;

/**
 * Users choose a category for a product, level by level from the top. Each level offers what belongs to the one above.
 */
export const CategoryLineForm = defineLineForm({
  code: 'Scf2101Kategoriler',
  fieldStates: form =>
    Object.fromEntries(
      LEVELS.slice(1).flatMap((n): [string, FieldState][] => {
        const above = keyOf(form.values[levelField(n - 1)]);
        return hasKey(above)
          ? [[levelField(n), { lookupFilter: [['_key_ustler', '=', keyText(above)]] }]]
          : [];
      }),
    ),
  // Another category empties the levels below it, which belonged to the one before.
  rules: LEVELS.slice(0, -1).map(
    (n): FieldRule => ({
      on: levelField(n),
      run: ({ values }) => ({
        set: Object.fromEntries(
          LEVELS.slice(n).flatMap(below => (values[levelField(below)] ? [[levelField(below), null]] : [])),
        ),
      }),
    }),
  ),
  saveChecks: [
    'requiredFields',
    form => {
      const has = (n: number) => hasKey(keyOf(form.values[levelField(n)]));
      const gap = LEVELS.find(n => n < 6 && !has(n) && has(n + 1));
      if (gap) return `Ürün ağacında kategori tanımlarken bir önceki grubu boş seçemezsiniz! (Grup ${gap})`;
    },
  ],
});
