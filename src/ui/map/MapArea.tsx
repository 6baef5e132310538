import { useEffect, useRef } from 'react';
import { StyleSheet } from 'react-native';
import MapView, { Marker } from 'react-native-maps';
import type { Point } from '@/platform/location';
import type { MapState, Region } from './place';

export interface MapAreaProps extends Pick<MapState, 'region' | 'marker'> {
  /** The user has panned or zoomed. */
  onRegion: (region: Region) => void;
  /** A long press, or the marker dropped somewhere else. */
  onPoint: (point: Point) => void;
  onTouch: () => void;
}

export function MapArea({ region, marker, onRegion, onPoint, onTouch }: MapAreaProps) {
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
      onLongPress={event => onPoint(event.nativeEvent.coordinate)}
      onTouchStart={onTouch}
    >
      {marker ? (
        <Marker
          draggable
          coordinate={marker}
          title={marker.title}
          description={marker.description}
          onDragEnd={event => onPoint(event.nativeEvent.coordinate)}
        />
      ) : null}
    </MapView>
  );
}
