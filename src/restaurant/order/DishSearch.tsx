/*
 * Finds dishes either by typed name or by barcode, depending on the mode. Typed text is searched
 * in the loaded menu on each change and the finds go to the parent through `onFound`, while the
 * barcode bar works on the order's own scan queue and reports nothing there.
 */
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

/**
 * Filled by the name search only; in barcode mode the ref is not passed on.
 */
export interface SearchHandle {
  /** Clears the field, so that the next dish can be typed. */
  startNextSearch: () => void;
}

interface Props {
  ref?: Ref<SearchHandle>;
  order: PendingOrder;
  mode: SearchMode;
  /**
   * Gets undefined for blank text, which tells "no search" from a search without finds.
   */
  onFound: (dishes: Dish[] | undefined) => void;
}

const MODES = [{ ...BARCODE_MODE, quantity: 'typed' }] as const;

/** Shows a search for dishes by a part of their name, or a field for barcodes, which adds dishes itself. */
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
  // Without a dependency list the handle is renewed on each render, so it sees the current text.
  useImperativeHandle(ref, () => ({
    startNextSearch() {
      // An empty field is left alone, focus included.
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
