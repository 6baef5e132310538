/*
 * Checks how typed numbers are normalised by `parseMobileNumber`, and which links
 * `getPhoneSmsMail` opens, with `Linking` mocked.
 */
import { Linking } from 'react-native';
import { infoPanel } from '@/core/infoPanel';
import { zxcommon } from '@/core/zxcommon';
import { parseMobileNumber } from './mobileNumber';

const ours = '+905321234567';
// Ten digits beginning with 5 must be left after the prefix, so landlines, missing or extra digits
// and added words give undefined. '+9505321234567' fails because only 90 may follow the plus.
test.each<[string, string | undefined]>([
  ['05321234567', ours],
  ['5321234567', ours],
  ['+905321234567', ours],
  ['905321234567', ours],
  ['0090 532 123 45 67', ours],
  ['0 (532) 123 45 67', ours],
  ['+90 (532) 123-45-67', ours],
  ['0532.123.45.67\u00a0', ours],
  ['0212 123 45 67', undefined],
  ['+49 151 23456789', undefined],
  ['+9505321234567', undefined],
  ['0532 123 45 6', undefined],
  ['0532 123 45 678', undefined],
  ['0532 123 45 67 dahili 5', undefined],
  ['', undefined],
])('%s', (typed, number) => expect(parseMobileNumber(typed)).toBe(number));

test('links to phone and mail contain only the number or address, and a device that can’t open them shows a message', async () => {
  // As Android answers for apps that it doesn't show.
  jest.spyOn(Linking, 'canOpenURL').mockResolvedValue(false);
  const open = jest.spyOn(Linking, 'openURL').mockResolvedValue(undefined);
  await zxcommon.getPhoneSmsMail('phone', '+90 (532) 123-45 67');
  expect(open).toHaveBeenCalledWith('tel:+905321234567');
  // With `?` and `=` encoded, the typed text can't add a bcc field to the mail.
  await zxcommon.getPhoneSmsMail('email', 'a@b.example?bcc=c@d.example');
  expect(open).toHaveBeenLastCalledWith('mailto:a@b.example%3Fbcc%3Dc@d.example');
  // `canOpenURL` answered false, yet no message appears: only a rejected `openURL` brings one.
  expect(infoPanel.msg).toBe('');
  open.mockRejectedValueOnce(new Error('no app'));
  await zxcommon.getPhoneSmsMail('phone', '0532');
  expect(infoPanel.msg).toBe('Cihaz arama yapmayı desteklemiyor.');
});
