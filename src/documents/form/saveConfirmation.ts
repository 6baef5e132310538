import { formatDay } from '@/core/days';
import { documentKinds } from '@/core/documentKinds';
import { hasKey, type Row, sameKey } from '@/core/keys';
import { formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type { AccountAddressRow } from '@/core/records/accounts';
import type { AnyDocumentHeader, AnyDocumentLine, OrderRow, Promotion } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import type { SoldLineRow } from '@/documents/returns/returnableQuantity';
import { linesReturnedTwice } from '@/documents/returns/returnLines';
import { warehousesOfReturn } from '@/documents/returns/returnWarehouse';
import { absentSerialWarnings } from '@/documents/scan/absentSerials';
import { warnOfDeliveryDifferences } from '@/documents/scan/deliveryCheck';
import { describeKindAndDate, formatValue, NO_ACCOUNT } from '@/framework/form/formConfirmation';
import type { FormModel } from '@/framework/form/formModel';
import { valueName } from '@/framework/form/template';
import { isPaidLater } from '@/framework/payment/paymentPlans';
import {
  type ConfirmationRule,
  large,
  type RuleAnswer,
  warning,
} from '@/framework/question/confirmationRules';
import { currencyInForm } from '@/framework/records/amountCurrency';
import { callWithRetry, showRefusal } from '@/framework/session/editContext';
import { lineName } from '@/framework/session/lineInfo';
import { reducedLineWarnings, uncheckedLotWarnings } from '@/framework/session/lotQuantities';
import { missingSerialWarnings } from '@/framework/session/missingSerials';
import { pickDay } from '@/ui/fields/dayAndTimePickers';
import type { DocumentContext } from '../documentContext';
import {
  branchField,
  hasRef,
  isNewOrCopy,
  keyTextOf,
  listFilter,
  mayChangeFooters,
  maySeeAmounts,
  sameRef,
  warehouseField,
} from '../documentSetup';
import { footerTypeInWords } from '../lines/footerItems';
import { deleteFooter, setFooterVat } from '../lines/lineChanges';
import { orderPriceWarnings } from '../lines/orderPrices';
import type { DocumentSource } from '../save/documentDraft';
import { asksForPayments } from '../save/save';
import { documentTotal } from './documentOverview';
import { freeLineWarnings } from './freeLineWarnings';
import { copiedDays } from './initialValues';
import { otherWarehouseWarning } from './otherWarehouseWarning';
import { fetchUncreditedReturns } from './transfers';
import { type BilledNoteLine, returnedConsignmentWarning, unbilledGoodsWarning } from './unbilledGoods';

/** A document that is about to be saved, with all that the rules of the question before a save need. */
export interface DocumentToConfirm extends DocumentContext {
  form: FormModel;
  /** The documents, or lines of documents, that it was created from. */
  sources: readonly DocumentSource[];
  /** The account's addresses to which the goods can be sent. [] if none are sent. */
  addresses: readonly AccountAddressRow[];
  /** Promotions that fit the lines and haven't been applied. */
  promotions: readonly Promotion[];
  /** All lines of the dispatch notes that it bills. Undefined if they couldn't be read. */
  billedNoteLines: Promise<readonly BilledNoteLine[] | undefined>;
  /** Its fiscal period, if that isn't the user's. */
  period?: number;
  /** The server has proposed to withhold income tax. */
  wasWithholdingOffered: boolean;
  /** The lines of sales or purchases that were selected for a return, as their list showed them. */
  returnedLines: readonly SoldLineRow[];
  /** Returns why a line can't be returned as it is: more than was sold. Undefined if it can. */
  findReturnProblem(line: AnyDocumentLine): string | undefined;
}

/** Returns a header field's value as the form shows it. Undefined if the form doesn't have that field. */
function shownValueOf({ form }: DocumentToConfirm, name: string): string | undefined {
  const field = form.shownFields.find(({ fieldname }) => valueName(fieldname) === name);
  return field && formatValue(field, form.values[name]);
}

/*
 * The rules. Each returns what the question before a save shows of the document, and undefined, false or [] if there is
 * nothing to say. After a warning the user can save all the same.
 */

/**
 * Returns the account's name in large letters; if none is chosen, a text that says so. Undefined for material slips,
 * which have none.
 */
function accountName(document: DocumentToConfirm): RuleAnswer {
  const { setup, session } = document;
  const { _key_scf_carikart: its } = session.document ?? ({} as Partial<AnyDocumentHeader>);
  const canHave = setup.type !== 'MAL' && shownValueOf(document, '_key_scf_carikart') !== undefined;
  return large(its?.unvan ?? its?.carikartkodu ?? (canHave && translate._(NO_ACCOUNT)));
}

/**
 * Returns a warning if an invoice or dispatch note for a sale takes its goods from another branch than the user's: an
 * order brings its own branch along. Not for a stored document whose branch wasn't changed.
 */
function otherBranchWarning(document: DocumentToConfirm): RuleAnswer {
  const { setup, session, app } = document;
  const field = branchField(setup);
  const own = app.userSettings().defaults.branch;
  const [before, its] = [session.documentAtOpen, session.document].map(one => keyTextOf(one?.[field]));
  const isSale = ['FAT', 'IRS'].includes(setup.type) && setup.subKind?.side === 'S';
  const isOther = isSale && hasKey(own) && hasKey(its) && !sameKey(own, its);
  return (
    isOther &&
    (isNewOrCopy(setup) || before !== its) &&
    warning(`${translate._('Şube')}: ${shownValueOf(document, field)}`)
  );
}

/** Returns between which of the company's warehouses the goods move: "Merkez → Şube". Undefined for other documents. */
function warehousesOfTransfer(document: DocumentToConfirm): RuleAnswer {
  const target = shownValueOf(document, '_key_sis_depo_dest');
  return large(target && `${shownValueOf(document, warehouseField(document.setup))} → ${target}`);
}

/**
 * Returns the document's total with VAT in its own currency, in large letters. Undefined if the user may not see it, or
 * it isn't known in time.
 */
function grandTotal(document: DocumentToConfirm): RuleAnswer {
  const sum = documentTotal(document);
  return large(sum && `${formatNumber(sum.net, 2)} ${sum.currency}`.trim(), 'Genel Toplam');
}

/**
 * Returns for the question before a save to which of the account's addresses the goods are sent; undefined if it has
 * only one. Reads the orders that the document was created from, and adds a warning for each that names another
 * address, or if there is no answer within 3 seconds.
 */
async function deliveryAddress({
  setup,
  session,
  app,
  addresses,
  sources,
}: DocumentToConfirm): Promise<RuleAnswer> {
  const { _key_scf_carikart_adresleri: address } = session.document!;
  if (addresses.length < 2) return undefined;
  const nameOf = (ref: unknown) => {
    const its = addresses.find(({ _key }) => sameKey(_key, keyTextOf(ref)));
    return its?.adresadi || its?.adres1 || '-';
  };
  const keys = sources.flatMap(({ type, row }) =>
    type === 'SIP' && type !== setup.type ? keyTextOf(row._key_scf_siparis ?? row) : [],
  );
  const query = listArguments({ filters: [listFilter('_key', 'IN', keys.join())] });
  const read =
    keys.length && (await app.callServer('scf_siparis_listele', query, { silent: true, ms: 3000 }));
  const orders = read ? rowsOf<OrderRow>(read) : [];
  return [
    `${translate._('Sevk Adresi')}: ${nameOf(address)}`,
    !orders && warning('Siparişlerin sevk adresi okunamadı, kontrol edin'),
    ...(orders ?? [])
      .filter(({ _key_scf_carikart_adresleri: its }) => hasRef(its) && !sameRef(its, address))
      .map(({ fisno, _key_scf_carikart_adresleri: its }) =>
        warning(`${fisno} ${translate._('siparişinin adresi farklı:')} ${nameOf(its)}`),
      ),
  ];
}

/**
 * Returns ", 1 038,72 TL" for an amount of the document or of a footer item, with its currency as in the form. "" if the user
 * may not see it, or it isn't up to date. `field`: table and field.
 */
function amountBehindComma({ setup, session }: DocumentToConfirm, field: string, record: Row): string {
  if (!session.areTotalsCurrent || !maySeeAmounts(setup)) return '';
  const amount = formatNumber(record[field.split('.')[1]!], 2);
  return `, ${amount} ${currencyInForm(field, record, session.document)}`.trimEnd();
}

/**
 * Returns rate and amount of the withheld income tax, the amount only if the user may see it. A rate of 0 is a warning
 * if tax should be withheld, as the seller would be paid all of it; else nothing is shown for it.
 */
function withheldTax(document: DocumentToConfirm): RuleAnswer {
  const { setup, session, wasWithholdingOffered } = document;
  const { stopajyuzde } = session.document!;
  if (!setup.subKind?.withholdsTax && !wasWithholdingOffered && toBigOrZero(stopajyuzde).eq(0))
    return undefined;
  const sum = amountBehindComma(document, 'scf_fatura.stopajtutari', session.document!);
  const text = `${translate._('Stopaj')}: %${formatNumber(stopajyuzde)}${sum}`;
  return toBigOrZero(stopajyuzde).eq(0) ? warning(text) : text;
}

/**
 * Returns a text for each discount and cost of the whole document. Discounts are warnings, as they also count for lines
 * that were added after them. So are costs without VAT: a button gives the cost the VAT rate of the lines, if that is
 * the same for all.
 */
function discountsAndCosts(document: DocumentToConfirm): RuleAnswer {
  const { setup, session } = document;
  const rates = new Set(session.lines.map(({ kdv }) => toBigOrZero(kdv).toFixed()));
  const [rate] = rates;
  return session.footers.map(item => {
    const isCharge = item.kalemturu === 'MSRF';
    const sum = amountBehindComma(document, 'scf_fatura_alti.tutar', item);
    const text = `${translate._(isCharge ? 'Masraf' : 'İndirim')}: ${translate._(footerTypeInWords(item) ?? '')}${sum}`;
    if (!isCharge) return warning(text);
    if (toBigOrZero(item.kdv).gt(0)) return `${text} + ${translate._('KDV')} %${formatNumber(item.kdv)}`;
    if (!rate || (rates.size === 1 && rate === '0')) return text;
    // If the lines have several rates, only the user knows the right one.
    const apply = () => setFooterVat(document, item, rate);
    const other =
      rates.size === 1 && mayChangeFooters(setup) ? { text: `KDV %${formatNumber(rate)}`, apply } : undefined;
    return warning(`${text}, ${translate._('KDV yok')}`, other);
  });
}

/**
 * Returns a warning if a discount fixes the total to an amount and something was added after it, or the document is a
 * copy: whatever is added is free then. A button removes the discount, if the user may change discounts.
 */
function fixedTotalWarning(document: DocumentToConfirm): RuleAnswer {
  const { setup, session } = document;
  const { footerActionMethod, changeFooterMethod, changeHeaderMethod } = session.protocol;
  const { steps } = session.editLogWithUnanswered;
  const item = session.footers.find(({ turu }) => ['TE', 'NE'].includes(turu));
  const typed = steps.findLastIndex(({ method }) =>
    [footerActionMethod, changeFooterMethod].includes(method),
  );
  const isLater = steps.slice(typed + 1).some(({ method, quiet }) => method !== changeHeaderMethod && !quiet);
  if (!item || !(isLater || (typed < 0 && setup.isCopy))) return undefined;
  const text = translate._('Toplam %s olarak sabit: sonra eklenenler ücretsiz kalır', {
    r: [maySeeAmounts(setup) ? formatNumber(item.oran, 2) : ''],
  });
  const apply = () => deleteFooter(document, item);
  return warning(text, mayChangeFooters(setup) ? { text: 'İndirimi Kaldır', apply } : undefined);
}

/**
 * Returns from which day's document a copy has its prices. Nothing if that is its own day, or the user may not see
 * amounts.
 */
function copiedPricesNotice({ setup, session }: DocumentToConfirm): RuleAnswer {
  const { tarih } = setup.openedRow;
  const isPriced = setup.kind.changePricesRights && setup.subKind?.side && maySeeAmounts(setup);
  const isOld = setup.isCopy && isPriced && tarih && tarih !== session.document!.tarih;
  return isOld && translate._('Fiyatlar %s tarihli belgeden kopyalandı', { r: [formatDay(tarih)] });
}

/**
 * Returns warnings that name the delivery dates and other agreed days that a copy has from its source: they were meant
 * for the earlier deal.
 */
function copiedDaysWarnings(document: DocumentToConfirm): RuleAnswer {
  const copied = copiedDays(document);
  return [...new Set(copied.map(({ title }) => title))].map(title => {
    const days = new Set(copied.flatMap(one => (one.title === title ? one.day : [])));
    const r = [translate._(title), [...days].sort().map(formatDay).join(', ')];
    return warning(translate._('%s önceki belgeden kopyalandı: %s', { r }));
  });
}

/**
 * Returns a warning if lines of a new order should have been delivered before its date, such as those of an offer that
 * was accepted late. A button lets the user pick another day for them, as lines from an offer are locked.
 */
function passedDeliveryWarning(document: DocumentToConfirm): RuleAnswer {
  const { setup, session, app } = document;
  if (setup.type !== 'SIP' || !isNewOrCopy(setup)) return undefined;
  const date = String(session.document!.tarih ?? '').slice(0, 10);
  const passed = [...session.linesById()].flatMap(([id, line]) => {
    const day = String(line.teslimattarihi ?? '').slice(0, 10);
    return formatDay(day) && day < date ? [{ id, day }] : [];
  });
  const days = [...new Set(passed.map(({ day }) => day))].sort();
  const apply = async () => {
    const day = await pickDay('Teslimat Tarihi');
    for (const { id } of day ? passed : []) {
      const change = () => session.changeLine(id, 'teslimattarihi', day);
      const outcome = await callWithRetry(document, change);
      showRefusal(app, outcome);
      if (outcome.state !== 'done') return;
    }
  };
  return (
    days.length > 0 &&
    warning(translate._('Teslimat Tarihi geçmiş: %s', { r: [days.map(formatDay).join(', ')] }), {
      text: 'Yeni Tarih',
      apply,
    })
  );
}

/**
 * Returns a warning for each last day of offers that the document is created from, if that is before the document's
 * date.
 */
function expiredOfferWarnings({ session, sources }: DocumentToConfirm): RuleAnswer {
  const date = String(session.document!.tarih ?? '').slice(0, 10);
  const lastDays = sources.map(
    ({ type, row }) => (type === 'TEK' && String(row.sontarih ?? '').slice(0, 10)) || '',
  );
  return [...new Set(lastDays)]
    .filter(lastDay => lastDay && lastDay < date)
    .map(lastDay => warning(translate._('Teklif %s tarihine kadar geçerliydi', { r: [formatDay(lastDay)] })));
}

/**
 * Returns a warning if the account has returned goods that no invoice has credited yet, with the number of such
 * dispatch notes and, if the user may see it, their amount. Reads them from the server; without an answer warns, too.
 * Not for stored documents and those that don't bill dispatch notes.
 */
async function uncreditedReturnsWarning(document: DocumentToConfirm): Promise<RuleAnswer> {
  const { setup, session } = document;
  if (!isNewOrCopy(setup) || !session.lines.some(line => hasRef(line._key_scf_irsaliye_kalemi)))
    return undefined;
  const notes = await fetchUncreditedReturns(document);
  if (!notes) return warning('İade irsaliyeleri okunamadı, kontrol edin');
  const currencies = [...new Set(notes.map(({ dovizturu }) => String(dovizturu ?? '')))];
  const sums = currencies.map(currency => {
    const sum = sumField(
      notes.filter(({ dovizturu }) => String(dovizturu ?? '') === currency),
      'net',
    );
    return `${formatNumber(sum.toFixed(), 2)} ${currency}`.trim();
  });
  const amounts = setup.hasRight(documentKinds.IRS.viewAmountsRight!) ? ` (${sums.join(', ')})` : '';
  return (
    notes.length > 0 && warning(`${translate._('Faturalanmamış iade irsaliyesi')}: ${notes.length}${amounts}`)
  );
}

/**
 * Returns a warning if discounts on the whole document have brought its total below 0: they were given for an order of
 * which only a part is here. A button removes the largest, if the user may change discounts.
 */
function negativeTotalWarning(document: DocumentToConfirm): RuleAnswer {
  const { setup, session } = document;
  const discounts = session.footers.filter(({ kalemturu }) => kalemturu !== 'MSRF');
  const [largest] = discounts.sort((a, b) => toBigOrZero(b.tutar).cmp(toBigOrZero(a.tutar)));
  if (!largest || !session.areTotalsCurrent || toBigOrZero(session.document!.net).gte(0)) return undefined;
  const apply = () => deleteFooter(document, largest);
  return warning(
    'İndirim kalemlerin tutarından fazla: toplam sıfırın altında',
    mayChangeFooters(setup) ? { text: 'İndirimi Kaldır', apply } : undefined,
  );
}

/**
 * Returns the name of the document's payment plan if the customer pays later. Undefined if he pays at once or there is
 * no plan: only then money gets into a cash box.
 */
function paidLaterPlan({ session }: DocumentToConfirm): string | undefined {
  const plan = session.document!._key_scf_odeme_plani || {};
  return isPaidLater(plan) ? plan.aciklama : undefined;
}

/**
 * Returns a warning if a new cash invoice or retail sale won't be booked into a cash box: its payment plan is for
 * later, or a retail sale has no account or plan.
 */
function notInCashBoxWarning(document: DocumentToConfirm): RuleAnswer {
  const { setup } = document;
  if (!isNewOrCopy(setup) || !(setup.subKind?.isRetail || setup.isCashInvoice)) return undefined;
  const plan = paidLaterPlan(document);
  if (plan) return warning(`${translate._('Kasaya işlenmez')}: ${plan}`);
  return (
    setup.subKind?.isRetail &&
    !asksForPayments(document) &&
    warning('Kasaya işlenmez: bunun için cari hesap ve ödeme planı seçilmeli')
  );
}

/**
 * Returns warnings about products on a cash invoice that lack serial numbers: a payment terminal takes the money before
 * the server could refuse them. Leaves out lines from dispatch notes.
 */
function missingSerialsOnCashInvoice({ setup, session }: DocumentToConfirm): RuleAnswer {
  return (
    setup.isCashInvoice &&
    missingSerialWarnings(session.lines.filter(line => !hasRef(line._key_scf_irsaliye_kalemi)))
  );
}

/**
 * Returns a warning for each line of a stored order whose quantity is below what was shipped of it: the order would
 * count as finished.
 */
const belowShippedWarnings = ({ setup, session }: DocumentToConfirm): RuleAnswer =>
  setup.type === 'SIP' &&
  !isNewOrCopy(setup) &&
  session.lines
    .filter(line => toBigOrZero(line.sevkedilenmiktar).gt(toBigOrZero(line.anamiktar)))
    .map(line =>
      warning(
        translate._('%s: siparişte %s kalacak, %s sevk edilmiş', {
          r: [lineName(line), formatNumber(line.anamiktar), formatNumber(line.sevkedilenmiktar)],
        }),
      ),
    );

/**
 * What the user reads in the question before a document is saved, in this order. Ordinary documents have no warnings.
 */
export const documentConfirmationRules: readonly ConfirmationRule<DocumentToConfirm>[] = [
  ({ title, session, period }) => describeKindAndDate(title, session.document?.tarih, period),
  accountName,
  document => otherBranchWarning(document) || otherWarehouseWarning(document),
  warehousesOfTransfer,
  warehousesOfReturn,
  grandTotal,
  copiedPricesNotice,
  copiedDaysWarnings,
  passedDeliveryWarning,
  expiredOfferWarnings,
  uncreditedReturnsWarning,
  unbilledGoodsWarning,
  returnedConsignmentWarning,
  orderPriceWarnings,
  deliveryAddress,
  fixedTotalWarning,
  negativeTotalWarning,
  discountsAndCosts,
  freeLineWarnings,
  withheldTax,
  notInCashBoxWarning,
  missingSerialsOnCashInvoice,
  absentSerialWarnings,
  ({ session }) => reducedLineWarnings(session),
  uncheckedLotWarnings,
  belowShippedWarnings,
  // Promotions can't be applied once the document is stored.
  ({ promotions }) =>
    promotions.map(({ aciklama }) => warning(`${translate._('Uygulanmayan promosyon')}: ${aciklama}`)),
  // The cash box can't be changed once the document is stored.
  document => {
    const box = document.setup.isCashInvoice && shownValueOf(document, '_key_scf_kasa');
    return box && `${translate._(paidLaterPlan(document) ? 'Nakit ödenirse kasa' : 'Kasa')}: ${box}`;
  },
  // Also for returns, of which more or less can have been scanned than was selected.
  warnOfDeliveryDifferences,
  ({ session, findReturnProblem }) => session.lines.map(line => warning(findReturnProblem(line))),
  document =>
    linesReturnedTwice(document).map(([, line]) =>
      warning(`${translate._('İki kez iade ediliyor olabilir')}: ${lineName(line)}`),
    ),
];
