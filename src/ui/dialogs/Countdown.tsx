import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { twoDigits } from '@/core/days';
import { fonts } from '@/core/fonts';

/** Shows the time that is left, such as "1:59", and calls `onEnd` when it is over. */
export function Countdown({ seconds, onEnd }: { seconds: number; onEnd: () => void }) {
  const [secondsLeft, setSecondsLeft] = useState(seconds);
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    // By the clock: timers stand still while the app is in the background.
    const until = Date.now() + seconds * 1000;
    const timer = setInterval(() => {
      const rest = Math.ceil((until - Date.now()) / 1000);
      if (rest < 0) end();
      else setSecondsLeft(rest);
    }, 1000);
    return () => clearInterval(timer);
  }, [seconds]);
  return (
    <Text role="timer" style={styles.time}>
      {`${twoDigits(Math.floor(secondsLeft / 60))}:${twoDigits(secondsLeft % 60)}`}
    </Text>
  );
}

const styles = StyleSheet.create({
  time: {
    paddingBottom: 12,
    fontSize: fonts.FONTSIZEHEADERTEXTMODAL,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTMODAL,
  },
});
