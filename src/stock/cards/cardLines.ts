import { hasKey, keyOf, keyText } from '@/core/keys';
import { unitLine } from '@/framework/form/cards';
import { defineLineForm } from '@/framework/form/define';
import type { Look, Rule } from '@/framework/form/types';

export const Scf2101Birimler = defineLineForm({
  ...unitLine,
  code: 'Scf2101Birimler',
  tabs: [{ tag: 'm_barkodlar', form: 'Scf2101Barkodlar', gone: 'Barkod silindi.', card: ['barkod', 'turu'] }],
});

export const Scf2101Tedarikciler = defineLineForm({ code: 'Scf2101Tedarikciler' });

const one = () => ({ miktar: '1' });
export const Scf2101Alternatifler = defineLineForm({ code: 'Scf2101Alternatifler', first: one });
export const Scf2101EkMalzemeler = defineLineForm({ code: 'Scf2101EkMalzemeler', first: one });

const LEVELS = [1, 2, 3, 4, 5, 6];
const level = (n: number) => `_key_scf_malzeme_kategori_${n}`;

/** A place in the product tree, from the top down. */
export const Scf2101Kategoriler = defineLineForm({
  code: 'Scf2101Kategoriler',
  look: f =>
    Object.fromEntries(
      LEVELS.slice(1).flatMap((n): [string, Look][] => {
        const above = keyOf(f.v[level(n - 1)]);
        return hasKey(above) ? [[level(n), { filter: [['_key_ustler', '=', keyText(above)]] }]] : [];
      }),
    ),
  // What stands below belongs to what stood above.
  rules: LEVELS.slice(0, -1).map(
    (n): Rule => ({
      on: level(n),
      run: ({ v }) => ({
        set: Object.fromEntries(
          LEVELS.slice(n).flatMap(below => (v[level(below)] ? [[level(below), null]] : [])),
        ),
      }),
    }),
  ),
  checks: [
    'must',
    f => {
      const has = (n: number) => hasKey(keyOf(f.v[level(n)]));
      const gap = LEVELS.find(n => n < 6 && !has(n) && has(n + 1));
      if (gap) return `Ürün ağacında kategori tanımlarken bir önceki grubu boş seçemezsiniz! (Grup ${gap})`;
    },
  ],
});
