/*
 * Presses the print button with mocked permissions and checks that the explanation and the way to
 * the device's settings appear. DialogHost is rendered around the screen because both show up in a
 * dialog.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { Linking, PermissionsAndroid, Platform } from 'react-native';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { BluetoothPrintScreen } from './BluetoothPrintScreen';

test('a user who has refused Bluetooth for good is told why nothing is printed, and can open the device’s settings', async () => {
  // From API level 31 on, Android asks for Bluetooth permissions at run time, and 34 lies above
  // that.
  jest.spyOn(Platform, 'Version', 'get').mockReturnValue(34 as never);
  jest.spyOn(PermissionsAndroid, 'request').mockResolvedValue('never_ask_again');
  const settings = jest.spyOn(Linking, 'openSettings').mockResolvedValue();
  await render(
    <DialogHost>
      <BluetoothPrintScreen componentId="x" text="" />
    </DialogHost>,
  );
  const press = (name: string) => act(() => fireEvent.press(screen.getByRole('button', { name })));
  await press('Yazdır');
  expect(screen.getByText(/erişmesine izin vermeniz gerekmektedir/)).toBeTruthy();
  await press('Ayarlar');
  expect(settings).toHaveBeenCalled();
});
