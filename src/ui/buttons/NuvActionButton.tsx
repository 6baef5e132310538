import { useContext, useState } from 'react';
import {
  ActivityIndicator,
  Pressable,
  type ScaledSize,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { type EdgeInsets, SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { usePressAfterEditing } from '@/ui/fields/usePressAfterEditing';
import type { IconName } from '@/utils/images/icons';
import { openDialog } from '../dialogs/dialogs';
import { columnCount } from '../page/columns';
import { Icon } from './Icon';

export interface ActionItem<K = string> {
  key: K;
  value: string;
  icon?: IconName;
  onPress: (key: K) => void;
}

interface Props<K> {
  items?: readonly ActionItem<K>[];
  customIcon?: IconName;
  /** Called at each press, before the menu of `items` opens. */
  onPress?: () => void;
  /** The button's name for screen readers, and the menu's title. */
  label?: string;
  /** Shows `label` beside the icon in a wide window. */
  showsLabel?: boolean;
  color?: string;
  testID?: string;
  /** 'left' for a second button. */
  position?: 'left' | 'right';
  /** The button is in the bar below the screens, see BottomBarButton. */
  isInBottomBar?: boolean;
  /** Shows a spinner in place of the icon. */
  isBusy?: boolean;
}

/**
 * Shows the round button at the lower right. Pressing it opens a menu of `items`, if there are any, and calls the
 * chosen one.
 */
export function NuvActionButton<K = string>({
  items = [],
  customIcon,
  onPress,
  label = 'İşlemler',
  showsLabel = false,
  color = colors.TEXTORANGE,
  testID = 'action-button',
  position = 'right',
  isInBottomBar = false,
  isBusy = false,
}: Props<K>) {
  const isWide = columnCount(useWindowDimensions().width) > 1;
  const press = usePressAfterEditing(async () => {
    onPress?.();
    if (!items.length) return;
    const item = await openDialog<ActionItem<K>>(label, close => <ActionMenu items={items} close={close} />, {
      isQuestion: true,
      isSheet: true,
      closesOnOutsideTap: true,
    });
    item?.onPress(item.key);
  });
  return (
    <Pressable
      role="button"
      accessibilityLabel={translate._(label)}
      aria-busy={isBusy}
      testID={testID}
      onPress={press}
      style={({ pressed }) => [
        styles.button,
        isInBottomBar ? (isWide ? styles.inWideBar : styles.inBar) : { bottom: 16, [position]: 16 },
        isWide && showsLabel && styles.withLabel,
        { backgroundColor: color },
        pressed && styles.pressed,
      ]}
    >
      {isBusy ? (
        <ActivityIndicator color={colors.TEXTLIGHT} />
      ) : (
        <Icon name={customIcon ?? 'add'} size={26} color={colors.TEXTLIGHT} />
      )}
      {isWide && showsLabel ? <Text style={styles.text}>{translate._(label)}</Text> : null}
    </Pressable>
  );
}

/** Height of the menu's last row, and of what lies above and below the screens. */
const SPACE_AROUND_ITEMS = 92;

/** Returns the items in pages, in their order, each with as many as fit above the button in the user's letter size. */
function splitIntoPages<T>(
  items: readonly T[],
  { height, fontScale }: ScaledSize,
  insets: EdgeInsets | null,
): T[][] {
  const free = height - SPACE_AROUND_ITEMS - (insets ? insets.top + insets.bottom : 0);
  const size = Math.max(1, Math.floor(free / (64 * Math.max(1, fontScale))));
  return Array.from({ length: Math.ceil(items.length / size) }, (_, page) =>
    items.slice(page * size, (page + 1) * size),
  );
}

/** Shows the items above the button, page by page, and closes with the chosen one. */
function ActionMenu<K>({
  items,
  close,
}: {
  items: readonly ActionItem<K>[];
  close: (item?: ActionItem<K>) => void;
}) {
  const pages = splitIntoPages(items, useWindowDimensions(), useContext(SafeAreaInsetsContext));
  const [page, setPage] = useState(0);
  /** Returns the button that turns to another page of the menu; disabled if there is none. */
  const pageButton = (icon: IconName, name: string, targetPage: number, testID?: string) => (
    <Pressable
      role="button"
      accessibilityLabel={translate._(name)}
      aria-disabled={!pages[targetPage]}
      disabled={!pages[targetPage]}
      testID={testID}
      onPress={() => setPage(targetPage)}
      style={[styles.round, !pages[targetPage] && styles.pale]}
    >
      <Icon name={icon} color={colors.TEXTLIGHT} />
    </Pressable>
  );
  return (
    <View style={styles.actions}>
      {(pages[page] ?? []).map(item => (
        <Pressable
          key={String(item.key)}
          role="button"
          accessibilityLabel={translate._(item.value)}
          testID={item.value}
          onPress={() => close(item)}
          style={({ pressed }) => [styles.action, pressed && styles.pressed]}
        >
          <Text style={styles.text}>{translate._(item.value)}</Text>
          <Icon name={item.icon ?? 'chevron-forward'} color={colors.TEXTLIGHT} />
        </Pressable>
      ))}
      <View style={styles.foot}>
        {pages.length > 1 ? (
          <>
            {pageButton('arrow-back', 'Önceki sayfa', page - 1)}
            {pageButton('arrow-forward', 'Sonraki sayfa', page + 1, 'action-button-forward')}
          </>
        ) : null}
        <Pressable
          role="button"
          accessibilityLabel={translate._('Kapat')}
          onPress={() => close()}
          style={[styles.round, styles.close]}
        >
          <Icon name="close" color={colors.TEXTLIGHT} />
        </Pressable>
      </View>
    </View>
  );
}

const shadow = { boxShadow: '0px 2px 6px rgba(0, 0, 0, 0.3)' };

const styles = StyleSheet.create({
  button: {
    ...shadow,
    position: 'absolute',
    width: 56,
    height: 56,
    borderRadius: 28,
    alignItems: 'center',
    justifyContent: 'center',
  },
  withLabel: { width: 'auto', flexDirection: 'row', gap: 8, paddingHorizontal: 16 },
  // Half out of the bar, so that it still looks like a floating button.
  inBar: {
    position: 'relative',
    marginTop: -12,
    marginBottom: 4,
    marginRight: 16,
    borderWidth: 2,
    borderColor: colors.TEXTLIGHT,
  },
  // Within the bar: the rows above it have their menu buttons here.
  inWideBar: {
    position: 'relative',
    width: 44,
    height: 44,
    marginVertical: 2,
    marginRight: 16,
  },
  pressed: { opacity: 0.8 },
  text: { fontSize: fonts.FONTSIZEHEADERTEXT, fontWeight: 'bold', color: colors.TEXTLIGHT, flexShrink: 1 },
  actions: { alignSelf: 'stretch', alignItems: 'flex-end', gap: 12 },
  action: {
    ...shadow,
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 18,
    borderRadius: 26,
    backgroundColor: colors.NUVLOGOYELLOW,
  },
  // The button that closes the menu is where the one in the bar has opened it.
  foot: { flexDirection: 'row', gap: 16, alignSelf: 'stretch', marginBottom: -12 },
  round: {
    width: 56,
    height: 56,
    borderRadius: 28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.DISABLEDBACKGROUNDACTIONBUTTON,
  },
  pale: { opacity: 0.5 },
  close: { marginLeft: 'auto', backgroundColor: colors.TEXTORANGE },
});
