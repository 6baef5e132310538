import { hasKey, keyText } from '@/core/keys';
import { defineLineForm } from '@/framework/form/define';
import { keyOf } from '@/framework/form/template';
import type { Form, Look, Values } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';

/** A unit has ten prices, each with its currency and its VAT: { fiyat1: value, ... fiyat10: value }. */
export const ten = (name: string, value: unknown): Values =>
  Object.fromEntries(Array.from({ length: 10 }, (_, i) => [`${name}${i + 1}`, value]));

export const prices = (f: Form): Values => ({
  ...ten('kdvdurumu', f.par('scf.stok.kdvdurum')),
  ...ten('_key_sis_doviz', f.my.currency),
});

export const Scf2101Birimler = defineLineForm({
  code: 'Scf2101Birimler',
  first: prices,
  look: f => ({
    _key_sis_stok_birim_listesi: { must: true },
    // All others are told in the main unit.
    ...each('oranlama miktar', { show: f.index > 0 }),
  }),
  tabs: [{ tag: 'm_barkodlar', form: 'Scf2101Barkodlar', gone: 'Barkod silindi.', card: ['barkod', 'turu'] }],
  send: (unit, f) => ({ ...unit, anabirim: f.index ? '0' : '1' }),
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
  checks: [
    'must',
    f => {
      const has = (n: number) => hasKey(keyOf(f.v[level(n)]));
      const gap = LEVELS.find(n => n < 6 && !has(n) && has(n + 1));
      if (gap) return `Ürün ağacında kategori tanımlarken bir önceki grubu boş seçemezsiniz! (Grup ${gap})`;
    },
  ],
});
