import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { Observable } from '@/core/observable';
import { webservice } from '@/core/webservice';
import type { LotSelection } from '@/framework/list/rowSelection';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { CollectCodesScreen } from './CollectCodesScreen';

// Rows are only drawn where there is a screen to measure. As in the real list, each stays as it is while neither itself nor
// `extraData` has changed.
jest.mock('@/ui/page/VirtualList', () => {
  const { createElement, useMemo } = jest.requireActual('react');
  const ListRow = ({ item, extraData, renderItem }: any) =>
    useMemo(() => renderItem(item), [item, extraData]);
  return {
    VirtualList: ({ data, keyOf, ...rest }: any) =>
      data.map((item: any, index: number) =>
        createElement(ListRow, { ...rest, item, key: keyOf(item, index) }),
      ),
  };
});

/** Opens the screen for a line of 60, with these serials or lots collected. */
const open = (type: 'Seri' | 'Lot', ...numbers: string[]) =>
  openFor({ lacks: '60', unit: 'Adet', isLimited: true }, type, ...numbers);

async function openFor(lots: LotSelection, type: 'Seri' | 'Lot', ...numbers: string[]) {
  const line = { type: 'IRS', turu: '3', productKey: 7, warehouseKey: 1, lots } as const;
  const rows = new Observable(numbers.map(no => (type === 'Lot' ? { no } : { no, miktar: '1' })));
  await render(
    <DialogHost>
      <CollectCodesScreen componentId="a" title={`Toplu ${type}`} parameters={{ type, line }} rows={rows} />
    </DialogHost>,
  );
  return rows;
}

test('a lot shows how much it takes once the server has said how much the warehouse holds', async () => {
  const result = [{ numarasi: 'PEY-3', _key_kalemturu: 7, miktar: '40' }];
  jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'done', reply: { code: 200, result } } as any);
  await open('Lot', 'PEY-3');
  await screen.findByText('Kalan: 20 Adet');
  expect(screen.getByText('40 Adet')).toBeTruthy();
});

test('a lot that takes the rest shows what a number for another lot leaves of it', async () => {
  jest.spyOn(webservice, 'call').mockReturnValue(new Promise(() => {}));
  const rows = await open('Lot', 'PEY-3');
  expect(screen.getByText('60 Adet')).toBeTruthy();
  await act(async () => rows.set([{ no: 'PEY-4', miktar: '25' }, ...rows.get()]));
  expect(screen.getByText('35 Adet')).toBeTruthy();
});

test('a lot that takes the rest stays when another one gets a quantity', async () => {
  jest.spyOn(webservice, 'call').mockReturnValue(new Promise(() => {}));
  const rows = await open('Lot', 'PEY-4', 'PEY-3');
  await fireEvent.press(screen.getByText('PEY-4'));
  await fireEvent.press(await screen.findByText('Miktar'));
  await fireEvent.press(await screen.findByRole('button', { name: '3' }));
  await fireEvent.press(screen.getByRole('button', { name: 'Tamam' }));
  await waitFor(() => expect(rows.get()).toMatchObject([{ no: 'PEY-4', miktar: '3' }, { no: 'PEY-3' }]));
});

test('a serial shows the unit of its line', async () => {
  await open('Seri', 'BO-1');
  expect(screen.getByText('1 Adet')).toBeTruthy();
});

test('of a serial that was read twice "Sil" removes one', async () => {
  const rows = await open('Seri', 'BO-2', 'BO-1', 'BO-1');
  await fireEvent.press(screen.getAllByText('BO-1')[1]!);
  await fireEvent.press(await screen.findByText('Sil'));
  await waitFor(() => expect(rows.get().map(({ no }) => no)).toEqual(['BO-2', 'BO-1']));
});

test('"Kaydet" asks for no quantity before the server has said what the lots hold', async () => {
  jest.spyOn(webservice, 'call').mockReturnValue(new Promise(() => {}));
  const close = jest.spyOn(navigation, 'closeWithAnswer').mockReturnValue();
  await open('Lot', 'PEY-4', 'PEY-3');
  await fireEvent.press(screen.getByTestId('Kaydet'));
  await waitFor(() => expect(close).toHaveBeenCalled());
  expect(close.mock.lastCall![1]).toMatchObject({ rows: [{ no: 'PEY-3' }, { no: 'PEY-4' }] });
});

test('lots that are more than their line are only accepted after a question', async () => {
  jest.spyOn(webservice, 'call').mockReturnValue(new Promise(() => {}));
  const close = jest.spyOn(navigation, 'closeWithAnswer').mockReset().mockReturnValue();
  const rows = await open('Lot');
  const press = async (answer: string) => {
    await fireEvent.press(screen.getByTestId('Kaydet'));
    await screen.findByText(/10 Adet artacak/);
    await fireEvent.press(screen.getByRole('button', { name: answer }));
  };
  await act(async () => rows.set(['PEY-4', 'PEY-3'].map(no => ({ no, miktar: '35' }))));
  await press('Vazgeç');
  await waitFor(() => expect(screen.queryByText(/artacak/)).toBeNull());
  expect(close).not.toHaveBeenCalled();
  await press('Ekle');
  await waitFor(() => expect(close).toHaveBeenCalled());
});

test('where nobody has entered how much the line is, each lot needs a quantity, and no sum is asked about', async () => {
  const close = jest.spyOn(navigation, 'closeWithAnswer').mockReset().mockReturnValue();
  const rows = await openFor({ unit: 'Metrekare' }, 'Lot', 'MRM-2', 'MRM-1');
  const quantities = ['5.13', '4.68'];
  for (const at of [0, 1]) {
    await fireEvent.press(screen.getByTestId('Kaydet'));
    await waitFor(() => expect(infoPanel.msg).toBe(`MRM-${2 - at}: miktar girin.`));
    await act(async () => rows.set(rows.get().with(at, { ...rows.get()[at]!, miktar: quantities[at]! })));
  }
  expect(close).not.toHaveBeenCalled();
  await fireEvent.press(screen.getByTestId('Kaydet'));
  await waitFor(() => expect(close).toHaveBeenCalled());
  expect(screen.queryByText(/Kalan/)).toBeNull();
});

test('a number that was typed before the page was opened is that of the first code only', async () => {
  const rows = new Observable<{ no: string; miktar?: string }[]>([]);
  await render(
    <DialogHost>
      <CollectCodesScreen
        {...{ componentId: 'a', title: 'Toplu Barkod', hizliSay: true, parameters: { type: 'Barkod' }, rows }}
        firstQuantity="9"
      />
    </DialogHost>,
  );
  for (const code of ['K-100', 'K-200']) {
    const field = screen.getByTestId('toplu-input');
    await fireEvent.changeText(field, code);
    await fireEvent(field, 'submitEditing', {});
  }
  expect(rows.get()).toEqual([
    { no: 'K-200', miktar: '1' },
    { no: 'K-100', miktar: '9' },
  ]);
});
