import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Animated, PanResponder, Pressable, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import type { IconName } from '@/utils/images/icons';

export interface SwipeButton {
  icon: IconName;
  label: string;
  onPress: () => void;
  color?: string;
  testID?: string;
}

const BUTTON_WIDTH = 75;

interface Props {
  /** Identifies the row: a list uses the same element for another row later, which then has to be closed. */
  id?: string;
  left?: SwipeButton;
  /** From the inside to the edge. */
  right?: (SwipeButton | undefined)[];
  /** Draws the row. What a tap does has to go through `press`: if the row is open, a tap only closes it. */
  children: (press: (run: () => void) => void) => ReactNode;
}

/**
 * Draws a row that slides sideways and uncovers its buttons. The buttons only exist while it does, which keeps long
 * lists fast.
 */
export function SwipeRow({ id, left, right = [], children }: Props) {
  const buttons = right.filter(button => button !== undefined);
  const [open, setOpen] = useState(false);
  const [x] = useState(() => new Animated.Value(0));
  /** Where the row rests; 0 if it is closed. */
  const restingAt = useRef(0);
  /** When the row was last dragged: browsers report the end of a drag as a click, too. */
  const draggedAt = useRef(0);
  /** How far the row can be moved to either side. */
  const limits = useRef({ min: 0, max: 0 });
  useEffect(() => {
    limits.current = { min: -BUTTON_WIDTH * buttons.length, max: left ? BUTTON_WIDTH : 0 };
  });

  useEffect(() => {
    restingAt.current = 0;
    x.setValue(0);
    setOpen(false);
  }, [id, x]);

  /** Moves the row to this place; 0 closes it. */
  function slideTo(to: number) {
    restingAt.current = to;
    Animated.timing(x, { toValue: to, duration: 120, useNativeDriver: false }).start(() => setOpen(to !== 0));
  }
  // Created only once: a drag has to be ended by the same responder that has begun it. Otherwise long lists wait for
  // its end and don't draw more rows.
  const [pan] = useState(() => {
    const at = (dx: number) =>
      Math.max(limits.current.min, Math.min(limits.current.max, restingAt.current + dx));
    return PanResponder.create({
      onMoveShouldSetPanResponderCapture: (_, { dx, dy }) =>
        Math.abs(dx) > 12 && Math.abs(dx) > 2 * Math.abs(dy) && at(dx) !== restingAt.current,
      onPanResponderGrant: () => setOpen(true),
      onPanResponderMove: (_, { dx }) => x.setValue(at(dx)),
      onPanResponderRelease: (_, { dx }) => {
        draggedAt.current = Date.now();
        const { min, max } = limits.current;
        const place = at(dx);
        slideTo(place < min / 2 ? min : place > max / 2 ? max : 0);
      },
      onPanResponderTerminate: () => slideTo(0),
      onPanResponderTerminationRequest: () => false,
    });
  });

  /** Runs what a tap does. If the row is open, closes it instead; after a drag does nothing. */
  function press(run: () => void) {
    if (Date.now() - draggedAt.current < 100) return;
    if (restingAt.current) slideTo(0);
    else run();
  }
  /** Draws a button. A tap on it closes the row, too. */
  const renderButton = (button: SwipeButton) => (
    <Pressable
      key={button.icon}
      role="button"
      accessibilityLabel={translate._(button.label)}
      testID={button.testID}
      onPress={() => {
        slideTo(0);
        button.onPress();
      }}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: pressed ? colors.LISTLEFTRIGHTBACKGROUND : (button.color ?? colors.BUTTONDARK) },
      ]}
    >
      <Icon name={button.icon} size={32} color={colors.BUTTONLIGHT} />
    </Pressable>
  );

  return (
    <View {...pan.panHandlers} style={styles.frame}>
      {open ? (
        <View style={styles.strip}>
          {left ? renderButton(left) : null}
          <View style={styles.space} />
          {buttons.map(renderButton)}
        </View>
      ) : null}
      <Animated.View style={[styles.grow, { transform: [{ translateX: x }] }]}>
        {children(press)}
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  // As high as the row beside it.
  grow: { flexGrow: 1 },
  frame: { flexGrow: 1, overflow: 'hidden', touchAction: 'pan-y' } as object,
  strip: {
    ...StyleSheet.absoluteFill,
    flexDirection: 'row',
    backgroundColor: colors.LISTTEMPLATESWIPEBACKGROUND,
  },
  space: { flex: 1 },
  button: { width: BUTTON_WIDTH, alignItems: 'center', justifyContent: 'center' },
});
