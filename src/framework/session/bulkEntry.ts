import { navigation } from '@/core/navigation';
import { Observable } from '@/core/observable';
import { nextTimestamp } from '@/core/timestamp';
import type { OpenRecord } from './editContext';
import type { LineId, Row } from './editingSession';

/** Codes that are being collected for a record, or for one of its lines, before all of them go out at once. */
interface CodeCollection {
  title: string;
  parameters: Row;
  line?: LineId;
  rows: Observable<Row[]>;
}

/** Goods that are being picked in a list, each with its quantity. */
interface ProductSelection {
  screen: string;
  opening: Row;
  rows: Observable<Row[]>;
  /** How often goods had come into the record when these were handed over. */
  since?: number;
}

/** What the device keeps of them. */
export interface BulkEntryDraft {
  collected?: Omit<CodeCollection, 'rows'> & { rows: Row[] };
  /** Its rows stand before the journal, each written for itself: there can be many. */
  picked?: Omit<ProductSelection, 'rows'> & { rows?: undefined; many: number };
}

/**
 * Codes and goods that the user gathers for a record on a screen above it. The device keeps them with the record, until they are
 * in it or the user gives them up.
 */
export class BulkEntry {
  private codeCollection?: CodeCollection;
  private productSelection?: ProductSelection;

  constructor(
    private readonly record: OpenRecord & {
      props: { componentId: string };
      saveDraft(): void;
      enterCodes(kind: any, rows: Row[], line?: LineId): Promise<unknown>;
      addSelectedRows(rows: Row[], opening?: Row): Promise<void>;
    },
  ) {}

  /** Takes over what an earlier visit has left. The answer opens its screens again. */
  restore({ collected, picked }: BulkEntryDraft, selectedRows: Row[]): () => void {
    this.codeCollection = collected && { ...collected, rows: new Observable(collected.rows) };
    this.productSelection = picked && { ...picked, rows: new Observable(selectedRows) };
    return () => {
      if (collected)
        void this.collectCodes(collected.title, collected.parameters, collected.line, collected.rows);
      if (picked) void this.selectProducts(picked.screen, picked.opening, selectedRows);
    };
  }

  /** For the device: what hasn't come in yet. */
  get draft(): BulkEntryDraft & { picks: Row[] } {
    const { codeCollection, productSelection } = this;
    const { steps } = this.record.session.editLog;
    const sent = new Set(steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
    const rows = codeCollection?.rows.get().filter(row => !sent.has(row)) ?? [];
    const isIn = productSelection?.since !== undefined && this.addLinesCount > productSelection.since;
    const picks = (!isIn && productSelection?.rows.get()) || [];
    return {
      collected: rows.length ? { ...codeCollection!, rows } : undefined,
      picked: picks.length ? { ...productSelection!, rows: undefined, many: picks.length } : undefined,
      picks,
    };
  }

  /** Lets the user collect codes and sends them at once. A batch that didn't get through comes back to be sent again. */
  async collectCodes(title: string, parameters: Row, line?: LineId, collected: Row[] = []): Promise<void> {
    const { record } = this;
    const rows = new Observable(collected);
    this.codeCollection = { title, parameters, line, rows };
    rows.watch(record.saveDraft);
    record.saveDraft();
    for (;;) {
      const answer = await navigation.openScreen<{ kind: string; rows: Row[] }>('Scf2201TopluKalemEkle', {
        title,
        parameters,
        rows,
      });
      if (!answer?.rows.length) break;
      const enter = () => record.enterCodes(answer.kind, answer.rows, line);
      if ((await record.changeQueue.enqueue(nextTimestamp(), enter)) === true) break;
    }
    // All screens are closed at once when the login is lost: then the codes are offered again with their record.
    if (!navigation.isOpen(record.props.componentId)) return;
    this.codeCollection = undefined;
    record.saveDraft();
  }

  private get addLinesCount(): number {
    const { editLogWithUnanswered, protocol } = this.record.session;
    return editLogWithUnanswered.steps.filter(({ method }) => method === protocol.addLinesMethod).length;
  }

  /** Lets the user pick goods in a list. */
  async selectProducts(screen: string, listProps: Row, selected: Row[] = []): Promise<void> {
    const { record } = this;
    const rows = new Observable(selected);
    const selection: ProductSelection = { screen, opening: listProps, rows };
    this.productSelection = selection;
    rows.watch(record.saveDraft);
    const props = { ...listProps, screenName: screen, rows };
    const picked: Row[] | undefined = await record.context.app.openScreen(screen, props);
    selection.since = this.addLinesCount;
    if (picked?.length) await record.addSelectedRows(picked, listProps);
    // The next ones may be picked by now.
    if (this.productSelection !== selection || !navigation.isOpen(record.props.componentId)) return;
    this.productSelection = undefined;
    record.saveDraft();
  }
}
