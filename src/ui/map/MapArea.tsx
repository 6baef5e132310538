import { useEffect, useRef } from 'react';
import { Platform, StyleSheet } from 'react-native';
import MapView, { Marker } from 'react-native-maps';
import { appinfo } from '@/core/appinfo';
import type { Point } from '@/platform/location';
import { GridMap } from './GridMap';
import type { MapState, Region } from './place';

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

/** Android's map ends the app when it is drawn without a key. */
const hasMap = Platform.OS !== 'android' || !!appinfo.apiKey;

export const MapArea = (props: MapAreaProps) => (hasMap ? <DeviceMap {...props} /> : <GridMap {...props} />);

function DeviceMap({ region, marker, pins = [], onPin, onRegion, onPoint, onTouch }: MapAreaProps) {
  const map = useRef<MapView>(null);
  // The map's own movements come back rounded. Setting them again would make it tremble.
  const shown = useRef(region);
  useEffect(() => {
    if (shown.current !== region) map.current?.animateToRegion(region, 300);
    shown.current = region;
  }, [region]);
  return (
    <MapView
      ref={map}
      style={StyleSheet.absoluteFill}
      initialRegion={region}
      onRegionChangeComplete={next => {
        shown.current = next;
        onRegion(next);
      }}
      onLongPress={event => onPoint?.(event.nativeEvent.coordinate)}
      onTouchStart={onTouch}
    >
      {pins.map((pin, at) => (
        <Marker key={at} coordinate={pin} title={pin.title} onCalloutPress={() => onPin?.(at)} />
      ))}
      {marker ? (
        <Marker
          draggable
          coordinate={marker}
          title={marker.title}
          description={marker.description}
          onDragEnd={event => onPoint?.(event.nativeEvent.coordinate)}
        />
      ) : null}
    </MapView>
  );
}
