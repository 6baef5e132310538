import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { navigation } from '@/core/navigation';
import { registerScreens } from '@/core/screenRegistry';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import { initialChoices, type OrderPlace } from '@/restaurant/order/orderEntry';
import { tableLine, testRestaurantData, testTable } from '@/restaurant/shared/testing';
import type { TableInfo } from '@/restaurant/shared/types';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { finishLookups, UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import { TableInfoScreen } from './TableInfoScreen';

test.each([
  ['may list accounts', 'scf.scf1100.00', true],
  ['may list none', 'rst.rst1000.19', false],
])('a waiter who %s charges a table to one: %s', async (_, right, may) => {
  grantRights(key => key === right);
  const info = { kisisayisi: 1 } as TableInfo;
  await render(
    <TableInfoScreen
      componentId="1"
      title="Masa Bilgisi"
      restaurantData={testRestaurantData()}
      info={info}
    />,
  );
  expect(Boolean(screen.queryByLabelText('Kart No: Ara'))).toBe(may);
});

test('who has to count the guests of a new table is asked for them, though its information comes first', async () => {
  grantRights();
  const open = jest.spyOn(navigation, 'openScreen').mockResolvedValue(undefined);
  const restaurantData = testRestaurantData();
  restaurantData.parameters.needsGuestCount = true;
  const place = { restaurantData, hall: { _key: 1 }, kind: 'table', title: 'Masa 5' } as any;
  const info = { kisisayisi: 1 } as TableInfo;
  await render(<TableInfoScreen componentId="1" title="Masa Bilgisi" {...{ restaurantData, info, place }} />);
  await fireEvent.press(screen.getByRole('button', { name: 'Kaydet' }));
  await act(finishLookups);
  expect(initialChoices(open.mock.lastCall![1] as OrderPlace).guests).toBe('-');
});

test('a mistyped code that was taken away again leaves no complaint', async () => {
  grantRights();
  jest.spyOn(navigation, 'openScreen').mockResolvedValue(undefined);
  jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'done', reply: { code: 200, result: [] } });
  registerScreens({ Scf1100: async () => ({ draw: () => null, method: 'scf_carikart_listele' }) });
  const info = { kisisayisi: 1 } as TableInfo;
  await render(
    <TableInfoScreen
      componentId="1"
      title="Masa Bilgisi"
      restaurantData={testRestaurantData()}
      info={info}
    />,
  );
  const type = async (code: string) => {
    const field = screen.getByLabelText('Kart No');
    await fireEvent(field, 'focus');
    await fireEvent.changeText(field, code);
    await fireEvent(field, 'blur');
    await act(finishLookups);
  };
  await type('yokyok');
  await fireEvent.press(screen.getByRole('button', { name: 'Kaydet' }));
  expect(await screen.findByText(UNRESOLVED_CODE)).toBeTruthy();
  await type('');
  expect(screen.queryByText(UNRESOLVED_CODE)).toBeNull();
});

test.each([
  ['2', true],
  ['4', false],
])(
  'of three guests with a cover there are %s now: the waiter reads that it doesn’t get less, %s',
  async (guests, isSaid) => {
    grantRights();
    const result = [tableLine('Küver', 60, { kalemturu: 'K' })];
    jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'done', reply: { code: 200, result } });
    const table = testTable({ _key: 77, kisisayisi: 3 });
    const info = { kisisayisi: 3 } as TableInfo;
    await render(
      <DialogHost>
        <TableInfoScreen
          componentId="1"
          title="Masa Bilgisi"
          restaurantData={testRestaurantData()}
          info={info}
          table={table}
        />
      </DialogHost>,
    );
    await fireEvent.press(screen.getByRole('combobox', { name: 'Kişi Sayısı' }));
    await fireEvent.press(screen.getByRole('radio', { name: guests }));
    expect(!!screen.queryByText(/^Küver azalmaz/)).toBe(isSaid);
  },
);
