/*
 * Draws the interactive map in a browser once the map script has loaded, and GridMap until then.
 * The map object lives outside React: one effect creates it and puts it into state, and the
 * effects for region, marker and pins then copy the props onto it. Movements and presses come back
 * through its listeners to the callbacks in the props.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { appinfo } from '@/core/appinfo';
import { loadGoogleMaps } from '@/platform/googleMaps';
import { GridMap } from './GridMap';
import type { MapAreaProps, Region } from './mapState';

const HOLD_MS = 500;

/** Shows the map service's map. Without a key, or if its script can't be loaded, shows a plain one (GridMap). */
export function MapArea(props: MapAreaProps) {
  const [maps, setMaps] = useState<any>();
  useEffect(() => {
    // The result is wrapped in a function because React calls a function given to a state setter
    // instead of storing it. A failed load leaves `maps` undefined, so GridMap stays.
    if (appinfo.apiKey)
      void loadGoogleMaps(appinfo.apiKey).then(
        found => setMaps(() => found),
        () => {},
      );
  }, []);
  return maps ? <ServiceMap {...props} maps={maps} /> : <GridMap {...props} />;
}

/** Returns a region's edges in degrees, as the map service takes them: latitudes only up to 85, where the map ends. */
const boundsOf = ({ latitude, longitude, latitudeDelta, longitudeDelta }: Region) => ({
  north: Math.min(85, latitude + latitudeDelta / 2),
  south: Math.max(-85, latitude - latitudeDelta / 2),
  east: longitude + longitudeDelta / 2,
  west: longitude - longitudeDelta / 2,
});

const pointInEvent = (event: any) => ({ latitude: event.latLng.lat(), longitude: event.latLng.lng() });

/** Shows the map service's map, whose loaded script is `maps`. */
function ServiceMap({ maps, region, marker, pins = [], ...on }: MapAreaProps & { maps: any }) {
  const place = useRef<HTMLDivElement>(null);
  const [map, setMap] = useState<any>();
  // The map reports its own movements with rounded values. Setting these again would make it tremble.
  const shown = useRef(region);
  // The listeners are added only once, so effect events let them reach the callbacks of the latest
  // render. `shown` is set before the parent hears of the region: when the same object comes back
  // as a prop, the map isn't moved again.
  const onRegion = useEffectEvent((next: Region) => {
    shown.current = next;
    on.onRegion(next);
  });
  const onPoint = useEffectEvent((event: any) => on.onPoint?.(pointInEvent(event)));
  const onTouch = useEffectEvent(() => on.onTouch?.());
  const onPin = useEffectEvent((at: number) => on.onPin?.(at));

  useEffect(() => {
    const createdMap = new maps.Map(place.current, {
      streetViewControl: false,
      mapTypeControl: false,
      fullscreenControl: false,
      clickableIcons: false,
      gestureHandling: 'greedy',
    });
    // Latitude 40 with a delta of 30 becomes the edges 25 and 55.
    createdMap.fitBounds(boundsOf(region), 0);
    let hold: ReturnType<typeof setTimeout>;
    const stop = () => clearTimeout(hold);
    // A long press is a timer started on mouse down. An earlier timer is stopped first, so at most
    // one is pending.
    createdMap.addListener('mousedown', (event: any) => {
      onTouch();
      stop();
      hold = setTimeout(() => onPoint(event), HOLD_MS);
    });
    // Letting go, dragging or zooming within HOLD_MS means the press wasn't a long one.
    for (const name of ['mouseup', 'dragstart', 'zoom_changed']) createdMap.addListener(name, stop);
    createdMap.addListener('idle', () => {
      const [center, span] = [createdMap.getCenter(), createdMap.getBounds()?.toSpan()];
      if (center && span)
        onRegion({
          latitude: center.lat(),
          longitude: center.lng(),
          latitudeDelta: span.lat(),
          longitudeDelta: span.lng(),
        });
    });
    setMap(createdMap);
    return () => {
      stop();
      maps.event.clearInstanceListeners(createdMap);
    };
  }, []);

  useEffect(() => {
    if (shown.current !== region) map?.fitBounds(boundsOf(region), 0);
    shown.current = region;
  }, [map, region]);

  // Taken apart into plain values, so that a new marker object with the same contents doesn't make
  // the effect draw the marker again.
  const { latitude, longitude, title } = marker ?? {};
  useEffect(() => {
    // Compared with undefined because latitude 0 is a valid place.
    if (!map || latitude === undefined) return;
    const drawn = new maps.Marker({
      map,
      title,
      draggable: true,
      position: { lat: latitude, lng: longitude },
    });
    drawn.addListener('dragend', onPoint);
    return () => drawn.setMap(null);
  }, [map, latitude, longitude, title]);

  useEffect(() => {
    if (!map) return;
    const drawn = pins.map((pin, at) => {
      const one = new maps.Marker({
        map,
        title: pin.title,
        label: pin.title,
        position: { lat: pin.latitude, lng: pin.longitude },
      });
      one.addListener('click', () => onPin(at));
      return one;
    });
    return () => {
      for (const one of drawn) one.setMap(null);
    };
  }, [map, pins]);

  return <div ref={place} style={{ position: 'absolute', inset: 0 }} />;
}
