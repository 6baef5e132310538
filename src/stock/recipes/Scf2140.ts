/*
 * Declares a stock list whose base filter keeps it to the kinds MML, YMML and KK. Its records open
 * in form Scf2101.
 */
import { defineList } from '@/framework/list/define';
import { form, look, rowDesign } from '@/framework/list/entries';
import { design } from '@/framework/rows/design';
import { KINDS } from '../cards/kinds';
import { inStock } from '../cards/Scf2100';

/**
 * Takes the second and fourth element of each KINDS entry and turns them into a lookup from kind
 * to text, which the row uses for stokkartturu. If two entries had the same kind, the text of the
 * later one would stay.
 */
const names = Object.fromEntries(KINDS.map(([, text, , kind]) => [kind, text]));

/** What is made from other stock: products, half-made ones and mixed parcels. */
export const Scf2140 = defineList({
  code: 'Scf2140',
  title: 'Reçete Listesi',
  method: 'scf_stokkart_listele',
  template: 'scf2300',
  state: 'Scf2300',
  rights: { list: 'scf.scf2140.00', view: 'scf.scf2140.01' },
  base: { filters: [['stokkartturu', 'IN', 'MML, YMML, KK']] },
  options: [inStock],
  search: ['firmaadi', 'durum', 'stokkartkodu', 'aciklama'],
  row: {
    name: 'stokkartkodu',
    words: { stokkartturu: names },
    design: design(
      ['stokkartkodu black 12 left 1', 'aciklama black 12 right 1'],
      ['stokkartturu black 14 left 1', 'anabirimadi black 12 center 1'],
    ),
  },
  record: form('Scf2101', 'Stok Kart Bilgileri'),
  tap: look,
  menu: [rowDesign],
});
