/*
 * Tests which document an offer may become, when it is refused, and when its row is marked as
 * expired. The cases start from `given`, an offer that passes all checks, and change one or two
 * fields of it.
 */
import type { OfferRow } from '@/core/records/documents';
import { askUserWith } from '@/framework/form/testing';
import type { Row } from '@/framework/list/types';
import { askNewKind } from '@/framework/records/documentConversion';
import { hasExpiredInEarlierYear, offerToInvoice, offerToOrder } from './offerRules';

const given: Row = {
  turu: 1,
  onay: 'KABUL',
  siparisdurum: '- Siparis Yok.',
  faturadurum: '+ Bekleyen Miktarlar Var',
};
/**
 * The kind is text here and a number in `given`, because the rules must accept both.
 */
const received = { ...given, turu: '2' };

// The answer only matters for the invoice of a given offer: after "Vazgeç" the order is still "2".
// Kind 7 is in neither rule, so nothing comes of it.
test.each<[string, Row, answer: string | undefined, order: string | undefined, invoice: string | undefined]>([
  ['given, wholesale', given, 'T. Satış', '2', '3'],
  ['given, retail', given, 'P. Satış', '2', '2'],
  ['given, question left', given, undefined, '2', undefined],
  ['given, question refused', given, 'Vazgeç', '2', undefined],
  ['received', received, undefined, '1', '1'],
  ['of no known kind', { ...given, turu: 7 }, 'T. Satış', undefined, undefined],
])('an offer becomes an order or an invoice: %s', async (_, row, answer, order, invoice) => {
  const io = {
    askUser: askUserWith(async () => answer),
    showMessage: jest.fn(),
    userSettings: () => ({ par: () => undefined }) as any,
  };
  expect([await askNewKind(offerToOrder, row, io), await askNewKind(offerToInvoice, row, io)]).toEqual([
    order,
    invoice,
  ]);
});

// The first case breaks two conditions, but shows only the text about approval, since that is
// checked first.
test.each([
  [{ onay: 'ANALIZ', siparisdurum: '+ Siparis Tamam.' }, 'Sadece onaylanmış tekliflere işlem yapılabilir!'],
  [{ siparisdurum: '- Siparis Eksik.' }, 'Tamamı Sipariş Edilmiş!'],
  [{ faturadurum: '- Tamamı Faturalandırılmış' }, 'Tamamı faturalandırılmış!'],
])('an offer stays what it is: %j', async (state, text) => {
  const askUser = jest.fn(async () => undefined);
  const io = { askUser, showMessage: jest.fn(), userSettings: () => ({ par: () => undefined }) as any };
  expect(await askNewKind(offerToInvoice, { ...given, ...state } as Row, io)).toBeUndefined();
  expect(askUser).toHaveBeenCalledWith(expect.anything(), text, expect.anything(), 'Error');
  // One call means that the question about retail or wholesale doesn't follow the refusal.
  expect(askUser).toHaveBeenCalledTimes(1);
});

// Today is 1 June 2026, as months count from 0. An empty day becomes year 9999, and null becomes
// NaN, which is below no year: both stay unmarked.
test.each<[OfferRow['onay'], any, boolean]>([
  ['TEKLIF', '2025-12-31', true],
  ['TEKLIF', '2026-01-02', false],
  ['KABUL', '2025-12-31', false],
  ['ANALIZ', '', false],
  ['ANALIZ', null, false],
])('an offer in state %s until %s is marked: %s', (onay, sontarih, marked) =>
  expect(hasExpiredInEarlierYear({ onay, sontarih }, new Date(2026, 5, 1))).toBe(marked),
);
