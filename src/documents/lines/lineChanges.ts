import { toBigOrZero } from '@/core/numbers';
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

/** Takes a line off the document, unless something else stands on it. */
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

/** What a user knows a discount or an expense by; what it comes to follows from the lines. */
const FOOTER_IDENTITY_FIELDS = ['kalemturu', 'turu', '_key_kalemturu', 'oran', 'aciklama'];

/** Where it stands by now: one before it can be gone. */
export const footerFinder = (item: Row) => (footers: Row[]) =>
  footers.findIndex(one => FOOTER_IDENTITY_FIELDS.every(name => isSameValue(one[name], item[name])));

export async function deleteFooter({ session, app }: DocumentContext, item: Row): Promise<void> {
  const outcome = await session.deleteFooter(footerFinder(item));
  showRefusal(app, outcome);
  if (outcome.state === 'done') app.showMessage('Altlar silindi.', 'Warning');
}

/** A charge begins without VAT. */
export async function setFooterVat(
  { session, app }: DocumentContext,
  item: Row,
  kdv: unknown,
): Promise<void> {
  const edit = session.editFooter(footerFinder(item));
  showRefusal(app, await edit.change('kdv', kdv));
  showRefusal(app, await edit.commit());
}

/** Before discounts and expenses; the server's total comes after them. */
export function subtotal(doc: Row): string {
  const value = (name: string) => toBigOrZero(doc[name]);
  return value('toplam').plus(value('toplamindirim')).minus(value('toplammasraf')).toFixed();
}

/** Whoever buys from a producer, or from a private person, who charges no VAT, keeps the income tax back. */
export function withholdsIncomeTax({ setup, session }: Pick<DocumentContext, 'setup' | 'session'>): boolean {
  const { lines, document } = session;
  const isPrivate = () =>
    document?._key_scf_carikart?.carikayitturu === 'SHS' && lines.every(({ kdv }) => toBigOrZero(kdv).eq(0));
  const { withholdsTax, side, returnOf } = setup.subKind ?? {};
  return lines.length > 0 && (!!withholdsTax || (side === 'A' && !returnOf && isPrivate()));
}

/**
 * The withholding page is entered: the server may propose the usual rate. True when it did; once is enough. `inTurn` sends
 * behind what was typed before, so that the rate which stands in the document is the newest one.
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
