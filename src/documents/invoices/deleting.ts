/*
 * Asks twice before an invoice is deleted, then sends the request through `c.send`. The first
 * answer decides about the dispatch notes, the second confirms the deletion itself. Rows with
 * `kasa` 'K' end in an error dialog.
 */
import { translate } from '@/core/translate';
import type { Io } from '@/framework/io';
import type { Ctx, Row } from '@/framework/list/types';

/** Deletes an invoice, with or without its dispatch notes. Left questions delete nothing. */
export async function deleteInvoice(
  row: Row,
  c: Pick<Ctx, 'send' | 'about'>,
  io: Pick<Io, 'ask'>,
): Promise<void> {
  const number = row.belgeno2 ?? '';
  if (row.kasa === 'K') {
    const text = translate._('scf02178').replace('<b>%s</b>', number).replace('%s', number);
    await io.ask('Kasa İşlemlerinden Siliniz!', text, ['Tamam'], 'Error');
    return;
  }
  const ask = (title: string, text: string, ...more: string[]) =>
    io.ask(title, `${number} ${translate._(text)}\n${c.about(row)}`, ['Sil', ...more, 'Vazgeç'], 'Warning');
  // 'Sil' leads to `deleteIrsaliyeler: true` and 'İrsaliyeler Kalsın' to false; 'Vazgeç' or
  // leaving ends the whole deletion.
  const withNotes = await ask('Bağlı İrsaliyeler Silinecek!', 'scf02782', 'İrsaliyeler Kalsın');
  if (!withNotes || withNotes === 'Vazgeç') return;
  if ((await ask('Fatura Silinecek!', 'scf02781')) !== 'Sil') return;
  const params = { deleteIrsaliyeler: withNotes === 'Sil' };
  await c.send(row, 'scf_fatura_sil', { key: row._key, params });
}
