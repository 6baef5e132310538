import * as Location from 'expo-location';

export interface Point {
  latitude: number;
  longitude: number;
}

const TIMEOUT_MS = 15_000;

/**
 * Returns where the device is, asking the user for permission if needed. Undefined without permission, or if no
 * position is found within 15 seconds and none is known from the last minute; the caller tells the user.
 */
export async function locateDevice(): Promise<Point | undefined> {
  try {
    if (!(await Location.requestForegroundPermissionsAsync()).granted) return undefined;
    const position = await Promise.race([
      Location.getCurrentPositionAsync({ accuracy: Location.Accuracy.High }),
      new Promise<null>(resolve => setTimeout(resolve, TIMEOUT_MS, null)),
    ]);
    const coords = (position ?? (await Location.getLastKnownPositionAsync({ maxAge: 60_000 })))?.coords;
    return coords && { latitude: coords.latitude, longitude: coords.longitude };
  } catch {
    return undefined;
  }
}
