import { fireEvent, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { type CallOutcome, type ServerCall, webservice } from '@/core/webservice';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { PriceCheckScreen } from './priceCheck';

test.each([
  ['has none', 'KRT-012', 'Fiyat yok'],
  ['has one', 'KRT-011', /\d,\d\d ₺$/],
])('the price check of goods says whether there is a price: one that %s', async (_, code, said) => {
  // A salesman who isn't told these prices in his documents.
  const { callServer, fetchLoginData, findRow } = createDemoCompany('satis', 2);
  Object.assign(data, await fetchLoginData());
  jest
    .spyOn(webservice, 'call')
    .mockImplementation((async (method, args) => callServer(method, args) as CallOutcome<any>) as ServerCall);
  const { barkodu } = findRow('scf_stokkart', 'stokkartkodu', code);
  await render(<PriceCheckScreen componentId="a" />);
  await fireEvent.changeText(screen.getByTestId('barkod-input'), barkodu);
  await fireEvent(screen.getByTestId('barkod-input'), 'submitEditing');
  expect((await screen.findAllByText(said)).length).toBeGreaterThan(0);
});
