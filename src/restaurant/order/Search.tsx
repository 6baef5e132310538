import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';
import { outside } from '@/framework/io';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { NuvBarkod } from '@/ui/scanner/NuvBarkod';
import type { Dish } from '../house/types';
import { findDishes } from './menu';
import type { SearchMode } from './Options';
import type { Order } from './order';

export interface SearchHandle {
  /** The dish is on the order: the next one can be typed or scanned at once. */
  next: () => void;
}

interface Props {
  ref?: Ref<SearchHandle>;
  order: Order;
  mode: SearchMode;
  onFound: (dishes: Dish[] | undefined) => void;
}

/** Dishes by a part of their name while it is typed, or one after the other by their codes. */
export function Search({ ref, order, mode, onFound }: Props) {
  const [text, setText] = useState('');
  const [hasCamera, setCamera] = useState(false);
  const isScan = mode === 'barkod';
  const field = useRef<TextHandle>(null);
  useImperativeHandle(ref, () => ({
    next() {
      if (!text && !isScan) return;
      setText('');
      field.current?.focus();
    },
  }));

  function type(next: string) {
    setText(next);
    if (!isScan) onFound(next.trim() ? findDishes(order.opening.house.menu, next) : undefined);
  }
  async function scan(code: string) {
    setText('');
    const wanted = code.replace(/\r?\n/, '').trim();
    if (wanted && !(await order.scan(wanted))) outside.say(`${wanted}: ${translate._('Ürün bulunamadı.')}`);
  }
  return (
    <View style={styles.search}>
      {isScan && hasCamera ? (
        <View style={styles.camera}>
          <NuvBarkod
            barcodeReceived={code => scan(String(code))}
            timeoutPeriod={3000}
            finderWidth={130}
            finderHeight={60}
            onUnavailable={() => setCamera(false)}
            style={styles.view}
          />
        </View>
      ) : null}
      <NuvTextInput
        ref={field}
        label={isScan ? 'Barkod' : 'Ürün Ara'}
        hideLabel
        placeholder={isScan ? 'Barkod' : 'Ürün Ara'}
        upper={false}
        autoFocus
        keepFocus={isScan}
        value={text}
        onChange={type}
        onSubmit={() => isScan && void scan(text)}
        actions={
          isScan ? [{ icon: 'barcode', label: 'Kamera', onPress: () => setCamera(!hasCamera) }] : undefined
        }
      />
    </View>
  );
}

const styles = StyleSheet.create({
  search: { padding: 8, borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  camera: { alignItems: 'center', paddingBottom: 8 },
  view: { width: 170, height: 170 },
});
