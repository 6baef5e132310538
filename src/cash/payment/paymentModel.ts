import { data } from '@/core/data';
import { findSubKind } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { withMainCurrency } from '@/core/mainCurrency';
import { methods } from '@/core/methods';
import { Big, divideOrZero, formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { type CallOptions, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { isPaidLater, shareDueLater } from '@/framework/payment/paymentPlans';
import { fetchHasTerminalApp } from '@/framework/payment/pendingSales';
import {
  createSaleRequest,
  hasNamedCustomer,
  type PlanPayment,
  paymentTypeCode,
} from '@/framework/payment/saleRequest';
import { describeTakenPayment, takePayment } from '@/framework/payment/takePayment';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import type { EditingSession, Row } from '@/framework/session/editingSession';
import { fetchCustomerCredit, NO_CREDIT } from './customerCredit';
import {
  type AuthorityCode,
  amountDueLater,
  amountWithUnknownDueDates,
  createPaymentLines,
  type PaymentMethod,
  type Payments,
  paymentOfRemainder,
  paymentsByUser,
  remainingAmount,
  withPayment,
  withRemainderIn,
} from './paymentMethods';

/** What the invoice hands over when it is saved. */
export interface PaymentProps {
  selectedOdemePlani: Key;
  parameters: { fromKasa: boolean; fisDovizi: Key; fisDovizkuru: unknown; sifTur?: string };
  /** The other side pays. For goods that come back, or are bought, the company does. */
  isOwed: boolean;
  /** The invoice was stored before and is corrected now. */
  isStored?: boolean;
  /** The open invoice. Without one there is nothing to pay. */
  session?: EditingSession;
  /** What was entered for it before; its invoice keeps it on the device. */
  entered?: Observable<EnteredPayments | undefined>;
}

/**
 * It is asked again when the invoice's save failed, or when the user went back to it. With another plan or in another currency
 * (`terms`) the invoice is paid anew.
 */
interface EnteredPayments {
  terms: string;
  payments: Payments;
}

/** Decimals of what is paid. A company whose lists show whole lira is owed the rest all the same. */
export const AMOUNT_DECIMALS = 2;
/** "E": cash is taken in every currency, each in a box of its own. */
const CASH_BY_CURRENCY = 'scf.sif.hizlisatis.odemeplanikutulari';
/** Groups of authority codes, by the way a plan is paid. */
const AUTHORITY_GROUPS: Record<string, number> = { K: 12, N: 14 };
const authorityGroupOf = (plan: Row | undefined): number | undefined =>
  AUTHORITY_GROUPS[plan?.m_kalemler?.[0]?.odemetipi];

/** An invoice that is being paid: which ways there are, how much goes which way, and the money itself. */
export class PaymentModel {
  readonly stage = new Observable<'loading' | 'failed' | 'ready'>('loading');
  readonly payments: Observable<Payments>;
  readonly isFinishing = new Observable(false);
  paymentMethods: readonly PaymentMethod[] = [];
  total = '0';
  /** Currency of the total, and of whatever isn't paid in cash. */
  currencyName = data.anadovizadi;
  /** Says what has been paid for this invoice already, or may have been. */
  readonly takenPaymentText = new Observable<string | undefined>(undefined);
  /** What the customer has paid ahead. */
  customerCredit = NO_CREDIT;
  private hasTerminalApp = false;
  private latestLoad = 0;
  private readonly planRequests = new Map<string, Promise<Row | undefined>>();

  constructor(
    private readonly props: PaymentProps,
    private readonly app: AppServices,
    private readonly closeWithAnswer: (answer: { _odemeler: Row[]; uuid: string }) => void,
  ) {
    const { entered, selectedOdemePlani, parameters } = props;
    const terms = [selectedOdemePlani, parameters.fisDovizi].map(keyText).join();
    const before = entered?.get();
    this.payments = new Observable(before?.terms === terms ? before.payments : {});
    this.payments.watch(() => entered?.set({ terms, payments: this.payments.get() }));
  }

  private parameter = (name: string) => this.app.userSettings().parameter(name);
  private get invoiceTotal() {
    return { total: this.total, decimals: AMOUNT_DECIMALS };
  }
  get remaining() {
    return remainingAmount(this.payments.get(), this.invoiceTotal);
  }
  get dueLater() {
    return amountDueLater(this.paymentMethods, this.payments.get(), this.invoiceTotal);
  }
  get withUnknownDueDates() {
    return amountWithUnknownDueDates(this.paymentMethods, this.payments.get(), this.invoiceTotal);
  }
  /** What the customer still has to pay: what goes on account, without what he has paid ahead. */
  get dueLaterAfterCredit(): Big {
    const due = this.isInForeignCurrency ? this.dueLater : this.dueLater.minus(this.customerCredit.amount);
    return due.gt(0) ? due : new Big(0);
  }
  get customerName(): string {
    return String(this.props.session?.document?._key_scf_carikart?.unvan ?? '');
  }

  private async fetchResult(method: string, args: Row, options?: CallOptions): Promise<any> {
    return resultOf(await this.app.callServer(method, args, options));
  }

  /** Read once; one that couldn't be read is asked for again. */
  private fetchPlan(key: Key, options?: CallOptions): Promise<Row | undefined> {
    const name = keyText(key);
    const known =
      this.planRequests.get(name) ?? this.fetchResult('scf_odeme_plani_getir', { key, params: '' }, options);
    this.planRequests.set(name, known);
    void known.then(plan => plan || this.planRequests.delete(name));
    return known;
  }

  private get isInForeignCurrency(): boolean {
    const { fisDovizi } = this.props.parameters;
    return hasKey(fisDovizi) && !sameKey(fisDovizi, this.app.userSettings().defaults.currency);
  }

  /** What each currency is worth today. Not asked for where no cash is taken by currency. */
  private async fetchRates(): Promise<Row[] | undefined> {
    if (!isYes(this.parameter(CASH_BY_CURRENCY))) return [];
    const rates = await this.fetchResult(methods.dovizKurlari, {});
    return rates && withMainCurrency(rates);
  }

  /**
   * What was agreed for goods that are priced in this currency: the one rate of all their lines, where it is none of the day's. Their
   * customer owes so many euros.
   */
  private negotiatedRate(row: Row): Big | undefined {
    const lines = this.props.session!.lines.filter(line => sameKey(keyOf(line._key_sis_doviz), row._key));
    const [rate, ...others] = lines.map(line => toBigOrZero(line.dovizkuru));
    const isDaily = [1, 2, 3, 4].some(n => rate?.eq(toBigOrZero(row[`kur${n}`])));
    return rate?.gt(0) && !isDaily && others.every(one => one.eq(rate)) ? rate : undefined;
  }

  /** One cash box for each currency; what is paid into it counts in the invoice's. */
  private createCashMethods(rates: Row[]): PaymentMethod[] {
    const { fisDovizi, fisDovizkuru } = this.props.parameters;
    const column = `kur${Number(this.parameter('sis.doviz.cikis') ?? 0) + 1}`;
    const own = this.isInForeignCurrency ? toBigOrZero(fisDovizkuru) : new Big(1);
    const places = decimalsFor('doviz', this.parameter);
    return rates.flatMap(row => {
      const isOwn = sameKey(
        row._key,
        this.isInForeignCurrency ? fisDovizi : this.app.userSettings().defaults.currency,
      );
      const agreed = isOwn ? undefined : this.negotiatedRate(row);
      const rate = isOwn ? new Big(1) : divideOrZero(agreed ?? toBigOrZero(row[column]), own);
      if (!rate.gt(0)) return [];
      const names = [row.adi, this.currencyName];
      const [one, other] = rate.lt(1) ? names.toReversed() : names;
      const said = formatNumber((rate.lt(1) ? divideOrZero(new Big(1), rate) : rate).round(places));
      return {
        // At another rate, what was entered before is worth something else.
        id: `cash ${row._key} ${rate}`,
        title: `Nakit - ${row.adi}`,
        currencyName: row.adi,
        cash: { currencyKey: row._key, rate: rate.toFixed(), isNegotiated: !!agreed },
        rateText: isOwn ? undefined : `1 ${one} = ${said} ${other}`,
      };
    });
  }

  private async fetchPlans(): Promise<Row[] | undefined> {
    return this.fetchResult('scf_odeme_plani_listele', {
      filters: [
        { field: 'elt', operator: '=', value: 't' },
        { field: 'durum', operator: '=', value: 'A' },
      ],
      sorts: '',
      params: { ontanimliodemeplani: this.props.selectedOdemePlani },
      limit: 50,
      offset: 0,
    });
  }

  /** The invoice's own plan always is one, also where it isn't offered for others. */
  private createPlanMethods(plans: Row[], rows: Row[] | undefined): PaymentMethod[] {
    const { selectedOdemePlani: _key, session } = this.props;
    const isOffered = !hasKey(_key) || plans.some(row => sameKey(row._key, _key));
    const own = { ...session?.document?._key_scf_odeme_plani, _key };
    return [...(isOffered ? [] : [own]), ...plans].map(row => ({
      id: `plan ${row._key}`,
      title: row.aciklama || row.kodu || translate._('Ödeme Planı'),
      currencyName: (!this.isInForeignCurrency && row.doviz) || this.currencyName,
      planKey: row._key,
      shareDueLater: sameKey(row._key, _key) && rows ? shareDueLater(rows) : this.shareDueLaterByType(row),
      isOpenAccount: row.ilksatirodemetipi === 'A',
    }));
  }

  /** Ways that are offered say how they begin. What is agreed with a customer beside them is his time to pay. */
  private shareDueLaterByType = (plan: Row) => ((isPaidLater(plan) ?? true) ? new Big(1) : undefined);

  /** Asked anew while an answer is out, only the newest question counts. */
  async load(): Promise<void> {
    const mine = ++this.latestLoad;
    this.stage.set('loading');
    const { selectedOdemePlani, session } = this.props;
    const [withTerminal, rates, plans, isRead, own, credit] = await Promise.all([
      fetchHasTerminalApp(this.app),
      this.fetchRates(),
      this.fetchPlans(),
      session?.rereadRecord(),
      // Its rows say what is paid when. Nobody waits long for them, or hears that he may not read plans.
      hasKey(selectedOdemePlani) ? this.fetchPlan(selectedOdemePlani, { silent: true, ms: 2000 }) : undefined,
      this.isNewSale ? fetchCustomerCredit(this.app, session!.document!) : NO_CREDIT,
    ]);
    if (mine !== this.latestLoad) return;
    // Without the invoice's total nobody can say that it is paid. And a card would be booked that the device hasn't charged.
    if (!rates || !plans || !isRead || withTerminal === undefined) return this.stage.set('failed');
    this.hasTerminalApp = withTerminal;
    this.customerCredit = credit;
    if (this.isInForeignCurrency) this.currencyName = currencySymbolOf('scf_fatura.net', session!.document!);
    this.paymentMethods = [
      ...this.createCashMethods(rates),
      ...this.createPlanMethods(plans, own?.m_kalemler),
    ];
    this.total = String(session?.document?.net ?? 0);
    await this.updateTakenPaymentText();
    const box = this.paymentMethods.find(one => one.planKey && sameKey(one.planKey, selectedOdemePlani));
    this.payments.set(
      this.enteredPayments() ??
        (box && toBigOrZero(this.total).gt(0)
          ? { [box.id]: { ...paymentOfRemainder(box, {}, this.invoiceTotal), own: true } }
          : {}),
    );
    this.stage.set('ready');
  }

  /**
   * Whether this is a sale that wasn't stored before. Once it is, the customer's balance has it in it, and doesn't say any
   * more what he has paid ahead.
   */
  private get isNewSale(): boolean {
    const { isOwed, isStored, parameters, session } = this.props;
    return isOwed && !isStored && findSubKind('FAT', parameters.sifTur)?.side === 'S' && !!session?.document;
  }

  private updateTakenPaymentText = async () =>
    this.takenPaymentText.set(
      (await describeTakenPayment(this.props.session?.document)) ?? this.storedTotalText,
    );

  /** All of a corrected invoice is spread anew, but its customer may have paid what it came to before. */
  private get storedTotalText(): string | undefined {
    const { isStored, session } = this.props;
    if (!isStored) return undefined;
    const net = formatNumber(session?.documentAtOpen?.net, 2);
    return `${translate._('Bu faturanın kayıtlı tutarı:')} ${net}\n${translate._('Ödendiyse yalnız farkı alın ya da verin. Aşağıdaki dağılım öncekinin yerine geçer.')}`;
  }

  /** The box that the app has filled in. */
  private get prefilledMethod(): PaymentMethod | undefined {
    const payments = this.payments.get();
    return this.paymentMethods.find(({ id }) => payments[id]?.own || payments[id]?.rest);
  }

  /** What the user has entered before, for what the invoice comes to now; undefined where he hasn't, or can't any more. */
  private enteredPayments(): Payments | undefined {
    const before = paymentsByUser(this.payments.get());
    const ways = this.paymentMethods.filter(({ id }) => before[id]);
    if (!ways.length || ways.length < Object.keys(before).length) return undefined;
    if (remainingAmount(before, this.invoiceTotal).gte(0))
      return withRemainderIn(before, this.prefilledMethod, this.invoiceTotal);
    // Who has chosen the card for all has chosen it for the new total, too.
    if (ways.length === 1) return { [ways[0]!.id]: paymentOfRemainder(ways[0]!, {}, this.invoiceTotal) };
    this.app.showMessage('Fatura tutarı azaldı. Ödemeleri yeniden girin.', 'Warning');
    return {};
  }

  amountOf = (box: PaymentMethod): string => this.payments.get()[box.id]?.amount ?? '0';

  /** An empty box starts with all that is left. */
  proposedAmount = (box: PaymentMethod): string =>
    this.payments.get()[box.id]?.amount ?? this.remainingFor(box);

  remainingFor = (box: PaymentMethod): string =>
    paymentOfRemainder(box, paymentsByUser(this.payments.get()), this.invoiceTotal).amount;

  enterAmount(box: PaymentMethod, typed: string): void {
    const now = this.payments.get();
    if (now[box.id] && toBigOrZero(typed).eq(toBigOrZero(now[box.id]!.amount))) return;
    const { prefilledMethod } = this;
    const next = withPayment(box, typed, paymentsByUser(now), this.invoiceTotal);
    if (next)
      this.payments.set(
        prefilledMethod === box ? next : withRemainderIn(next, prefilledMethod, this.invoiceTotal),
      );
    else this.app.showMessage('Girilen tutar kalan tutardan fazla.', 'Warning');
  }

  /**
   * The open account, with what it takes if the customer's credit pays for the invoice. Undefined if no more of the
   * credit can be used. A payment device would charge the whole invoice all the same.
   */
  private get creditPayment(): { box: PaymentMethod; amount: Big } | undefined {
    const box = this.paymentMethods.find(one => one.isOpenAccount);
    if (!box || this.isInForeignCurrency || this.isPaidByDevice) return undefined;
    const entered = toBigOrZero(this.amountOf(box));
    const [unused, rest] = [
      this.customerCredit.amount.minus(this.dueLater),
      toBigOrZero(this.remainingFor(box)),
    ];
    const wanted = entered.plus(unused);
    const amount = wanted.gt(rest) ? rest : wanted;
    return amount.gt(entered) ? { box, amount } : undefined;
  }
  get canUseCredit(): boolean {
    return !!this.creditPayment;
  }

  /** Enters as much of the customer's credit as the invoice takes. */
  useCredit = (): void => {
    const { creditPayment: payment } = this;
    if (payment) this.enterAmount(payment.box, payment.amount.toFixed());
  };

  clearPayments = (): void => this.payments.set({});

  private async prepareSaleRequest(): Promise<object | undefined> {
    const document = this.props.session!.document!;
    const paid: PlanPayment[] = [];
    for (const box of this.paymentMethods) {
      const now = this.payments.get()[box.id];
      if (!now || !box.planKey) continue;
      const plan = await this.fetchPlan(box.planKey);
      if (!plan) return this.showRefusal('Ödeme planı okunamadı, ödeme başlatılmadı.');
      if (paymentTypeCode(plan) === 'refused')
        return this.showRefusal('Yemek Kartı Multinet ya da Metropol olmalıdır!');
      paid.push({ plan, amount: now.amount });
    }
    const record = await this.fetchResult('scf_carikart_getir', { key: document._key_scf_carikart?._key });
    if (hasNamedCustomer(document) && !record?.m_adresler?.length)
      return this.showRefusal('Cari kartın adresi okunamadı, ödeme başlatılmadı.');
    return createSaleRequest(document, record ?? {}, paid);
  }

  private showRefusal(text: string): undefined {
    void this.app.askUser('Hata', text, ['Tamam'], 'Information');
  }

  private defaultAuthorityCode(group: number | undefined): AuthorityCode | undefined {
    const own = group && this.app.userSettings().defaults.authorityCode(group);
    return own ? { key: own._key, kodu: own.kodu } : undefined;
  }

  /** Each line names who may see it. Undefined: the lines go without. */
  private async fetchAuthorityCodes(): Promise<(box: PaymentMethod) => AuthorityCode | undefined> {
    const { selectedOdemePlani, parameters } = this.props;
    if (!parameters.fromKasa) {
      const all = this.defaultAuthorityCode(AUTHORITY_GROUPS.K);
      return () => all;
    }
    const common =
      hasKey(selectedOdemePlani) &&
      this.defaultAuthorityCode(authorityGroupOf(await this.fetchPlan(selectedOdemePlani)));
    if (common) return () => common;
    const found = new Map<string, AuthorityCode | undefined>();
    for (const { id, planKey } of this.paymentMethods)
      if (this.payments.get()[id])
        found.set(
          id,
          this.defaultAuthorityCode(
            planKey ? authorityGroupOf(await this.fetchPlan(planKey)) : AUTHORITY_GROUPS.N,
          ),
        );
    return box => found.get(box.id) ?? { key: '', kodu: '' };
  }

  private get isPaidByDevice(): boolean {
    const { parameters, isOwed, session } = this.props;
    const scenario = String(session?.document?.efaturasenaryosu);
    return this.hasTerminalApp && parameters.fromKasa && isOwed && ['0', '2'].includes(scenario);
  }

  /** One save at a time, from the first question to the last answer: a second press must not charge twice. */
  async finish(): Promise<void> {
    if (this.isFinishing.get() || this.stage.get() !== 'ready') return;
    this.isFinishing.set(true);
    try {
      if (!this.remaining.eq(0))
        return this.showRefusal('Fiş Toplamı ile Ödemeler Toplamı arasında fark var!');
      const { parameters, isStored } = this.props;
      const session = this.props.session!;
      let uuid: string | undefined = '';
      const byDevice = this.isPaidByDevice;
      // The payment device takes lira only: what it took would never agree with the invoice.
      if (byDevice && this.isInForeignCurrency)
        return this.showRefusal('Ödeme cihazı dövizli fatura için kullanılamaz. Faturayı TL olarak kesin.');
      if (byDevice) {
        uuid = await takePayment({ ...this.app, session, isStored }, () => this.prepareSaleRequest());
        await this.updateTakenPaymentText();
      }
      if (uuid === undefined) return;
      const document = {
        currency: parameters.fisDovizi,
        isForeign: this.isInForeignCurrency,
        rate: parameters.fisDovizkuru,
        decimals: decimalsFor('para', this.parameter),
      };
      const authorityOf = await this.fetchAuthorityCodes();
      this.closeWithAnswer({
        _odemeler: createPaymentLines(this.paymentMethods, this.payments.get(), document, authorityOf),
        uuid,
      });
    } finally {
      this.isFinishing.set(false);
    }
  }
}
