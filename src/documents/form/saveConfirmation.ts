import { formatDay } from '@/core/days';
import { documentKinds } from '@/core/documentKinds';
import { hasKey, sameKey } from '@/core/keys';
import { formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import { linesReturnedTwice } from '@/documents/returns/returnLines';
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
import type { Row } from '@/framework/session/editingSession';
import { lineName } from '@/framework/session/lineInfo';
import { reducedLineWarnings, uncheckedLotWarnings } from '@/framework/session/lotQuantities';
import { missingSerialWarnings } from '@/framework/session/missingSerials';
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
import type { DocumentSource } from '../save/documentDraft';
import { asksForPayments } from '../save/save';
import { documentTotal } from './documentOverview';
import { freeLineWarnings } from './freeLineWarnings';
import { otherWarehouseWarning } from './otherWarehouseWarning';
import { fetchUncreditedReturns } from './transfers';

/** A document as it is asked about before its save. */
export interface DocumentToConfirm extends DocumentContext {
  form: FormModel;
  /** What it is made from. */
  sources: readonly DocumentSource[];
  /** Where the goods can go. */
  addresses: readonly Row[];
  /** Promotions that fit it and aren't given. */
  promotions: readonly Row[];
  period?: number;
  /** The server has offered the usual withholding. */
  wasWithholdingOffered: boolean;
  /** Why more of a line can't go back than was sold. */
  findReturnProblem(line: Row): string | undefined;
}

/** A field in words; undefined where the document hasn't got it. */
function shownValueOf({ form }: DocumentToConfirm, name: string): string | undefined {
  const field = form.shownFields.find(({ fieldname }) => valueName(fieldname) === name);
  return field && formatValue(field, form.values[name]);
}

/** Whose it is. What moves between the company's own warehouses needs no customer, though the form has the field. */
function accountName(document: DocumentToConfirm): RuleAnswer {
  const { setup, session } = document;
  const { _key_scf_carikart: its } = session.document ?? ({} as Row);
  const canHave = setup.type !== 'MAL' && shownValueOf(document, '_key_scf_carikart') !== undefined;
  return large(its?.unvan ?? its?.carikartkodu ?? (canHave && translate._(NO_ACCOUNT)));
}

/** An order brings the branch along that it names: what is sold at this till then leaves the stock of another. */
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

/** Between which of the company's own warehouses the goods move. */
function warehousesOfTransfer(document: DocumentToConfirm): RuleAnswer {
  const target = shownValueOf(document, '_key_sis_depo_dest');
  return large(target && `${shownValueOf(document, warehouseField(document.setup))} → ${target}`);
}

function grandTotal(document: DocumentToConfirm): RuleAnswer {
  const sum = documentTotal(document);
  return large(sum && `${formatNumber(sum.net, 2)} ${sum.currency}`.trim(), 'Genel Toplam');
}

/**
 * To which of its customer's addresses the goods go, where he has several, and whose order wanted them somewhere else: a
 * document has one address, and all orders of a builder look alike.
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
  const orders = read ? rowsOf<Row>(read) : [];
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

/** What a producer isn't paid, since it goes to the tax office. Only nothing is unusual: he would get all of it. */
function withheldTax({ setup, session, wasWithholdingOffered }: DocumentToConfirm): RuleAnswer {
  const { stopajyuzde, stopajtutari } = session.document!;
  if (!setup.subKind?.withholdsTax && !wasWithholdingOffered && toBigOrZero(stopajyuzde).eq(0))
    return undefined;
  const sum = session.areTotalsCurrent && maySeeAmounts(setup) ? `, ${formatNumber(stopajtutari, 2)}` : '';
  const text = `${translate._('Stopaj')}: %${formatNumber(stopajyuzde)}${sum}`;
  return toBigOrZero(stopajyuzde).eq(0) ? warning(text) : text;
}

/**
 * What was taken off the whole document, or comes on top: "make it 1 300" can hold for whatever comes in after it, and a charge has
 * only the VAT that somebody has typed. The server reckons them anew with the totals.
 */
function discountsAndCosts(document: DocumentToConfirm): RuleAnswer {
  const { setup, session } = document;
  const rates = new Set(session.lines.map(({ kdv }) => toBigOrZero(kdv).toFixed()));
  const [rate] = rates;
  return session.footers.map(item => {
    const isCharge = item.kalemturu === 'MSRF';
    const sum = session.areTotalsCurrent && maySeeAmounts(setup) ? `, ${formatNumber(item.tutar, 2)}` : '';
    const text = `${translate._(isCharge ? 'Masraf' : 'İndirim')}: ${translate._(footerTypeInWords(item) ?? '')}${sum}`;
    if (!isCharge) return warning(text);
    if (toBigOrZero(item.kdv).gt(0)) return `${text} + ${translate._('KDV')} %${formatNumber(item.kdv)}`;
    if (!rate || (rates.size === 1 && rate === '0')) return text;
    // With goods of several rates nobody but the user knows it.
    const apply = () => setFooterVat(document, item, rate);
    const other =
      rates.size === 1 && mayChangeFooters(setup) ? { text: `KDV %${formatNumber(rate)}`, apply } : undefined;
    return warning(`${text}, ${translate._('KDV yok')}`, other);
  });
}

/** Whatever has come in since somebody typed "make it 2 200" is given away, and so are the other goods of a copy. */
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

/** A copy has its source's prices: who sells by the day's would bill last week's. */
function copiedPricesNotice({ setup, session }: DocumentToConfirm): RuleAnswer {
  const { tarih } = setup.openedRow;
  const isPriced = setup.kind.changePricesRights && setup.subKind?.side && maySeeAmounts(setup);
  const isOld = setup.isCopy && isPriced && tarih && tarih !== session.document!.tarih;
  return isOld && translate._('Fiyatlar %s tarihli belgeden kopyalandı', { r: [formatDay(tarih)] });
}

/** Returns until when the offers held from which the document is made, if that day is over. */
function expiredOfferWarnings({ session, sources }: DocumentToConfirm): RuleAnswer {
  const date = String(session.document!.tarih ?? '').slice(0, 10);
  const lastDays = sources.map(
    ({ type, row }) => (type === 'TEK' && String(row.sontarih ?? '').slice(0, 10)) || '',
  );
  return [...new Set(lastDays)]
    .filter(lastDay => lastDay && lastDay < date)
    .map(lastDay => warning(translate._('Teklif %s tarihine kadar geçerliydi', { r: [formatDay(lastDay)] })));
}

/** Returns the return notes of the customer that wait to be credited, if the document bills dispatch notes. */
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
 * Warns of a discount that is more than the lines come to: it was given for a whole order, of which only a part is left.
 * What is taken off here can be given with the next part.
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

/** The plan by which its customer pays later: unless he pays now, none of it gets into a cash box. */
function paidLaterPlan({ session }: DocumentToConfirm): string | undefined {
  const plan: Row = session.document!._key_scf_odeme_plani || {};
  return isPaidLater(plan) ? plan.aciklama : undefined;
}

/** What is sold over the counter, or out of a cash box, is paid at once: the drawer would have more than the cash box. */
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

/** A payment device takes the money before the server has seen the invoice, and it may refuse goods without their numbers. */
function missingSerialsOnCashInvoice({ setup, session }: DocumentToConfirm): RuleAnswer {
  return (
    setup.isCashInvoice &&
    missingSerialWarnings(session.lines.filter(line => !hasRef(line._key_scf_irsaliye_kalemi)))
  );
}

/** Six of ten have left. Whoever types the two that are still wanted closes the order, and nobody sends them. */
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

/** What the question before a document's save says, in this order. An ordinary one has nothing unusual. */
export const documentConfirmationRules: readonly ConfirmationRule<DocumentToConfirm>[] = [
  ({ title, session, period }) => describeKindAndDate(title, session.document?.tarih, period),
  accountName,
  document => otherBranchWarning(document) || otherWarehouseWarning(document),
  warehousesOfTransfer,
  grandTotal,
  copiedPricesNotice,
  expiredOfferWarnings,
  uncreditedReturnsWarning,
  deliveryAddress,
  fixedTotalWarning,
  negativeTotalWarning,
  discountsAndCosts,
  freeLineWarnings,
  withheldTax,
  notInCashBoxWarning,
  missingSerialsOnCashInvoice,
  ({ session }) => reducedLineWarnings(session),
  ({ session }) => uncheckedLotWarnings(session),
  belowShippedWarnings,
  // They can't be given any more once it is stored.
  ({ promotions }) =>
    promotions.map(({ aciklama }) => warning(`${translate._('Uygulanmayan promosyon')}: ${aciklama}`)),
  // Once it is stored, another box can't be chosen any more.
  document => {
    const box = document.setup.isCashInvoice && shownValueOf(document, '_key_scf_kasa');
    return box && `${translate._(paidLaterPlan(document) ? 'Nakit ödenirse kasa' : 'Kasa')}: ${box}`;
  },
  // Also what was scanned after its sale was picked.
  warnOfDeliveryDifferences,
  ({ session, findReturnProblem }) => session.lines.map(line => warning(findReturnProblem(line))),
  document =>
    linesReturnedTwice(document).map(([, line]) =>
      warning(`${translate._('İki kez iade ediliyor olabilir')}: ${lineName(line)}`),
    ),
];
