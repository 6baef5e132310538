/*
 * Turns a function that derives a title and code from a list's context into a component, which
 * calls it on each render and shows the two on one line.
 */
import type { ComponentType } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import type { Ctx } from './types';

/** For `top`: whose rows these are, where a list belongs to one record. */
export const heading = <L,>(
  of: (c: Ctx<L>) => [title: string | undefined, code?: string] | undefined,
): ComponentType<{ list: Ctx<L> }> =>
  function Heading({ list }) {
    // `of` may return undefined; the empty array then leaves both parts undefined instead of
    // making the destructuring throw.
    const [title, code] = of(list) ?? [];
    // One part is enough for the line; without either, no empty padded strip remains.
    if (!title && !code) return null;
    return (
      <View style={styles.line}>
        <Text style={styles.title} numberOfLines={3}>
          {title}
        </Text>
        <Text style={styles.code}>{code}</Text>
      </View>
    );
  };

const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    paddingTop: 8,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  title: { flex: 1, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  code: {
    flexShrink: 1,
    maxWidth: '50%',
    textAlign: 'right',
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.LISTGRAYDARK,
  },
});
