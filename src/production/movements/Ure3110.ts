/*
 * Defines the list of operators' movements and the view-only form that a tap on a row opens. The
 * list turns `turu` into words with the texts in `movements`. The form needs more than the
 * movement itself: after reading it, `convertRecord` also fetches its work order and hands both
 * the movement and the order's lines to `recorded`.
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
import { movements } from './kinds';
import { recorded, withWords } from './recorded';

/** What operators have recorded, of one work order or of all. */
export const Ure3110 = defineList<OperatorMovementRow>({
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
    valueTexts: { turu: Object.fromEntries(movements.map(({ turu, text }) => [turu, text])) },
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
 * Serves as both `read` and `add` of the form below.
 */
const read = 'ure_is_emri_operator_hareket_getir';

export const Ure3111Dynamic = defineForm<OperatorMovement>({
  code: 'Ure3111Dynamic',
  title: 'Operatör Hareketleri',
  template: ['ure3111', ''],
  api: { read: read, add: read },
  viewOnly: true,
  adaptPages: withWords,
  // Makes a second call, for the work order, only if the movement has a key to one. Otherwise
  // `order` is false and nothing is fetched. The call is marked `silent` because the order only
  // supplements the movement.
  async convertRecord(record: OperatorMovement, app) {
    const key = keyOf(record._key_ure_is_emri);
    const order =
      hasKey(key) &&
      (await app.callServer<WorkOrder>(
        'ure_is_emri_getir',
        { key },
        { silent: true, callerShowsRefusal: true },
      ));
    // Without an order, a result or `m_kalemler`, `recorded` gets an empty array, so the movement
    // is still converted.
    return recorded(record, (order && resultOf(order)?.m_kalemler) || []);
  },
});
