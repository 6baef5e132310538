/*
 * Checks which navigation apps are offered on a system, how their links are written, and which
 * stored coordinates count as a position.
 */
import { navigationAppsFor, positionOf, routeUrl } from './navigationApps';

const shop = { _key: 9223365439785130001n, koordinat_latitude: '40.9905', koordinat_longitude: '29.02910' };
/**
 * More than six decimals, so the links show the rounding: 41.0082376 becomes 41.008238, while the
 * shop's "29.02910" keeps its last zero.
 */
const device = { latitude: 41.0082376, longitude: 28.9783589 };

test('each navigation app gets a link of its own kind from the device to the address', () => {
  expect(navigationAppsFor('ios').map(app => routeUrl(app, device, shop))).toEqual([
    'https://www.google.com/maps/dir/?api=1&origin=41.008238,28.978359&destination=40.9905,29.02910&travelmode=driving',
    'yandexmaps://build_route_on_map?lat_from=41.008238&lon_from=28.978359&lat_to=40.9905&lon_to=29.02910',
    'yandexnavi://build_route_on_map?lat_from=41.008238&lon_from=28.978359&lat_to=40.9905&lon_to=29.02910',
    'https://maps.apple.com/?saddr=41.008238,28.978359&daddr=40.9905,29.02910&dirflg=d',
  ]);
  // The Apple entry is bound to "ios", which leaves three of the four.
  expect(navigationAppsFor('android')).toHaveLength(3);
});

// One degree other than zero is enough for a position.
test.each([
  ['0.0', '0.0', false],
  ['', null, false],
  ['yok', undefined, false],
  ['0', '29.03', true],
])('latitude %s and longitude %s are a position: %s', (koordinat_latitude, koordinat_longitude, found) => {
  expect(Boolean(positionOf({ koordinat_latitude, koordinat_longitude }))).toBe(found);
});
