import { keyOf, sameKey } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import type { ProductRow, ServiceItemRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { collectTexts } from '@/core/webservice';
import { BARCODE_MODE } from '@/framework/barcode/scanModes';
import { DECLINED, type ScanFailure } from '@/framework/barcode/scanQueue';
import { sendCodesOnce } from '@/framework/barcode/sendCodesOnce';
import type { SelectedQuantity } from '@/framework/list/types';
import { callWithRetry, confirm, showRefusal } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import { lineName, lineUnits, productOrServiceOf, quantityWithUnit } from '@/framework/session/lineInfo';
import type { LineChange } from '@/framework/session/localRecord';
import { fetchLots } from '@/framework/session/lotQuantities';
import { describeAddition } from '@/framework/session/scanLog';
import type { OpenServiceForm } from './openServiceForm';

/**
 * Returns the server's name for a type of codes: 'serilot' for 'multi_serial', 'barkod' for a single barcode. All
 * others keep theirs.
 */
function serverCodeType(codeType: string, codes: readonly Row[]): string {
  if (codeType === 'multi_serial') return 'serilot';
  return codeType === BARCODE_MODE.codeKind && codes.length === 1 ? 'barkod' : codeType;
}

/**
 * Asks the user before a lot is added whose product the form has already without a lot, because the server adds the lot's
 * goods to those. Returns a failure if he declines, and if the server doesn't say what a lot is.
 */
async function confirmFurtherGoods(
  { session, context }: OpenServiceForm,
  codes: readonly Row[],
): Promise<true | ScanFailure> {
  const linesWithoutLot = session.lines.filter(
    line => productOrServiceOf(line).takip === 'L' && !line.serikeys?.length,
  );
  for (const { no, miktar = '1' } of linesWithoutLot.length ? codes.filter(({ turu }) => turu === 'L') : []) {
    const lots = await fetchLots(context.app, no);
    if (!lots) return { unsent: true };
    const line = linesWithoutLot.find(one =>
      lots.some(({ product }) => sameKey(product, keyOf(productOrServiceOf(one)))),
    );
    if (!line) continue;
    const there = quantityWithUnit(line.miktar ?? '', lineUnits(line).unitName ?? '');
    const r = [lineName(line), there, no, formatNumber(miktar)];
    const question = translate._('%s: lotu girilmemiş %s var. %s lotundan %s daha eklensin mi?', { r });
    if (!(await confirm(context.app, 'Lot', question, 'Warning', ['Ekle', 'Vazgeç'])))
      return { reason: DECLINED };
  }
  return true;
}

/**
 * Sends scanned codes to the form, which adds them as material or work. Shows the server's messages, writes new lines
 * and quantities to the scan log, and highlights the last one. Returns true if any line was added or changed, else why
 * not; false if there is no editing session to go on in, which the user is told. If only some were added, puts the others
 * back into the scan queue.
 */
export async function enterCodes(
  service: OpenServiceForm,
  codeType: string,
  codes: Row[],
): Promise<boolean | ScanFailure> {
  const { session, context, scanQueue } = service;
  const mayAdd = await confirmFurtherGoods(service, codes);
  if (mayAdd !== true) return mayAdd;
  const entry = await sendCodesOnce(context, serverCodeType(codeType, codes), codes);
  if (entry === 'declined') return { reason: DECLINED };
  if (!entry) return false;
  const { outcome, before, unsent, refusedCodes } = entry;
  const changedLines = session.linesChangedSince(before as ReturnType<typeof session.linesById>);
  const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
  scanQueue.restore(refusedCodes.map(one => ({ kind: codeType, ...one, state: 'failed' })));
  const errors = collectTexts(reply.errors);
  if (errors.length && codes.length > 1)
    await context.app.askUser('Kalem Hatası', errors.join('\n'), ['Tamam'], 'Error');
  else if (errors.length) context.app.showMessage(errors, 'Error');
  for (const texts of [reply.msg, reply.s_warnings, reply.warnings].map(collectTexts))
    if (outcome.state === 'done' && texts.length) context.app.showMessage(texts, 'Warning');
  if (!changedLines.length)
    return { reason: errors[0], isLoginLost: outcome.state === 'refused' && outcome.isLoginLost, unsent };
  const code = codes.length === 1 ? codes[0]!.no : undefined;
  for (const one of changedLines) scanQueue.writeLog({ ...describeAddition(one), code });
  service.highlightedLine.set(changedLines.at(-1)!.id);
  service.refreshHeader();
  scanQueue.forgetDeclined(codes);
  return true;
}

/**
 * A product or service that the user has selected in its list, with the quantity and unit that he has entered there.
 */
export type SelectedItem = Partial<ProductRow & ServiceItemRow> &
  SelectedQuantity & {
    /** Quantities by variant. */
    m_varyantlar?: readonly Row[];
  };

/**
 * Sends products and services that the user has selected in a list to the form, with their quantities, and returns the
 * changed lines. Shows a refusal; without an answer asks the user whether to try again.
 */
export async function addSelectedItems(
  { session, context }: OpenServiceForm,
  rows: readonly SelectedItem[],
): Promise<LineChange[]> {
  const linesToAdd = rows.map(row => {
    const hasVariants = Number(row.ozelliksayisi) > 0;
    return {
      kalem_turu: row.hizmetkartkodu ? 'HZMT' : 'MLZM',
      key: row._key,
      birim_key: hasVariants ? row.anabirimkey : (row.selectedBirim ?? row.anabirimkey),
      miktar: String(row.selectedMiktar ?? 0),
      ...(hasVariants && row.m_varyantlar?.length && { m_varyantlar: row.m_varyantlar }),
    };
  });
  const before = session.linesById();
  const add = () => session.addLines(linesToAdd, before);
  showRefusal(context.app, await callWithRetry(context, add, session.wasCarriedOut));
  return session.linesChangedSince(before);
}
