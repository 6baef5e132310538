import type { Point } from '@/platform/location';

/** A point, and how many degrees around it are shown. */
export interface Region extends Point {
  latitudeDelta: number;
  longitudeDelta: number;
}

interface MapState {
  /** What "Kaydet" hands over: a chosen point, or else where the device is. */
  position?: Region;
  /** The user has chosen a point, or the field had one already. */
  isChosen: boolean;
  region: Region;
  marker?: Point & { title: string; description: string };
}

interface Pin extends Point {
  title: string;
}

export interface MapAreaProps extends Pick<MapState, 'region' | 'marker'> {
  /** Places that are only shown, and can be pressed. */
  pins?: readonly Pin[];
  onPin?: (index: number) => void;
  /** Called when the user has moved or zoomed the map. */
  onRegion: (region: Region) => void;
  /** Called with the point of a long press, or where the marker was dropped. */
  onPoint?: (point: Point) => void;
  onTouch?: () => void;
}

const WHOLE_COUNTRY: Region = { latitude: 40, longitude: 38, latitudeDelta: 30, longitudeDelta: 30 };
const STREET_SPAN = { latitudeDelta: 0.0922, longitudeDelta: 0.0421 };

/**
 * Returns the region that shows all the points, with some room around them; a single point with the streets around it.
 * Without points, the whole country.
 */
export function regionAround(points: readonly Point[]): Region {
  if (!points.length) return WHOLE_COUNTRY;
  const [south, north] = minAndMax(points.map(point => point.latitude));
  const [west, east] = minAndMax(points.map(point => point.longitude));
  return {
    latitude: (south + north) / 2,
    longitude: (west + east) / 2,
    latitudeDelta: Math.max(STREET_SPAN.latitudeDelta, (north - south) * 2),
    longitudeDelta: Math.max(STREET_SPAN.longitudeDelta, (east - west) * 2),
  };
}
const minAndMax = (values: number[]) => [Math.min(...values), Math.max(...values)] as const;

type Degrees = number | string | null | undefined;
/** Returns the degrees without their fraction; 0 or NaN for nothing. */
const wholeDegrees = (degrees: Degrees) => Math.trunc(Number(degrees));

/**
 * Returns whether a place has coordinates. Records without a place have 0 in both, so anything nearer than one degree
 * to 0 counts as none.
 */
export const hasCoordinates = (at?: { latitude: Degrees; longitude: Degrees }): boolean =>
  !!at && !!wholeDegrees(at.latitude) && !!wholeDegrees(at.longitude);

/**
 * Returns the state with this point chosen and marked, in place of an earlier one. The map still shows the same region.
 */
const withMarker = (
  state: MapState,
  { latitude, longitude }: Point,
  span = STREET_SPAN,
  description = '',
): MapState => ({
  ...state,
  isChosen: true,
  position: { latitude, longitude, ...span },
  marker: { latitude, longitude, title: 'Adres', description },
});

/**
 * Returns the state of a map that opens at these coordinates, already chosen and marked, with the streets around.
 * Without coordinates, the whole country with nothing chosen.
 */
export function createMapState(coords?: { latitude: Degrees; longitude: Degrees }): MapState {
  const state: MapState = { isChosen: false, region: WHOLE_COUNTRY };
  if (!hasCoordinates(coords)) return state;
  const point = { latitude: Number(coords!.latitude), longitude: Number(coords!.longitude) };
  return { ...withMarker(state, point), region: { ...point, ...STREET_SPAN } };
}

/**
 * Returns the state after the device's position was found as the map opened. Unchanged if a point was chosen in the
 * meantime.
 */
export function withDevicePosition(state: MapState, point: Point): MapState {
  if (state.isChosen) return state;
  const around = { ...point, latitudeDelta: 5, longitudeDelta: 5 };
  return { ...state, position: around, region: around };
}

/** Returns the state after a long press, or after the marker was dropped. The map doesn't move. */
export function withChosenPoint(state: MapState, point: Point): MapState {
  const { latitudeDelta, longitudeDelta } = state.region;
  return withMarker(state, point, { latitudeDelta, longitudeDelta });
}

/** Returns the state with the marker where the device is. The map doesn't move. */
export const withMarkerAtDevice = (state: MapState, point: Point): MapState => withMarker(state, point);

/** Returns the state with a found place marked and in view. */
export const withSearchResult = (state: MapState, point: Point, description: string): MapState => ({
  ...withMarker(state, point, STREET_SPAN, description),
  region: { ...point, ...STREET_SPAN },
});

/** Returns the chosen point as "41.0082,28.9784", undefined if none was chosen. */
export const formatPosition = ({ isChosen, position }: MapState): string | undefined =>
  isChosen && position
    ? `${position.latitude.toPrecision(6)},${position.longitude.toPrecision(6)}`
    : undefined;
