import { divideOrZero, formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { isWeightInCode } from '@/framework/barcode/weightBarcodes';
import { callWithRetry, removeLine, showRefusal } from './editContext';
import { productOrServiceOf } from './lineInfo';
import type { ScannableRecord } from './scanLog';
import type { DoubledAddition } from './syncedRecord';

/**
 * Tells the user when the network has sent a call twice and the server has carried out both, and corrects quantities
 * that were added twice if he wants.
 */
export class DoubledCallGuard {
  /** Resolves when all corrections so far have finished. */
  corrections: Promise<unknown> = Promise.resolve();
  /** Codes for which the user has said that the doubled quantity is right. They aren't asked about again. */
  private readonly acceptedCodes = new Set<string>();

  /**
   * Begins to watch the record's session. From then on the user is told of lines that the server has deleted by
   * mistake, and asked about quantities that it has added twice.
   */
  constructor(private readonly record: ScannableRecord) {
    const { session } = record;
    session.onDoubledAddition = surplus => {
      this.corrections = Promise.allSettled([this.corrections, this.offerCorrection(surplus)]);
    };
    session.onLinesLost = lost => {
      const text = translate._('Silinen satırla birlikte sunucu şunu da sildi, yeniden ekleyin:');
      void record.context.app.askUser('Uyarı!', `${text} ${lost.join(', ')}`, ['Tamam'], 'Warning');
    };
  }

  /**
   * Asks the user whether to correct a quantity that the server has added twice, and if he agrees halves it on the
   * server or deletes the doubled lines. Tells him if that fails. If he closes the question, nothing is changed.
   * Doesn't ask if a scale label's weight explains the quantity, or if he has said before that the quantity of the same
   * codes is right.
   */
  private async offerCorrection({
    sentRows,
    sentQuantity,
    addedQuantity,
    changedLines,
  }: DoubledAddition): Promise<void> {
    const { session, context, scanQueue } = this.record;
    const { app } = context;
    const { sessionNumber } = session;
    if (
      sentRows.every(({ no, miktar }) =>
        isWeightInCode(String(no), divideOrZero(addedQuantity, toBigOrZero(miktar))),
      )
    )
      return;
    const code = sentRows.map(row => row.no ?? row.key).join(', ');
    if (this.acceptedCodes.has(code)) return;
    const names = changedLines.map(({ line }) => productOrServiceOf(line).aciklama ?? '');
    const text =
      `${[...new Set(names)].join(', ')}: ${formatNumber(sentQuantity)} ${translate._('gönderildi')}, ` +
      `${formatNumber(addedQuantity)} ${translate._('eklendi. Bağlantı kesilince sunucu aynı işlemi iki kez yapabilir.')}`;
    const answer = await app.askUser('Uyarı!', text, ['Düzelt', 'Doğru'], 'Warning');
    if (answer === 'Doğru') this.acceptedCodes.add(code);
    // If the record was rebuilt meanwhile, the doubled lines are gone already.
    if (answer !== 'Düzelt' || session.hasEndedSince(sessionNumber)) return;
    // The server has added either twice as many lines, or the same lines with twice the quantity.
    if (changedLines.length === 2 * sentRows.length)
      for (const { id } of changedLines.slice(sentRows.length)) await removeLine(context, id);
    else
      for (const { id, addedQuantity: more } of changedLines) {
        const outcome = await callWithRetry(
          context,
          () => session.addQuantity(id, more.div(-2)),
          session.wasCarriedOut,
        );
        showRefusal(app, outcome);
        const logEntry = scanQueue.log.get().find(one => one.of === id && more.eq(one.amount ?? 0));
        if (logEntry && outcome.state === 'done')
          scanQueue.writeLog({ amount: more.div(2).toFixed() }, logEntry.id);
      }
  }
}
