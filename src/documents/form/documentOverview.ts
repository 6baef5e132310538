import { Big, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { isDoneWithin } from '@/core/timeout';
import { listArguments, rowsOf, SHORT_TIMEOUT_MS } from '@/core/webservice';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { isParameterOff, listFilter, maySeeAmounts } from '../documentSetup';
import { fetchPromotions, mayApplyPromotions } from '../lines/promotions';

/** Between two codes nobody asks; after the last one the answer is there before the user looks. */
const DELAY_MS = 1000;

/** What the lines come to with their VAT, where nothing else counts and each of them tells it. */
function sumOfLines(doc: Row, lines: Row[]): string | undefined {
  const isPlain = !doc.m_altlar?.length && toBigOrZero(doc.stopajyuzde).eq(0);
  if (!isPlain || lines.some(line => line.sontutaryerel === undefined)) return undefined;
  const sum = lines.reduce<Big>((all, line) => all.plus(toBigOrZero(line.sontutaryerel)), new Big(0));
  const rate = toBigOrZero(doc.dovizkuru);
  return (rate.gt(0) ? sum.div(rate) : sum).toFixed();
}

export interface DocumentTotal {
  net: string;
  currency: string;
}

/** The document's total in its own currency; undefined without lines, and while only the server could tell it. */
export function documentTotal({ session, setup }: DocumentContext): DocumentTotal | undefined {
  const { lines, shownLines } = session;
  const doc = shownLines.length ? session.document : undefined;
  const isTold = session.areTotalsCurrent && shownLines === lines;
  const net = doc && maySeeAmounts(setup) ? (isTold ? doc.net : sumOfLines(doc, shownLines)) : undefined;
  return net === undefined ? undefined : { net: String(net), currency: doc!._key_sis_doviz?.adi ?? '' };
}

/**
 * Only the server can tell what the document comes to: its whole record has to be read for that. Who may not see amounts
 * is still told if a discount is more than that.
 */
const needsTotalFromServer = (context: DocumentContext): boolean => {
  const { shownLines, footers, areTotalsCurrent } = context.session;
  const isMissing = maySeeAmounts(context.setup)
    ? !documentTotal(context)
    : footers.length > 0 && !areTotalsCurrent;
  return shownLines.length > 0 && isMissing;
};

/** The question before a save doesn't wait longer for the document's total. */
const MAX_WAIT_MS = 3000;

/**
 * What the user wants to know of a document between two entries: what it comes to, and whether a promotion fits it. The
 * server is asked in a pause, so that no entry waits for it.
 */
export class DocumentOverview {
  readonly total = new Observable<DocumentTotal | undefined>(undefined);
  /** Those that fit the lines and aren't given yet. */
  readonly promotions = new Observable<readonly Row[]>([]);
  /** The lines came in by codes, for which the company decides apart. */
  areLinesScanned = false;
  /** The record for which they were asked. Its totals can come later: they bring its lines once more. */
  private promotionsVersion?: string;
  private promotionsRequest?: Promise<void>;
  private timer?: ReturnType<typeof setTimeout>;
  private addressesOfAccount?: string;
  private addresses: readonly Row[] = [];
  private addressesRequest: Promise<void> = Promise.resolve();

  constructor(
    private readonly context: DocumentContext,
    /** The page of all totals is in front. */
    private readonly areTotalsOpen = () => false,
  ) {}

  private get needsTotal(): boolean {
    return (
      !this.context.session.areTotalsCurrent && (this.areTotalsOpen() || needsTotalFromServer(this.context))
    );
  }

  private get offersPromotions(): boolean {
    const { setup } = this.context;
    const automatic = setup.turu === '1' ? 'scf.sif.promosyon.otomatik.alim' : 'scf.sif.promosyon.otomatik';
    const isWanted =
      !isParameterOff(setup, automatic) &&
      !(this.areLinesScanned && isParameterOff(setup, 'scf.sif.barkod.promosyonkontrol'));
    return isWanted && mayApplyPromotions(setup);
  }

  /**
   * The addresses to which the customer's goods can go: read when he is chosen, so that the question before the save is there at
   * once.
   */
  private requestAddresses(): void {
    const { setup, session, app } = this.context;
    const { side, returnOf, service, priceDifference } = setup.subKind ?? {};
    const isSent = side === 'S' && !returnOf && !service && !priceDifference && setup.mode !== 'View';
    const code = isSent ? session.document?._key_scf_carikart?.carikartkodu : undefined;
    if (code === this.addressesOfAccount) return;
    this.addressesOfAccount = code;
    this.addresses = [];
    if (!code) return;
    const query = listArguments({ filters: [listFilter('carikartkodu', '=', code)] });
    const read = app.callServer('scf_carikart_adresleri_listele', query, {
      silent: true,
      ms: SHORT_TIMEOUT_MS,
    });
    this.addressesRequest = read.then(outcome => {
      if (this.addressesOfAccount !== code) return;
      const rows = rowsOf<Row>(outcome);
      // The next change asks again.
      if (rows) this.addresses = rows;
      else this.addressesOfAccount = undefined;
    });
  }

  /** What the document comes to, unless nobody answers in time. */
  async waitForTotal(): Promise<void> {
    const { session } = this.context;
    const sum = () => (needsTotalFromServer(this.context) ? session.refreshTotals() : undefined);
    if (!session.areTotalsCurrent) await isDoneWithin(session.syncWithServer().then(sum), MAX_WAIT_MS);
  }

  /** None where nobody answers in time. */
  async waitForAddresses(): Promise<readonly Row[]> {
    this.requestAddresses();
    await isDoneWithin(this.addressesRequest, MAX_WAIT_MS);
    return this.addresses;
  }

  /** The document has changed, or something is on its way. */
  update(): void {
    this.requestAddresses();
    const { version, state } = this.context.session;
    const [before, total] = [this.total.get(), documentTotal(this.context)];
    if (before?.net !== total?.net || before?.currency !== total?.currency) this.total.set(total);
    if (version === this.promotionsVersion && !this.needsTotal) return;
    this.cancelRequest();
    if (!state.pendingCalls && !state.ended && !state.saved)
      this.timer = setTimeout(() => void this.fetchTotalAndPromotions(), DELAY_MS);
  }

  cancelRequest(): void {
    clearTimeout(this.timer);
  }

  private async fetchTotalAndPromotions(): Promise<void> {
    const { session } = this.context;
    if (session.state.ended || session.state.saved) return;
    if (this.needsTotal) await session.refreshTotals();
    // Something newer has come between, or the server can't be reached: the next change asks again.
    if (this.needsTotal) return;
    this.cancelRequest();
    await this.waitForPromotions();
  }

  /** The promotions that fit the record as it is now, for which they are asked once. None where nobody answers in time. */
  async waitForPromotions(): Promise<readonly Row[]> {
    const { version } = this.context.session;
    if (version !== this.promotionsVersion) this.promotionsRequest = this.requestPromotions(version);
    this.promotionsVersion = version;
    return (await isDoneWithin(this.promotionsRequest!, MAX_WAIT_MS)) ? this.promotions.get() : [];
  }

  private async requestPromotions(version: string): Promise<void> {
    const { context } = this;
    const found =
      this.offersPromotions && context.session.lines.length ? await fetchPromotions(context, true) : [];
    if (context.session.version === version) this.promotions.set(found ?? []);
  }
}
