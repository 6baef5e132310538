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

/** For the title of what stands in a sheet: the sheet is dragged there, so that its content can scroll. */
export const SheetDragHandlers = createContext<GestureResponderHandlers | undefined>(undefined);

/** What a touch beside a dialog does, where its content says so: what was typed there isn't dropped by it. */
export const OutsideTapHandler = createContext<RefObject<(() => void) | null>>({ current: null });
export const useOutsideTap = (onTap: () => void): void =>
  useImperativeHandle(useContext(OutsideTapHandler), () => onTap);

/** As far down, or as fast, as a finger means it; a low sheet has less way to go. */
const CLOSING_DISTANCE = 90;
const CLOSING_SPEED = 0.8;

/** Follows the finger downwards, and leaves when it is let go far enough. */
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
