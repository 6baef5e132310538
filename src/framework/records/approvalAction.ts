import { infoPanel } from '@/core/infoPanel';
import type { OfferRow } from '@/core/records/documents';
import { changeAction } from '@/framework/list/standardActions';
import type { ListAction, Row } from '@/framework/list/types';
import { pickOption } from '@/ui/dialogs/dialogs';

/** Approval states of offers and orders, by the server's name. */
const approvalStates: [state: string, text: string][] = [
  ['TEKLIF', 'Teklif Durumunda'],
  ['ANALIZ', 'Analiz Aşamasında'],
  ['KABUL', 'Kabul Edildi'],
  ['RET', 'Reddedildi'],
];

/** Shows the approval state in lists as text. */
export const approvalTexts = { onay: Object.fromEntries(approvalStates) };

/**
 * Returns the menu entry that lets the user choose a new approval state for a document, sends it at once, shows the
 * outcome and reads the list again. Does nothing if he leaves the choice. If `refusalFor` returns why this document's
 * state can't be changed, he is shown that text instead.
 */
export const changeApprovalAction = <R extends Pick<OfferRow, '_key' | 'onay' | 'fisno'>>(
  method: string,
  right: ListAction['right'],
  refusalFor: (row: R) => string | undefined,
): ListAction<R> =>
  changeAction<R>('onaydurumu', 'Onay Durumu Değiştir', method, {
    right,
    isDone: ({ onay }, { params }) => onay === (params as Row).durum,
    async createArgs(row, list) {
      const refusal = refusalFor(row);
      if (refusal) infoPanel.updatePanel(refusal, 'Warning');
      const state =
        !refusal &&
        (await pickOption({
          title: `${row.fisno} · ${list.describeRow(row)}`,
          options: approvalStates,
          value: row.onay,
        }));
      return state ? { params: { durum: state }, key: [row._key] } : undefined;
    },
  });
