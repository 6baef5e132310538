import type { ReactNode } from 'react';
import { LayoutAnimation, Pressable, StyleSheet, View } from 'react-native';

interface Props<S> {
  sections: readonly S[];
  /** Index of the open section. Its owner keeps it; any other value: none is open. */
  activeSection?: number | false;
  renderHeader: (section: S, index: number, isActive: boolean) => ReactNode;
  renderContent: (section: S, index: number, isActive: boolean) => ReactNode;
  /** Beside the header, for controls that take their own taps. */
  renderBesideHeader?: (section: S) => ReactNode;
  /** The tapped header, or false when it was the open one. */
  onChange?: (index: number | false) => void;
  isTouchEnabled?: boolean;
  /** Accessible name of a header. */
  accessibleNameOf?: (section: S) => string;
  /** Of opening and closing, in milliseconds. */
  duration?: number;
}

/** Sections below each other, at most one of them open. */
export function AccordionCore<S>(p: Props<S>) {
  return (
    <View>
      {p.sections.map((section, index) => {
        const isActive = index === p.activeSection;
        return (
          <View key={index}>
            <View style={styles.row}>
              <Pressable
                role="button"
                aria-expanded={isActive}
                accessibilityLabel={p.accessibleNameOf?.(section)}
                disabled={!p.isTouchEnabled}
                style={styles.header}
                onPress={() => {
                  if (p.duration)
                    LayoutAnimation.configureNext({
                      duration: p.duration,
                      update: { type: 'easeInEaseOut' },
                    });
                  p.onChange?.(isActive ? false : index);
                }}
              >
                {p.renderHeader(section, index, isActive)}
              </Pressable>
              {p.renderBesideHeader?.(section)}
            </View>
            {isActive ? p.renderContent(section, index, isActive) : null}
          </View>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  header: { flex: 1 },
});
