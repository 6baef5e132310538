/*
 * Tests the price dialog against a demo company that answers the server calls. `openStockInfo`
 * adds a product to a new invoice and renders the dialog with a fake `edit`, whose `change`
 * records what the fields would send. The tests type as a user does: focus, text, then blur.
 */
import { fireEvent, render, screen } from '@testing-library/react-native';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { OpenDocument } from '../form/openDocument';
import { ProductInfoDialog } from './ProductInfoDialog';

/** Opens the price page of a line that has just been scanned into a new invoice. */
async function openStockInfo() {
  const demo = createDemoCompany();
  grantRights();
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => demo.callServer(method, args));
  // Rights and the fake server are in place before the document is made, as loading it and adding
  // the line depend on them.
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const document = new OpenDocument({ componentId: 'a', mod: 'New', parameters }, () => ({}));
  await document.load();
  const { _key } = demo.findRow('scf_stokkart', 'takip', '');
  await document.session.addLines([{ kalem_turu: 'MLZM', key: _key, miktar: '1' }]);
  // The changes stop at this mock, so the line in the session keeps its values while the tests
  // read the calls.
  const change = jest.fn(async () => ({ state: 'unknown' }));
  const [id] = document.session.state.lineIds as [number];
  await render(<ProductInfoDialog document={document} id={id} edit={{ change } as any} close={() => {}} />);
  return change;
}

test('a screw for 0,0375 can be priced as it is scanned', async () => {
  const change = await openStockInfo();
  const price = screen.getByLabelText('Birim Fiyatı');
  await fireEvent(price, 'focus');
  await fireEvent.changeText(price, '0,0375');
  await fireEvent(price, 'blur');
  // The comma typed by the user is sent as a point, and all four decimals survive; rounding to two
  // would give 0.04.
  expect(change).toHaveBeenCalledWith('birimfiyati', '0.0375');
});

test('"5+3" typed as the first discount also sets the second one', async () => {
  const change = await openStockInfo();
  const discount = screen.getByLabelText('İndirim 1 %');
  await fireEvent(discount, 'focus');
  // A text event carries the whole text so far, not the new character, so the three steps imitate
  // typing "5+3".
  for (const text of ['5', '5+', '5+3']) await fireEvent.changeText(discount, text);
  await fireEvent(discount, 'blur');
  // Order and additional calls don't matter here, just that 5 reaches the first discount and 3 the
  // second.
  expect(change.mock.calls).toEqual(
    expect.arrayContaining([
      ['indirim1', '5'],
      ['indirim2', '3'],
    ]),
  );
});
