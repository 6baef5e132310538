import { type Row, sameKey } from '@/core/keys';
import { Big, divideOrZero, integerPart, toBigOrZero } from '@/core/numbers';
import { replaceTurkishCharacters } from '@/core/text';

const UNIT_CODES: Record<string, string> = {
  Adet: 'C62',
  Kilogram: 'KGM',
  Metre: 'MTR',
  Litre: 'LTR',
  Gram: 'GRM',
  'Metre Küp': 'MTQ',
};

/**
 * Returns the international code of a line's unit, 'C62' (a piece) for unknown ones. `unitOptions` holds the line's
 * units, and behind them the key of the selected one.
 */
function unitCodeOf(unitOptions: unknown): string {
  const list: any[] = Array.isArray(unitOptions) ? unitOptions : [];
  const chosen = list.at(-1);
  const name = list.findLast(pair => Array.isArray(pair) && sameKey(pair[0], chosen))?.[1];
  return UNIT_CODES[name] ?? 'C62';
}

const toNumber = (value: Big): number => Number(value.toFixed());

/**
 * Returns a document's line as the payment app wants it (`item`, with the price of one unit and of the whole line), and
 * the line's total. All amounts are in the main currency and with VAT.
 */
function describeItem(line: Row): { total: Big; item: object } {
  const vatFactor = line.kdvdurumu === 'H' ? toBigOrZero(line.kdv).div(100).plus(1) : undefined;
  const price = toBigOrZero(line.birimfiyati)
    .times(toBigOrZero(line.dovizkuru))
    .times(vatFactor ?? 1);
  const total = vatFactor ? price.times(toBigOrZero(line.miktar)) : toBigOrZero(line.tutari);
  return {
    total,
    item: {
      Name: line._key_kalemturu?.aciklama ?? '',
      IsGeneric: false,
      UnitCode: unitCodeOf(line._key_scf_kalem_birimleri),
      TaxGroupCode: `KDV${integerPart(line.kdv).toFixed()}`,
      ItemQuantity: toNumber(toBigOrZero(line.miktar)),
      UnitPriceAmount: toNumber(price),
      GrossPriceAmount: toNumber(total),
      TotalPriceAmount: toNumber(total),
    },
  };
}

/** Splits a name into first, middle and family name. */
function splitName(fullName: string): { FirstName: string; MiddleName: string; FamilyName: string } {
  const [first = '', ...rest] = fullName.split(' ');
  const middle = rest.length > 1 ? rest.shift()! : '';
  return { FirstName: first, MiddleName: middle, FamilyName: rest.join(' ').replaceAll(',', ' ') };
}

/** National id of customers whose name isn't recorded. */
const ANONYMOUS_ID = '11111111111';
/** Returns whether the document's customer has a name, or is an anonymous one. */
export const hasNamedCustomer = (document: Row): boolean =>
  String(document._key_scf_carikart?.tckimlikno ?? '') !== ANONYMOUS_ID;

/**
 * Returns the document's customer as the payment app wants it, with "" for what isn't recorded. `accountRecord` has to
 * have an address, of which the first is taken.
 */
function describeCustomer(document: Row, accountRecord: Row) {
  const account: Row = document._key_scf_carikart ?? {};
  const address: Row = accountRecord.m_adresler[0];
  const isCompany = account.carikayitturu === 'KRLS';
  return {
    CustomerType: isCompany ? 2 : 1,
    ...splitName(String(account.unvan ?? '')),
    CompanyName: account.unvan ?? '',
    ...(String(document.efaturasenaryosu) === '0' && {
      TaxOfficeCode: accountRecord._key_sis_vergidairesi?.vdkod ?? '',
    }),
    TaxNumber: (isCompany ? account.verginumarasi : account.tckimlikno) ?? '',
    Phone: address.ceptel ?? '',
    EMail: accountRecord.eposta ?? '',
    Country: address._key_sis_ulkeler?.ulkeadi ?? '',
    City: address._key_sis_sehirler?.sehiradi ?? '',
    District: address.ilce ?? '',
    Neighborhood: '',
    Address: address.adres1 ?? '',
  };
}

const CARD = 2;
const CASH = 1;
const MEAL_CARDS: Record<string, number> = { MULTINET: 4, METROPOL: 13 };

/**
 * Returns the payment app's code for a plan that is paid by card, in cash or by meal card. Undefined if the device
 * doesn't take such payments, 'refused' for a meal card that it doesn't know. Shows nothing.
 */
export function paymentTypeCode(plan: Row): number | 'refused' | undefined {
  const line: Row = plan.m_kalemler?.[0] ?? {};
  if (line.odemetipi === 'K') return CARD;
  if (line.odemetipi === 'N') return CASH;
  if (line.odemetipi !== 'G') return undefined;
  const name = String(line._key_scf_yemekceki_tanimi?.aciklama ?? '');
  return MEAL_CARDS[replaceTurkishCharacters(name.toLocaleUpperCase('tr'))] ?? 'refused';
}

/**
 * Returns the discount (`Type` 2) or surcharge (3), in percent, that makes the items' total that of the document: `{
 * Type: 2, Rate: 10 }` for 100 and 90. Undefined if they are equal to the cent.
 */
function priceCorrection(document: Row, itemTotal: Big): { Type: 2 | 3; Rate: number } | undefined {
  const net = toBigOrZero(document.net);
  // Also happens without a discount: some companies round their invoices to whole lira.
  if (itemTotal.round(2).eq(net.round(2))) return undefined;
  const rate = new Big(100).minus(divideOrZero(net.times(100), itemTotal));
  return rate.gt(0) ? { Type: 2, Rate: toNumber(rate) } : { Type: 3, Rate: toNumber(rate.times(-1)) };
}

export interface PlanPayment {
  plan: Row;
  amount: string;
}

/**
 * Returns the sale as the payment app wants it; sends nothing. Its total is that of the items; a discount or rounding
 * of the whole document follows as a percentage. Anonymous customers are left out, and all payment types if the device
 * can't take one of them.
 */
export function createSaleRequest(document: Row, accountRecord: Row, payments: readonly PlanPayment[]) {
  const items = (document.m_kalemler as Row[]).map(describeItem);
  const itemTotal = items.reduce<Big>((sum, { total }) => sum.plus(total), new Big(0));
  const correction = priceCorrection(document, itemTotal);
  const typeCodes = payments.map(({ plan }) => paymentTypeCode(plan));
  return {
    MainDocumentType: 1,
    RefererAppVersion: '1',
    RefererApp: 'NUV YAZILIM',
    GrossPrice: toNumber(itemTotal),
    TotalPrice: toNumber(itemTotal),
    SendPhoneNotification: false,
    SendEMailNotification: false,
    NotificationPhone: '',
    NotificationEmail: document._key_scf_carikart?.eposta ?? '',
    AddedSaleItems: items.map(({ item }) => item),
    ...(hasNamedCustomer(document) && { CustomerParty: describeCustomer(document, accountRecord) }),
    ...(correction && { PriceEffect: correction }),
    ...(typeCodes.every(one => typeof one === 'number') && {
      PaymentInformations: payments.map(({ amount }, at) => ({
        Mediator: typeCodes[at],
        Amount: Number(amount),
      })),
    }),
  };
}

/** What the payment app answers to a finished sale. Devices store it, so its fields keep their names. */
export interface SaleAnswer {
  TotalPrice: number | string;
  Id?: string;
  InvoiceNo: string;
  DocumentNo: string;
}

/**
 * Returns the payment app's answer as an object. Undefined if there is none, or it doesn't tell of a finished sale: the
 * customer may have paid all the same.
 */
export function parseSaleAnswer(text: string | undefined): SaleAnswer | undefined {
  try {
    const answer = JSON.parse(text ?? '');
    const [papers] = answer?.FinancialDocuments ?? [];
    if (answer?.TotalPrice === undefined || !papers) return undefined;
    const { InvoiceNo, DocumentNo } = papers;
    return { TotalPrice: answer.TotalPrice, Id: answer.Id, InvoiceNo, DocumentNo };
  } catch {
    return undefined;
  }
}
