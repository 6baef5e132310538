import { keyOf, keyText } from '@/core/keys';
import type { WorkOrder, WorkOrderLine, WorkOrderOperatorEntry } from '@/core/records/production';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { choicesIn, optionEntriesIn, selectedKey, withSelectedKey } from '@/framework/form/optionEntries';
import { valueName } from '@/framework/form/template';
import type { FieldRule, Values } from '@/framework/form/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { DIMENSIONS, quantityFromDimensions } from '@/production/formula';
import { showTextFields } from '@/production/movements/movementTexts';
import { createStateRule, stateActions } from '@/production/orderStates';
import { fetchUnitChoices, quantityInMainUnit } from '@/production/units';
import { convertWorkOrder, LINES, MOVEMENTS, QUANTITY_KINDS, UNIT_FIELD } from './convertWorkOrder';
import { MovementBar } from './MovementBar';
import { ADD_ACTION, movementRules } from './movementRules';

/** The only fields of the work order itself that can be changed. */
const CHANGEABLE_FIELDS = new Set([
  '_key_ure_is_istasyonu',
  ...['baslangictarihi', 'baslangicsaati', 'bitistarihi', 'bitissaati'].flatMap(name => [
    `${name}_plan`,
    `${name}_gercek`,
  ]),
]);

/** Fields that only the server fills. */
const FIELDS_NOT_SENT = ['_level1', '_level2', '_user', 'orijin', '_owner', '_date', '_cdate'];
/** The name of a quantity, such as "miktar_plan" or "anamiktar_plan". */
const isQuantity = (name: string) => /^(ana)?miktar_/.test(name);

/**
 * Returns a copy of a line as it is sent. The server replaces the stored line by it, so it has all fields but those
 * that only the server fills: linked records as keys (null for none), missing quantities as 0.
 */
function createSentLine(line: Values): Values {
  const valuesToSend = Object.entries(line).filter(
    ([name, value]) => !FIELDS_NOT_SENT.includes(name) && !(Array.isArray(value) && !value.length),
  );
  return Object.fromEntries(
    valuesToSend.map(([name, value]) => {
      if (name.startsWith('_key_')) return [name, keyText(keyOf(selectedKey(value))) || null];
      return [name, isQuantity(name) && (value === null || value === '') ? 0 : value];
    }),
  );
}

/**
 * Shows a work order. Operators record here what they have made, used and lost. Its lines, its station and its dates
 * can be changed.
 */
export const WorkOrderForm = defineForm<WorkOrder>({
  code: 'Ure3101',
  leadingFields: ['isemrikodu', 'aciklama'],
  title: 'İş Emri',
  template: ['ure3101', ''],
  api: 'ure_is_emri',
  convertRecord: convertWorkOrder,
  adaptPages(pages, { record }) {
    const head = pages.find(page => page.modelname === 'ure_is_emri');
    for (const field of head?.alanlar ?? [])
      if (!CHANGEABLE_FIELDS.has(valueName(field.fieldname))) field.readonly = true;
    // Each product has its own units. The page gets the names of all, for questions that mention a line.
    for (const field of pages.find(page => page.tagname === LINES)?.alanlar ?? []) {
      const kind = QUANTITY_KINDS.find(one => valueName(field.fieldname) === UNIT_FIELD + one);
      if (kind)
        Object.assign(field, {
          widgetinit: (record[LINES] ?? []).flatMap((line: Values) => choicesIn(line[`$${kind}`])),
        });
    }
  },
  components: { bar: MovementBar },
  menuActions: stateActions,
  rules: [createStateRule('ure_is_emri_durum_degistir', 'ISEMRI'), ...movementRules],
  tabs: [
    {
      linesField: MOVEMENTS,
      lineForm: 'Ure3101OperatorHareketleri',
      addAction: ADD_ACTION,
      removedKeysField: false,
      isLocked: () => true,
      findRemovalProblem: () => 'Kaydedilmiş operatör hareketi silinemez.',
      card: rowDesign(
        ['hareketkodu #FF6D00 16 left 1', '$tur #1E8CCC 14 right 1'],
        ['$malzeme black 14 left 3', '$miktar black 14 bold right 2'],
        ['_key_ure_operator.adi #666666 14 left 3', 'tarih+saat #666666 14 right 2'],
      ),
    },
    {
      linesField: LINES,
      lineForm: 'Ure3101IsEmriKalemleri',
      mayAdd: false,
      linesToSend: 'allWithEveryField',
      removedKeysField: false,
      findRemovalProblem: () => 'İş emrinin kalemi buradan silinemez.',
      card: rowDesign(
        ['kalemturu #FF6D00 16 left 1', '_key_scf_stokkart.stokkartkodu #666666 14 right 1'],
        ['_key_scf_stokkart.aciklama black 14 left 5', 'stokturu #FF6D00 14 left 1'],
        [
          '"Plan:"+miktar_plan black 14 left 1 miktar',
          '"Gerçek:"+miktar_gercek black 14 bold right 1 miktar',
        ],
      ),
    },
  ],
  prepareBody: ({ [MOVEMENTS]: _, ...body }) => ({ ...body, [LINES]: body[LINES].map(createSentLine) }),
});

/**
 * Computes a line's quantity after one of its dimensions has changed. Changes nothing if the product has no formula.
 */
const dimensionsRule: FieldRule<WorkOrderLine, WorkOrder> = {
  on: DIMENSIONS.flatMap(n => QUANTITY_KINDS.map(kind => `ozelalan${n}_${kind}`)),
  run(form, _, { field }) {
    const kind = QUANTITY_KINDS.find(one => field.endsWith(one))!;
    // The form may not show all five dimensions. The hidden ones are in the record.
    const line = { ...form.record, ...form.values };
    const quantity = quantityFromDimensions(line._key_scf_stokkart?.ozelalanf, line, kind);
    return quantity === undefined ? undefined : { set: { [`miktar_${kind}`]: quantity } };
  },
};

/** Computes the quantity in the main unit after a quantity or its unit has changed. */
const mainQuantityRule: FieldRule<WorkOrderLine, WorkOrder> = {
  on: QUANTITY_KINDS.flatMap(kind => [`miktar_${kind}`, UNIT_FIELD + kind]),
  alsoRunsFor: 'form',
  async run(form, app, { field }) {
    const kind = QUANTITY_KINDS.find(one => field.endsWith(one))!;
    const name = `anamiktar_${kind}`;
    if (!(name in form.record)) return undefined;
    const known = optionEntriesIn(form.record[`$${kind}`]);
    const units = known[0]?.[2]
      ? known
      : await fetchUnitChoices(keyOf(form.record._key_scf_stokkart), app, known);
    const line = { ...form.record, ...form.values };
    const quantity = quantityInMainUnit(
      line[`miktar_${kind}`],
      withSelectedKey(units, line[`${UNIT_FIELD}${kind}`]),
    );
    return quantity === undefined ? undefined : { set: { [name]: quantity } };
  },
};

/** Changes quantities, units and dimensions of one product of a work order. */
export const WorkOrderLineForm = defineLineForm<WorkOrderLine, WorkOrder>({
  code: 'Ure3101IsEmriKalemleri',
  fieldStates: form =>
    Object.fromEntries(
      QUANTITY_KINDS.map(kind => [UNIT_FIELD + kind, { choices: choicesIn(form.record[`$${kind}`]) }]),
    ),
  // A quantity belongs to its unit: three boxes aren't three pieces.
  mergeTogether: QUANTITY_KINDS.map(kind => `miktar_${kind} anamiktar_${kind} ${UNIT_FIELD}${kind}`),
  rules: [dimensionsRule, mainQuantityRule],
});

/** Shows what an operator has recorded. It can't be changed. */
export const WorkOrderMovementForm = defineLineForm<WorkOrderOperatorEntry, WorkOrder>({
  code: 'Ure3101OperatorHareketleri',
  adaptPages: showTextFields,
});
