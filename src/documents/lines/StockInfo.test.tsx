/*
 * Checks that the price field of a freshly added line accepts four decimals. The demo company
 * answers the server calls, while a fake `edit` catches what the field would send.
 */
import { fireEvent, render, screen } from '@testing-library/react-native';
import { webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { company } from '../../../demo-server/testing.ts';
import { OpenDocument } from '../page/openDocument';
import { StockInfo } from './StockInfo';

test('a screw for 0,0375 can be priced as it is scanned', async () => {
  const there = company();
  // Grants whatever right is asked for; without the right to see amounts the price field might not
  // be there to find.
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => there.send(method, args));
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const document = new OpenDocument({ componentId: 'a', mod: 'New', parameters }, () => ({}));
  await document.load();
  const { _key } = there.find('scf_stokkart', 'takip', '');
  await document.session.addLines([{ kalem_turu: 'MLZM', key: _key, miktar: '1' }]);
  const change = jest.fn(async () => ({ state: 'unknown' }));
  const [id] = document.session.state.lineIds as [number];
  await render(<StockInfo document={document} id={id} edit={{ change } as any} close={() => {}} />);
  const price = screen.getByLabelText('Birim Fiyatı');
  await fireEvent(price, 'focus');
  await fireEvent.changeText(price, '0,0375');
  await fireEvent(price, 'blur');
  // The value is sent on blur, with a point for the typed comma and nothing rounded off.
  expect(change).toHaveBeenCalledWith('birimfiyati', '0.0375');
});
