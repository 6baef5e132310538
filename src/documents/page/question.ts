import { formatDay } from '@/core/days';
import { documentKinds } from '@/core/documentKinds';
import { hasKey, sameKey } from '@/core/keys';
import { formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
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
import type { DocumentContext } from '../documentRoad';
import {
  branchField,
  depotField,
  filter,
  hasRef,
  isUnsaved,
  mayChangeFooters,
  maySeeAmounts,
  refText,
  sameRef,
} from '../entry';
import { footerKind } from '../lines/footers';
import { deleteFooter, taxFooter } from '../lines/lineSteps';
import { backTwice } from '../returns/returns';
import type { Origin } from '../save/recovery';
import { isPaid } from '../save/save';
import { unlikeChecked } from '../scan/checking';
import { free } from './free';
import { totalOf } from './overview';
import { fetchUncreditedReturns } from './transfers';
import { otherWarehouse } from './warehouse';

/** A document as it is asked about before its save. */
export interface Asked extends DocumentContext {
  form: FormModel;
  /** What it is made from. */
  origins: readonly Origin[];
  /** Where the goods can go. */
  addresses: readonly Row[];
  /** Promotions that fit it and aren't given. */
  gifts: readonly Row[];
  period?: number;
  /** The server has offered the usual withholding. */
  isTaxOffered: boolean;
  /** Why more of a line can't go back than was sold. */
  refusalOf(line: Row): string | undefined;
}

/** A field in words; undefined where the document hasn't got it. */
function textOf({ form }: Asked, name: string): string | undefined {
  const field = form.shownFields.find(({ fieldname }) => valueName(fieldname) === name);
  return field && formatValue(field, form.values[name]);
}

/** Whose it is. What moves between the company's own warehouses needs no customer, though the form has the field. */
function account(document: Asked): RuleAnswer {
  const { of, session } = document;
  const { _key_scf_carikart: its } = session.document ?? ({} as Row);
  const canHave = of.type !== 'MAL' && textOf(document, '_key_scf_carikart') !== undefined;
  return large(its?.unvan ?? its?.carikartkodu ?? (canHave && translate._(NO_ACCOUNT)));
}

/** An order brings the branch along that it names: what is sold at this till then leaves the stock of another. */
function branch(document: Asked): RuleAnswer {
  const { of, session, app } = document;
  const field = branchField(of);
  const own = app.userSettings().defaults.branch;
  const [before, its] = [session.documentAtOpen, session.document].map(one => refText(one?.[field]));
  const isSale = ['FAT', 'IRS'].includes(of.type) && of.sub?.side === 'S';
  const isOther = isSale && hasKey(own) && hasKey(its) && !sameKey(own, its);
  return (
    isOther &&
    (isUnsaved(of) || before !== its) &&
    warning(`${translate._('Şube')}: ${textOf(document, field)}`)
  );
}

/** Between which of the company's own warehouses the goods move. */
function way(document: Asked): RuleAnswer {
  const target = textOf(document, '_key_sis_depo_dest');
  return large(target && `${textOf(document, depotField(document.of))} → ${target}`);
}

function total(document: Asked): RuleAnswer {
  const sum = totalOf(document);
  return large(sum && `${formatNumber(sum.net, 2)} ${sum.currency}`.trim(), 'Genel Toplam');
}

/**
 * To which of its customer's addresses the goods go, where he has several, and whose order wanted them somewhere else: a
 * document has one address, and all orders of a builder look alike.
 */
async function address({ of, session, app, addresses, origins }: Asked): Promise<RuleAnswer> {
  const { _key_scf_carikart_adresleri: address } = session.document!;
  if (addresses.length < 2) return undefined;
  const nameOf = (ref: unknown) => {
    const its = addresses.find(({ _key }) => sameKey(_key, refText(ref)));
    return its?.adresadi || its?.adres1 || '-';
  };
  const keys = origins.flatMap(({ type, row }) =>
    type === 'SIP' && type !== of.type ? refText(row._key_scf_siparis ?? row) : [],
  );
  const query = listArguments({ filters: [filter('_key', 'IN', keys.join())] });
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
function withholding({ of, session, isTaxOffered }: Asked): RuleAnswer {
  const { stopajyuzde, stopajtutari } = session.document!;
  if (!of.sub?.withholdsTax && !isTaxOffered && toBigOrZero(stopajyuzde).eq(0)) return undefined;
  const sum = session.areTotalsCurrent && maySeeAmounts(of) ? `, ${formatNumber(stopajtutari, 2)}` : '';
  const text = `${translate._('Stopaj')}: %${formatNumber(stopajyuzde)}${sum}`;
  return toBigOrZero(stopajyuzde).eq(0) ? warning(text) : text;
}

/**
 * What was taken off the whole document, or comes on top: "make it 1 300" can hold for whatever comes in after it, and a charge has
 * only the VAT that somebody has typed. The server reckons them anew with the totals.
 */
function footers(document: Asked): RuleAnswer {
  const { of, session } = document;
  const rates = new Set(session.lines.map(({ kdv }) => toBigOrZero(kdv).toFixed()));
  const [rate] = rates;
  return session.footers.map(item => {
    const isCharge = item.kalemturu === 'MSRF';
    const sum = session.areTotalsCurrent && maySeeAmounts(of) ? `, ${formatNumber(item.tutar, 2)}` : '';
    const text = `${translate._(isCharge ? 'Masraf' : 'İndirim')}: ${translate._(footerKind(item) ?? '')}${sum}`;
    if (!isCharge) return warning(text);
    if (toBigOrZero(item.kdv).gt(0)) return `${text} + ${translate._('KDV')} %${formatNumber(item.kdv)}`;
    if (!rate || (rates.size === 1 && rate === '0')) return text;
    // With goods of several rates nobody but the user knows it.
    const apply = () => taxFooter(document, item, rate);
    const other =
      rates.size === 1 && mayChangeFooters(of) ? { text: `KDV %${formatNumber(rate)}`, apply } : undefined;
    return warning(`${text}, ${translate._('KDV yok')}`, other);
  });
}

/** Whatever has come in since somebody typed "make it 2 200" is given away, and so are the other goods of a copy. */
function fixedTotal(document: Asked): RuleAnswer {
  const { of, session } = document;
  const { footerActionMethod, changeFooterMethod, changeHeaderMethod } = session.protocol;
  const { steps } = session.editLogWithUnanswered;
  const item = session.footers.find(({ turu }) => ['TE', 'NE'].includes(turu));
  const typed = steps.findLastIndex(({ method }) =>
    [footerActionMethod, changeFooterMethod].includes(method),
  );
  const isLater = steps.slice(typed + 1).some(({ method, quiet }) => method !== changeHeaderMethod && !quiet);
  if (!item || !(isLater || (typed < 0 && of.copy))) return undefined;
  const text = translate._('Toplam %s olarak sabit: sonra eklenenler ücretsiz kalır', {
    r: [maySeeAmounts(of) ? formatNumber(item.oran, 2) : ''],
  });
  const apply = () => deleteFooter(document, item);
  return warning(text, mayChangeFooters(of) ? { text: 'İndirimi Kaldır', apply } : undefined);
}

/** A copy has its source's prices: who sells by the day's would bill last week's. */
function oldPrices({ of, session }: Asked): RuleAnswer {
  const { tarih } = of.row;
  const isPriced = of.kind.changePricesRights && of.sub?.side && maySeeAmounts(of);
  const isOld = of.copy && isPriced && tarih && tarih !== session.document!.tarih;
  return isOld && translate._('Fiyatlar %s tarihli belgeden kopyalandı', { r: [formatDay(tarih)] });
}

/** Returns until when the offers held from which the document is made, if that day is over. */
function expiredOffers({ session, origins }: Asked): RuleAnswer {
  const date = String(session.document!.tarih ?? '').slice(0, 10);
  const lastDays = origins.map(
    ({ type, row }) => (type === 'TEK' && String(row.sontarih ?? '').slice(0, 10)) || '',
  );
  return [...new Set(lastDays)]
    .filter(lastDay => lastDay && lastDay < date)
    .map(lastDay => warning(translate._('Teklif %s tarihine kadar geçerliydi', { r: [formatDay(lastDay)] })));
}

/** Returns the return notes of the customer that wait to be credited, if the document bills dispatch notes. */
async function uncreditedReturns(document: Asked): Promise<RuleAnswer> {
  const { of, session } = document;
  if (!isUnsaved(of) || !session.lines.some(line => hasRef(line._key_scf_irsaliye_kalemi))) return undefined;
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
  const amounts = of.may(documentKinds.IRS.viewAmountsRight!) ? ` (${sums.join(', ')})` : '';
  return (
    notes.length > 0 && warning(`${translate._('Faturalanmamış iade irsaliyesi')}: ${notes.length}${amounts}`)
  );
}

/**
 * Warns of a discount that is more than the lines come to: it was given for a whole order, of which only a part is left.
 * What is taken off here can be given with the next part.
 */
function negativeTotal(document: Asked): RuleAnswer {
  const { of, session } = document;
  const discounts = session.footers.filter(({ kalemturu }) => kalemturu !== 'MSRF');
  const [largest] = discounts.sort((a, b) => toBigOrZero(b.tutar).cmp(toBigOrZero(a.tutar)));
  if (!largest || !session.areTotalsCurrent || toBigOrZero(session.document!.net).gte(0)) return undefined;
  const apply = () => deleteFooter(document, largest);
  return warning(
    'İndirim kalemlerin tutarından fazla: toplam sıfırın altında',
    mayChangeFooters(of) ? { text: 'İndirimi Kaldır', apply } : undefined,
  );
}

/** The plan by which its customer pays later: unless he pays now, none of it gets into a cash box. */
function owedBy({ session }: Asked): string | undefined {
  const plan: Row = session.document!._key_scf_odeme_plani || {};
  return isPaidLater(plan) ? plan.aciklama : undefined;
}

/** What is sold over the counter, or out of a cash box, is paid at once: the drawer would have more than the cash box. */
function unbooked(document: Asked): RuleAnswer {
  const { of } = document;
  if (!isUnsaved(of) || !(of.sub?.isRetail || of.cash)) return undefined;
  const plan = owedBy(document);
  if (plan) return warning(`${translate._('Kasaya işlenmez')}: ${plan}`);
  return (
    of.sub?.isRetail &&
    !isPaid(document) &&
    warning('Kasaya işlenmez: bunun için cari hesap ve ödeme planı seçilmeli')
  );
}

/** A payment device takes the money before the server has seen the invoice, and it may refuse goods without their numbers. */
function numbers({ of, session }: Asked): RuleAnswer {
  return (
    of.cash && missingSerialWarnings(session.lines.filter(line => !hasRef(line._key_scf_irsaliye_kalemi)))
  );
}

/** Six of ten have left. Whoever types the two that are still wanted closes the order, and nobody sends them. */
const cut = ({ of, session }: Asked): RuleAnswer =>
  of.type === 'SIP' &&
  !isUnsaved(of) &&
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
export const documentFacts: readonly ConfirmationRule<Asked>[] = [
  ({ title, session, period }) => describeKindAndDate(title, session.document?.tarih, period),
  account,
  document => branch(document) || otherWarehouse(document),
  way,
  total,
  oldPrices,
  expiredOffers,
  uncreditedReturns,
  address,
  fixedTotal,
  negativeTotal,
  footers,
  free,
  withholding,
  unbooked,
  numbers,
  ({ session }) => reducedLineWarnings(session),
  ({ session }) => uncheckedLotWarnings(session),
  cut,
  // They can't be given any more once it is stored.
  ({ gifts }) =>
    gifts.map(({ aciklama }) => warning(`${translate._('Uygulanmayan promosyon')}: ${aciklama}`)),
  // Once it is stored, another box can't be chosen any more.
  document => {
    const box = document.of.cash && textOf(document, '_key_scf_kasa');
    return box && `${translate._(owedBy(document) ? 'Nakit ödenirse kasa' : 'Kasa')}: ${box}`;
  },
  // Also what was scanned after its sale was picked.
  unlikeChecked,
  ({ session, refusalOf }) => session.lines.map(line => warning(refusalOf(line))),
  document =>
    backTwice(document).map(([, line]) =>
      warning(`${translate._('İki kez iade ediliyor olabilir')}: ${lineName(line)}`),
    ),
];
