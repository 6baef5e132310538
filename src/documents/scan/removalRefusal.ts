import { methods } from '@/core/methods';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { BarcodeResult } from '@/core/records/stock';
import { rowsOf } from '@/core/webservice';
import type { DocumentContext } from '@/documents/documentContext';
import { lineLockOf } from '@/documents/form/fieldStates';
import type { ScanEntry } from '@/framework/barcode/scanQueue';
import { lineDetails } from '@/framework/session/lineInfo';
import { goodsInLine, goodsOfBarcode } from './deliveryCheck';
import type { CodeKind } from './scannedCodes';

/**
 * Returns a function that tells whether a line has what was scanned: this serial or lot, or the product or variant of a
 * barcode, for which it asks the server. Undefined without an answer.
 */
async function fetchLineFilter(
  { app }: DocumentContext,
  kind: CodeKind,
  no: string,
): Promise<((line: AnyDocumentLine) => boolean) | undefined> {
  if (kind === 'multi_serial') return line => lineDetails(line).some(({ name }) => name === no);
  const args = { barkodtipi: 'BARKOD', barkodlist: [no] };
  const options = { silent: true, ms: 5000 };
  const found = rowsOf(await app.callServer<BarcodeResult[]>(methods.barkodOku, args, options));
  if (!found) return undefined;
  const goods = found.flatMap(goodsOfBarcode);
  return line => goodsInLine(line).some(one => goods.includes(one));
}

/**
 * Returns why the server has taken nothing off for a scanned code, as a text for the user: it isn't in the document, or
 * its line can't be changed, at least not by a scan. Asks the server which product a barcode belongs to; without an
 * answer the text only says to look at the lines.
 */
export async function reasonNotRemoved(
  context: DocumentContext,
  kind: CodeKind,
  { no }: ScanEntry,
): Promise<string> {
  const { setup, session } = context;
  const isIn = session.lines.length ? await fetchLineFilter(context, kind, String(no)) : () => false;
  if (!isIn) return 'Çıkarılamadı, satırlara bakın.';
  const line = session.lines.find(isIn);
  if (!line) return 'Belgede yok.';
  return lineLockOf(setup, line).reason ?? 'Okutarak azaltılamaz: satırı açıp miktarını değiştirin.';
}
