import { showWhileWaiting } from '@/core/infoPanel';
import { toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine } from '@/core/records/documents';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import {
  type AskForReturnedDetails,
  addReturnLines,
  findReturnProblem,
  soldLinesScreen,
} from '@/documents/returns/returnLines';
import { appServices } from '@/framework/appServices';
import { confirm } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import type { LineChange } from '@/framework/session/localRecord';
import type { OpenDocument } from './openDocument';

/** What an open return document does with the lines of earlier sales or purchases that the user selects for it. */
export class DocumentReturns {
  /** The screen sets this. */
  askForDetails: AskForReturnedDetails = async () => undefined;
  /** The lines of sales or purchases that were selected so far, as their list showed them. */
  readonly selectedLines: Row[] = [];
  private isSelecting = false;

  constructor(private readonly document: OpenDocument) {}

  /**
   * Asks the user whether he wants to select what is returned from the list of earlier sales or purchases, and if so
   * opens it and adds what he selects. Doesn't ask if the document is stored, a copy or no return, or if the list is
   * open already.
   */
  async offerSelection(): Promise<void> {
    const { setup, rebuilder, context } = this.document;
    const question = 'İade ürünleri listeden seçmek ister misiniz?';
    if (setup.mode !== 'New' || !setup.subKind?.returnOf) return;
    if (!(await rebuilder.ensureSessionForEdit()) || this.isSelecting) return;
    if (await confirm(context.app, 'Uyarı!', question)) await this.selectLines();
  }

  /**
   * Opens the list of what the document's account has bought or sold, waits until it is closed, and adds the lines that
   * the user selects. If no account is chosen yet, tells him so and opens nothing.
   */
  async selectLines(): Promise<void> {
    const { changeQueue, context, bulkEntry } = this.document;
    this.isSelecting = true;
    // The list shows one account's lines, and that account may just have been typed.
    await showWhileWaiting(changeQueue.waitForOlder(nextTimestamp()));
    const list = soldLinesScreen(context);
    if (list) await bulkEntry.selectProducts(...list);
    this.isSelecting = false;
  }

  /**
   * Adds selected lines of earlier sales or purchases to the return, as `addReturnLines` does, shows how many were added,
   * and returns them.
   */
  async addSelected(rows: Row[]): Promise<LineChange<AnyDocumentLine>[]> {
    const { document } = this;
    this.selectedLines.push(...rows);
    const added = await addReturnLines(document.context, rows, this.askForDetails);
    // The document may have got the exchange rate of the sale.
    document.refreshHeader();
    if (added.length)
      appServices.showMessage(
        `${translate._('Eklendi:')} ${added.length} ${translate._('satır')}`,
        'Success',
      );
    return added.flatMap(id => {
      const line = document.session.findLine(id);
      return line ? { id, line, addedQuantity: toBigOrZero(line.miktar) } : [];
    });
  }

  /** Returns what `findReturnProblem` says of a line and the selected sold lines. */
  findProblem = (line: AnyDocumentLine | Row): string | undefined =>
    findReturnProblem(this.document.context, this.selectedLines, line);
}
