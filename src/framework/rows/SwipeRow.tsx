import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Animated, PanResponder, Pressable, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';

export interface SwipeButton {
  icon: string;
  label: string;
  onPress: () => void;
  color?: string;
  testID?: string;
}

const BUTTON_WIDTH = 75;

interface Props {
  /** Which row this is: a list reuses its elements for other rows. */
  id?: string;
  left?: SwipeButton;
  /** From the inside to the edge. */
  right?: (SwipeButton | undefined)[];
  /** The row. What a tap on it does goes through `press`: on an open row a tap only closes it. */
  children: (press: (run: () => void) => void) => ReactNode;
}

/** A row that slides sideways and uncovers its buttons. They exist only then, so that a long list stays light. */
export function SwipeRow({ id, left, right = [], children }: Props) {
  const buttons = right.filter(button => button !== undefined);
  const [open, setOpen] = useState(false);
  const [x] = useState(() => new Animated.Value(0));
  /** Where the row rests, and when it was dragged last: a browser reports the end of a drag as a click too. */
  const rest = useRef(0);
  const dragged = useRef(0);
  /** How far it goes to either side. */
  const ends = useRef({ min: 0, max: 0 });
  useEffect(() => {
    ends.current = { min: -BUTTON_WIDTH * buttons.length, max: left ? BUTTON_WIDTH : 0 };
  });

  useEffect(() => {
    rest.current = 0;
    x.setValue(0);
    setOpen(false);
  }, [id, x]);

  function slideTo(to: number) {
    rest.current = to;
    Animated.timing(x, { toValue: to, duration: 120, useNativeDriver: false }).start(() => setOpen(to !== 0));
  }
  // One for as long as the row is there: whoever has begun a drag has to hear of its end. Long lists wait for that before
  // they draw the rest.
  const [pan] = useState(() => {
    const at = (dx: number) => Math.max(ends.current.min, Math.min(ends.current.max, rest.current + dx));
    return PanResponder.create({
      onMoveShouldSetPanResponderCapture: (_, { dx, dy }) =>
        Math.abs(dx) > 12 && Math.abs(dx) > 2 * Math.abs(dy) && at(dx) !== rest.current,
      onPanResponderGrant: () => setOpen(true),
      onPanResponderMove: (_, { dx }) => x.setValue(at(dx)),
      onPanResponderRelease: (_, { dx }) => {
        dragged.current = Date.now();
        const { min, max } = ends.current;
        const place = at(dx);
        slideTo(place < min / 2 ? min : place > max / 2 ? max : 0);
      },
      onPanResponderTerminate: () => slideTo(0),
      onPanResponderTerminationRequest: () => false,
    });
  });

  function press(run: () => void) {
    if (Date.now() - dragged.current < 100) return;
    if (rest.current) slideTo(0);
    else run();
  }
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
  // As high as its neighbour.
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
