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
import { describeScannedVariants, type ProductToConfirm } from './countingJob';
import type { OpenStocktake } from './openStocktake';

/** A stock that was read, with what is there of it. It is counted when its quantity is confirmed. */
export function ProductToConfirmCard({
  stocktake,
  shown,
}: {
  stocktake: OpenStocktake;
  shown: ProductToConfirm;
}) {
  const { reading } = shown;
  const stock = reading.stokkart!;
  const variants = describeScannedVariants(reading);
  const [there, setThere] = useState<{ booked?: Big; counted?: Big; unit?: string }>({});
  useEffect(() => {
    void Promise.all([
      stocktake.fetchStockLevel(stock._key),
      stocktake.contents.fetchProductQuantity(stock._key),
    ]).then(([{ amount: booked, unit }, counted]) => setThere({ booked, counted, unit }));
  }, [stocktake, stock._key]);
  const { booked, counted, unit } = there;
  const much = (amount: Big) => [formatCountedQuantity(amount), unit].filter(Boolean).join(' ');
  const difference = booked && counted && booked.minus(counted);
  return (
    <View style={styles.card}>
      <View style={styles.line}>
        <Text style={styles.name}>{`${stock.stokkartkodu} - ${stock.aciklama}`}</Text>
        <NuvButton
          icon="close"
          label={`${stock.aciklama}: ${translate._('Kaldır')}`}
          color={colors.LISTGRAYDARK}
          onPress={() => stocktake.dismissProductToConfirm(shown)}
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
            {booked ? much(booked) : '…'}
            {'   '}
          </>
        )}
        <Text style={styles.bold}>{`${translate._('Sayılan')}: `}</Text>
        {counted ? much(counted) : '…'}
        {!stocktake.hidesStockLevels && difference && !difference.eq(0) ? (
          <Text style={styles.difference}>{`   ${translate._('Fark')}: ${much(difference)}`}</Text>
        ) : null}
      </Text>
      <View style={styles.line}>
        <NuvStepper
          usesKeypad
          label="Miktar"
          hideLabel
          min={-999_999}
          decimals={decimalsFor('miktar')}
          value={shown.amount}
          onChange={amount => stocktake.changeProductToConfirm(shown, { amount })}
          testID="depo-sayim-miktar-input"
          style={styles.amount}
        />
        <NuvCombo
          label="Birim"
          hideLabel
          readonly={variants.length > 0}
          options={(reading.birimcomboinit ?? []) as [string, string][]}
          value={shown.unit ?? reading._key_secilibirim}
          onChange={unit => stocktake.changeProductToConfirm(shown, { unit })}
          style={styles.unit}
        />
      </View>
      <NuvButton
        text={translate._('Ekle')}
        testID="depo-sayim-ekle-btn"
        onPress={() => stocktake.countConfirmedProduct(shown)}
      />
    </View>
  );
}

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
