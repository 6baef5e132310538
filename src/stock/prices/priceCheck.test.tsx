/*
 * Drives the price check screen from a typed barcode to the text it shows, with the demo company
 * answering in place of the webservice. In the weighed case 012340 after the barcode reads as
 * 1,234 kg, and 1.234 × 334.80 = 413.1432 shows as 413,14.
 */
import { fireEvent, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { type CallOutcome, type ServerCall, webservice } from '@/core/webservice';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { PriceCheckScreen } from './priceCheck';

test.each([
  ['have no price', 'KRT-012', '', 'Fiyat yok'],
  ['have one', 'KRT-011', '', /\d,\d\d ₺$/],
  ['are 1,234 kg of figs, at 334,80 for a kilo', 'OZL-TERAZI', '012340', '1,234 Kilogram: 413,14 ₺'],
])('the price check says what goods cost that %s', async (_, code, weight, said) => {
  // A salesman who isn't told these prices in his documents.
  const { callServer, fetchLoginData, findRow } = createDemoCompany('satis', 2);
  Object.assign(data, await fetchLoginData());
  // The screen also asks for rates, a campaign and photos here, so one fixed reply wouldn't do.
  jest
    .spyOn(webservice, 'call')
    .mockImplementation((async (method, args) => callServer(method, args) as CallOutcome<any>) as ServerCall);
  const { barkodu } = findRow('scf_stokkart', 'stokkartkodu', code);
  await render(<PriceCheckScreen componentId="a" />);
  await fireEvent.changeText(screen.getByTestId('barkod-input'), barkodu + weight);
  await fireEvent(screen.getByTestId('barkod-input'), 'submitEditing');
  expect((await screen.findAllByText(said)).length).toBeGreaterThan(0);
});
