/*
 * Lets the waiter edit the unit price and discount of one order line in a dialog, and resolves
 * with the edited copy. State holds just the chosen price list and the two typed texts. The line
 * itself is worked out from the stored one on each render, so the head shows the new amount before
 * anything is confirmed. Nothing is sent from here: the caller stores the answer, and gets
 * undefined after "Vazgeç".
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { toBigOrZero } from '@/core/numbers';
import type { TableOrderLine } from '@/core/records/restaurant';
import {
  formatMoney,
  formatQuantity,
  formatWithCurrency,
  listPrice,
  portionPrice,
  taxStateOfPrice,
} from '@/restaurant/shared/amounts';
import { priceOptions } from '@/restaurant/shared/options';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';
import { withNewPrice } from './lineChanges';

interface NewPrice {
  line: TableOrderLine;
  fiyattipi: string;
}

/**
 * Asks for another price or discount of a line. Returns the line with both, and the price list that was chosen:
 * "fiyat2", "0" for a typed price.
 */
export const askForPrice = (line: TableOrderLine, mayTreat: boolean): Promise<NewPrice | undefined> =>
  openDialog<NewPrice>('Fiyat Değiş', close => <PriceDialog line={line} mayTreat={mayTreat} close={close} />);

/**
 * Turns numbers and typed text alike into text with two decimals: "100.0000000000" becomes
 * "100.00", and a cleared field counts as "0.00".
 */
const plain = (value: unknown) => toBigOrZero(value).toFixed(2);

function PriceDialog({
  line: stored,
  mayTreat,
  close,
}: {
  line: TableOrderLine;
  mayTreat: boolean;
  close: (answer?: NewPrice) => void;
}) {
  const [fiyattipi, setKind] = useState('0');
  const [price, setPrice] = useState(plain(stored.birimfiyati));
  const [rate, setRate] = useState(plain(stored.indirimorani));
  // The tax state follows the chosen price list, and stays that of the stored line if the list
  // gives none. It has to be in the line before the amount is calculated.
  const kdvdurumu = taxStateOfPrice(stored, fiyattipi) || stored.kdvdurumu;
  // Starts from `stored` each time, never from an earlier result, so repeated typing can't add up.
  const line = withNewPrice({ ...stored, kdvdurumu }, plain(price), plain(rate));
  // Also serves "İkram Yaz", whose line keeps the stored price and tax state with 100 percent off:
  // what was typed is ignored.
  const done = (answer: TableOrderLine) => () => close({ line: answer, fiyattipi });
  return (
    <DialogBox
      title="Fiyat Değiş"
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, onPress: done(line) },
        ...(mayTreat
          ? [
              {
                text: 'İkram Yaz',
                color: colors.NUVLOGOORANGE,
                onPress: done(withNewPrice(stored, plain(stored.birimfiyati), '100')),
              },
            ]
          : []),
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <View style={styles.fields}>
        <View style={styles.head}>
          <Text style={styles.name}>{line.stokadi}</Text>
          <Text role="status" style={styles.sum}>
            {`${formatQuantity(line.miktar)} X ${formatMoney(portionPrice(line))} ${line.dovizadi || data.anadovizadi} = ${formatWithCurrency(line.tutari)}`}
          </Text>
        </View>
        <NuvCombo
          label="Fiyat Tipi"
          options={[['0', '...'], ...priceOptions(stored)]}
          value={fiyattipi}
          onChange={kind => {
            setKind(kind);
            // "0" stands for no list, so choosing it leaves the price in the field.
            if (kind !== '0') setPrice(plain(listPrice(stored, kind)));
          }}
        />
        <NuvNumberInput
          label={kdvdurumu === 'H' ? 'Birim Fiyatı (KDV hariç)' : 'Birim Fiyatı'}
          decimals={2}
          value={price}
          onChange={text => {
            setPrice(text ?? '');
            // A typed price belongs to no list. Without this, the list chosen before would be
            // returned with a price that isn't its own.
            setKind('0');
          }}
        />
        <NuvNumberInput
          label="İndirim %"
          decimals={2}
          limit={100}
          value={rate}
          onChange={text => setRate(text ?? '')}
        />
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  fields: { gap: 12 },
  head: { padding: 12, borderRadius: 8, backgroundColor: '#216565', gap: 4 },
  name: { fontSize: fonts.FONTSIZETEXTMODAL, fontWeight: 'bold', color: colors.TEXTLIGHT },
  sum: { fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTLIGHT },
});
