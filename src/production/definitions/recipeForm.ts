import type { Recipe, RecipeLine } from '@/core/records/production';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { choicesIn, selectedKey } from '@/framework/form/optionEntries';
import { rowDesign } from '@/framework/rows/rowDesign';

import { FormulaHelpButton } from './FormulaHelpButton';

const READ_METHOD = 'ure_recete_getir';
const UNIT_FIELD = '_key_scf_stokkart_birimleri';
/** Returns a line with only the selected unit's key in its unit field. The choices go to `$birimler`. */
const withSelectedUnit = (line: RecipeLine) => ({
  ...line,
  [UNIT_FIELD]: selectedKey(line[UNIT_FIELD]),
  $birimler: line[UNIT_FIELD],
});

/** Shows what a product is made of. Recipes can't be changed in the app. */
export const RecipeForm = defineForm<Recipe>({
  code: 'Ure1401',
  title: 'Reçete Bilgileri',
  template: ['ure1401', ''],
  api: { read: READ_METHOD, add: READ_METHOD },
  viewOnly: true,
  convertRecord: (record: Recipe) => ({
    ...record,
    m_kalemler: (record.m_kalemler ?? []).map(withSelectedUnit),
  }),
  components: { bar: FormulaHelpButton },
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

/** Shows one product of a recipe. */
export const RecipeLineForm = defineLineForm<RecipeLine, Recipe>({
  code: 'Ure1401Kalemler',
  fieldStates: form => ({
    [UNIT_FIELD]: { choices: choicesIn(form.record.$birimler) },
  }),
});
