/*
 * Checks how variants are told apart, which fields of a row count as warehouse quantities, and
 * which unit the warehouse list's heading names. The functions get hand-made rows, and the second
 * test sets the shared `data.depoListMiktar` itself.
 */
import { data } from '@/core/data';
import { identityOfVariant, quantitiesByWarehouse } from './variantQuantities';
import { WarehouseStockLevelList } from './warehouseStockLevelList';

test('variants whose keys read the same in a row are two variants', () => {
  // Joined without a separator, both pairs would read 123; with the slash they begin 1/23 and
  // 12/3.
  const one = { _key_scf_stokkart_ozellik1: 1n, _key_scf_stokkart_ozellik2: 23n };
  const other = { _key_scf_stokkart_ozellik1: 12n, _key_scf_stokkart_ozellik2: 3n };
  expect(identityOfVariant(one)).not.toBe(identityOfVariant(other));
  expect(identityOfVariant({ ...one, _key_scf_stokkart_ozellik3: '' })).toBe(identityOfVariant(one));
});

test('half a kilo and what is missing are quantities, nothing is none', () => {
  data.depoListMiktar = [{ _key: 9223365439785136001n, depoadi: 'Ana Depo', subeadi: 'Merkez' }];
  // The total has no `$` and 7 holds zero, so both drop out; the key ending in 6002 isn't listed,
  // so its name is empty.
  const row = {
    toplammiktar: '1',
    miktar$9223365439785136001: '0.5000000000',
    miktar$9223365439785136002: '-2.0000000000',
    miktar$7: '0.0000000000',
  };
  expect(quantitiesByWarehouse(row)).toEqual([
    { key: '9223365439785136001', name: 'Merkez - Ana Depo', quantity: '0.5000000000' },
    { key: '9223365439785136002', name: '', quantity: '-2.0000000000' },
  ]);
});

test.each([
  ['a line of boxes', { birimadi: 'Adet' }],
  [
    'a box that was scanned',
    {
      _key_secilibirim: 71n,
      birimler: [
        [70n, 'Adet'],
        [71n, 'Koli'],
      ],
    },
  ],
])('what lies in the warehouses is said to be pieces beside %s', (_, units) => {
  // Called as a plain function, the heading returns its element, whose props can be compared
  // without rendering.
  const Heading = WarehouseStockLevelList.def.headers![0] as (props: object) => { props: object };
  const dataScreen = { aciklama: 'Kurşun Kalem', stokkartkodu: 'KRT-004', ...units };
  const { props } = Heading({ list: { screenParams: { parameters: { dataScreen } } } });
  expect(props).toEqual({ title: 'Kurşun Kalem', code: 'KRT-004 · Adet' });
});
