import { toBigOrZero } from '@/core/numbers';
import type { AnyDocumentHeader, FooterItem } from '@/core/records/documents';
import type { CallOutcome } from '@/core/webservice';
import { isSameValue } from '@/framework/sending/compare';
import {
  callWithRetry,
  confirm,
  removeLine,
  serverQuestionsIn,
  showRefusal,
} from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { hasRef, isNewOrCopy, usesWithholding } from '../documentSetup';

/**
 * Deletes a line on the server and tells the user the outcome. Asks him first only if the line of a dispatch note is
 * deleted with it; otherwise the caller has to ask. Refuses lines with a promotion, and tells him so. Returns false if
 * the line is still there or may be.
 */
export async function deleteLine(context: DocumentContext, id: LineId): Promise<boolean> {
  const { setup, session, app } = context;
  const line = session.findLine(id);
  if (!line) return false;
  if (hasRef(line._key_scf_promosyon)) {
    app.showMessage('Promosyon uygulanan satırlar silinemez, promosyonu kaldırmayı deneyin!', 'Warning');
    return false;
  }
  const text =
    'Satır bir irsaliyeye bağlı. Satır silinirse irsaliye satırı da silinecek. Yine de satırı silmek istiyor musunuz?';
  const bound = setup.type === 'FAT' && line.kalemturu === 'MLZM' && hasRef(line._key_scf_irsaliye_kalemi);
  if (bound && !(await confirm(app, 'Uyarı!', text, 'Warning', ['Evet', 'Hayır']))) return false;
  return removeLine(context, id);
}

/** Values by which a discount or cost is found again. Its amount follows from the lines. */
const FOOTER_IDENTITY_FIELDS = ['kalemturu', 'turu', '_key_kalemturu', 'oran', 'aciklama'] as const;

/** Returns a function that finds the present position of a discount or cost, -1 if it was deleted. */
export const footerFinder = (item: Partial<FooterItem>) => (footers: Row[]) =>
  footers.findIndex(one => FOOTER_IDENTITY_FIELDS.every(name => isSameValue(one[name], item[name])));

/**
 * Deletes a discount or cost of the whole document on the server without asking, and tells the user that it is deleted
 * or why not.
 */
export async function deleteFooter(
  { session, app }: DocumentContext,
  item: Partial<FooterItem>,
): Promise<void> {
  const outcome = await session.deleteFooter(footerFinder(item));
  showRefusal(app, outcome);
  if (outcome.state === 'done') app.showMessage('Altlar silindi.', 'Warning');
}

/** Sends the VAT rate of a cost of the whole document, which begins without VAT. Shows a refusal. */
export async function setFooterVat(
  { session, app }: DocumentContext,
  item: Partial<FooterItem>,
  kdv: unknown,
): Promise<void> {
  const edit = session.editFooter(footerFinder(item));
  showRefusal(app, await edit.change('kdv', kdv));
  showRefusal(app, await edit.commit());
}

/**
 * Returns the document's total without VAT before discounts and costs, as text in its own currency. The server's
 * `toplam` comes after them.
 */
export function subtotal(doc: Partial<AnyDocumentHeader>): string {
  const value = (name: 'toplam' | 'toplamindirim' | 'toplammasraf') => toBigOrZero(doc[name]);
  return value('toplam').plus(value('toplamindirim')).minus(value('toplammasraf')).toFixed();
}

/**
 * Returns whether the company has to withhold the seller's income tax: it buys from a farmer, or from a private person
 * without VAT. False without lines and for returns. Only reads the open document; `offerWithholding` asks the user.
 */
export function withholdsIncomeTax({ setup, session }: Pick<DocumentContext, 'setup' | 'session'>): boolean {
  const { lines, document } = session;
  const isPrivate = () =>
    document?._key_scf_carikart?.carikayitturu === 'SHS' && lines.every(({ kdv }) => toBigOrZero(kdv).eq(0));
  const { withholdsTax, side, returnOf } = setup.subKind ?? {};
  return lines.length > 0 && (!!withholdsTax || (side === 'A' && !returnOf && isPrivate()));
}

/**
 * Lets the server propose the usual rate of withheld income tax, and asks the user whether to apply it. Returns true if
 * he was asked, also if he has said no: he isn't asked twice. False for a stored document, without an answer, and if
 * the server proposes none. `sendInTurn` sends the call after the user's earlier changes.
 */
export async function offerWithholding(
  context: DocumentContext,
  sendInTurn = (send: () => Promise<CallOutcome<any>>) => send(),
): Promise<boolean> {
  const { setup, session, app } = context;
  if ((setup.type !== 'FAT' && setup.type !== 'SIP') || !usesWithholding(setup)) return false;
  const outcome = await sendInTurn(() =>
    session.changeHeader('stopajyuzde', session.document?.stopajyuzde ?? '0', {}, { isAutomatic: true }),
  );
  if (outcome.state !== 'done' || !isNewOrCopy(setup)) return false;
  const question = serverQuestionsIn(outcome.reply).find(({ name }) => name === 'stopaj_uygula');
  if (!question) return false;
  if (await confirm(app, question.text, 'Ön Tanımlı Stopaj Oranları uygulansın mı ?'))
    showRefusal(
      app,
      await callWithRetry(context, () => session.changeHeader('stopajyuzde', '0', { stopaj_uygula: true })),
    );
  return true;
}
