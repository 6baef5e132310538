import { useEffect, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useFrontScreenId } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import type { ServiceFormRow } from '@/core/records/service';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { Draft } from '@/framework/drafts/draft';
import { HAS_DRAFT_TEXT, hasDraft } from '../serviceFormRow';

/**
 * Shows below a form in the list that this device has unsaved changes of it, which are only sent when somebody opens
 * the form again and saves it.
 */
export function DraftNotice({ row }: { row: ServiceFormRow }) {
  const [isShown, setShown] = useState(false);
  const takeLatest = useTakeLatest();
  const frontScreenId = useFrontScreenId();
  const deletedDrafts = useObservable(Draft.deletedCount);
  useEffect(() => void takeLatest(hasDraft(row), setShown), [row, frontScreenId, deletedDrafts, takeLatest]);
  return isShown ? <Text style={styles.text}>{translate._(HAS_DRAFT_TEXT)}</Text> : null;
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
