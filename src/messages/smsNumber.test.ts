/*
 * Checks how written, typed and chosen numbers become the digits that an SMS is sent to.
 */
import { formatSmsNumber, formatTypedNumber, numberOfRecipient } from './smsNumber';

test.each([
  ['0532 123 45 67', '905321234567'],
  ['532 123 45 67', '905321234567'],
  ['+90 (532) 123-4567', '905321234567'],
  ['00905321234567', '905321234567'],
  ['+49 170 1234567', '491701234567'],
  ['0049 170 1234567', '491701234567'],
  [undefined, '90'],
])('the number %s is sent as %s', (written, sent) => expect(formatSmsNumber(written)).toBe(sent));

// Typed digits carry no plus sign, so length and beginning decide: "3546123456" has ten digits but
// doesn't begin with 5, and stays. "9005321234567" loses the zero after 90.
test.each([
  ['0532 123 45 67', '905321234567'],
  ['9005321234567', '905321234567'],
  ['5321234567', '905321234567'],
  ['4917012345678', '4917012345678'],
  ['00491701234567', '00491701234567'],
  ['3546123456', '3546123456'],
  ['00905321234567', '905321234567'],
])('%s, typed by hand, goes to %s', (typed, sent) => expect(formatTypedNumber(typed)).toBe(sent));

test('an SMS goes to the customer or the technician, or else to the number that was given', () => {
  const both = { cepTelNo: '0500 1', cepTelMusteri: '0500 2', cepTelTeknisyen: '0500 3' };
  expect(numberOfRecipient({ ...both, kime: 'M' })).toBe('905002');
  expect(numberOfRecipient({ ...both, kime: 'T' })).toBe('905003');
  // An empty customer number counts as missing, so `cepTelNo` is used: "0500 1" gives "905001".
  expect(numberOfRecipient({ ...both, kime: 'M', cepTelMusteri: '' })).toBe('905001');
});
