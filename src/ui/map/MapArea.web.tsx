import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import type { Point } from '@/platform/location';
import { NuvButton } from '../NuvButton';
import { cities } from './cities';
import type { MapAreaProps } from './MapArea';

const HOLD_MS = 500;
/** A finger is never quite still. */
const STILL_PX = 6;
const STEPS = [0.0001, 0.001, 0.01, 0.1, 0.5, 1, 5, 10];
const MIN_SPAN = 0.0005;
const MAX_SPAN = 60;

/** Lines of latitude and longitude with the larger cities: a map that needs no network. */
export function MapArea({ region, marker, onRegion, onPoint, onTouch }: MapAreaProps) {
  const box = useRef<SVGSVGElement>(null);
  const [size, setSize] = useState({ width: 390, height: 600 });
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => setSize(entry!.contentRect));
    observer.observe(box.current!);
    return () => observer.disconnect();
  }, []);

  // A degree of longitude grows shorter towards the poles.
  const shrink = Math.cos((region.latitude * Math.PI) / 180);
  const perLongitude = Math.min(
    size.width / region.longitudeDelta,
    (size.height / region.latitudeDelta) * shrink,
  );
  const perLatitude = perLongitude / shrink;
  const x = (longitude: number) => size.width / 2 + (longitude - region.longitude) * perLongitude;
  const y = (latitude: number) => size.height / 2 - (latitude - region.latitude) * perLatitude;
  const pointAt = (px: number, py: number): Point => ({
    latitude: region.latitude - (py - size.height / 2) / perLatitude,
    longitude: region.longitude + (px - size.width / 2) / perLongitude,
  });

  const touch = useRef<{ x: number; y: number; region: Point; moved: boolean; hold?: number }>(undefined);
  const [dragged, setDragged] = useState<Point>();
  const place = (event: PointerEvent) => {
    const { left, top } = box.current!.getBoundingClientRect();
    return [event.clientX - left, event.clientY - top] as const;
  };

  function down(event: PointerEvent, onMarker: boolean) {
    event.stopPropagation();
    onTouch();
    const [px, py] = place(event);
    box.current!.setPointerCapture(event.pointerId);
    touch.current = { x: px, y: py, region, moved: false };
    if (onMarker) setDragged(marker);
    else
      touch.current.hold = window.setTimeout(() => {
        touch.current = undefined;
        onPoint(pointAt(px, py));
      }, HOLD_MS);
  }

  function move(event: PointerEvent) {
    const from = touch.current;
    if (!from) return;
    const [px, py] = place(event);
    if (!from.moved && Math.hypot(px - from.x, py - from.y) < STILL_PX) return;
    from.moved = true;
    clearTimeout(from.hold);
    if (dragged) setDragged(pointAt(px, py));
    else
      onRegion({
        ...region,
        latitude: Math.max(-80, Math.min(80, from.region.latitude + (py - from.y) / perLatitude)),
        longitude: from.region.longitude - (px - from.x) / perLongitude,
      });
  }

  function up() {
    clearTimeout(touch.current?.hold);
    if (dragged && touch.current?.moved) onPoint(dragged);
    setDragged(undefined);
    touch.current = undefined;
  }

  function zoom(factor: number) {
    const widest = Math.max(region.latitudeDelta, region.longitudeDelta);
    const by = Math.max(MIN_SPAN, Math.min(MAX_SPAN, widest * factor)) / widest;
    onRegion({
      ...region,
      latitudeDelta: region.latitudeDelta * by,
      longitudeDelta: region.longitudeDelta * by,
    });
  }

  const step = STEPS.find(one => one * perLongitude >= 60) ?? 10;
  const lines = (from: number, to: number) => {
    const first = Math.ceil(from / step);
    return Array.from(
      { length: Math.max(0, Math.floor(to / step) - first + 1) },
      (_, at) => (first + at) * step,
    );
  };
  const [north, south] = [pointAt(0, 0), pointAt(size.width, size.height)];
  const label = (degrees: number) => `${Number(degrees.toFixed(4))}°`;
  const pin = dragged ?? marker;

  return (
    <>
      <svg
        ref={box}
        role="application"
        aria-label="Harita"
        style={{
          position: 'absolute',
          inset: 0,
          width: '100%',
          height: '100%',
          touchAction: 'none',
          userSelect: 'none',
          fontFamily: 'sans-serif',
        }}
        onPointerDown={event => down(event, false)}
        onPointerMove={move}
        onPointerUp={up}
        onPointerCancel={up}
        onWheel={event => zoom(event.deltaY > 0 ? 1.25 : 0.8)}
      >
        <rect width="100%" height="100%" fill={colors.PAGEBACKGROUNDLIGHTCOLOR} />
        <g stroke={colors.BORDERCOLOR} fill={colors.LISTGRAYDARK} fontSize={12}>
          {lines(north.longitude, south.longitude).map(at => (
            <g key={`x${at}`}>
              <line x1={x(at)} x2={x(at)} y1={0} y2={size.height} />
              <text x={x(at) + 4} y={88} stroke="none">
                {label(at)}
              </text>
            </g>
          ))}
          {lines(south.latitude, north.latitude).map(at => (
            <g key={`y${at}`}>
              <line x1={0} x2={size.width} y1={y(at)} y2={y(at)} />
              <text x={4} y={y(at) - 4} stroke="none">
                {label(at)}
              </text>
            </g>
          ))}
        </g>
        <g fill={colors.TEXTDARK} fontSize={14}>
          {cities.map(([name, latitude, longitude]) => (
            <g key={name} transform={`translate(${x(longitude)} ${y(latitude)})`}>
              <circle r={4} />
              <text x={7} y={5}>
                {name}
              </text>
            </g>
          ))}
        </g>
        {pin ? (
          <g
            transform={`translate(${x(pin.longitude)} ${y(pin.latitude)})`}
            onPointerDown={event => down(event, true)}
            style={{ cursor: 'grab' }}
          >
            <title>{marker?.title}</title>
            <circle r={24} cy={-18} fill="transparent" />
            <path d="M0 0C-5-10-14-16-14-26a14 14 0 1 1 28 0C14-16 5-10 0 0Z" fill={colors.TEXTERROR} />
            <circle r={5} cy={-26} fill={colors.TEXTLIGHT} />
          </g>
        ) : null}
      </svg>
      <View style={styles.zoom}>
        <NuvButton icon="plus" label={translate._('Yakınlaştır')} onPress={() => zoom(0.5)} />
        <NuvButton icon="minus" label={translate._('Uzaklaştır')} onPress={() => zoom(2)} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  zoom: { position: 'absolute', right: 12, top: '40%', gap: 8 },
});
