/*
 * Checks what a scanned code yields in the product list: the card's key, the unit and, for a label
 * from the scales, the weight. Calls to the web service are answered by a demo company.
 */
import { webservice } from '@/core/webservice';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { ProductList } from './productList';

test.each([
  ['a box is picked as a box', '2100042000049', 'KRT-004', { selectedBirim: 'Koli' }],
  [
    'a bag from the scales with its weight',
    '2700042015006',
    'OZL-TERAZI',
    { selectedBirim: 'Kilogram', selectedMiktar: '1.5' },
  ],
])('found by its code, %s', async (_, code, stock, picked) => {
  const demo = createDemoCompany();
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => demo.callServer(method, args));
  const { _key, birim_listesi } = demo.findRow('scf_stokkart', 'stokkartkodu', stock);
  const { selectedBirim, ...more } = (await ProductList.def.scan!.fetchQuantity!(code))!;
  // The scan returns the unit's key, so its name is looked up in the card's pairs of key and name.
  const [, name] = birim_listesi.find(([key]: [unknown]) => key === selectedBirim);
  expect({ ...more, selectedBirim: name }).toEqual({ _key, ...picked });
});
