import type { AccountCardAddress } from '@/core/records/accounts';
import type { Point } from '@/platform/location';

/** Where an address is: degrees as texts. Both are "0.0", "" or missing if nobody has entered them. */
export type AddressPosition = {
  [F in 'koordinat_latitude' | 'koordinat_longitude']?: AccountCardAddress[F] | null;
};

export const NO_DEVICE_POSITION =
  'Cihazın mevcut konum bilgisi alınamadı. İnternetinizi, konum bilginizi ve uygulama izinlerinizi kontrol ediniz. ';

const parseDegrees = (value: unknown): number => Number(value) || 0;

/**
 * Returns where an address is. Undefined if nobody has entered it. If only one of the degrees is missing, it counts as
 * 0.
 */
export function positionOf(address: AddressPosition): Point | undefined {
  const latitude = parseDegrees(address.koordinat_latitude);
  const longitude = parseDegrees(address.koordinat_longitude);
  return latitude || longitude ? { latitude, longitude } : undefined;
}

/** Rounds to 6 decimals, which are some ten centimetres: the server stores no more. */
export const roundDegrees = (degrees: number) => Number(degrees.toFixed(6));

type PositionTexts = [latitude: string, longitude: string];

interface NavigationApp {
  key: string;
  text: string;
  /** Returns the link that opens the app with the way between two positions. */
  createUrl(from: PositionTexts, to: PositionTexts): string;
}

/** Returns the `createUrl` for an app of Yandex. `scheme` is how links to the app begin, such as "yandexnavi". */
const yandexUrl = (scheme: string) => (from: PositionTexts, to: PositionTexts) =>
  `${scheme}://build_route_on_map?lat_from=${from[0]}&lon_from=${from[1]}&lat_to=${to[0]}&lon_to=${to[1]}`;

const APPS: (NavigationApp & { os?: string })[] = [
  {
    key: 'maps_google',
    text: 'Google Haritalar Uygulaması ile aç',
    createUrl: (from, to) =>
      `https://www.google.com/maps/dir/?api=1&origin=${from}&destination=${to}&travelmode=driving`,
  },
  { key: 'maps_yandexmaps', text: 'Yandex Haritalar Uygulaması ile aç', createUrl: yandexUrl('yandexmaps') },
  { key: 'maps_yandexnavi', text: 'Yandex Navigasyon Uygulaması ile aç', createUrl: yandexUrl('yandexnavi') },
  {
    key: 'maps_apple',
    text: 'Apple Haritalar Uygulaması ile aç',
    os: 'ios',
    createUrl: (from, to) => `https://maps.apple.com/?saddr=${from}&daddr=${to}&dirflg=d`,
  },
];

/** Returns the navigation apps that exist for "ios", "android" or "web". Whether they are installed isn't known. */
export const navigationAppsFor = (os: string): NavigationApp[] =>
  APPS.filter(app => !app.os || app.os === os);

/**
 * Returns the link that opens the app with the way from the device to an address. The address must have a position; its
 * degrees go out exactly as they are stored.
 */
export const routeUrl = (
  app: NavigationApp,
  from: Point,
  { koordinat_latitude, koordinat_longitude }: AddressPosition,
) =>
  app.createUrl(
    [from.latitude.toFixed(6), from.longitude.toFixed(6)],
    [encodeURIComponent(String(koordinat_latitude)), encodeURIComponent(String(koordinat_longitude))],
  );
