import type { InvoiceRow } from '@/core/records/documents';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import type { ListContext } from '@/framework/list/types';

/**
 * Asks the user whether to delete an invoice's dispatch notes with it, and then whether to delete the invoice. Deletes
 * it on the server, shows the outcome and reads the list again. Deletes nothing if he leaves a question. An invoice of
 * a cash box can only be deleted there: he is told so.
 */
export async function deleteInvoice(
  row: Pick<InvoiceRow, '_key' | 'belgeno2'> & Partial<Pick<InvoiceRow, 'kasa'>>,
  list: Pick<ListContext, 'sendRowChange' | 'describeRow'>,
  app: Pick<AppServices, 'askUser'>,
): Promise<void> {
  const number = row.belgeno2 ?? '';
  if (row.kasa === 'K') {
    const text = translate._('scf02178').replace('<b>%s</b>', number).replace('%s', number);
    await app.askUser('Kasa İşlemlerinden Siliniz!', text, ['Tamam'], 'Error');
    return;
  }
  const ask = (title: string, text: string, ...more: string[]) =>
    app.askUser(
      title,
      `${number} ${translate._(text)}\n${list.describeRow(row)}`,
      ['Sil', ...more, 'Vazgeç'],
      'Warning',
    );
  const withNotes = await ask('Bağlı İrsaliyeler Silinecek!', 'scf02782', 'İrsaliyeler Kalsın');
  if (!withNotes || withNotes === 'Vazgeç') return;
  if ((await ask('Fatura Silinecek!', 'scf02781')) !== 'Sil') return;
  const params = { deleteIrsaliyeler: withNotes === 'Sil' };
  await list.sendRowChange(row, 'scf_fatura_sil', { key: row._key, params });
}
