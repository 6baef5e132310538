/*
 * Checks the path of `confirmDemo` on which the request fails: an address is entered, the warning
 * appears, and after it is closed the answer is false.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { appinfo } from '@/core/appinfo';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { confirmDemo } from './confirmDemo';

const press = (name: string) => fireEvent.press(screen.getByRole('button', { name }));

test('who can’t be added to the mailing list is told why the demo company doesn’t open', async () => {
  jest.replaceProperty(appinfo, 'mailingListUrl', 'https://list.example');
  jest.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Network request failed'));
  await render(<DialogHost>{null}</DialogHost>);
  let answer!: Promise<boolean>;
  await act(async () => {
    // Only kept here, not awaited: the promise settles after the dialogs are answered, which
    // happens further down.
    answer = confirmDemo();
  });
  await fireEvent.changeText(screen.getByLabelText(/E-posta adresinizi/), 'ayse@firma.example');
  await press('Giriş');
  expect(await screen.findByText('İnternet bağlantınızı kontrol edin.')).toBeTruthy();
  await press('Tamam');
  expect(await answer).toBe(false);
});
