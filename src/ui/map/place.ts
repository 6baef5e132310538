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
  chosen: boolean;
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

const COUNTRY: Region = { latitude: 40, longitude: 38, latitudeDelta: 30, longitudeDelta: 30 };
const STREET = { latitudeDelta: 0.0922, longitudeDelta: 0.0421 };

/** The region that shows all the points, with some room around them. */
export function around(points: readonly Point[]): Region {
  if (!points.length) return COUNTRY;
  const [south, north] = ends(points.map(point => point.latitude));
  const [west, east] = ends(points.map(point => point.longitude));
  return {
    latitude: (south + north) / 2,
    longitude: (west + east) / 2,
    latitudeDelta: Math.max(STREET.latitudeDelta, (north - south) * 2),
    longitudeDelta: Math.max(STREET.longitudeDelta, (east - west) * 2),
  };
}
const ends = (values: number[]) => [Math.min(...values), Math.max(...values)] as const;

type Given = number | string | null | undefined;
const whole = (degrees: Given) => Math.trunc(Number(degrees));

/** Records without an address keep 0 in both. */
export const hasPoint = (at?: { latitude: Given; longitude: Given }): boolean =>
  !!at && !!whole(at.latitude) && !!whole(at.longitude);

const mark = (
  state: MapState,
  { latitude, longitude }: Point,
  zoom = STREET,
  description = '',
): MapState => ({
  ...state,
  chosen: true,
  position: { latitude, longitude, ...zoom },
  marker: { latitude, longitude, title: 'Adres', description },
});

export function opened(coords?: { latitude: Given; longitude: Given }): MapState {
  const state: MapState = { chosen: false, region: COUNTRY };
  if (!hasPoint(coords)) return state;
  const point = { latitude: Number(coords!.latitude), longitude: Number(coords!.longitude) };
  return { ...mark(state, point), region: { ...point, ...STREET } };
}

/** The device found itself while the map was opening; a point chosen meanwhile stays. */
export function deviceFound(state: MapState, point: Point): MapState {
  if (state.chosen) return state;
  const around = { ...point, latitudeDelta: 5, longitudeDelta: 5 };
  return { ...state, position: around, region: around };
}

/** A long press or the dropped marker: the map stays where it is. */
export function pointed(state: MapState, point: Point): MapState {
  const { latitudeDelta, longitudeDelta } = state.region;
  return mark(state, point, { latitudeDelta, longitudeDelta });
}

/** The locate button: the marker goes there. */
export const located = (state: MapState, point: Point): MapState => mark(state, point);

export const searched = (state: MapState, point: Point, description: string): MapState => ({
  ...mark(state, point, STREET, description),
  region: { ...point, ...STREET },
});

export const positionText = ({ chosen, position }: MapState): string | undefined =>
  chosen && position ? `${position.latitude.toPrecision(6)},${position.longitude.toPrecision(6)}` : undefined;
