/*
 * Runs askAndReturnLine against a mounted DialogHost by pressing the texts a courier would press,
 * and reads the outcome from the calls that the test services record. Both cases enter 2 of 3; the
 * stored quantity's sign has to come back in what is sent, so -3 gives -2.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import type { RestaurantOrderLine, RestaurantOrderRow } from '@/core/records/restaurant';
import { createTestServices } from '@/framework/form/testing';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { Deliveries } from './deliveries';
import { askAndReturnLine } from './deliveryActions';

test.each([
  ['3', 2],
  ['-3', -2],
])(
  'of %s pides at the door no more go back than there are, and what was typed stays',
  async (miktar, back) => {
    const app = createTestServices();
    const line = {
      _key: 8,
      miktar,
      _key_scf_stokkart: { aciklama: 'Pide' },
    } as unknown as RestaurantOrderLine;
    await render(<DialogHost>{null}</DialogHost>);
    let returned!: Promise<void>;
    await act(async () => {
      // Stored without awaiting: it settles only after the dialog is answered, so awaiting it here
      // would hang.
      returned = askAndReturnLine(new Deliveries(app), { _key: 7 } as unknown as RestaurantOrderRow, line);
    });
    const press = (name: string) => fireEvent.press(screen.getAllByText(name).at(-1)!);
    const sent = () =>
      app.calls
        .filter(({ method }) => method === 'rst_satir_iade')
        .map(({ args }) => args.params.iptalmiktari);
    await press('2');
    await press('0');
    await press('Tamam');
    expect(sent()).toEqual([]);
    expect(screen.getByTestId('numarator')).toHaveTextContent('20');
    // Removes the last digit, so 20 becomes 2.
    await press('Sil');
    await press('Tamam');
    await act(() => returned);
    expect(sent()).toEqual([back]);
  },
);
