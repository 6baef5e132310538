import type { ReactNode } from 'react';
import { LayoutAnimation, Pressable, StyleSheet, View } from 'react-native';

interface Props<S> {
  sections: readonly S[];
  /** Index of the open section; any other value means that none is open. The parent stores it. */
  activeSection?: number | false;
  renderHeader: (section: S, index: number, isActive: boolean) => ReactNode;
  renderContent: (section: S, index: number, isActive: boolean) => ReactNode;
  /** Controls beside the header, which take their own taps. */
  renderBesideHeader?: (section: S) => ReactNode;
  /** Called with the index of the section to open, or false when the user closes the open one. */
  onChange?: (index: number | false) => void;
  isTouchEnabled?: boolean;
  /** What a screen reader says for a header. */
  accessibleNameOf?: (section: S) => string;
  /** How long opening and closing takes, in milliseconds. */
  duration?: number;
}

/** Shows sections below each other, at most one of them open. */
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
