/*
 * Defines the view-only form of a recipe and the form of one of its lines. When a recipe is read,
 * `convertRecord` sends its lines through `fitted`, which leaves only the selected key in the unit
 * field and keeps the field's former value in `$birimler`. The line form takes its choices from
 * there.
 */
import type { Recipe, RecipeLine } from '@/core/records/production';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { choicesIn, selectedKey } from '@/framework/form/optionEntries';
import { rowDesign } from '@/framework/rows/rowDesign';

import { FormulaButton } from './FormulaButton';

const read = 'ure_recete_getir';
const UNIT = '_key_scf_stokkart_birimleri';
const fitted = (line: RecipeLine) => ({
  ...line,
  [UNIT]: selectedKey(line[UNIT]),
  $birimler: line[UNIT],
});

/** What something is made of. Recipes are written in the office and read at the machine. */
export const Ure1401 = defineForm<Recipe>({
  code: 'Ure1401',
  title: 'Reçete Bilgileri',
  template: ['ure1401', ''],
  api: { read: read, add: read },
  viewOnly: true,
  // A recipe without `m_kalemler` gets an empty array, since `map` would throw on null or
  // undefined.
  convertRecord: (record: Recipe) => ({ ...record, m_kalemler: (record.m_kalemler ?? []).map(fitted) }),
  components: { bar: FormulaButton },
  rules: [
    {
      on: 'press:formul',
      async run(_, app) {
        await app.openScreen('Ure1401FormulBilgi', { title: 'Formül Bilgi Ekranı' });
      },
    },
  ],
  tabs: [
    {
      linesField: 'm_kalemler',
      lineForm: 'Ure1401Kalemler',
      card: rowDesign(
        ['_key_scf_stokkart.stokkartkodu #FF6D00 16 left 2', 'kalemturu #666666 14 right 1'],
        ['_key_scf_stokkart.aciklama black 14 left 6', 'miktar #FF6D00 14 right 2 miktar'],
        ['karsilama black 14 left 4', 'yok'],
      ),
    },
  ],
});

export const Ure1401Kalemler = defineLineForm<RecipeLine, Recipe>({
  code: 'Ure1401Kalemler',
  // The unit field holds just a key by now, so its choices must come from `$birimler`.
  fieldStates: form => ({
    [UNIT]: { choices: choicesIn(form.record.$birimler) },
  }),
});
