/** How content lies over its frame: first enlarged around the middle, then moved. */
export interface Zoom {
  scale: number;
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export const NOT_ZOOMED: Zoom = { scale: 1, x: 0, y: 0 };
const MAX_SCALE = 6;

const clamp = (value: number, limit: number) => Math.max(-limit, Math.min(limit, value));

/** Returns the zoom, limited so that the content always fills the frame and is enlarged 6 times at most. */
export function limitZoom(zoom: Zoom, { width, height }: Size): Zoom {
  const scale = Math.max(1, Math.min(MAX_SCALE, zoom.scale));
  return {
    scale,
    x: clamp(zoom.x, (width * (scale - 1)) / 2),
    y: clamp(zoom.y, (height * (scale - 1)) / 2),
  };
}

/**
 * Returns the zoom after enlarging by a factor, between 1 and 6 times in all. What is under the point, counted from the
 * middle, stays there unless the frame would no longer be filled.
 */
export function zoomAround(zoom: Zoom, factor: number, point: { x: number; y: number }, size: Size): Zoom {
  const scale = Math.max(1, Math.min(MAX_SCALE, zoom.scale * factor));
  const appliedFactor = scale / zoom.scale;
  return limitZoom(
    {
      scale,
      x: point.x - (point.x - zoom.x) * appliedFactor,
      y: point.y - (point.y - zoom.y) * appliedFactor,
    },
    size,
  );
}
