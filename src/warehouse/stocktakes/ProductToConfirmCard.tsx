/*
 * Draws the card of one product that waits for its quantity. Amount and unit aren't kept here:
 * both fields show what `product` holds and hand each edit to the stocktake, so a new value
 * appears only once the card is rendered with a changed `product`. The two buttons also just call
 * the stocktake. The card's own state is limited to the figures for comparison, which it fetches
 * itself.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import type { Big } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvStepper } from '@/ui/fields/NuvStepper';
import { formatCountedQuantity } from './countedQuantity';
import { describeScannedVariants, type ProductToConfirm } from './countingRequests';
import type { OpenStocktake } from './openStocktake';

/**
 * Shows a scanned product with what was counted of it and, if the user may see that, its stock level and the
 * difference. He enters quantity and unit; one button counts the product, another removes it uncounted.
 */
export function ProductToConfirmCard({
  stocktake,
  product,
}: {
  /**
   * The effect below depends on this object's identity: another object makes the card fetch its
   * figures again.
   */
  stocktake: OpenStocktake;
  product: ProductToConfirm;
}) {
  const { reading } = product;
  // The reading must contain a product: its key is needed for both requests, its code and name for
  // the heading.
  const card = reading.stokkart!;
  // If there are any, the unit can't be changed. The texts also serve as React keys, so they have
  // to differ from each other.
  const variants = describeScannedVariants(reading);
  const [quantities, setQuantities] = useState<{ stockLevel?: Big; counted?: Big; unitName?: string }>({});
  useEffect(() => {
    // Both requests run at the same time and are stored together, so stock and count appear in one
    // step. The stock level is fetched even if it is hidden, as the unit's name comes with it.
    // Typing an amount doesn't fetch again.
    void Promise.all([
      stocktake.fetchStockLevel(card._key),
      stocktake.contents.fetchProductQuantity(card._key),
    ]).then(([{ quantity: stockLevel, unitName }, counted]) =>
      setQuantities({ stockLevel, counted, unitName }),
    );
  }, [stocktake, card._key]);
  const { stockLevel, counted, unitName } = quantities;
  /** Returns a quantity with the main unit: "12,00 Adet"; without it until the server has told the unit. */
  const describeQuantity = (quantity: Big) =>
    [formatCountedQuantity(quantity), unitName].filter(Boolean).join(' ');
  // Positive if less was counted than is in stock: 12 - 15 gives -3, 5 - 0 gives 5. A `Big` of
  // zero is an object and so truthy, which is why a count of 0 still gives a difference, and why
  // the text below needs `eq(0)` to leave out a zero one.
  const difference = stockLevel && counted && stockLevel.minus(counted);
  // Amounts may be negative, down to -999,999. Until `product.unit` is set, the unit of the
  // reading is selected.
  return (
    <View style={styles.card}>
      <View style={styles.line}>
        <Text style={styles.name}>{`${card.stokkartkodu} - ${card.aciklama}`}</Text>
        <NuvButton
          icon="close"
          label={`${card.aciklama}: ${translate._('Kaldır')}`}
          color={colors.LISTGRAYDARK}
          onPress={() => stocktake.dismissProductToConfirm(product)}
        />
      </View>
      {variants.map(text => (
        <Text key={text} style={styles.text}>
          {text}
        </Text>
      ))}
      <Text style={styles.text}>
        {stocktake.hidesStockLevels ? null : (
          <>
            <Text style={styles.bold}>{`${translate._('Stokta')}: `}</Text>
            {stockLevel ? describeQuantity(stockLevel) : '…'}
            {'   '}
          </>
        )}
        <Text style={styles.bold}>{`${translate._('Sayılan')}: `}</Text>
        {counted ? describeQuantity(counted) : '…'}
        {!stocktake.hidesStockLevels && difference && !difference.eq(0) ? (
          <Text
            style={styles.difference}
          >{`   ${translate._('Fark')}: ${describeQuantity(difference)}`}</Text>
        ) : null}
      </Text>
      <View style={styles.line}>
        <NuvStepper
          usesKeypad
          label="Miktar"
          hideLabel
          min={-999_999}
          decimals={decimalsFor('miktar')}
          value={product.amount}
          onChange={amount => stocktake.changeProductToConfirm(product, { amount })}
          testID="depo-sayim-miktar-input"
          style={styles.amount}
        />
        <NuvCombo
          label="Birim"
          hideLabel
          readonly={variants.length > 0}
          options={(reading.birimcomboinit ?? []) as [string, string][]}
          value={product.unit ?? reading._key_secilibirim}
          onChange={unit => stocktake.changeProductToConfirm(product, { unit })}
          style={styles.unit}
        />
      </View>
      <NuvButton
        text={translate._('Ekle')}
        testID="depo-sayim-ekle-btn"
        onPress={() => stocktake.countConfirmedProduct(product)}
      />
    </View>
  );
}

/**
 * Margins don't collapse in React Native: without a top margin, stacked cards are 12 apart, not
 * 24.
 */
const styles = StyleSheet.create({
  card: {
    margin: 12,
    marginTop: 0,
    padding: 12,
    gap: 8,
    borderWidth: 2,
    borderRadius: 8,
    borderColor: colors.NUVLOGOORANGE,
  },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flex: 1, fontSize: 18, fontWeight: 'bold', color: colors.TEXTDARK },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  bold: { fontWeight: 'bold' },
  difference: { fontWeight: 'bold', color: colors.TEXTERROR },
  amount: { flex: 3, marginBottom: 0 },
  unit: { flex: 2, marginBottom: 0 },
});
