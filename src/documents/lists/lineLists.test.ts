/*
 * Checks what lists of lines derive from a single row: whether its document can only be viewed,
 * with which message, and how much of an order is left in the unit it was ordered in.
 */
import { recordAccess } from '@/framework/list/openRecord';
import { type ListDefinition, type RecordForm, type Row, rowWithTexts } from '@/framework/list/types';
import { OfferLineList, OrderLineList } from './lineLists';
import { OfferVariantList, OrderVariantList } from './variantLists';

// An offer whose onay is KABUL stays open for change in the list of lines, but not in the
// variants. There a linked key, not a status text, marks an ordered one.
test.each<[string, ListDefinition, Row, looks: boolean, message: string]>([
  ['an order', OrderLineList.functional.def, { onay: 'TEKLIF' }, false, ''],
  ['an accepted order', OrderLineList.functional.def, { onay: 'KABUL' }, true, ''],
  ['an accepted order in variants', OrderVariantList.def, { onay: 'KABUL' }, true, ''],
  ['an offer', OfferLineList.functional.def, { onay: 'KABUL', siparisbilgi: '' }, false, ''],
  ['an ordered offer', OfferLineList.functional.def, { siparisdurum: '+ Siparis Tamam.' }, true, 'scf00770'],
  [
    'an ordered offer in variants',
    OfferVariantList.def,
    { _key_scf_siparis_kalemi_bagli: 5n },
    true,
    'scf00770',
  ],
  ['an accepted offer in variants', OfferVariantList.def, { onay: 'KABUL' }, true, 'scf00770.1'],
])('by what its line says, %s', (_, { record }, row, looks, message) => {
  const { look, messages } = recordAccess(row, record as RecordForm, () => true);
  expect([look, messages.join()]).toEqual([looks, message]);
});

// The first case gives 60 × 10 / 120 = 5 cans. The second has no anamiktar to divide by, so the 60
// stays and the unit is emptied, although sipbirimi is filled.
test.each([
  ['cans of 12 litres', { miktar: '10', anamiktar: '120' }, '5', 'Teneke'],
  ['something whose unit isn’t known', { miktar: '10' }, '60', ''],
])('what is left of an order is shown in its own unit: %s', (_, ordered, left, unit) => {
  const row = { ...ordered, bekleyenmiktarhesaplanan: '60.000', sipbirimi: 'Teneke' };
  const { bekleyenmiktarhesaplanan, birim } = rowWithTexts(row, {}, OrderLineList.def.row);
  expect([String(Number(bekleyenmiktarhesaplanan)), birim]).toEqual([left, unit]);
});
