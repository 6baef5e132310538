import { divideOrZero, formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { isWeightInCode } from '@/framework/barcode/weightBarcodes';
import { callWithRetry, showRefusal } from './editContext';
import type { DoubledAddition } from './editingSession';
import { productOrServiceOf } from './lineInfo';
import type { ScannableRecord } from './scanLog';

/**
 * What the network has doubled: it can send a call twice, and the server carries out both. The user hears of it, and goods that came
 * in twice are put right if he says so.
 */
export class DoubledCallGuard {
  /** Until all of it is put right. */
  corrections: Promise<unknown> = Promise.resolve();
  /** Codes of which the user has said that they rightly count more than once. */
  private readonly acceptedCodes = new Set<string>();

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

  /** The server has taken in twice what was sent once. */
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
    // If the record was built up again meanwhile, the doubled lines are gone already.
    if (answer !== 'Düzelt' || session.hasEndedSince(sessionNumber)) return;
    // The server has added either twice as many lines, or the same lines with twice the quantity.
    if (changedLines.length === 2 * sentRows.length)
      for (const { id } of changedLines.slice(sentRows.length))
        await callWithRetry(context, () => session.deleteLine(id));
    else
      for (const { id, addedQuantity: more } of changedLines) {
        const outcome = await callWithRetry(
          context,
          () => session.addQuantity(id, more.div(-2)),
          session.wasCarriedOut,
        );
        showRefusal(app, outcome);
        // The log of what was read shows the corrected quantity too.
        const read = scanQueue.log.get().find(one => one.of === id && more.eq(one.amount ?? 0));
        if (read && outcome.state === 'done') scanQueue.writeLog({ amount: more.div(2).toFixed() }, read.id);
      }
  }
}
