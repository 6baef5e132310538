import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { layers, useOpenLayers } from '@/ui/dialogs/layers';

const TICK_MS = 960;

/**
 * Shows the seconds until the board asks for a waiter's code again. At 0 it closes all dialogs and calls `onEnd`. It
 * begins anew when it is mounted again or a dialog opens or closes.
 */
export function WaiterCountdown({ seconds, onEnd }: { seconds: number; onEnd: () => void }) {
  const [secondsLeft, setLeft] = useState(seconds);
  const dialogs = useOpenLayers().length;
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    // By the clock: timers stand still while the device sleeps.
    const until = Date.now() + seconds * TICK_MS;
    const timer = setInterval(() => {
      const rest = Math.ceil((until - Date.now()) / TICK_MS);
      setLeft(Math.max(0, rest));
      if (rest > 0) return;
      clearInterval(timer);
      // Closes the dialogs that the last waiter has left open.
      layers.leaveAll();
      end();
    }, TICK_MS);
    return () => clearInterval(timer);
  }, [seconds, dialogs]);
  return (
    <Text role="timer" style={styles.clock}>
      {secondsLeft}
    </Text>
  );
}

const styles = StyleSheet.create({
  clock: {
    minWidth: 44,
    paddingRight: 12,
    fontSize: 20,
    fontWeight: 'bold',
    textAlign: 'right',
    color: '#FFB4A9',
  },
});
