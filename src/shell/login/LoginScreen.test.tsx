/*
 * Types member codes into the rendered login form and checks when the warning about an unencrypted
 * password appears.
 */
import { fireEvent, render, screen } from '@testing-library/react-native';
import { LoginScreen } from './LoginScreen';

test('who types a public IP address reads that his password isn’t encrypted', async () => {
  await render(<LoginScreen />);
  const type = (code: string) => fireEvent.changeText(screen.getByLabelText('Üye Kodu'), code);
  // This one lies in a private network range, so no warning is due.
  await type('192.168.1.20');
  expect(screen.queryByText(/şifreli değil/)).toBeNull();
  await type('85.105.20.7');
  expect(screen.getByText(/şifreli değil/)).toBeTruthy();
});
