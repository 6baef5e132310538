/*
 * Corrects counted quantities on a rendered `StocktakeLineScreen`, once for the sizes of a product
 * and once for a single line. `webservice.call` plays the server, and the tests judge by what
 * reaches it, by the text given to `askUser` and by whether `navigation.pop` closes the page.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import type { Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { webservice } from '@/core/webservice';
import { askUser } from '@/ui/dialogs/dialogs';
import { type LineToCorrect, StocktakeLineScreen } from './stocktakeLine';

// Replaces only `askUser`. It returns undefined, so no choice is ever taken.
jest.mock('@/ui/dialogs/dialogs', () => ({
  ...jest.requireActual('@/ui/dialogs/dialogs'),
  askUser: jest.fn(),
}));

test('a size that a colleague has deleted meanwhile doesn’t keep the others from being stored', async () => {
  // Read anew at each call, so a later assignment changes what the server replies from then on.
  let there: Row[] = [
    { _key: 4, ozellikaciklamalari: 'L', miktar: '30' },
    { _key: 5, ozellikaciklamalari: 'S', miktar: '28' },
  ];
  const stored: Row[] = [];
  jest.spyOn(webservice, 'call').mockImplementation(async (method, { kart }: any = {}) => {
    if (method.endsWith('_guncelle')) stored.push(kart);
    return { state: 'done', reply: { code: 200, result: there } };
  });
  const pop = jest.spyOn(navigation, 'pop').mockReturnValue();
  const parameters = { stokkartkodu: 'T1', stokaciklama: 'Tişört', key: 1n, kalem: {} as LineToCorrect };
  await render(
    <StocktakeLineScreen
      componentId="a"
      mod="Modify"
      seriMod="varyant"
      title="Varyant"
      parameters={parameters}
      onCorrected={() => {}}
    />,
  );
  for (const size of ['L', 'S']) await fireEvent.press(await screen.findByLabelText(`${size}: Artır`));
  // Drops L only after the screen has shown it and its quantity went from 30 to 31.
  there = there.slice(1);
  await fireEvent.press(screen.getByTestId('Kaydet'));
  await waitFor(() => expect(askUser).toHaveBeenCalled());
  expect(jest.mocked(askUser).mock.lastCall![0].text).toContain('L (31,00)');
  await fireEvent.press(screen.getByTestId('Kaydet'));
  await waitFor(() => expect(pop).toHaveBeenCalled());
  // Two saves leave one entry: S went from 28 to 29 and is sent once, L never.
  expect(stored).toEqual([{ _key: '5', sayimmiktari: 29 }]);
});

test('who goes back while a counted quantity is on its way is asked: without an answer it may not be stored', async () => {
  // The storing call never settles, so the save stays under way until the test ends.
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(
      async (method): Promise<any> =>
        method.endsWith('_guncelle')
          ? new Promise(() => {})
          : { state: 'done', reply: { code: 200, result: [{ _key: 1, sayimmiktari: '161' }] } },
    );
  // `spyOn` returns a spy that is already in place, so calls from the test before are cleared;
  // they would break the last check.
  const pop = jest.spyOn(navigation, 'pop').mockClear().mockReturnValue();
  const kalem = {
    key: 1n,
    countKey: 3,
    stokkartKey: 4,
    sayimmiktari: '161',
    birimKey: 2,
    birimadi: 'AD',
  };
  const parameters = { stokkartkodu: 'K7', stokaciklama: 'Klasör', key: 1n, kalem };
  await render(
    <StocktakeLineScreen
      componentId="a"
      mod="Modify"
      seriMod="barkod"
      title="Kalem"
      parameters={parameters}
      onCorrected={() => {}}
    />,
  );
  await fireEvent.press(screen.getByLabelText('Miktar: Azalt'));
  await fireEvent.press(screen.getByTestId('Kaydet'));
  // Makes sure that the save has begun before the user goes back.
  await screen.findByText('Kaydediliyor ...');
  await fireEvent.press(screen.getByLabelText('Geri'));
  await waitFor(() => expect(jest.mocked(askUser).mock.lastCall![0].text).toContain('Kayıt sürüyor'));
  expect(pop).not.toHaveBeenCalled();
});
