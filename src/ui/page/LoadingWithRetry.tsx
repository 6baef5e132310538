import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvSpinnerWithoutModal } from './NuvSpinner';

const LONG_WAIT_MS = 5000;

/**
 * Whether one has been waiting for a while: then the user may ask anew, or turn back.
 * @param isWaiting counts the waits where one follows the other, each with a while of its own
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
 * The same, and a way to ask anew. Who does that gives up an answer that may be near, so each try has more time than the one
 * before: on a line that takes six seconds he would never get any.
 */
export function useRetry(
  isWaiting: boolean | number,
  onRetry: () => void,
): [isLong: boolean, again: () => void] {
  const [tries, setTries] = useState(1);
  const again = () => {
    setTries(tries + 1);
    onRetry();
  };
  return [useLongWait(isWaiting, tries), again];
}

/** What is needed to go on. */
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
  // On the way in the bar's round corners lie over the page's lower edge.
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
