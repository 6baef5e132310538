import { type Row, sameKey } from '@/core/keys';
import { Big, divideOrZero, integerPart, toBigOrZero } from '@/core/numbers';
import { replaceTurkishCharacters } from '@/core/text';

const UNITS: Record<string, string> = {
  Adet: 'C62',
  Kilogram: 'KGM',
  Metre: 'MTR',
  Litre: 'LTR',
  Gram: 'GRM',
  'Metre Küp': 'MTQ',
};

/** The unit's list ends with the key of the one that was chosen. */
function unitCode(units: unknown): string {
  const list: any[] = Array.isArray(units) ? units : [];
  const chosen = list.at(-1);
  const name = list.findLast(pair => Array.isArray(pair) && sameKey(pair[0], chosen))?.[1];
  return UNITS[name] ?? 'C62';
}

const number = (value: Big): number => Number(value.toFixed());

function itemOf(line: Row) {
  const plus = line.kdvdurumu === 'H' ? toBigOrZero(line.kdv).div(100).plus(1) : undefined;
  const price = toBigOrZero(line.birimfiyati)
    .times(toBigOrZero(line.dovizkuru))
    .times(plus ?? 1);
  const total = plus ? price.times(toBigOrZero(line.miktar)) : toBigOrZero(line.tutari);
  return {
    total,
    item: {
      Name: line._key_kalemturu?.aciklama ?? '',
      IsGeneric: false,
      UnitCode: unitCode(line._key_scf_kalem_birimleri),
      TaxGroupCode: `KDV${integerPart(line.kdv).toFixed()}`,
      ItemQuantity: number(toBigOrZero(line.miktar)),
      UnitPriceAmount: number(price),
      GrossPriceAmount: number(total),
      TotalPriceAmount: number(total),
    },
  };
}

/** "Ayşe Nur Kuzgun Demir": first, middle and family name. */
function namesOf(title: string) {
  const [first = '', ...rest] = title.split(' ');
  const middle = rest.length > 1 ? rest.shift()! : '';
  return { FirstName: first, MiddleName: middle, FamilyName: rest.join(' ').replaceAll(',', ' ') };
}

/** Customers without a name of their own. */
const ANYBODY = '11111111111';
export const isNamed = (document: Row): boolean =>
  String(document._key_scf_carikart?.tckimlikno ?? '') !== ANYBODY;

function customerOf(document: Row, record: Row) {
  const account: Row = document._key_scf_carikart ?? {};
  const address: Row = record.m_adresler[0];
  const isCompany = account.carikayitturu === 'KRLS';
  return {
    CustomerType: isCompany ? 2 : 1,
    ...namesOf(String(account.unvan ?? '')),
    CompanyName: account.unvan ?? '',
    ...(String(document.efaturasenaryosu) === '0' && {
      TaxOfficeCode: record._key_sis_vergidairesi?.vdkod ?? '',
    }),
    TaxNumber: (isCompany ? account.verginumarasi : account.tckimlikno) ?? '',
    Phone: address.ceptel ?? '',
    EMail: record.eposta ?? '',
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

/** How the device takes a plan's money: undefined where it can't, 'refused' for a meal card that it doesn't know. */
export function mediatorOf(plan: Row): number | 'refused' | undefined {
  const line: Row = plan.m_kalemler?.[0] ?? {};
  if (line.odemetipi === 'K') return CARD;
  if (line.odemetipi === 'N') return CASH;
  if (line.odemetipi !== 'G') return undefined;
  const name = String(line._key_scf_yemekceki_tanimi?.aciklama ?? '');
  return MEAL_CARDS[replaceTurkishCharacters(name.toLocaleUpperCase('tr'))] ?? 'refused';
}

/** What the device gives back or takes on top, so that its total is that of the document, whoever takes which part of it. */
function effectOf(document: Row, gross: Big) {
  const net = toBigOrZero(document.net);
  // Without a discount there can be one all the same: some companies round their invoices to whole lira.
  if (gross.round(2).eq(net.round(2))) return undefined;
  const rate = new Big(100).minus(divideOrZero(net.times(100), gross));
  return rate.gt(0) ? { Type: 2, Rate: number(rate) } : { Type: 3, Rate: number(rate.times(-1)) };
}

export interface PlanPayment {
  plan: Row;
  amount: string;
}

/** The sale as the payment app wants it. Its keys have an order. */
export function saleMessage(document: Row, record: Row, payments: readonly PlanPayment[]) {
  const items = (document.m_kalemler as Row[]).map(itemOf);
  const gross = items.reduce<Big>((sum, { total }) => sum.plus(total), new Big(0));
  const effect = effectOf(document, gross);
  const mediators = payments.map(({ plan }) => mediatorOf(plan));
  return {
    MainDocumentType: 1,
    RefererAppVersion: '1',
    RefererApp: 'NUV YAZILIM',
    GrossPrice: number(gross),
    TotalPrice: number(gross),
    SendPhoneNotification: false,
    SendEMailNotification: false,
    NotificationPhone: '',
    NotificationEmail: document._key_scf_carikart?.eposta ?? '',
    AddedSaleItems: items.map(({ item }) => item),
    ...(isNamed(document) && { CustomerParty: customerOf(document, record) }),
    ...(effect && { PriceEffect: effect }),
    ...(mediators.every(one => typeof one === 'number') && {
      PaymentInformations: payments.map(({ amount }, at) => ({
        Mediator: mediators[at],
        Amount: Number(amount),
      })),
    }),
  };
}

/** What the payment app answers. */
export interface SaleAnswer {
  TotalPrice: number | string;
  Id?: string;
  InvoiceNo: string;
  DocumentNo: string;
}

/** Undefined when the text says nothing of a finished sale. */
export function readAnswer(text: string | undefined): SaleAnswer | undefined {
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
