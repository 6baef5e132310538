import { isYes } from '@/core/flags';
import type { AnyDocumentRow } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import type { ListAction, ListContext, Row } from '@/framework/list/types';

/** An invoice or a dispatch note in a list. */
type CancellableRow = Pick<AnyDocumentRow, '_key' | 'fisno'> &
  Partial<Record<'iptal' | 'muhasebelesme' | '__fatura', string>>;

/** How a kind of document is cancelled. */
interface Cancellation {
  right: string;
  method: string;
  title: string;
  question: string;
  /** Values with which a document can't be cancelled, each with the text that the user is shown. */
  refusals: [field: 'iptal' | 'muhasebelesme' | '__fatura', value: string, text: string][];
  /** Asks whether the dispatch notes are cancelled, too. */
  asksForDispatchNotes?: true;
}

const invoice: Cancellation = {
  right: 'scf.scf2220.05',
  method: 'scf_fatura_guncelle',
  title: 'Fatura İptal Edilecek!',
  question: 'scf02175',
  refusals: [
    ['iptal', 'X', 'scf02174'],
    ['muhasebelesme', 'M', 'scf02173'],
  ],
  asksForDispatchNotes: true,
};
const dispatchNote: Cancellation = {
  right: 'scf.scf2210.05',
  method: 'scf_irsaliye_guncelle',
  title: 'İrsaliye İptal Edilecek!',
  question: 'scf02332',
  refusals: [
    ['iptal', 'X', 'scf02331'],
    ['__fatura', 'F', 'scf02333'],
    ['muhasebelesme', 'M', 'scf02330'],
  ],
};
export const cancellations = { invoice, dispatchNote };

/**
 * Asks the user whether to cancel an invoice or dispatch note, for an invoice also whether its dispatch notes are
 * cancelled, and for the reason if the company wants one. Then cancels it on the server, shows the outcome and reads
 * the list again. Does nothing if he leaves a question. Tells him if it was cancelled, invoiced or booked in the ledger
 * before: then it can't be cancelled.
 */
export async function cancelDocument(
  cancellation: Cancellation,
  row: CancellableRow,
  list: Pick<ListContext, 'sendRowChange' | 'describeRow'>,
  app: AppServices,
): Promise<void> {
  const refusal = cancellation.refusals.find(([field, value]) => row[field] === value);
  if (refusal) return app.showMessage(refusal[2], 'Error');
  const ask = (title: string, text: string) => app.askUser(title, text, ['Evet', 'Hayır'], 'Warning');
  const text = translate._(cancellation.question, {
    r: [row.fisno ?? ''],
    d: ['<u>', '</u>', '<b>', '</b>'],
  });
  const description = list.describeRow(row);
  if ((await ask(cancellation.title, `${text}\n${description}`)) !== 'Evet') return;
  const kart: Row = { _key: row._key, iptal: 'X' };
  if (cancellation.asksForDispatchNotes) {
    const notes = await ask('İrsaliye İptal Edilecek!', translate._('scf02355'));
    if (!notes) return;
    kart.irsaliyeiptal = notes === 'Evet';
  }
  if (isYes(app.userSettings().parameter('scf.irsfat.iptalnedeni'))) {
    const reason = await app.askForText({ title: 'İptal Nedeni' });
    if (reason === undefined) return;
    kart.iptalnedeni = reason || null;
  }
  await list.sendRowChange(
    row,
    cancellation.method,
    { kart },
    { successText: `${description}: ${translate._('iptal edildi')}` },
  );
}

export const cancelAction = (cancellation: Cancellation): ListAction<CancellableRow> => ({
  key: 'iptalet',
  text: 'İptal Et',
  right: cancellation.right,
  run: (row, list) =>
    cancelDocument(cancellation, row, list, servicesForPeriod(appServices, list.fiscalPeriod)),
});
