/*
 * Shows short banners over the current screen and moves them with one animated value each. The
 * shared list in `notifications` decides which exist; a banner takes itself out of that list after
 * it has slid away. A timer, a push upwards, a tap and a screen reader's action all end in the
 * same `hide`. Touching a banner stops its timer.
 */
import { useEffect, useRef, useState } from 'react';
import { AccessibilityInfo, Animated, PanResponder, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { Icon } from '@/ui/buttons/Icon';
import { ChatText } from './ChatText';
import { type Notification, notifications, useNotifications } from './notifications';

/**
 * Counted from mounting, so the time for sliding in is part of it.
 */
const SHOWN_MS = 2500;
const SLIDE_MS = 250;
/**
 * The start and end position, in points above the resting place. It must exceed the banner's
 * height, or a strip would stay visible.
 */
const OUT = -200;
/** A touch that moves less than this is a tap. */
const TAP = 4;
const PUSHED_AWAY = -10;

/** Shows the notifications at the top of the screen. */
export function NuvNotificationStack({ top }: { top: number }) {
  const shown = useNotifications();
  // The id as key keeps timer and position with their banner when another one goes. `box-none`
  // lets touches beside the banners reach the screen below.
  return (
    <View style={[styles.layer, { top }]} pointerEvents="box-none">
      {shown.map(notification => (
        <NuvNotificationItem key={notification.id} {...notification} />
      ))}
    </View>
  );
}

/**
 * A notification that slides in and disappears after 2.5 seconds, unless it is touched. A tap opens it, a push upwards
 * removes it.
 */
function NuvNotificationItem({ id, title, text, file, onPress }: Notification & { id: number }) {
  const [y] = useState(() => new Animated.Value(OUT));
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const still = useRef(false);
  const latestPress = useRef(onPress);

  // Built once in state, so that drawing again neither replaces the responder during a touch nor
  // gives the effect below a new `hide`, which would restart the timer.
  const [{ hide, pan }] = useState(() => {
    const slide = (toValue: number, then?: () => void) =>
      Animated.timing(y, { toValue, duration: still.current ? 0 : SLIDE_MS, useNativeDriver: false }).start(
        then,
      );
    // Leaves the list after the slide, as removing it earlier would cut the animation. The
    // callback also runs if the slide is interrupted, so the banner goes then too.
    const hide = () => slide(OUT, () => notifications.hide(id));
    /**
     * Ends a touch that has moved so far: a tap opens the notification, a push upwards removes it, anything else puts
     * it back.
     */
    const release = (dx: number, dy: number) => {
      // Moving by (2, -3) is a tap, by (0, -30) removes the banner, and by (0, -8) or (0, 25)
      // slides it back.
      if (Math.abs(dx) < TAP && Math.abs(dy) < TAP) {
        latestPress.current?.();
        hide();
      } else if (dy < PUSHED_AWAY) hide();
      else slide(0);
    };
    const pan = PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      // Nothing starts the timer again, so a banner that is touched and put back stays until it is
      // tapped or pushed away.
      onPanResponderGrant: () => clearTimeout(timer.current),
      // Follows the finger upwards but not down: -40 moves it by -40, while 30 leaves it at 0.
      onPanResponderMove: (_, { dy }) => y.setValue(Math.min(dy, 0)),
      onPanResponderRelease: (_, { dx, dy }) => release(dx, dy),
      // Something else has taken over the touch, so this counts neither as a tap nor as a push.
      onPanResponderTerminate: () => slide(0),
    });
    return { hide, pan };
  });

  useEffect(() => {
    // The banner waits out of sight for this answer. With reduced motion a duration of 0 makes it
    // jump into place, and `still` makes later slides do the same.
    void AccessibilityInfo.isReduceMotionEnabled().then(reduced => {
      still.current = reduced;
      Animated.timing(y, { toValue: 0, duration: reduced ? 0 : SLIDE_MS, useNativeDriver: false }).start();
    });
    timer.current = setTimeout(hide, SHOWN_MS);
    return () => clearTimeout(timer.current);
  }, [hide, y]);

  return (
    <Animated.View
      {...pan.panHandlers}
      accessible
      role="alert"
      accessibilityActions={[{ name: 'activate' }]}
      onAccessibilityAction={() => {
        // A screen reader activates the banner by this action instead of a touch, so it has to do
        // the same as a tap.
        latestPress.current?.();
        hide();
      }}
      style={[styles.banner, { transform: [{ translateY: y }] }]}
    >
      {title ? (
        <Text numberOfLines={1} style={styles.title}>
          {title}
        </Text>
      ) : null}
      <View style={styles.row}>
        <ChatText text={text ?? 'Hello 👋'} lines={1} style={styles.text} />
        <Icon name={file ? 'attach' : 'chat'} size={25} color={colors.ALERTINFOBACKGROUND} />
      </View>
      <View style={styles.handle} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  layer: { position: 'absolute', left: 0, right: 0, zIndex: 5 },
  banner: {
    padding: 14,
    paddingBottom: 8,
    gap: 4,
    backgroundColor: colors.CHATLEFTMESSAGEBUBBLE,
    borderBottomLeftRadius: 12,
    borderBottomRightRadius: 12,
    boxShadow: '0px 2px 8px rgba(0, 0, 0, 0.25)',
  },
  title: { fontSize: 16, fontWeight: 'bold', color: colors.TEXTDARK },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  text: { flex: 1, fontSize: 16, color: colors.ALERTINFOBACKGROUND },
  handle: {
    alignSelf: 'center',
    width: 40,
    height: 4,
    borderRadius: 2,
    backgroundColor: 'rgba(0, 0, 0, 0.2)',
  },
});
