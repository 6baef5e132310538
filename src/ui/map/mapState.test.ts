/*
 * Checks the rules for choosing a point by passing plain states through the functions of mapState,
 * without drawing a map. The later tests cover typed coordinates and the city list that stands in
 * when the search service finds nothing.
 */
import {
  createMapState,
  formatPosition,
  hasCoordinates,
  withChosenPoint,
  withDevicePosition,
  withMarkerAtDevice,
  withSearchResult,
} from './mapState';
import { fetchSuggestions, parseCoordinates } from './placeSuggestions';

/**
 * Has more decimals than are shown: six significant digits make it 41.0123 and 28.9877.
 */
const point = { latitude: 41.0123456, longitude: 28.9876543 };

// 0.5 counts as none because its whole degrees are 0, and 'x' because it becomes NaN.
test.each([
  [undefined, false],
  [{ latitude: 0, longitude: 0 }, false],
  [{ latitude: '0', longitude: '0' }, false],
  [{ latitude: 0.5, longitude: 30.2 }, false],
  [{ latitude: 'x', longitude: 30 }, false],
  [{ latitude: '41.0123', longitude: '28.9876' }, true],
  [{ latitude: -33.4, longitude: -70.6 }, true],
])('%j has coordinates: %s', (coords, expected) => {
  expect(hasCoordinates(coords)).toBe(expected);
});

test('nothing chosen and no device position: there is nothing to save', () => {
  const state = createMapState({ latitude: 0, longitude: 0 });
  expect(state.position).toBeUndefined();
  expect(formatPosition(state)).toBeUndefined();
});

// `toBe` demands the very same state object, not merely an equal one.
test('the device’s position is offered, but does not replace a point chosen in the meantime', () => {
  expect(withDevicePosition(createMapState(), point).position).toMatchObject(point);
  const chosen = withChosenPoint(createMapState(), { latitude: 39, longitude: 32 });
  expect(withDevicePosition(chosen, point)).toBe(chosen);
});

// The deltas 2 and 1 differ from the default street span, so they can only come from the region.
// Its identity matters too: MapArea moves the map when it gets another region object, even an
// equal one.
test('pressing the map marks the point at the present zoom and leaves the map where it is', () => {
  const region = { latitude: 39, longitude: 30, latitudeDelta: 2, longitudeDelta: 1 };
  const state = withChosenPoint({ ...createMapState(), region }, point);
  expect(state.region).toBe(region);
  expect(state.position).toEqual({ ...point, latitudeDelta: 2, longitudeDelta: 1 });
  expect(formatPosition(state)).toBe('41.0123,28.9877');
  expect(withMarkerAtDevice(state, { latitude: 1, longitude: 2 }).region).toBe(region);
  expect(withSearchResult(state, { latitude: 1, longitude: 2 }, 'Depo').region).toMatchObject({
    latitude: 1,
    longitude: 2,
  });
});

// A comma can be the decimal sign or the separator; in the second row the space separates.
test.each([
  ['41.0082, 28.9784', 41.0082, 28.9784],
  ['41,0082 28,9784', 41.0082, 28.9784],
  ['41.0082,28.9784', 41.0082, 28.9784],
  ['-33.4;-70.6', -33.4, -70.6],
])('typed coordinates %j', async (text, latitude, longitude) => {
  expect(await parseCoordinates(text)?.fetchPoint()).toEqual({ latitude, longitude });
});

// The address ends in two numbers, but coordinates must fill the whole text.
test('without the search service cities are found, with Turkish letters typed either way', async () => {
  expect((await fetchSuggestions('ist')).map(place => place.description)).toEqual(['İstanbul']);
  expect((await fetchSuggestions('ŞANLI')).map(place => place.description)).toEqual(['Şanlıurfa']);
  expect(parseCoordinates('Atatürk Cad. 12 5')).toBeUndefined();
});
