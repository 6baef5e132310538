/*
 * Defines the line forms behind the tabs of a stock card. The product tree has the most rules: a
 * chosen level narrows the lookup of the next, a change empties what stands below, and saving is
 * refused if a level is empty while the next one is filled.
 */
import { hasKey, keyOf, keyText } from '@/core/keys';
import { defineLineForm } from '@/framework/form/defineForm';
import { unitLineForm } from '@/framework/form/productCards';
import type { FieldRule, FieldState } from '@/framework/form/types';

export const Scf2101Birimler = defineLineForm({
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

export const Scf2101Tedarikciler = defineLineForm({ code: 'Scf2101Tedarikciler' });

const one = () => ({ miktar: '1' });
export const Scf2101Alternatifler = defineLineForm({ code: 'Scf2101Alternatifler', initialValues: one });
export const Scf2101EkMalzemeler = defineLineForm({ code: 'Scf2101EkMalzemeler', initialValues: one });

const LEVELS = [1, 2, 3, 4, 5, 6];
const level = (n: number) => `_key_scf_malzeme_kategori_${n}`;

/** A place in the product tree, from the top down. */
export const Scf2101Kategoriler = defineLineForm({
  code: 'Scf2101Kategoriler',
  fieldStates: form =>
    Object.fromEntries(
      LEVELS.slice(1).flatMap((n): [string, FieldState][] => {
        const above = keyOf(form.values[level(n - 1)]);
        return hasKey(above) ? [[level(n), { lookupFilter: [['_key_ustler', '=', keyText(above)]] }]] : [];
      }),
    ),
  // What stands below belongs to what stood above.
  rules: LEVELS.slice(0, -1).map(
    (n): FieldRule => ({
      on: level(n),
      // Index n of LEVELS holds level n + 1, so a change of level 2 reaches levels 3 to 6. Only
      // filled ones are set to null.
      run: ({ values }) => ({
        set: Object.fromEntries(
          LEVELS.slice(n).flatMap(below => (values[level(below)] ? [[level(below), null]] : [])),
        ),
      }),
    }),
  ),
  saveChecks: [
    'requiredFields',
    form => {
      const has = (n: number) => hasKey(keyOf(form.values[level(n)]));
      // With levels 1 and 3 filled and 2 empty, this finds 2. Level 6 has nothing below it, and a
      // wholly empty tree has no gap.
      const gap = LEVELS.find(n => n < 6 && !has(n) && has(n + 1));
      if (gap) return `Ürün ağacında kategori tanımlarken bir önceki grubu boş seçemezsiniz! (Grup ${gap})`;
    },
  ],
});
