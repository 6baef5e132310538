/*
 * Draws a simple map from a region: a grid of degrees, city names and markers, all placed by the
 * same conversion between degrees and pixels. The region belongs to the parent: dragging and
 * zooming only report a new one through `onRegion`, and the map moves when it comes back as a
 * prop. A gesture runs from `startTouch` through `moveTouch` to `endTouch`, which share the refs
 * `touch` and `pinch`. A dragged marker lives in `dragged` until it is dropped and then goes to
 * `onPoint`.
 */
import { useEffect, useRef, useState } from 'react';
import { type GestureResponderEvent, Platform, Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import type { Point } from '@/platform/location';
import { isPinch, limitBrowserGestures, touchIn } from '@/ui/photos/touches';
import { Icon } from '../buttons/Icon';
import { NuvButton } from '../buttons/NuvButton';
import { estimateTextWidth } from '../page/textWidth';
import { cities } from './cities';
import type { MapAreaProps, Region } from './mapState';

const HOLD_MS = 500;
/** A touch that moves less than this is a press. */
const STILL_PX = 6;
const PIN = 44;
/**
 * Must ascend, because the first step that is wide enough is taken.
 */
const GRID_STEPS = [0.0001, 0.001, 0.01, 0.1, 0.5, 1, 5, 10];
const MIN_SPAN = 0.0005;
const MAX_SPAN = 60;

/** Shows lines of latitude and longitude with the larger cities. Needs neither network nor key. */
export function GridMap({ region, marker, pins = [], onPin, onRegion, onPoint, onTouch }: MapAreaProps) {
  // Stands in until `onLayout` reports the real size, so that the first render has usable scales.
  const [size, setSize] = useState({ width: 390, height: 600 });

  // A degree of longitude grows shorter towards the poles.
  const shrink = Math.cos((region.latitude * Math.PI) / 180);
  // The smaller scale wins, so that the whole region fits. At latitude 60 `shrink` is 0.5: with
  // 390 × 600 pixels and 1° each way, 390 and 300 give 300 pixels per degree of longitude and 600
  // per degree of latitude.
  const pixelsPerLongitude = Math.min(
    size.width / region.longitudeDelta,
    (size.height / region.latitudeDelta) * shrink,
  );
  const pixelsPerLatitude = pixelsPerLongitude / shrink;
  const xOf = (longitude: number) => size.width / 2 + (longitude - region.longitude) * pixelsPerLongitude;
  // Subtracts, because y grows downwards and latitude upwards.
  const yOf = (latitude: number) => size.height / 2 - (latitude - region.latitude) * pixelsPerLatitude;
  const pointAt = (px: number, py: number): Point => ({
    latitude: region.latitude - (py - size.height / 2) / pixelsPerLatitude,
    longitude: region.longitude + (px - size.width / 2) / pixelsPerLongitude,
  });

  const touch = useRef<{
    x: number;
    y: number;
    region: Point;
    moved: boolean;
    hold?: ReturnType<typeof setTimeout>;
  }>(undefined);
  /** While two fingers zoom: their distance at the start, and the region shown then. */
  const pinch = useRef<{ spread: number; region: Region }>(undefined);
  const [dragged, setDragged] = useState<Point>();
  // Without this, a long press could still report a point after the map is gone.
  useEffect(() => () => clearTimeout(touch.current?.hold), []);

  /** Begins to drag the marker if it was touched; otherwise waits for a long press, which chooses a point. */
  function startTouch({ nativeEvent: { locationX, locationY, pageX, pageY } }: GestureResponderEvent) {
    onTouch?.();
    touch.current = { x: pageX, y: pageY, region, moved: false };
    // The tip of the pin marks the place, so the touch area lies above it: with the tip at y = 300
    // it reaches from 256 to 300, and 22 pixels to either side.
    const onMarker =
      marker &&
      Math.abs(locationX - xOf(marker.longitude)) < PIN / 2 &&
      Math.abs(locationY - yOf(marker.latitude) + PIN / 2) < PIN / 2;
    if (onMarker) setDragged(marker);
    else
      touch.current.hold = setTimeout(() => {
        // Ends the gesture, so that moving the finger after a long press doesn't drag the map.
        touch.current = undefined;
        onPoint?.(pointAt(locationX, locationY));
      }, HOLD_MS);
  }

  /** Zooms with two fingers; with one, drags the marker or the map. */
  function moveTouch(event: GestureResponderEvent) {
    const { pageX, pageY } = event.nativeEvent;
    if (isPinch(event)) {
      clearTimeout(touch.current?.hold);
      // The finger that stays after a pinch then drags nothing until a new touch begins.
      touch.current = undefined;
      setDragged(undefined);
      const { spread } = touchIn(event);
      // Set by the first move of the pinch only. The factor is always relative to that start:
      // fingers going from 100 to 200 pixels apart halve the region, however many moves are
      // reported between.
      pinch.current ??= { spread, region };
      return zoom(pinch.current.spread / spread, pinch.current.region);
    }
    const from = touch.current;
    if (!from) return;
    const [dx, dy] = [pageX - from.x, pageY - from.y];
    // Applies only until the touch has moved once, so a drag can also return to where it began.
    if (!from.moved && Math.hypot(dx, dy) < STILL_PX) return;
    from.moved = true;
    clearTimeout(from.hold);
    // Both branches add the whole distance to the position at the start, since adding it to the
    // current region would count earlier moves again. The map's latitude stays within ±80, because
    // `shrink` nears 0 at the poles and the scales divide by it.
    if (dragged && marker)
      setDragged({
        latitude: marker.latitude - dy / pixelsPerLatitude,
        longitude: marker.longitude + dx / pixelsPerLongitude,
      });
    else
      onRegion({
        ...region,
        latitude: Math.max(-80, Math.min(80, from.region.latitude + dy / pixelsPerLatitude)),
        longitude: from.region.longitude - dx / pixelsPerLongitude,
      });
  }

  /** Passes on where the marker was dropped. */
  function endTouch() {
    clearTimeout(touch.current?.hold);
    // A marker that was touched but not moved reports nothing. This must run before `touch` is
    // emptied below.
    if (dragged && touch.current?.moved) onPoint?.(dragged);
    setDragged(undefined);
    touch.current = undefined;
    pinch.current = undefined;
  }

  /** Shows a region `factor` times as large as `from`. */
  function zoom(factor: number, from = region) {
    const widest = Math.max(from.latitudeDelta, from.longitudeDelta);
    // Limits the larger side and scales both by the same ratio, which keeps the shape: 40 × 20
    // degrees with factor 2 would be 80 wide, is held at 60, and becomes 60 × 30.
    const by = Math.max(MIN_SPAN, Math.min(MAX_SPAN, widest * factor)) / widest;
    onRegion({
      ...region,
      latitudeDelta: from.latitudeDelta * by,
      longitudeDelta: from.longitudeDelta * by,
    });
  }
  // 1.25 × 0.8 is 1, so a step back undoes a step forward within the limits.
  const wheel = { onWheel: (event: { deltaY: number }) => zoom(event.deltaY > 0 ? 1.25 : 0.8) };

  // Keeps lines at least 60 pixels apart where a listed step allows it: at 300 pixels per degree,
  // 0.1 gives 30 and 0.5 gives 150, so 0.5 is taken. Latitude lines are never closer, as their
  // scale is at least as large.
  const step = GRID_STEPS.find(one => one * pixelsPerLongitude >= 60) ?? 10;
  /** Returns the round degrees between two values at which lines are drawn. */
  const gridLines = (from: number, to: number) => {
    // Counts in whole steps, so rounding errors don't add up. From 28.3 to 29.6 with step 0.5, the
    // counts 57 to 59 give 28.5, 29 and 29.5.
    const first = Math.ceil(from / step);
    return Array.from(
      { length: Math.max(0, Math.floor(to / step) - first + 1) },
      (_, at) => (first + at) * step,
    );
  };
  // The top left and bottom right corners, so `north` also holds the western edge and `south` the
  // eastern one.
  const [north, south] = [pointAt(0, 0), pointAt(size.width, size.height)];
  // Removes floating-point noise: 3 × 0.1 is shown as 0.3°. Four decimals suffice for the finest
  // step.
  const formatDegrees = (value: number) => `${Number(value.toFixed(4))}°`;
  const isVisible = ({ latitude, longitude }: Point) =>
    latitude < north.latitude &&
    latitude > south.latitude &&
    longitude > north.longitude &&
    longitude < south.longitude;
  const pin = dragged ?? marker;
  /** Returns the x at which a city's name ends. */
  const rightEdgeOf = ({ name, left }: { name: string; left: number }) =>
    left + 12 + estimateTextWidth(name, 14);
  /**
   * The larger cities come first. A city whose name would overlap one of theirs is left out until the user zooms in.
   */
  const visibleCities: { name: string; left: number; top: number }[] = [];
  for (const [name, latitude, longitude] of cities) {
    // Puts the centre of the dot on the city: half its width of 8, and half the row's height of
    // 20.
    const place = { name, left: xOf(longitude) - 4, top: yOf(latitude) - 10 };
    const isFree = visibleCities.every(
      one =>
        Math.abs(one.top - place.top) > 16 || rightEdgeOf(one) < place.left || rightEdgeOf(place) < one.left,
    );
    // Only cities in view are kept, so one outside the map never hides a name inside it.
    if (isFree && isVisible({ latitude, longitude })) visibleCities.push(place);
  }

  return (
    <View style={styles.map} onLayout={event => setSize(event.nativeEvent.layout)}>
      <View
        accessibilityLabel={translate._('Harita')}
        style={[styles.ground, limitBrowserGestures('none')]}
        onStartShouldSetResponder={() => true}
        onResponderTerminationRequest={() => false}
        onResponderGrant={startTouch}
        onResponderMove={moveTouch}
        onResponderRelease={endTouch}
        onResponderTerminate={endTouch}
        {...(Platform.OS === 'web' ? wheel : undefined)}
      >
        <View style={styles.ground} pointerEvents="none">
          {gridLines(north.longitude, south.longitude).map(at => (
            <View key={`x${at}`} style={[styles.upright, { left: xOf(at) }]}>
              <Text style={styles.degrees}>{formatDegrees(at)}</Text>
            </View>
          ))}
          {gridLines(south.latitude, north.latitude).map(at => (
            <View key={`y${at}`} style={[styles.level, { top: yOf(at) }]}>
              <Text style={styles.degrees}>{formatDegrees(at)}</Text>
            </View>
          ))}
          {visibleCities.map(({ name, left, top }) => (
            <View key={name} style={[styles.city, { left, top }]}>
              <View style={styles.dot} />
              <Text style={styles.name}>{name}</Text>
            </View>
          ))}
          {pin ? (
            <View
              style={[styles.pin, { left: xOf(pin.longitude) - PIN / 2, top: yOf(pin.latitude) - PIN + 4 }]}
            >
              <Icon name="map-marker" size={PIN} color={colors.TEXTERROR} />
            </View>
          ) : null}
        </View>
      </View>
      {pins.map((one, at) =>
        isVisible(one) ? (
          <Pressable
            key={at}
            role="button"
            accessibilityLabel={one.title}
            onPress={() => onPin?.(at)}
            style={[styles.pin, { left: xOf(one.longitude) - PIN / 2, top: yOf(one.latitude) - PIN + 4 }]}
          >
            <Icon name="map-marker" size={PIN} color={colors.BUTTONDARK} />
            <Text style={styles.title}>{one.title}</Text>
          </Pressable>
        ) : null,
      )}
      <View style={styles.zoom}>
        <NuvButton icon="add" label={translate._('Yakınlaştır')} onPress={() => zoom(0.5)} />
        <NuvButton icon="remove" label={translate._('Uzaklaştır')} onPress={() => zoom(2)} />
      </View>
    </View>
  );
}

/**
 * The sizes of `city`, `dot` and `name` are also used as plain numbers in the placing of cities
 * above, so change them together.
 */
const styles = StyleSheet.create({
  map: { ...StyleSheet.absoluteFill, overflow: 'hidden', backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR },
  ground: { ...StyleSheet.absoluteFill, userSelect: 'none' },
  upright: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    width: 64,
    borderLeftWidth: 1,
    borderColor: colors.BORDERCOLOR,
    paddingTop: 74,
  },
  level: {
    position: 'absolute',
    left: 0,
    right: 0,
    height: 20,
    borderTopWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  degrees: { fontSize: 12, paddingHorizontal: 4, color: colors.LISTGRAYDARK },
  city: { position: 'absolute', flexDirection: 'row', alignItems: 'center', gap: 4, height: 20 },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.TEXTDARK },
  name: { fontSize: 14, color: colors.TEXTDARK },
  pin: { position: 'absolute', width: PIN, height: PIN },
  title: {
    position: 'absolute',
    left: PIN - 6,
    top: 8,
    width: 160,
    fontSize: 14,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
  },
  zoom: { position: 'absolute', right: 12, top: '40%', gap: 8 },
});
