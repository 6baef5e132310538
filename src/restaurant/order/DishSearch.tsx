import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import type { Dish } from '@/core/records/restaurant';
import { BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { BARCODE_MODE } from '@/framework/barcode/scanModes';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { findDishes } from './menuHeadings';
import type { SearchMode } from './OptionsDialog';
import type { PendingOrder } from './pendingOrder';

export interface SearchHandle {
  /** The dish is on the order: the next one can be typed at once. */
  startNextSearch: () => void;
}

interface Props {
  ref?: Ref<SearchHandle>;
  order: PendingOrder;
  mode: SearchMode;
  onFound: (dishes: Dish[] | undefined) => void;
}

const MODES = [{ ...BARCODE_MODE, quantity: 'said' }] as const;

/** Dishes by a part of their name while it is typed, or one after the other by their codes. */
export const DishSearch = ({ mode, order, ...p }: Props) =>
  mode === 'barkod' ? (
    <BarcodeBar
      queue={order.scans}
      modes={MODES}
      offersDefinitions={false}
      showsFailedCodes={false}
      showsLog
    />
  ) : (
    <NameSearch order={order} {...p} />
  );

function NameSearch({ ref, order, onFound }: Omit<Props, 'mode'>) {
  const [text, setText] = useState('');
  const field = useRef<TextHandle>(null);
  useImperativeHandle(ref, () => ({
    startNextSearch() {
      if (!text) return;
      setText('');
      field.current?.focus();
    },
  }));
  return (
    <View style={styles.search}>
      <NuvTextInput
        ref={field}
        label="Ürün Ara"
        hideLabel
        placeholder="Ürün Ara"
        upper={false}
        autoFocus
        value={text}
        onChange={next => {
          setText(next);
          onFound(next.trim() ? findDishes(order.place.restaurantData.menu, next) : undefined);
        }}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  search: { padding: 8, borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
});
