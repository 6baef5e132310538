/*
 * Turns the browser's two position callbacks into one promise that never rejects: a refusal or a
 * timeout gives undefined too.
 */
import type { Point } from './location';

export const locateDevice = (): Promise<Point | undefined> =>
  new Promise(resolve => {
    if (!navigator.geolocation) return resolve(undefined);
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ latitude: coords.latitude, longitude: coords.longitude }),
      () => resolve(undefined),
      { enableHighAccuracy: true, timeout: 15_000, maximumAge: 60_000 },
    );
  });
