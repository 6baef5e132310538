/*
 * Runs stocktakes against a replaced `webservice.call`, which gives either fixed replies or those
 * of a demo company's server. Two tests render the whole screen and act as a user would, by
 * labels, fields and buttons. The last one needs no screen: it hands an `OpenStocktake` straight
 * to `pickAndCountProducts` and plays the product list itself.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import type { Observable } from '@/core/observable';
import { type CallOutcome, webservice } from '@/core/webservice';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { OpenStocktake } from './openStocktake';
import { pickAndCountProducts } from './ScanTab';
import { StocktakeScreen } from './stocktake';

test('the camera closes when the lines are shown', async () => {
  const record = { _key: 7n, fisno: 'SY1', durum: '1' as const };
  jest.spyOn(webservice, 'call').mockImplementation(
    async (method): Promise<any> => ({
      state: 'done',
      reply: { code: 200, result: method === 'scf_sayimfisi_getir' ? record : [] },
    }),
  );
  await render(<StocktakeScreen componentId="a" title="Sayım" mod="Modify" data={record} />);
  // The tabs appear only once the record is loaded, so finding this one also waits for that.
  const linesTab = await screen.findByLabelText('KALEMLER');
  await fireEvent.press(screen.getByLabelText('Kamerayla oku'));
  expect(screen.getByLabelText('Kamerayı kapat')).toBeTruthy();
  await fireEvent.press(linesTab);
  // The scan tab stays mounted out of sight behind the lines, so the camera goes only if the tab
  // reacts to `isHidden`.
  expect(screen.queryByLabelText('Kamerayı kapat')).toBeNull();
});

test('a number typed where a serial is due can be the next product’s, and isn’t a serial', async () => {
  const demo = createDemoCompany();
  Object.assign(data, await demo.fetchLoginData());
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) => demo.callServer(method, args) as CallOutcome<any>);
  const cards = demo.fetchResult('scf_stokkart_listele', { limit: 200 });
  // Both cards need a barcode to type, and an `ozelliksayisi` that is zero or no number: '0'
  // passes, '2' doesn't.
  const [device, other] = ['S', '-'].map(takip =>
    cards.find((card: any) => card.takip === takip && card.barkodu && !Number(card.ozelliksayisi)),
  );
  const record = demo.findRow('scf_sayimfisi', 'fisno', 'SY000002');
  await render(
    <DialogHost>
      <StocktakeScreen componentId="a" title="Sayım" mod="Modify" data={record as any} />
    </DialogHost>,
  );
  const enter = async (text: string, field: string) => {
    const input = await screen.findByTestId(`${field}-input`);
    await fireEvent.changeText(input, text);
    await fireEvent(input, 'submitEditing', {});
  };
  await enter(device.barkodu, 'barkod');
  await enter('5', 'seri');
  await fireEvent.press(await screen.findByRole('button', { name: '5 Sonraki kod' }));
  // Typed into the serial field, which is still waiting for a serial of the first product.
  await enter(other.barkodu, 'seri');
  const filters = [{ field: '_key_scf_sayimfisi', operator: '=', value: record._key }];
  // Counting goes on after the last key press, so this asks until the line is there. '5' and
  // '5.00' match, '50' doesn't.
  await waitFor(() => {
    const lines = demo.fetchResult('scf_sayimfisi_kalemi_listele', { filters, limit: 500 });
    expect(lines.find((line: any) => line.stokkodu === other.stokkartkodu)?.sayimmiktari).toMatch(/^5\b/);
  });
});

test('products that were counted aren’t kept to be counted again if their list still changes while it closes', async () => {
  const stocktake = new OpenStocktake({ _key: 7n });
  stocktake.record.set({ _key: 7n, fisno: 'SY1', durum: '1' } as any);
  jest.spyOn(stocktake, 'countPickedProducts').mockReturnValue(false);
  jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
  let selection: Observable<unknown[]> | undefined;
  // Plays the user who picks one product, and keeps the observable so that it can change after the
  // page has returned.
  jest.spyOn(navigation, 'openScreen').mockImplementation(async (_, props: any) => {
    selection = props.rows;
    selection!.set([{ _key: 1n }]);
    expect(stocktake.pickedProducts.get()).toEqual([{ _key: 1n }]);
    return selection!.get();
  });
  await pickAndCountProducts('a', stocktake);
  // A late change must not fill `pickedProducts` again: `continueLastVisit` reopens the product
  // list whenever it holds rows.
  selection!.set([{ _key: 1n }]);
  expect(stocktake.pickedProducts.get()).toEqual([]);
});
