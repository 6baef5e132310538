/*
 * Draws the tabs in a horizontal scroll view and keeps the selected one near the middle. The owner
 * holds the selection: a press only calls `onSelect`, and the bar moves once `selected` comes back
 * changed. Scrolling needs measurements that arrive through layout events in no fixed order, so
 * they are kept in refs and each relevant event tries again.
 */
import { type ComponentRef, useEffect, useRef } from 'react';
import { Pressable, ScrollView, StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { capitalsToTitleCase } from '@/core/text';
import { translate } from '@/core/translate';
import { useIsJustOpened } from '@/ui/dialogs/useIsJustOpened';

interface TabBarTab<K> {
  /**
   * Serves as React key and as key of the measured places, so it must be unique within the bar.
   */
  key: K;
  /** Translated here. */
  label: string;
}

interface Props<K> {
  tabs: readonly TabBarTab<K>[];
  /**
   * With undefined no tab is marked and the bar doesn't scroll by itself.
   */
  selected: K | undefined;
  onSelect: (key: K) => void;
  testID?: string;
}

/** Shows a row of tabs. Few share the width, many scroll; the selected one is always in view. */
export function TabBar<K extends string | number>({ tabs, selected, onSelect, testID }: Props<K>) {
  const bar = useRef<ComponentRef<typeof ScrollView>>(null);
  // Where each tab lies within the scrolled content, as last laid out. A ref, because a new
  // measurement needs no new drawing.
  const places = useRef(new Map<K, { x: number; width: number }>());
  const width = useRef(0);

  /** Scrolls the selected tab into the middle, so that its neighbours can be reached too. */
  function scrollToSelected(animated: boolean) {
    // Does nothing until both the tab and the bar are measured. A tab at 300 that is 100 wide, in
    // a bar of 360, gives 300 + 50 - 180 = 170; near the start the result would be negative and
    // becomes 0.
    const place = selected === undefined ? undefined : places.current.get(selected);
    if (place && width.current)
      bar.current?.scrollTo({ x: Math.max(0, place.x + place.width / 2 - width.current / 2), animated });
  }
  // Animated, as the user sees the selection change; the calls after a layout jump instead.
  useEffect(() => scrollToSelected(true), [selected]);
  // When the bar scrolls, another tab comes under the finger: the second half of a double tap must not select it.
  const isFirstMoment = useIsJustOpened(selected);

  return (
    <ScrollView
      ref={bar}
      horizontal
      role="tablist"
      testID={testID}
      keyboardShouldPersistTaps="handled"
      showsHorizontalScrollIndicator={false}
      onLayout={({ nativeEvent }) => {
        // Stored before the scroll, which reads it.
        width.current = nativeEvent.layout.width;
        scrollToSelected(false);
      }}
      style={styles.bar}
      contentContainerStyle={[styles.content, isFirstMoment && styles.deaf]}
    >
      {tabs.map(({ key, label }) => {
        const active = key === selected;
        return (
          <Pressable
            key={key}
            role="tab"
            aria-selected={active}
            accessibilityLabel={translate._(label)}
            onPress={() => onSelect(key)}
            onLayout={({ nativeEvent }) => {
              // Other tabs only record their place here, ready for when they are selected.
              places.current.set(key, nativeEvent.layout);
              if (active) scrollToSelected(false);
            }}
            style={({ pressed }) => [styles.tab, active && styles.active, pressed && styles.pressed]}
          >
            <Text style={[styles.text, active && styles.activeText]}>
              {capitalsToTitleCase(translate._(label))}
            </Text>
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexGrow: 0,
    flexShrink: 0,
    backgroundColor: colors.TABBARBACKGROUND,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  content: { flexGrow: 1, paddingHorizontal: 4 },
  deaf: { pointerEvents: 'none' },
  tab: {
    flexGrow: 1,
    minHeight: 48,
    minWidth: 64,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderBottomWidth: 3,
    borderColor: 'transparent',
  },
  active: { borderColor: colors.TABBARTEXTSELECTION },
  pressed: { opacity: 0.6 },
  text: { fontSize: fonts.FONTSIZETABBAR, color: colors.TABBARTEXTDEFAULT },
  activeText: { color: colors.TABBARTEXTSELECTION, fontWeight: 'bold' },
});
