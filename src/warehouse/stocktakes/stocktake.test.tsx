import { fireEvent, render, screen } from '@testing-library/react-native';
import { webservice } from '@/core/webservice';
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
  const linesTab = await screen.findByLabelText('KALEMLER');
  await fireEvent.press(screen.getByLabelText('Kamerayla oku'));
  expect(screen.getByLabelText('Kamerayı kapat')).toBeTruthy();
  await fireEvent.press(linesTab);
  expect(screen.queryByLabelText('Kamerayı kapat')).toBeNull();
});
