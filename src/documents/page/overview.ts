import { Big, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { isDoneWithin } from '@/core/timeout';
import { listArguments, rowsOf, SHORT_TIMEOUT_MS } from '@/core/webservice';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentRoad';
import { filter, isOff, maySeeAmounts } from '../entry';
import { listPromotions, mayApply } from '../lines/promotions';

/** Between two codes nobody asks; after the last one the answer is there before the user looks. */
const PAUSE_MS = 1000;

/** What the lines come to with their VAT, where nothing else counts and each of them tells it. */
function sumOf(doc: Row, lines: Row[]): string | undefined {
  const isPlain = !doc.m_altlar?.length && toBigOrZero(doc.stopajyuzde).eq(0);
  if (!isPlain || lines.some(line => line.sontutaryerel === undefined)) return undefined;
  const sum = lines.reduce<Big>((all, line) => all.plus(toBigOrZero(line.sontutaryerel)), new Big(0));
  const rate = toBigOrZero(doc.dovizkuru);
  return (rate.gt(0) ? sum.div(rate) : sum).toFixed();
}

export interface Total {
  net: string;
  currency: string;
}

/** The document's total in its own currency; undefined without lines, and while only the server could tell it. */
export function totalOf({ session, of }: DocumentContext): Total | undefined {
  const { lines, shownLines } = session;
  const doc = shownLines.length ? session.document : undefined;
  const isTold = session.areTotalsCurrent && shownLines === lines;
  const net = doc && maySeeAmounts(of) ? (isTold ? doc.net : sumOf(doc, shownLines)) : undefined;
  return net === undefined ? undefined : { net: String(net), currency: doc!._key_sis_doviz?.adi ?? '' };
}

/**
 * Only the server can tell what the document comes to: its whole record has to be read for that. Who may not see amounts
 * is still told if a discount is more than that.
 */
const isUntold = (context: DocumentContext): boolean => {
  const { shownLines, footers, areTotalsCurrent } = context.session;
  const isMissing = maySeeAmounts(context.of) ? !totalOf(context) : footers.length > 0 && !areTotalsCurrent;
  return shownLines.length > 0 && isMissing;
};

/** The question before a save doesn't wait longer for the document's total. */
const PATIENCE_MS = 3000;

/**
 * What the user wants to know of a document between two entries: what it comes to, and whether a promotion fits it. The
 * server is asked in a pause, so that no entry waits for it.
 */
export class Overview {
  readonly total = new Observable<Total | undefined>(undefined);
  /** Those that fit the lines and aren't given yet. */
  readonly promotions = new Observable<readonly Row[]>([]);
  /** The lines came in by codes, for which the company decides apart. */
  byCode = false;
  /** The record for which they were asked. Its totals can come later: they bring its lines once more. */
  private version?: string;
  private asked?: Promise<void>;
  private timer?: ReturnType<typeof setTimeout>;
  private customer?: string;
  private addresses: readonly Row[] = [];
  private reading: Promise<void> = Promise.resolve();

  constructor(
    private readonly context: DocumentContext,
    /** The page of all totals is in front. */
    private readonly areTotalsOpen = () => false,
  ) {}

  private get needsSum(): boolean {
    return !this.context.session.areTotalsCurrent && (this.areTotalsOpen() || isUntold(this.context));
  }

  private get offers(): boolean {
    const { of } = this.context;
    const automatic = of.turu === '1' ? 'scf.sif.promosyon.otomatik.alim' : 'scf.sif.promosyon.otomatik';
    const isWanted = !isOff(of, automatic) && !(this.byCode && isOff(of, 'scf.sif.barkod.promosyonkontrol'));
    return isWanted && mayApply(of);
  }

  /**
   * The addresses to which the customer's goods can go: read when he is chosen, so that the question before the save is there at
   * once.
   */
  private readAddresses(): void {
    const { of, session, app } = this.context;
    const { side, returnOf, service, priceDifference } = of.sub ?? {};
    const isSent = side === 'S' && !returnOf && !service && !priceDifference && of.mode !== 'View';
    const code = isSent ? session.document?._key_scf_carikart?.carikartkodu : undefined;
    if (code === this.customer) return;
    this.customer = code;
    this.addresses = [];
    if (!code) return;
    const query = listArguments({ filters: [filter('carikartkodu', '=', code)] });
    const read = app.callServer('scf_carikart_adresleri_listele', query, {
      silent: true,
      ms: SHORT_TIMEOUT_MS,
    });
    this.reading = read.then(outcome => {
      if (this.customer !== code) return;
      const rows = rowsOf<Row>(outcome);
      // The next change asks again.
      if (rows) this.addresses = rows;
      else this.customer = undefined;
    });
  }

  /** What the document comes to, unless nobody answers in time. */
  async summed(): Promise<void> {
    const { session } = this.context;
    const sum = () => (isUntold(this.context) ? session.refreshTotals() : undefined);
    if (!session.areTotalsCurrent) await isDoneWithin(session.syncWithServer().then(sum), PATIENCE_MS);
  }

  /** None where nobody answers in time. */
  async addressesNow(): Promise<readonly Row[]> {
    this.readAddresses();
    await isDoneWithin(this.reading, PATIENCE_MS);
    return this.addresses;
  }

  /** The document has changed, or something is on its way. */
  follow(): void {
    this.readAddresses();
    const { version, state } = this.context.session;
    const [before, total] = [this.total.get(), totalOf(this.context)];
    if (before?.net !== total?.net || before?.currency !== total?.currency) this.total.set(total);
    if (version === this.version && !this.needsSum) return;
    this.stop();
    if (!state.pendingCalls && !state.ended && !state.saved)
      this.timer = setTimeout(() => void this.ask(), PAUSE_MS);
  }

  stop(): void {
    clearTimeout(this.timer);
  }

  private async ask(): Promise<void> {
    const { session } = this.context;
    if (session.state.ended || session.state.saved) return;
    if (this.needsSum) await session.refreshTotals();
    // Something newer has come between, or the server can't be reached: the next change asks again.
    if (this.needsSum) return;
    this.stop();
    await this.fitting();
  }

  /** The promotions that fit the record as it is now, for which they are asked once. None where nobody answers in time. */
  async fitting(): Promise<readonly Row[]> {
    const { version } = this.context.session;
    if (version !== this.version) this.asked = this.list(version);
    this.version = version;
    return (await isDoneWithin(this.asked!, PATIENCE_MS)) ? this.promotions.get() : [];
  }

  private async list(version: string): Promise<void> {
    const { context } = this;
    const found = this.offers && context.session.lines.length ? await listPromotions(context, true) : [];
    if (context.session.version === version) this.promotions.set(found ?? []);
  }
}
