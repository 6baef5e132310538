/*
 * Renders DeliveryCard with one order and looks for the payment text, which depends on whether the
 * courier is back and which amounts the server gave.
 */
import { render, screen } from '@testing-library/react-native';
import type { RestaurantOrderRow } from '@/core/records/restaurant';
import '@/restaurant/shared/testing';
import { DeliveryCard } from './DeliveryCard';

test.each([
  ['on his way', false, {}, 'Nakit'],
  ['back, paid in both', true, {}, 'Nakit 405,00 TL, Nakit Dışı 600,00 TL'],
  ['back, paid by card', true, { nakitodenen: '0.00' }, 'Nakit Dışı 1 005,00 TL'],
  ['back, of a server that doesn’t say', true, { nakitodenen: undefined }, 'Nakit'],
])('a courier who is %s reads how his order is paid', async (_, isFinished, more, text) => {
  // `more` is spread last, so `nakitodenen: undefined` really removes the 405 and the card falls
  // back to the expected payment. With the 405 kept, 1005 − 405 leaves 600 for the other part.
  const order = {
    fisno: 'RST1',
    durum: isFinished ? 'K' : 'A',
    beklenenodemesekli: 'Nakit',
    nakitodenen: '405.0000000000',
    tumsiparistutari: '1005.00',
    ...more,
  } as unknown as RestaurantOrderRow;
  await render(<DeliveryCard order={order} isFinished={isFinished} onPress={jest.fn()} />);
  expect(screen.getByText(text.replace(/ (?=\d{3})/g, '\u00a0'))).toBeTruthy();
});
