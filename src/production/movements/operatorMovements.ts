/*
 * Lets users browse the movements of operators and open one to look at it. The list's `record`
 * names the form by its code `Ure3111Dynamic`, so both places must keep the same code. The form
 * reads one movement, then fetches its work order, whose lines `withTexts` gets together with the
 * record. `showTextFields` adapts the template's pages to match.
 */
import { hasKey, keyOf } from '@/core/keys';
import type { OperatorMovement, OperatorMovementRow, WorkOrder } from '@/core/records/production';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { defineList } from '@/framework/list/defineList';
import {
  designAction,
  recordForm,
  reportAction,
  standardRights,
  viewOnTap,
} from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { movementKinds } from './movementKinds';
import { showTextFields, withTexts } from './movementTexts';

/** Lists what operators have recorded, for one work order or for all. It can only be looked at. */
export const OperatorMovementList = defineList<OperatorMovementRow>({
  code: 'Ure3110',
  title: 'Operatör Hareketleri',
  method: 'ure_is_emri_operator_hareket_listele',
  rights: { list: 'ure.ure3110.00', view: 'ure.ure3110.01' },
  searchFields: ['hareketkodu'],
  row: {
    nameField: 'hareketkodu',
    design: rowDesign(
      ['hareketkodu #FF6D00 14 left 3', 'operatoradi #1E8CCC 14 center 4', 'tarih+saat 14 right 5'],
      ['stokaciklama black 14 left 5', 'turu black 14 center 4', 'miktar+birim black 14 right 4 miktar'],
    ),
    valueTexts: { turu: Object.fromEntries(movementKinds.map(({ turu, title }) => [turu, title])) },
  },
  record: recordForm('Ure3111Dynamic', 'Operatör Hareketleri', {
    template: 'ure3111',
    rights: { view: standardRights('ure.ure3110').view },
  }),
  tapAction: viewOnTap,
  rowMenu: [viewOnTap, designAction],
  reports: [
    reportAction(
      'ure3110a',
      'Operatör Hareketi Çıktısı',
      ({ _key, hareketkodu }) => ({ hareketkodu: { _key, hareketkodu } }),
      'ure.ure3110.00',
    ),
  ],
});

/**
 * Serves as `add` too, so both entries of the form's `api` call the same reading method.
 */
const READ_METHOD = 'ure_is_emri_operator_hareket_getir';

/** Shows what an operator has recorded. It can't be changed. */
export const OperatorMovementForm = defineForm<OperatorMovement>({
  code: 'Ure3111Dynamic',
  title: 'Operatör Hareketleri',
  template: ['ure3111', ''],
  api: { read: READ_METHOD, add: READ_METHOD },
  viewOnly: true,
  adaptPages: showTextFields,
  // The work order only supplies lines for the texts, so its call is silent and a refusal is left
  // to this method. Without a work order key nothing is fetched and `order` is false.
  async convertRecord(record: OperatorMovement, app) {
    const key = keyOf(record._key_ure_is_emri);
    const order =
      hasKey(key) &&
      (await app.callServer<WorkOrder>(
        'ure_is_emri_getir',
        { key },
        { silent: true, callerShowsRefusal: true },
      ));
    // Falls back to [] if there is no order, no result or no lines, so the movement is still
    // shown.
    return withTexts(record, (order && resultOf(order)?.m_kalemler) || []);
  },
});
