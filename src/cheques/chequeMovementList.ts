import { hasKey } from '@/core/keys';
import type { ChequeMovement, ChequeRow } from '@/core/records/bank';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { actionsOnRecord, designAction, reportAction } from '@/framework/list/standardActions';
import type { ListContext, Params } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

export const VIEW_MOVEMENTS_RIGHT = 'bcs.bcs2000.05';

/** What lists and reports need to know of a cheque. */
type ChequeSummary = Pick<ChequeRow, '_key' | 'portfoyno'>;

/** Returns the cheque that the list was opened for. */
const chequeOf = ({ screenParams }: ListContext): ChequeSummary | undefined =>
  screenParams.parameters?.dataScreen;

/** For `reportAction`: returns the report's parameter for the cheque in this row. */
export const chequeParameter = ({ _key, portfoyno }: ChequeSummary): Params => ({
  portfoyno: { _key, portfoyno },
});

const statementAction = reportAction('bcs2010a', 'Çek-Senet Ekstresi', chequeParameter, VIEW_MOVEMENTS_RIGHT);

/** From whom and to whom one cheque or bond was passed. The opening screen passes it as `parameters.dataScreen`. */
export const ChequeMovementList = defineList<ChequeMovement>({
  code: 'Bcs2010',
  title: 'Çek-Senet Hareketleri',
  method: 'bcs_ceksenet_hareket_listele',
  rights: { list: VIEW_MOVEMENTS_RIGHT },
  hasOptionsPage: false,
  // Without a cheque the server would return the movements of all.
  baseRequest: list =>
    hasKey(chequeOf(list)?._key) ? { params: { _key: chequeOf(list)!._key } } : { matchesNothing: true },
  headers: [createHeading(list => [chequeOf(list)?.portfoyno])],
  searchFields: ['bordrono', 'turu', 'hesap', 'aciklama'],
  row: {
    nameField: 'bordrono',
    design: rowDesign(
      ['bordrono #1F4068 12 left 5', 'turu black 12 left 5', 'vadetarihi+"-"+saat #00994C 12 right 5'],
      ['hesap black 12 left 5', 'yok', 'sube TEXTDARK 14 right 2'],
      ['aciklama black 12 left 5', 'yok', 'toplamtutar TEXTDARK 14 bold right 2 para'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
  addMenu: (_, list) =>
    chequeOf(list) ? actionsOnRecord([statementAction], chequeOf(list)!, 'document-attach') : [],
  addButton: { label: 'Yazdır', icon: 'reader' },
  functional: {},
});
