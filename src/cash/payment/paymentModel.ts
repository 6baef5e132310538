import { type CurrencyRateRow, data } from '@/core/data';
import { findSubKind } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { withMainCurrency } from '@/core/mainCurrency';
import { methods } from '@/core/methods';
import { Big, divideOrZero, formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import type { Account, PaymentPlan, PaymentPlanLine, PaymentPlanRow } from '@/core/records/accounts';
import type { Invoice, InvoiceLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { type CallArguments, type CallOptions, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { type EarlierPayments, fetchEarlierPayments } from '@/framework/payment/fetchEarlierPayments';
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
import type { EditingSession } from '@/framework/session/editingSession';
import { fetchCustomerCredit, NO_CREDIT } from './customerCredit';
import { describeEarlierPayments, isPartLeftForLater, wasPaidBy } from './earlierPayments';
import {
  type AuthorityCode,
  amountDueLater,
  amountWithUnknownDueDates,
  asEnteredByUser,
  createPaymentLines,
  type PaymentLine,
  type PaymentMethod,
  type Payments,
  paymentOfRemainder,
  paymentsByUser,
  remainingAmount,
  withPayment,
  withRemainderIn,
} from './paymentMethods';

/** What the document screen passes when it saves an invoice. */
export interface PaymentProps {
  /** Key of the invoice's payment plan; 0 if it has none. */
  selectedOdemePlani: Key;
  /** `fromKasa`: an invoice that is paid at once. Then the key of its currency, its rate, and the kind of invoice. */
  parameters: { fromKasa: boolean; fisDovizi: Key; fisDovizkuru: unknown; sifTur?: string };
  /** Whether the customer pays. False for purchases and for goods that he returns, which the company pays. */
  isOwed: boolean;
  /** Key of the stored invoice that is being corrected. Undefined for a new one. */
  storedKey?: Key;
  /** The session of the open invoice. Without one nothing can be paid. */
  session?: EditingSession<Invoice, InvoiceLine>;
  /** Keeps the payments after this screen has closed. The document screen stores them in the invoice's draft. */
  entered?: Observable<EnteredPayments | undefined>;
}

/**
 * Payments that are offered again when the same invoice is saved another time. Devices store it, so its fields keep
 * their names.
 */
interface EnteredPayments {
  /** Payment plan and currency of the invoice. If they have changed, the payments don't count any more. */
  terms: string;
  payments: Payments;
}

/** Decimals of all amounts here, also in companies whose lists show none. */
export const AMOUNT_DECIMALS = 2;
/** Company parameter: if it is yes, cash can be paid in each currency, not only by payment plan. */
const CASH_BY_CURRENCY = 'scf.sif.hizlisatis.odemeplanikutulari';
/** Groups of authority codes, by a plan's payment type: K for cards, N for cash. */
const AUTHORITY_GROUPS: Record<string, number> = { K: 12, N: 14 };
/**
 * Returns the group of authority codes for payments by this plan. Undefined unless its first instalment is paid by card
 * or in cash, and if the plan wasn't read.
 */
const authorityGroupOf = (plan: PaymentPlan | undefined): number | undefined =>
  AUTHORITY_GROUPS[plan?.m_kalemler?.[0]?.odemetipi ?? ''];

/** Returns a currency's four rates of the day: buying, selling, and the same for banknotes. */
const dayRatesOf = ({ kur1, kur2, kur3, kur4 }: CurrencyRateRow) => [kur1, kur2, kur3, kur4];

/** What the screen needs to know of a payment plan. `doviz` is missing in the plan of the open invoice. */
type PlanSummary = Pick<PaymentPlanRow, '_key'> &
  Partial<Pick<PaymentPlanRow, 'aciklama' | 'kodu' | 'doviz' | 'ilksatirodemetipi'>>;

/**
 * The state of the payment screen: by which methods an invoice can be paid, and how much is paid by each. Amounts are
 * in the invoice's currency, those of a method in the method's.
 */
export class PaymentModel {
  /** 'failed': something wasn't read, so nothing can be paid until `load` succeeds. */
  readonly stage = new Observable<'loading' | 'failed' | 'ready'>('loading');
  readonly payments: Observable<Payments>;
  /** True while `finish` runs. The screen can't be left then, as money may be on its way. */
  readonly isFinishing = new Observable(false);
  paymentMethods: readonly PaymentMethod[] = [];
  total = '0';
  /** The invoice's currency, such as "TL". */
  currencyName = data.anadovizadi;
  /** What has been paid for this invoice before, or may have been, as a translated text. */
  readonly takenPaymentText = new Observable<string | undefined>(undefined);
  customerCredit = NO_CREDIT;
  /** How the invoice was paid before the correction. Undefined for a new one, and if that couldn't be read. */
  private earlierPayments?: EarlierPayments;
  private hasTerminalApp = false;
  private latestLoad = 0;
  private readonly planRequests = new Map<string, Promise<PaymentPlan | undefined>>();

  /**
   * Takes over the payments entered before if the invoice's plan and currency are still the same, else begins with
   * none. Reads nothing: call `load` next.
   */
  constructor(
    private readonly props: PaymentProps,
    private readonly app: AppServices,
    private readonly closeWithAnswer: (answer: { _odemeler: PaymentLine[]; uuid: string }) => void,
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
  get remaining(): Big {
    return remainingAmount(this.payments.get(), this.invoiceTotal);
  }
  get dueLater(): Big {
    return amountDueLater(this.paymentMethods, this.payments.get(), this.invoiceTotal);
  }
  get withUnknownDueDates(): Big {
    return amountWithUnknownDueDates(this.paymentMethods, this.payments.get(), this.invoiceTotal);
  }
  /**
   * `dueLater` without what the customer has paid in advance; never below 0. In an invoice in a foreign currency the
   * advance isn't subtracted.
   */
  get dueLaterAfterCredit(): Big {
    const due = this.isInForeignCurrency ? this.dueLater : this.dueLater.minus(this.customerCredit.amount);
    return due.gt(0) ? due : new Big(0);
  }
  /** Name of the invoice's customer; "" if it isn't known. */
  get customerName(): string {
    return String(this.props.session?.document?._key_scf_carikart?.unvan ?? '');
  }

  private async fetchResult<Result>(
    method: string,
    args: CallArguments,
    options?: CallOptions,
  ): Promise<Result | undefined> {
    return resultOf(await this.app.callServer<Result>(method, args, options));
  }

  /**
   * Fetches a payment plan with its instalments, once while the screen is open: later calls get the same answer, also
   * if it is still to come. Undefined without an answer, of which the user was told unless `options` say otherwise; the
   * next call then asks again.
   */
  private fetchPlan(key: Key, options?: CallOptions): Promise<PaymentPlan | undefined> {
    const name = keyText(key);
    const request =
      this.planRequests.get(name) ??
      this.fetchResult<PaymentPlan>('scf_odeme_plani_getir', { key, params: '' }, options);
    this.planRequests.set(name, request);
    void request.then(plan => plan || this.planRequests.delete(name));
    return request;
  }

  /** Whether the invoice has another currency than the company's main one. */
  private get isInForeignCurrency(): boolean {
    const { fisDovizi } = this.props.parameters;
    return hasKey(fisDovizi) && !sameKey(fisDovizi, this.app.userSettings().defaults.currency);
  }

  /**
   * Fetches today's rates of all currencies, the main one included. [] without asking the server if the company doesn't
   * take cash by currency.
   */
  private async fetchRates(): Promise<CurrencyRateRow[] | undefined> {
    if (!isYes(this.parameter(CASH_BY_CURRENCY))) return [];
    const rates = await this.fetchResult<CurrencyRateRow[]>(methods.dovizKurlari, {});
    return rates && withMainCurrency(rates);
  }

  /**
   * Returns the rate to the main currency that was negotiated for the invoice's lines in this currency. Undefined if it
   * has no such lines, if their rates differ, or if theirs is one of the day's four rates.
   */
  private negotiatedRate(currency: CurrencyRateRow): Big | undefined {
    const lines = this.props.session!.lines.filter(line =>
      sameKey(keyOf(line._key_sis_doviz), currency._key),
    );
    const [rate, ...others] = lines.map(line => toBigOrZero(line.dovizkuru));
    const isDayRate = dayRatesOf(currency).some(one => rate?.eq(toBigOrZero(one)));
    return rate?.gt(0) && !isDayRate && others.every(one => one.eq(rate)) ? rate : undefined;
  }

  /**
   * Returns a payment method for cash in each of these currencies, at the negotiated rate if there is one, else at the
   * day's. The invoice's own currency has the rate 1. Leaves out currencies without a rate.
   */
  private createCashMethods(currencies: CurrencyRateRow[]): PaymentMethod[] {
    const { fisDovizi, fisDovizkuru } = this.props.parameters;
    const rateIndex = Number(this.parameter('sis.doviz.cikis') ?? 0);
    const invoiceCurrency = this.isInForeignCurrency ? fisDovizi : this.app.userSettings().defaults.currency;
    const invoiceRate = this.isInForeignCurrency ? toBigOrZero(fisDovizkuru) : new Big(1);
    const decimals = decimalsFor('doviz', this.parameter);
    return currencies.flatMap(currency => {
      const isInvoiceCurrency = sameKey(currency._key, invoiceCurrency);
      const negotiatedRate = isInvoiceCurrency ? undefined : this.negotiatedRate(currency);
      const rate = isInvoiceCurrency
        ? new Big(1)
        : divideOrZero(negotiatedRate ?? toBigOrZero(dayRatesOf(currency)[rateIndex]), invoiceRate);
      if (!rate.gt(0)) return [];
      // The text names the more valuable currency first: "1 EUR = 48 TL".
      const names = [currency.adi, this.currencyName];
      const [oneUnit, other] = rate.lt(1) ? names.toReversed() : names;
      const worth = formatNumber((rate.lt(1) ? divideOrZero(new Big(1), rate) : rate).round(decimals));
      return {
        id: `cash ${currency._key} ${rate}`,
        title: `Nakit - ${currency.adi}`,
        currencyName: currency.adi,
        cash: { currencyKey: currency._key, rate: rate.toFixed(), isNegotiated: !!negotiatedRate },
        rateText: isInvoiceCurrency ? undefined : `1 ${oneUnit} = ${worth} ${other}`,
      };
    });
  }

  /**
   * Fetches the active payment plans that are offered in the mobile app, 50 at most. Undefined without an answer, of
   * which the user was told.
   */
  private async fetchPlans(): Promise<PaymentPlanRow[] | undefined> {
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

  /**
   * Returns a payment method for each of these plans, and before them one for the invoice's own plan if that isn't
   * offered in the app. A plan without a description is titled by its code. `ownInstalments`: the instalments of the
   * invoice's own plan, if they were read.
   */
  private createPlanMethods(
    plans: PaymentPlanRow[],
    ownInstalments: PaymentPlanLine[] | undefined,
  ): PaymentMethod[] {
    const { selectedOdemePlani: _key, session } = this.props;
    const isOffered = !hasKey(_key) || plans.some(plan => sameKey(plan._key, _key));
    const ownPlan: PlanSummary = { ...session?.document?._key_scf_odeme_plani, _key };
    return [...(isOffered ? [] : [ownPlan]), ...plans].map(plan => ({
      id: `plan ${plan._key}`,
      title: plan.aciklama || plan.kodu || translate._('Ödeme Planı'),
      currencyName: (!this.isInForeignCurrency && plan.doviz) || this.currencyName,
      planKey: plan._key,
      shareDueLater:
        sameKey(plan._key, _key) && ownInstalments
          ? shareDueLater(ownInstalments)
          : this.shareDueLaterByType(plan),
      isOpenAccount: plan.ilksatirodemetipi === 'A',
    }));
  }

  /**
   * Returns 1 for a plan whose first payment is due later, or that doesn't say how it is paid. Undefined for one that
   * begins with a payment at once, because further instalments may follow.
   */
  private shareDueLaterByType = (plan: PlanSummary): Big | undefined =>
    (isPaidLater(plan) ?? true) ? new Big(1) : undefined;

  /**
   * Reads the invoice again and all methods that can pay it. Then offers the payments that the user has entered before
   * or, if there are none, the whole total by the invoice's own plan if it has one. For a corrected invoice offers
   * nothing unless it was surely paid by that plan before: the user enters what holds now, so that no debt disappears
   * unseen. If any of that can't be read, `stage` becomes 'failed', and the screen lets the user try again; only the
   * customer's credit and the earlier payments may be missing.
   */
  async load(): Promise<void> {
    const thisLoad = ++this.latestLoad;
    this.stage.set('loading');
    const { selectedOdemePlani, session, storedKey } = this.props;
    const [hasTerminalApp, rates, plans, isRead, ownPlan, customerCredit, earlierPayments] =
      await Promise.all([
        fetchHasTerminalApp(this.app),
        this.fetchRates(),
        this.fetchPlans(),
        session?.rereadRecord(),
        // The instalments are only needed to show what is due later: the user doesn't wait long, and isn't told of a failure.
        hasKey(selectedOdemePlani)
          ? this.fetchPlan(selectedOdemePlani, { silent: true, ms: 2000 })
          : undefined,
        this.isNewSale ? fetchCustomerCredit(this.app, session!.document!) : NO_CREDIT,
        storedKey === undefined ? undefined : fetchEarlierPayments(this.app, storedKey),
      ]);
    if (thisLoad !== this.latestLoad) return;
    // Without knowing about the payment device, a card payment could be booked that the device hasn't charged.
    if (!rates || !plans || !isRead || hasTerminalApp === undefined) return this.stage.set('failed');
    this.hasTerminalApp = hasTerminalApp;
    this.customerCredit = customerCredit;
    this.earlierPayments = earlierPayments;
    if (this.isInForeignCurrency) this.currencyName = currencySymbolOf('scf_fatura.net', session!.document!);
    this.paymentMethods = [
      ...this.createCashMethods(rates),
      ...this.createPlanMethods(plans, ownPlan?.m_kalemler),
    ];
    this.total = String(session?.document?.net ?? 0);
    await this.updateTakenPaymentText();
    const ownMethod = this.paymentMethods.find(
      ({ planKey }) => planKey && sameKey(planKey, selectedOdemePlani),
    );
    const isOffered =
      ownMethod && (storedKey === undefined || (earlierPayments && wasPaidBy(ownMethod, earlierPayments)));
    this.payments.set(
      this.enteredPayments() ??
        (isOffered && toBigOrZero(this.total).gt(0)
          ? { [ownMethod.id]: { ...paymentOfRemainder(ownMethod, {}, this.invoiceTotal), own: true } }
          : {}),
    );
    this.stage.set('ready');
  }

  /**
   * Whether this is a sale that wasn't saved before. The balance of a customer contains saved invoices, so it no longer
   * tells what he has paid in advance.
   */
  private get isNewSale(): boolean {
    const { isOwed, storedKey, parameters, session } = this.props;
    const isSale = isOwed && findSubKind('FAT', parameters.sifTur)?.side === 'S';
    return isSale && storedKey === undefined && !!session?.document;
  }

  /**
   * Sets `takenPaymentText` from what the device has noted about this invoice's payment or, if nothing, from the total
   * that was saved before.
   */
  private updateTakenPaymentText = async (): Promise<void> =>
    this.takenPaymentText.set(
      (await describeTakenPayment(this.props.session?.document)) ?? this.storedTotalText,
    );

  /**
   * For an invoice that is being corrected: a translated text with the total from before the correction and how that
   * was paid. It advises the user to take or return only the difference if it was paid, and says that the payments
   * entered now replace the earlier ones, but not later ones with slips of their own. Undefined for a new invoice.
   */
  private get storedTotalText(): string | undefined {
    const { storedKey, session } = this.props;
    if (storedKey === undefined) return undefined;
    const { earlierPayments } = this;
    const stored: Partial<Invoice> = session?.documentAtOpen ?? {};
    return [
      `${translate._('Bu faturanın kayıtlı tutarı:')} ${formatNumber(stored.net, 2)} ${currencySymbolOf('scf_fatura.net', stored)}`,
      earlierPayments
        ? `${translate._('Önceki dağılım')}: ${describeEarlierPayments(earlierPayments)}`
        : translate._('Önceki dağılım okunamadı.'),
      ...(earlierPayments && isPartLeftForLater(earlierPayments)
        ? [translate._('Ayrı fişle sonradan ödenen tutar kalır: yeniden girmeyin, açık hesapta bırakın.')]
        : []),
      translate._('Ödendiyse yalnız farkı alın ya da verin. Aşağıdaki dağılım öncekinin yerine geçer.'),
    ].join('\n');
  }

  private get prefilledMethod(): PaymentMethod | undefined {
    const payments = this.payments.get();
    return this.paymentMethods.find(({ id }) => payments[id]?.own || payments[id]?.rest);
  }

  /**
   * Returns the payments that the user has entered before, for the invoice's present total. An amount that the app had
   * filled in becomes what remains now. If the entered ones exceed the total, a single payment is lowered to it; several
   * stay, the filled-in one included, because the money may have been taken: then `remaining` is below 0 until the user
   * lowers them. Payments by methods that don't exist any more are left out; undefined if the user has entered no others.
   */
  private enteredPayments(): Payments | undefined {
    const before = Object.entries(this.payments.get());
    const payments = Object.fromEntries(
      before.filter(([id]) => this.paymentMethods.some(method => method.id === id)),
    );
    const byUser = paymentsByUser(payments);
    const method = this.paymentMethods.find(({ id }) => byUser[id]);
    if (!method) return undefined;
    if (remainingAmount(byUser, this.invoiceTotal).gte(0))
      return withRemainderIn(byUser, this.prefilledMethod, this.invoiceTotal);
    return before.length === 1
      ? { [method.id]: paymentOfRemainder(method, {}, this.invoiceTotal) }
      : asEnteredByUser(payments);
  }

  /** Returns what is paid by a method; '0' if nothing is. */
  amountOf = (method: PaymentMethod): string => this.payments.get()[method.id]?.amount ?? '0';

  /** Returns the amount that the input begins with: what is paid by the method now, or else all that remains. */
  proposedAmount = (method: PaymentMethod): string =>
    this.payments.get()[method.id]?.amount ?? this.remainingFor(method);

  /**
   * Returns the most that can be paid by a method: the total without what the user has entered for the other methods,
   * '0' if they exceed it. An amount that the app has filled in doesn't count, as it gives way.
   */
  remainingFor = (method: PaymentMethod): string => {
    const { amount } = paymentOfRemainder(method, paymentsByUser(this.payments.get()), this.invoiceTotal);
    return toBigOrZero(amount).gt(0) ? amount : '0';
  };

  /**
   * Sets what is paid by a method; 0 removes the payment, the same amount as before changes nothing. An amount that the
   * app has filled in for another method changes to what then remains. If the amount is more than `remainingFor` and not
   * lower than before, shows a warning and changes nothing.
   */
  enterAmount(method: PaymentMethod, typedAmount: string): void {
    const payments = this.payments.get();
    const before = payments[method.id];
    if (before && toBigOrZero(typedAmount).eq(toBigOrZero(before.amount))) return;
    const { prefilledMethod } = this;
    const changed = withPayment(method, typedAmount, paymentsByUser(payments), this.invoiceTotal);
    if (!changed) this.app.showMessage('Girilen tutar kalan tutardan fazla.', 'Warning');
    else
      this.payments.set(
        prefilledMethod === method ? changed : withRemainderIn(changed, prefilledMethod, this.invoiceTotal),
      );
  }

  /**
   * The payment on the customer's account that uses his credit: its amount is what is on account already, plus as much
   * of the credit as the invoice needs. Undefined if no more credit can be used, for invoices in a foreign currency,
   * and if a payment device takes the money, because it charges the whole invoice.
   */
  private get creditPayment(): { method: PaymentMethod; amount: Big } | undefined {
    const method = this.paymentMethods.find(({ isOpenAccount }) => isOpenAccount);
    if (!method || this.isInForeignCurrency || this.isPaidByDevice) return undefined;
    const onAccount = toBigOrZero(this.amountOf(method));
    const withCredit = onAccount.plus(this.customerCredit.amount.minus(this.dueLater));
    const most = toBigOrZero(this.remainingFor(method));
    const amount = withCredit.gt(most) ? most : withCredit;
    return amount.gt(onAccount) ? { method, amount } : undefined;
  }
  /** Whether the customer's credit can pay more of this invoice. */
  get canUseCredit(): boolean {
    return !!this.creditPayment;
  }

  /** Pays as much as possible with the customer's credit. Does nothing if `canUseCredit` is false. */
  useCredit = (): void => {
    const { creditPayment } = this;
    if (creditPayment) this.enterAmount(creditPayment.method, creditPayment.amount.toFixed());
  };

  /** Removes all payments, also those that the app has filled in. */
  clearPayments = (): void => this.payments.set({});

  /**
   * Creates the request for the payment device. It has the payments by plan, not those in cash by currency. Fetches the
   * plans and the customer's address for that. Undefined after telling the user what is missing or can't be paid there.
   */
  private async prepareSaleRequest(): Promise<object | undefined> {
    const document = this.props.session!.document!;
    const paid: PlanPayment[] = [];
    for (const { id, planKey } of this.paymentMethods) {
      const payment = this.payments.get()[id];
      if (!payment || !planKey) continue;
      const plan = await this.fetchPlan(planKey);
      if (!plan) return this.showRefusal('Ödeme planı okunamadı, ödeme başlatılmadı.');
      if (paymentTypeCode(plan) === 'refused')
        return this.showRefusal('Yemek Kartı Multinet ya da Metropol olmalıdır!');
      paid.push({ plan, amount: payment.amount });
    }
    const account = await this.fetchResult<Account>('scf_carikart_getir', {
      key: document._key_scf_carikart?._key,
    });
    if (hasNamedCustomer(document) && !account?.m_adresler?.length)
      return this.showRefusal('Cari kartın adresi okunamadı, ödeme başlatılmadı.');
    return createSaleRequest(document, account ?? {}, paid);
  }

  /** Shows why the payment can't go on, and doesn't wait. Returns undefined for the caller to return. */
  private showRefusal(text: string): undefined {
    void this.app.askUser('Hata', text, ['Tamam'], 'Information');
  }

  /** Returns the user's default authority code for a group of records. */
  private defaultAuthorityCode(group: number | undefined): AuthorityCode | undefined {
    const code = group && this.app.userSettings().defaults.authorityCode(group);
    return code ? { key: code._key, kodu: code.kodu } : undefined;
  }

  /**
   * Returns a function that gives each payment line's authority code: the user's default for the invoice's own plan, or
   * else for the line's type of payment. If he has none, the line gets an empty code or, in an invoice that isn't paid
   * at once, none. May fetch plans for that.
   */
  private async fetchAuthorityCodes(): Promise<(method: PaymentMethod) => AuthorityCode | undefined> {
    const { selectedOdemePlani, parameters } = this.props;
    if (!parameters.fromKasa) {
      const code = this.defaultAuthorityCode(AUTHORITY_GROUPS.K);
      return () => code;
    }
    const codeOfOwnPlan =
      hasKey(selectedOdemePlani) &&
      this.defaultAuthorityCode(authorityGroupOf(await this.fetchPlan(selectedOdemePlani)));
    if (codeOfOwnPlan) return () => codeOfOwnPlan;
    const codes = new Map<string, AuthorityCode | undefined>();
    for (const { id, planKey } of this.paymentMethods)
      if (this.payments.get()[id])
        codes.set(
          id,
          this.defaultAuthorityCode(
            planKey ? authorityGroupOf(await this.fetchPlan(planKey)) : AUTHORITY_GROUPS.N,
          ),
        );
    return method => codes.get(method.id) ?? { key: '', kodu: '' };
  }

  /**
   * Whether the payment device takes the money: the customer pays at once, and the device takes this kind of e-invoice.
   */
  private get isPaidByDevice(): boolean {
    const { parameters, isOwed, session } = this.props;
    const scenario = String(session?.document?.efaturasenaryosu);
    return this.hasTerminalApp && parameters.fromKasa && isOwed && ['0', '2'].includes(scenario);
  }

  /**
   * Lets the payment device take the money, if there is one, then closes the screen and hands the payments to the
   * document screen, which saves the invoice. If something is still to be paid or goes wrong, tells the user and leaves
   * the screen open. Does nothing while an earlier call runs, so that a second press can't charge twice.
   */
  async finish(): Promise<void> {
    if (this.isFinishing.get() || this.stage.get() !== 'ready') return;
    this.isFinishing.set(true);
    try {
      if (!this.remaining.eq(0))
        return this.showRefusal('Fiş Toplamı ile Ödemeler Toplamı arasında fark var!');
      const { parameters, storedKey } = this.props;
      const session = this.props.session!;
      const { isPaidByDevice } = this;
      // The payment device only takes the main currency.
      if (isPaidByDevice && this.isInForeignCurrency)
        return this.showRefusal('Ödeme cihazı dövizli fatura için kullanılamaz. Faturayı TL olarak kesin.');
      /** Id of the device's sale; '' without one, undefined if the device hasn't taken the money. */
      let uuid: string | undefined = '';
      if (isPaidByDevice) {
        const isStored = storedKey !== undefined;
        uuid = await takePayment({ ...this.app, session, isStored }, () => this.prepareSaleRequest());
        await this.updateTakenPaymentText();
      }
      if (uuid === undefined) return;
      const invoiceCurrency = {
        currency: parameters.fisDovizi,
        isForeign: this.isInForeignCurrency,
        rate: parameters.fisDovizkuru,
        decimals: decimalsFor('para', this.parameter),
      };
      const authorityOf = await this.fetchAuthorityCodes();
      this.closeWithAnswer({
        _odemeler: createPaymentLines(this.paymentMethods, this.payments.get(), invoiceCurrency, authorityOf),
        uuid,
      });
    } finally {
      this.isFinishing.set(false);
    }
  }
}
