import type { Point } from './location';

/**
 * Returns where the device is, once the user has given the browser permission. Undefined without permission, or if no
 * position is found within 15 seconds; the caller tells the user.
 */
export const locateDevice = (): Promise<Point | undefined> =>
  new Promise(resolve => {
    if (!navigator.geolocation) return resolve(undefined);
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ latitude: coords.latitude, longitude: coords.longitude }),
      () => resolve(undefined),
      { enableHighAccuracy: true, timeout: 15_000, maximumAge: 60_000 },
    );
  });
