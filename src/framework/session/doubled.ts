import { amount, over, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { saysWeight } from '../barcode/weight';
import type { Surplus } from './editingSession';
import { cardOf } from './lineCard';
import type { Scanned } from './reads';
import { insist, sayRefusal } from './road';

/**
 * What the network has doubled: it can send a call twice, and the server carries out both. The user hears of it, and goods that came
 * in twice are put right if he says so.
 */
export class Doubled {
  /** Until all of it is put right. */
  corrected: Promise<unknown> = Promise.resolve();
  /** Codes of which the user has said that they rightly count more than once. */
  private readonly plural = new Set<string>();

  constructor(private readonly record: Scanned) {
    const { session } = record;
    session.onSurplus = surplus => {
      this.corrected = Promise.allSettled([this.corrected, this.tellSurplus(surplus)]);
    };
    session.onLoss = lost => {
      const text = translate._('Silinen satırla birlikte sunucu şunu da sildi, yeniden ekleyin:');
      void record.road.io.ask('Uyarı!', `${text} ${lost.join(', ')}`, ['Tamam'], 'Warning');
    };
  }

  /** The server has taken in twice what was sent once. */
  private async tellSurplus({ rows, sent, added, lines }: Surplus): Promise<void> {
    const { session, road, scans } = this.record;
    const { io } = road;
    const { generation } = session;
    if (rows.every(({ no, miktar }) => saysWeight(String(no), over(added, amount(miktar))))) return;
    const code = rows.map(row => row.no ?? row.key).join(', ');
    if (this.plural.has(code)) return;
    const names = lines.map(({ line }) => cardOf(line).aciklama ?? '');
    const text =
      `${[...new Set(names)].join(', ')}: ${showNumber(sent)} ${translate._('gönderildi')}, ` +
      `${showNumber(added)} ${translate._('eklendi. Bağlantı kesilince sunucu aynı işlemi iki kez yapabilir.')}`;
    const answer = await io.ask('Uyarı!', text, ['Düzelt', 'Doğru'], 'Warning');
    if (answer === 'Doğru') this.plural.add(code);
    // If the record was built up again meanwhile, the doubled lines are gone already.
    if (answer !== 'Düzelt' || session.hasEndedSince(generation)) return;
    // The server has added either twice as many lines, or the same lines with twice the quantity.
    if (lines.length === 2 * rows.length)
      for (const { id } of lines.slice(rows.length)) await insist(road, () => session.deleteLine(id));
    else
      for (const { id, added: more } of lines) {
        const outcome = await insist(road, () => session.addTo(id, more.div(-2)), session.wasDone);
        sayRefusal(io, outcome);
        // The log of what was read shows the corrected quantity too.
        const read = scans.reads.get().find(one => one.of === id && more.eq(one.amount ?? 0));
        if (read && outcome.state === 'done') scans.tell({ amount: more.div(2).toFixed() }, read.id);
      }
  }
}
