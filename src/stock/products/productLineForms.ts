import { hasKey, keyOf, keyText } from '@/core/keys';
import { defineLineForm } from '@/framework/form/defineForm';
import { unitLineForm } from '@/framework/form/productCards';
import type { FieldRule, FieldState } from '@/framework/form/types';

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

export const SupplierLineForm = defineLineForm({ code: 'Scf2101Tedarikciler' });

const quantityOfOne = () => ({ miktar: '1' });
export const AlternativeLineForm = defineLineForm({
  code: 'Scf2101Alternatifler',
  initialValues: quantityOfOne,
});
export const ExtraMaterialLineForm = defineLineForm({
  code: 'Scf2101EkMalzemeler',
  initialValues: quantityOfOne,
});

const LEVELS = [1, 2, 3, 4, 5, 6];
const levelField = (levelNumber: number) => `_key_scf_malzeme_kategori_${levelNumber}`;

/** A place in the product tree, from the top down. */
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
  // What stands below belongs to what stood above.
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
