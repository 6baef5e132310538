import { defineList } from '@/framework/list/define';
import { five, rowDesign } from '@/framework/list/entries';
import { ACTIVE } from '@/framework/list/options';
import type { ListDef } from '@/framework/list/types';
import { design } from '@/framework/rows/design';

const templates = (code: string, method: string): ListDef => ({
  code,
  title: 'Xml Şablonları',
  method,
  rights: five(`sis.${code.toLowerCase()}`),
  base: { filters: [['durum', '=', 'A']] },
  search: ['sablonadi', 'sablonkodu'],
  row: {
    name: 'sablonadi',
    words: { durum: ACTIVE },
    design: design(
      ['sablonadi #FF6D00 14 left 5', 'sablonkodu #1E8CCC 14 right 5'],
      ['durum black 13 left 5', 'kullaniciadi black 13 right 5'],
    ),
  },
  tap: null,
  menu: [rowDesign],
  // The server keeps them; there is no form for one.
  add: [],
});

export const Efa1040 = defineList(templates('Efa1040', 'efa_sablon_listele'));
export const Efa3040 = defineList(templates('Efa3040', 'efa_irsaliye_sablon_listele'));
