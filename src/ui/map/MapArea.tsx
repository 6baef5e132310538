import { useEffect, useRef } from 'react';
import { Platform, StyleSheet } from 'react-native';
import MapView, { Marker } from 'react-native-maps';
import { appinfo } from '@/core/appinfo';
import { GridMap } from './GridMap';
import type { MapAreaProps } from './mapState';

/** Android's map crashes the app if the build has no key for it. */
const canUseDeviceMap = Platform.OS !== 'android' || !!appinfo.apiKey;

/** Shows the device's own map, or a plain one (GridMap) on Android without a key. */
export const MapArea = (props: MapAreaProps) =>
  canUseDeviceMap ? <DeviceMap {...props} /> : <GridMap {...props} />;

function DeviceMap({ region, marker, pins = [], onPin, onRegion, onPoint, onTouch }: MapAreaProps) {
  const map = useRef<MapView>(null);
  // The map reports its own movements with rounded values. Setting these again would make it tremble.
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
