import { type ReactNode, useRef, useState } from 'react';
import {
  type GestureResponderEvent,
  type HostInstance,
  Platform,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { isPinch, limitBrowserGestures, type Touch, touchIn } from './touches';
import { limitZoom, NOT_ZOOMED, type Zoom, zoomAround } from './zoom';

const DOUBLE_TAP_MS = 300;
const STILL_PX = 8;

interface Props {
  children: ReactNode;
  /**
   * Called when the content is enlarged or fits again. While it is enlarged, keep the page around it from scrolling.
   */
  onZoomChange?: (isZoomed: boolean) => void;
  style?: StyleProp<ViewStyle>;
}

/** Lets the user enlarge its content with two fingers, move it with one, and enlarge or fit it with a double tap. */
export function Zoomable({ children, onZoomChange, style }: Props) {
  const [zoom, setZoom] = useState<Zoom>(NOT_ZOOMED);
  const frame = useRef<HostInstance>(null);
  const place = useRef({ x: 0, y: 0, width: 1, height: 1 });
  const last = useRef<Touch>(undefined);
  const tap = useRef({ at: 0, x: 0, y: 0 });
  const isZoomed = zoom.scale > 1;

  function applyZoom(next: Zoom) {
    setZoom(next);
    if (next.scale > 1 !== isZoomed) onZoomChange?.(next.scale > 1);
  }
  /** Returns a point of the window, counted from the middle of the frame. */
  const fromMiddle = ({ x, y }: { x: number; y: number }) => ({
    x: x - place.current.x - place.current.width / 2,
    y: y - place.current.y - place.current.height / 2,
  });
  /** Notes where the frame is in the window. */
  const measure = () =>
    frame.current?.measureInWindow((x, y, width, height) => {
      place.current = { x, y, width, height };
    });

  /** Moves or enlarges the content as the fingers do. */
  function moveTouch(event: GestureResponderEvent) {
    const now = touchIn(event);
    const before = last.current;
    last.current = now;
    // When a finger is put down or lifted, the middle between the fingers jumps.
    if (!before || !before.spread !== !now.spread) return;
    const moved = { ...zoom, x: zoom.x + now.x - before.x, y: zoom.y + now.y - before.y };
    applyZoom(
      now.spread
        ? zoomAround(moved, now.spread / before.spread, fromMiddle(now), place.current)
        : limitZoom(moved, place.current),
    );
  }

  /** Notes where the touch begins. The second tap of a double tap enlarges the content, or fits it again. */
  function startTouch(event: GestureResponderEvent) {
    measure();
    const now = touchIn(event);
    last.current = now;
    const { at, x, y } = tap.current;
    const isSecond = Date.now() - at < DOUBLE_TAP_MS && Math.hypot(now.x - x, now.y - y) < 4 * STILL_PX;
    tap.current = { at: isSecond || now.spread ? 0 : Date.now(), x: now.x, y: now.y };
    if (isSecond)
      applyZoom(isZoomed ? NOT_ZOOMED : zoomAround(NOT_ZOOMED, 2.5, fromMiddle(now), place.current));
  }
  const wheel = {
    onWheel: (event: { deltaY: number; pageX: number; pageY: number }) => {
      measure();
      const at = fromMiddle({ x: event.pageX, y: event.pageY });
      applyZoom(zoomAround(zoom, event.deltaY > 0 ? 0.8 : 1.25, at, place.current));
    },
  };

  return (
    <View
      ref={frame}
      onLayout={measure}
      onStartShouldSetResponder={() => true}
      onStartShouldSetResponderCapture={event => isZoomed || isPinch(event)}
      onMoveShouldSetResponderCapture={event => isZoomed || isPinch(event)}
      onResponderTerminationRequest={() => !isZoomed}
      onResponderGrant={startTouch}
      onResponderStart={event => {
        last.current = touchIn(event);
      }}
      onResponderMove={moveTouch}
      style={[styles.frame, limitBrowserGestures(isZoomed ? 'none' : 'pan-x'), style]}
      {...(Platform.OS === 'web' ? wheel : undefined)}
    >
      <View
        style={[
          styles.content,
          { transform: [{ translateX: zoom.x }, { translateY: zoom.y }, { scale: zoom.scale }] },
        ]}
      >
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { overflow: 'hidden' },
  content: { width: '100%', height: '100%', alignItems: 'center', justifyContent: 'center' },
});
