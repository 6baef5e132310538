import {
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { Animated, type GestureResponderHandlers, PanResponder, StyleSheet } from 'react-native';

/** Makes the title of a sheet draggable, so that its content can scroll. */
export const SheetDragHandlers = createContext<GestureResponderHandlers | undefined>(undefined);

/** What a tap outside the dialog does; null closes it without an answer. */
export const OutsideTapHandler = createContext<RefObject<(() => void) | null>>({ current: null });
/** Replaces what a tap outside the dialog does, so that it doesn't drop what the user has typed. */
export const useOutsideTap = (onTap: () => void): void =>
  useImperativeHandle(useContext(OutsideTapHandler), () => onTap);

/** How far, or how fast, a sheet must be dragged down to close; a low sheet only by a third of its height. */
const CLOSING_DISTANCE = 90;
const CLOSING_SPEED = 0.8;

/**
 * Makes its children follow the finger downwards. Calls `onClose` if they are released far enough down, or fast enough.
 */
export function Sheet({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  const latestOnClose = useRef(onClose);
  useEffect(() => {
    latestOnClose.current = onClose;
  });
  const height = useRef(0);
  const [y] = useState(() => new Animated.Value(0));
  const [panResponder] = useState(() => {
    const moveBack = () => Animated.spring(y, { toValue: 0, useNativeDriver: false, bounciness: 0 }).start();
    return PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onPanResponderMove: (_, { dy }) => y.setValue(Math.max(0, dy)),
      onPanResponderRelease: (_, { dy, vy }) =>
        dy > Math.min(CLOSING_DISTANCE, height.current / 3) || (dy > 20 && vy > CLOSING_SPEED)
          ? latestOnClose.current()
          : moveBack(),
      onPanResponderTerminate: moveBack,
    });
  });
  return (
    <SheetDragHandlers value={panResponder.panHandlers}>
      <Animated.View
        onLayout={event => {
          height.current = event.nativeEvent.layout.height;
        }}
        pointerEvents="box-none"
        style={[styles.sheet, { transform: [{ translateY: y }] }]}
      >
        {children}
      </Animated.View>
    </SheetDragHandlers>
  );
}

const styles = StyleSheet.create({
  sheet: { width: '100%', maxHeight: '100%', flexShrink: 1, alignItems: 'center' },
});
