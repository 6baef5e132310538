import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvSpinnerWithoutModal } from './NuvSpinner';

const LONG_WAIT_MS = 5000;

/**
 * Returns true once a wait has lasted 5 seconds times `tries`; false before, and again when the wait is over. Shows
 * nothing: the caller then offers another try. `isWaiting` may be a number instead of true: each new one begins a new
 * wait.
 */
export function useLongWait(isWaiting: boolean | number = true, tries = 1): boolean {
  const [long, setLong] = useState(false);
  useEffect(() => {
    setLong(false);
    if (!isWaiting) return;
    const timer = setTimeout(() => setLong(true), LONG_WAIT_MS * tries);
    return () => clearTimeout(timer);
  }, [isWaiting, tries]);
  return long;
}

/**
 * Returns whether the user has waited too long, and a function for the retry button, which calls `onRetry`. Never tries
 * again by itself. Each try gets 5 seconds more than the one before, because on a slow connection the answer may be
 * near.
 */
export function useRetry(
  isWaiting: boolean | number,
  onRetry: () => void,
): [isLong: boolean, retry: () => void] {
  const [tries, setTries] = useState(1);
  const retry = () => {
    setTries(tries + 1);
    onRetry();
  };
  return [useLongWait(isWaiting, tries), retry];
}

/** Shows that something is loading. After a while, buttons appear to try again or, with `onGiveUp`, to cancel. */
export function LoadingWithRetry({
  text,
  specialText,
  onRetry,
  onGiveUp,
}: {
  text?: string;
  /** Shown as it is, in place of "... Yükleniyor". */
  specialText?: string;
  onRetry: () => void;
  onGiveUp?: () => void;
}) {
  const [isLong, retry] = useRetry(true, onRetry);
  return (
    <View style={styles.page}>
      <NuvSpinnerWithoutModal _text={text} specialText={specialText} />
      {isLong ? (
        <View style={styles.buttons}>
          {onGiveUp ? (
            <NuvButton
              text={translate._('Vazgeç')}
              color={colors.BUTTONLIGHT}
              textColor={colors.BUTTONDARK}
              onPress={onGiveUp}
              style={styles.button}
            />
          ) : null}
          <NuvButton text={translate._('Tekrar Dene')} icon="refresh" onPress={retry} style={styles.button} />
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  // While a page slides in, the bar's round corners cover its lower edge.
  buttons: {
    position: 'absolute',
    bottom: 24,
    left: 0,
    right: 0,
    flexDirection: 'row',
    gap: 12,
    paddingHorizontal: 20,
    paddingVertical: 12,
  },
  button: { flex: 1, minHeight: 52 },
});
