/** How a picture lies over the place it fits into: enlarged around the middle, then moved. */
export interface Zoom {
  scale: number;
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export const FITTED: Zoom = { scale: 1, x: 0, y: 0 };
const LARGEST = 6;

const within = (value: number, most: number) => Math.max(-most, Math.min(most, value));

/** Never smaller than its place, and never moved so far that an edge comes into view. */
export function kept(zoom: Zoom, { width, height }: Size): Zoom {
  const scale = Math.max(1, Math.min(LARGEST, zoom.scale));
  return {
    scale,
    x: within(zoom.x, (width * (scale - 1)) / 2),
    y: within(zoom.y, (height * (scale - 1)) / 2),
  };
}

/** Enlarged by a factor; what lies under the point, counted from the middle, stays under it. */
export function zoomed(zoom: Zoom, by: number, point: { x: number; y: number }, size: Size): Zoom {
  const scale = Math.max(1, Math.min(LARGEST, zoom.scale * by));
  const real = scale / zoom.scale;
  return kept(
    { scale, x: point.x - (point.x - zoom.x) * real, y: point.y - (point.y - zoom.y) * real },
    size,
  );
}
