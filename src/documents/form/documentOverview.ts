import { Big, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { AccountAddressRow } from '@/core/records/accounts';
import type { AnyDocumentHeader, AnyDocumentLine, Promotion } from '@/core/records/documents';
import { isDoneWithin } from '@/core/timeout';
import { listArguments, rowsOf, SHORT_TIMEOUT_MS } from '@/core/webservice';
import type { DocumentContext } from '../documentContext';
import { isParameterOff, listFilter, maySeeAmounts } from '../documentSetup';
import { fetchPromotions, mayApplyPromotions } from '../lines/promotions';

/** So long the document has to rest before the server is asked. Between two scans it isn't. */
const DELAY_MS = 1000;

/**
 * Returns the lines' total with VAT in the document's currency, not rounded. Undefined if the document has discounts,
 * costs or withheld tax below its lines, which change it, or if the server hasn't computed a line yet.
 */
function sumOfLines(doc: AnyDocumentHeader, lines: AnyDocumentLine[]): string | undefined {
  const isPlain = !doc.m_altlar?.length && toBigOrZero(doc.stopajyuzde).eq(0);
  if (!isPlain || lines.some(line => line.sontutaryerel === undefined)) return undefined;
  const sum = lines.reduce<Big>((all, line) => all.plus(toBigOrZero(line.sontutaryerel)), new Big(0));
  const rate = toBigOrZero(doc.dovizkuru);
  return (rate.gt(0) ? sum.div(rate) : sum).toFixed();
}

export interface DocumentTotal {
  /** Total with VAT. */
  net: string;
  /** Name of the document's currency, "" if unknown. */
  currency: string;
}

/**
 * Returns what the document comes to now, with VAT, less withheld income tax, in its own currency: the server's total
 * or, after a change, the sum of the lines. Undefined without lines, without the right to see amounts, and while only
 * the server could tell it, as with a discount on the whole document.
 */
export function documentTotal({ session, setup }: DocumentContext): DocumentTotal | undefined {
  const { lines, shownLines } = session;
  const doc = shownLines.length ? session.document : undefined;
  const isTold = session.areTotalsCurrent && shownLines === lines;
  const net = doc && maySeeAmounts(setup) ? (isTold ? doc.net : sumOfLines(doc, shownLines)) : undefined;
  return net === undefined ? undefined : { net: String(net), currency: doc!._key_sis_doviz?.adi ?? '' };
}

/**
 * Returns whether the total isn't known here, so that the whole record has to be read for it. Also for a user who may
 * not see amounts if there are discounts: he is warned if they exceed the goods. False without lines.
 */
const needsTotalFromServer = (context: DocumentContext): boolean => {
  const { shownLines, footers, areTotalsCurrent } = context.session;
  const isMissing = maySeeAmounts(context.setup)
    ? !documentTotal(context)
    : footers.length > 0 && !areTotalsCurrent;
  return shownLines.length > 0 && isMissing;
};

/** So long the question before a save waits for total, addresses and promotions. */
const MAX_WAIT_MS = 3000;

/**
 * What the user sees of an open document between two entries: its total, and how many promotions fit it. Asks the
 * server for both when nothing was entered for a second. Also knows the account's addresses for the question before a
 * save.
 */
export class DocumentOverview {
  readonly total = new Observable<DocumentTotal | undefined>(undefined);
  /** Promotions that fit the lines and haven't been applied. */
  readonly promotions = new Observable<readonly Promotion[]>([]);
  /**
   * Whether the last lines were scanned, not selected in a list. The company can switch off the search for promotions
   * after scans.
   */
  areLinesScanned = false;
  /** The session's `version` for which promotions were fetched. */
  private promotionsVersion?: string;
  private promotionsRequest?: Promise<void>;
  private timer?: ReturnType<typeof setTimeout>;
  /** Code of the account whose addresses were fetched. */
  private addressesOfAccount?: string;
  private addresses: readonly AccountAddressRow[] = [];
  private addressesRequest: Promise<void> = Promise.resolve();

  constructor(
    private readonly context: DocumentContext,
    /** The page of all totals is in front. */
    private readonly areTotalsOpen = () => false,
  ) {}

  /** Whether the total has to be fetched for what the user sees. */
  private get needsTotal(): boolean {
    return (
      !this.context.session.areTotalsCurrent && (this.areTotalsOpen() || needsTotalFromServer(this.context))
    );
  }

  /** Whether the company wants promotions to be looked for by themselves, and the user may apply them. */
  private get offersPromotions(): boolean {
    const { setup } = this.context;
    const automatic = setup.turu === '1' ? 'scf.sif.promosyon.otomatik.alim' : 'scf.sif.promosyon.otomatik';
    const isWanted =
      !isParameterOff(setup, automatic) &&
      !(this.areLinesScanned && isParameterOff(setup, 'scf.sif.barkod.promosyonkontrol'));
    return isWanted && mayApplyPromotions(setup);
  }

  /**
   * Begins to fetch the account's addresses, without waiting, if the document sends goods to it and another account was
   * chosen. Shows no message; without an answer the next call tries again. Get them with `waitForAddresses`.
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
      const rows = rowsOf<AccountAddressRow>(outcome);
      // Without an answer, the next change of the document tries again.
      if (rows) this.addresses = rows;
      else this.addressesOfAccount = undefined;
    });
  }

  /**
   * Waits until the session has the present total, at most 3 seconds, and reads it from the server if it can't be added
   * up here. Returns nothing: `documentTotal` has it then. Shows no message.
   */
  async waitForTotal(): Promise<void> {
    const { session } = this.context;
    const sum = () => (needsTotalFromServer(this.context) ? session.refreshTotals() : undefined);
    if (!session.areTotalsCurrent) await isDoneWithin(session.syncWithServer().then(sum), MAX_WAIT_MS);
  }

  /**
   * Fetches the account's addresses, if that hasn't happened yet, and returns them. [] if the document sends no goods,
   * as a return or service, or if the server doesn't answer within 3 seconds, which the user isn't told.
   */
  async waitForAddresses(): Promise<readonly AccountAddressRow[]> {
    this.requestAddresses();
    await isDoneWithin(this.addressesRequest, MAX_WAIT_MS);
    return this.addresses;
  }

  /**
   * Call it whenever the session has changed. Updates the shown total at once, and after a second without further
   * changes asks the server for a missing total and for promotions, in the background.
   */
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

  /** Cancels the request that `update` has planned. */
  cancelRequest(): void {
    clearTimeout(this.timer);
  }

  /**
   * Fetches the total, if it can't be added up here, and then the promotions, and shows both. Shows no message if that
   * fails.
   */
  private async fetchTotalAndPromotions(): Promise<void> {
    const { session } = this.context;
    if (session.state.ended || session.state.saved) return;
    if (this.needsTotal) await session.refreshTotals();
    // The document has changed meanwhile, or the server doesn't answer: the next change tries again.
    if (this.needsTotal) return;
    this.cancelRequest();
    await this.waitForPromotions();
  }

  /**
   * Returns the promotions that fit the present lines and haven't been applied. Asks the server only if the document
   * has changed since the last call. [] if none fits, the user may not apply any, the company doesn't want them to be
   * offered, or there is no answer within 3 seconds.
   */
  async waitForPromotions(): Promise<readonly Promotion[]> {
    const { version } = this.context.session;
    if (version !== this.promotionsVersion) this.promotionsRequest = this.requestPromotions(version);
    this.promotionsVersion = version;
    return (await isDoneWithin(this.promotionsRequest!, MAX_WAIT_MS)) ? this.promotions.get() : [];
  }

  /**
   * Fetches the promotions into `promotions`, so that the screen shows how many there are, unless the document has
   * changed meanwhile. They are [] without an answer, which isn't shown. Doesn't ask the server without lines, or if
   * none may be offered.
   */
  private async requestPromotions(version: string): Promise<void> {
    const { context } = this;
    const found =
      this.offersPromotions && context.session.lines.length
        ? await fetchPromotions(context, { silent: true })
        : [];
    if (context.session.version === version) this.promotions.set(found ?? []);
  }
}
