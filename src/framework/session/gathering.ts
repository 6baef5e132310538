import { Cell } from '@/core/cell';
import { moment } from '@/core/moment';
import { navigation } from '@/core/navigation';
import type { LineId, Row } from './editingSession';
import type { OpenRecord } from './road';

/** Codes that are being collected for a record, or for one of its lines, before all of them go out at once. */
interface Collection {
  title: string;
  parameters: Row;
  line?: LineId;
  rows: Cell<Row[]>;
}

/** Goods that are being picked in a list, each with its quantity. */
interface Picking {
  screen: string;
  opening: Row;
  rows: Cell<Row[]>;
  /** How often goods had come into the record when these were handed over. */
  since?: number;
}

/** What the device keeps of them. */
export interface KeptGathering {
  collected?: Omit<Collection, 'rows'> & { rows: Row[] };
  /** Its rows stand before the journal, each written for itself: there can be many. */
  picked?: Omit<Picking, 'rows'> & { rows?: undefined; many: number };
}

/**
 * Codes and goods that the user gathers for a record on a screen above it. The device keeps them with the record, until they are
 * in it or the user gives them up.
 */
export class Gathering {
  private collection?: Collection;
  private picking?: Picking;

  constructor(
    private readonly record: OpenRecord & {
      props: { componentId: string };
      keep(): void;
      enter(kind: any, rows: Row[], line?: LineId): Promise<unknown>;
      addRows(rows: Row[], opening?: Row): Promise<void>;
    },
  ) {}

  /** Takes over what an earlier visit has left. The answer opens its screens again. */
  bring({ collected, picked }: KeptGathering, picks: Row[]): () => void {
    this.collection = collected && { ...collected, rows: new Cell(collected.rows) };
    this.picking = picked && { ...picked, rows: new Cell(picks) };
    return () => {
      if (collected) void this.collect(collected.title, collected.parameters, collected.line, collected.rows);
      if (picked) void this.pick(picked.screen, picked.opening, picks);
    };
  }

  /** For the device: what hasn't come in yet. */
  get kept(): KeptGathering & { picks: Row[] } {
    const { collection, picking } = this;
    const { steps } = this.record.session.journal;
    const sent = new Set(steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
    const rows = collection?.rows.get().filter(row => !sent.has(row)) ?? [];
    const isIn = picking?.since !== undefined && this.additions > picking.since;
    const picks = (!isIn && picking?.rows.get()) || [];
    return {
      collected: rows.length ? { ...collection!, rows } : undefined,
      picked: picks.length ? { ...picking!, rows: undefined, many: picks.length } : undefined,
      picks,
    };
  }

  /** Lets the user collect codes and sends them at once. A batch that didn't get through comes back to be sent again. */
  async collect(title: string, parameters: Row, line?: LineId, before: Row[] = []): Promise<void> {
    const { record } = this;
    const rows = new Cell(before);
    this.collection = { title, parameters, line, rows };
    rows.watch(record.keep);
    record.keep();
    for (;;) {
      const answer = await navigation.open<{ kind: string; rows: Row[] }>('Scf2201TopluKalemEkle', {
        title,
        parameters,
        rows,
      });
      if (!answer?.rows.length) break;
      const enter = () => record.enter(answer.kind, answer.rows, line);
      if ((await record.order.change(moment(), enter)) === true) break;
    }
    // All screens are closed at once when the login is lost: then the codes are offered again with their record.
    if (!navigation.isOpen(record.props.componentId)) return;
    this.collection = undefined;
    record.keep();
  }

  private get additions(): number {
    const { whole, names } = this.record.session;
    return whole.steps.filter(({ method }) => method === names.addLines).length;
  }

  /** Lets the user pick goods in a list. */
  async pick(screen: string, opening: Row, before: Row[] = []): Promise<void> {
    const { record } = this;
    const rows = new Cell(before);
    const picking: Picking = { screen, opening, rows };
    this.picking = picking;
    rows.watch(record.keep);
    const props = { ...opening, screenName: screen, rows };
    const picked: Row[] | undefined = await record.road.io.open(screen, props);
    picking.since = this.additions;
    if (picked?.length) await record.addRows(picked, opening);
    // The next ones may be picked by now.
    if (this.picking !== picking || !navigation.isOpen(record.props.componentId)) return;
    this.picking = undefined;
    record.keep();
  }
}
