import type { Point } from '@/platform/location';

/** A point, and how many degrees around it show. */
export interface Region extends Point {
  latitudeDelta: number;
  longitudeDelta: number;
}

interface MapState {
  /** What "Kaydet" hands over: a chosen point, or where the device is. Nothing else is ever saved. */
  position?: Region;
  /** The user has chosen, or the field had a point already. */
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
  /** The user has panned or zoomed. */
  onRegion: (region: Region) => void;
  /** A long press, or the marker dropped somewhere else. */
  onPoint?: (point: Point) => void;
  onTouch?: () => void;
}

const WHOLE_COUNTRY: Region = { latitude: 40, longitude: 38, latitudeDelta: 30, longitudeDelta: 30 };
const STREET_SPAN = { latitudeDelta: 0.0922, longitudeDelta: 0.0421 };

/** The region that shows all the points, with some room around them. */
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
const wholeDegrees = (degrees: Degrees) => Math.trunc(Number(degrees));

/** Records without an address keep 0 in both. */
export const hasCoordinates = (at?: { latitude: Degrees; longitude: Degrees }): boolean =>
  !!at && !!wholeDegrees(at.latitude) && !!wholeDegrees(at.longitude);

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

export function createMapState(coords?: { latitude: Degrees; longitude: Degrees }): MapState {
  const state: MapState = { isChosen: false, region: WHOLE_COUNTRY };
  if (!hasCoordinates(coords)) return state;
  const point = { latitude: Number(coords!.latitude), longitude: Number(coords!.longitude) };
  return { ...withMarker(state, point), region: { ...point, ...STREET_SPAN } };
}

/** The device found itself while the map was opening; a point chosen meanwhile stays. */
export function withDevicePosition(state: MapState, point: Point): MapState {
  if (state.isChosen) return state;
  const around = { ...point, latitudeDelta: 5, longitudeDelta: 5 };
  return { ...state, position: around, region: around };
}

/** A long press or the dropped marker: the map stays where it is. */
export function withChosenPoint(state: MapState, point: Point): MapState {
  const { latitudeDelta, longitudeDelta } = state.region;
  return withMarker(state, point, { latitudeDelta, longitudeDelta });
}

/** The locate button: the marker goes there. */
export const withMarkerAtDevice = (state: MapState, point: Point): MapState => withMarker(state, point);

export const withSearchResult = (state: MapState, point: Point, description: string): MapState => ({
  ...withMarker(state, point, STREET_SPAN, description),
  region: { ...point, ...STREET_SPAN },
});

export const formatPosition = ({ isChosen, position }: MapState): string | undefined =>
  isChosen && position
    ? `${position.latitude.toPrecision(6)},${position.longitude.toPrecision(6)}`
    : undefined;
