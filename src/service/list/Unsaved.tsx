import { useEffect, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useFrontScreenId } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { Draft } from '@/framework/drafts/draft';
import { isUnsaved, type ServiceRow, UNSAVED } from '../row';

/**
 * Says under a form that this device has changes of it, and perhaps its signature: they were kept when the app was closed, and
 * go out only when somebody opens the form again.
 */
export function Unsaved({ row }: { row: ServiceRow }) {
  const [isLeft, setLeft] = useState(false);
  const newest = useTakeLatest();
  const front = useFrontScreenId();
  const gone = useObservable(Draft.deletedCount);
  useEffect(() => void newest(isUnsaved(row), setLeft), [row, front, gone, newest]);
  return isLeft ? <Text style={styles.text}>{translate._(UNSAVED)}</Text> : null;
}

const styles = StyleSheet.create({
  text: {
    paddingHorizontal: 8,
    paddingBottom: 4,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTERROR,
  },
});
