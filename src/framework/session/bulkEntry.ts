import { navigation } from '@/core/navigation';
import { Observable } from '@/core/observable';
import type { ScanEntry, ScanFailure, ScanQueue } from '@/framework/barcode/scanQueue';
import type { OpenRecord } from './editContext';
import type { LineId, Row } from './editingSession';

/** Codes that the user is collecting for a record, or for one of its lines, before all are sent at once. */
interface CodeCollection {
  title: string;
  parameters: Row;
  line?: LineId;
  rows: Observable<Row[]>;
}

/** Why codes aren't in the record, or not all of them. */
export type EntryFailure = ScanFailure & {
  /** If only some of a line's codes were refused: these. */
  codesLeft?: Row[];
};
/** Returns which of the codes that were sent aren't in the record. `result`: what `enterCodes` has returned. */
export const codesLeftOf = (result: unknown, codes: Row[]): Row[] =>
  result === true ? [] : ((result as EntryFailure | undefined)?.codesLeft ?? codes);

/** Products that the user is selecting in a list, with their quantities. */
interface ProductSelection {
  screen: string;
  opening: Row;
  rows: Observable<Row[]>;
  /** `addLinesCount` when the products were handed over. If it has grown since, they are in the record. */
  since?: number;
}

/** What the device stores of both. Devices have stored its field names. */
export interface BulkEntryDraft {
  collected?: Omit<CodeCollection, 'rows'> & { rows: Row[] };
  /** The selected rows are stored one by one before the edit log, since there can be many; `many` is their number. */
  picked?: Omit<ProductSelection, 'rows'> & { rows?: undefined; many: number };
}

/**
 * Codes and products that the user collects for a record on a screen above it. They are stored with the record's draft
 * until they are in the record or the user gives them up.
 */
export class BulkEntry {
  private codeCollection?: CodeCollection;
  private productSelection?: ProductSelection;

  constructor(
    private readonly record: OpenRecord & {
      props: { componentId: string };
      draftWriter: { save(): void };
      scanQueue: ScanQueue<any>;
      enterCodes(kind: any, rows: Row[], line?: LineId): Promise<unknown>;
      addWithoutScan<T>(kind: string, entry: ScanEntry, add: () => Promise<T>): Promise<T>;
      addSelectedRows(rows: Row[], opening?: Row): Promise<void>;
    },
  ) {}

  /**
   * Takes over the codes and products that a draft contains, without sending or showing anything. Returns a function
   * that opens the screens again on which the user was collecting them, to be called once the record is shown.
   */
  restore({ collected, picked }: BulkEntryDraft, selectedRows: Row[]): () => void {
    this.codeCollection = collected && { ...collected, rows: new Observable(collected.rows) };
    this.productSelection = picked && { ...picked, rows: new Observable(selectedRows) };
    return () => {
      if (collected)
        void this.collectCodes(collected.title, collected.parameters, collected.line, collected.rows);
      if (picked) void this.selectProducts(picked.screen, picked.opening, selectedRows);
    };
  }

  /**
   * Returns what the user has collected on a screen above the record and what isn't in the record yet, to be stored
   * with its draft: `collected` codes, and the `picks`, products selected in a list; `picked` says in which list.
   * Undefined and [] if there are none.
   */
  get draft(): BulkEntryDraft & { picks: Row[] } {
    const { codeCollection, productSelection } = this;
    const { steps } = this.record.session.editLog;
    const sent = new Set(steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
    const rows = codeCollection?.rows.get().filter(row => !sent.has(row)) ?? [];
    const areAdded = productSelection?.since !== undefined && this.addLinesCount > productSelection.since;
    const picks = (!areAdded && productSelection?.rows.get()) || [];
    return {
      collected: rows.length ? { ...codeCollection!, rows } : undefined,
      picked: picks.length ? { ...productSelection!, rows: undefined, many: picks.length } : undefined,
      picks,
    };
  }

  /**
   * Opens the screen that collects codes, waits until it is closed, and sends them to the record, or only to its
   * `line`. Opens the screen again with those that don't get in. If the user leaves the screen, discards them and
   * sends nothing. As long as it is open, the record's draft on the device contains them. `collected`: codes to begin
   * with, from a draft.
   */
  async collectCodes(title: string, parameters: Row, line?: LineId, collected: Row[] = []): Promise<void> {
    const { record } = this;
    const rows = new Observable(collected);
    this.codeCollection = { title, parameters, line, rows };
    rows.watch(record.draftWriter.save);
    record.draftWriter.save();
    for (;;) {
      const answer = await navigation.openScreen<{ kind: string; rows: Row[] }>('Scf2201TopluKalemEkle', {
        title,
        parameters,
        rows,
        ...(line === undefined && { firstQuantity: record.scanQueue.nextQuantity.value.get() }),
      });
      if (!answer?.rows.length) break;
      // Serials count once each, so it still waits.
      if (line === undefined && parameters.type !== 'Seri') record.scanQueue.useNextQuantity();
      const labels = answer.rows.filter(row => row.mayCountLabels);
      const codes = answer.rows.filter(row => !row.mayCountLabels);
      const enter = () => record.enterCodes(answer.kind, codes, line);
      const lastEntry = { ...codes.at(-1), listed: true };
      const left = codes.length
        ? codesLeftOf(await record.addWithoutScan(answer.kind, lastEntry, enter), codes)
        : [];
      // Each of them can lead to a question, which the scan queue asks.
      for (const { no, miktar } of labels) record.scanQueue.add(answer.kind, { no, miktar });
      if (!left.length) break;
      rows.set(left.toReversed());
    }
    // When the login is lost all screens close. Then the codes stay in the record's draft.
    if (!navigation.isOpen(record.props.componentId)) return;
    this.codeCollection = undefined;
    record.draftWriter.save();
  }

  /** How often products were added to the record. */
  private get addLinesCount(): number {
    const { editLogWithUnanswered, protocol } = this.record.session;
    return editLogWithUnanswered.steps.filter(({ method }) => method === protocol.addLinesMethod).length;
  }

  /**
   * Opens a list in which the user selects products, waits, and adds them to the open record as lines, which isn't
   * saved by that. If he leaves the list, discards the selection and adds nothing. Doesn't open the list again if they
   * can't be added. `screen`: the list's screen code. `selected`: rows to begin with, from a draft.
   */
  async selectProducts(screen: string, listProps: Row, selected: Row[] = []): Promise<void> {
    const { record } = this;
    const rows = new Observable(selected);
    const selection: ProductSelection = { screen, opening: listProps, rows };
    this.productSelection = selection;
    rows.watch(record.draftWriter.save);
    const firstQuantity = record.scanQueue.nextQuantity.value.get();
    const props = { ...listProps, screenName: screen, rows, firstQuantity };
    const picked: Row[] | undefined = await record.context.app.openScreen(screen, props);
    selection.since = this.addLinesCount;
    if (picked?.length) {
      record.scanQueue.useNextQuantity();
      await record.addSelectedRows(picked, listProps);
    }
    // The user may have started the next selection by now.
    if (this.productSelection !== selection || !navigation.isOpen(record.props.componentId)) return;
    this.productSelection = undefined;
    record.draftWriter.save();
  }
}
