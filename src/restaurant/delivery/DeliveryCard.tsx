/*
 * Turns an order row into a pressable card; the only state kept here is whether the platform's
 * logo could be loaded. The card decides once whether a payment is recorded, and then shows either
 * the split that describePayment works out or the payment that is expected. Detail leaves out what
 * has no value, so a sparse order gives a shorter card. Pressing the card is left to the caller,
 * while the phone button hands the number to zxcommon itself.
 */
import { useState } from 'react';
import { Image, Pressable, StyleSheet, Text, View } from 'react-native';
import { appinfo } from '@/core/appinfo';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import type { RestaurantOrderRow } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { PAYMENT_LABELS } from '@/restaurant/board/TableCard';
import type { PaymentState } from '@/restaurant/payment/paymentStore';
import { formatWithCurrency } from '@/restaurant/shared/amounts';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { type Platform, platformOf } from './deliveryOrder';

/** Shows a delivery: who gets it, where, and what it costs. */
export function DeliveryCard({
  order,
  isFinished,
  paying,
  onPress,
}: {
  order: RestaurantOrderRow;
  /**
   * Comes from the caller and isn't worked out from `durum` here. A cancelled order can be
   * finished too, which is why the payment check below looks at `durum` again.
   */
  isFinished: boolean;
  /**
   * Picks a pair from PAYMENT_LABELS: the first item is the text to translate, the second the
   * background colour. Without it no payment banner is drawn.
   */
  paying?: PaymentState;
  onPress: () => void;
}) {
  const platform = platformOf(order);
  // Held in a constant so that the check for a number still counts inside the button's `onPress`;
  // TypeScript forgets such a check on a property of `order` within a callback.
  const phone = order.pkceptelno;
  // Asks whether an amount was given, not whether it is above zero. "0.00" counts as paid, because
  // the whole sum can have been paid by card; a missing amount doesn't, and then the expected
  // payment is shown.
  const isPaid = isFinished && order.durum !== 'İ' && !!toBig(order.nakitodenen);
  // Either part may be missing without leaving a stray space. If both are, the result is "" and
  // Detail draws no address at all.
  const address = [order.pkadres1, order.pkadres2].filter(Boolean).join(' ');
  return (
    <Pressable
      role="button"
      testID={order.fisno}
      accessibilityLabel={`${order.fisno} ${order.pkadsoyad ?? ''}`}
      onPress={onPress}
      style={({ pressed }) => [styles.card, pressed && styles.pressed]}
    >
      <View style={styles.head}>
        <Text style={styles.number}>{order.fisno}</Text>
        <Text style={styles.text}>{String(order.saat ?? '').slice(0, 5)}</Text>
        <Text numberOfLines={1} style={[styles.text, styles.waiter]}>
          {order.songarsonadi}
        </Text>
      </View>
      {paying ? (
        <Text style={[styles.paying, { backgroundColor: PAYMENT_LABELS[paying][1] }]}>
          {translate._(PAYMENT_LABELS[paying][0])}
        </Text>
      ) : null}
      {order.durum === 'İ' ? <Text style={styles.cancelled}>{`X ${translate._('İptal')}`}</Text> : null}
      <View style={styles.row}>
        <View style={styles.who}>
          <Detail label="Ad Soyad" value={order.pkadsoyad} />
          <Detail label="Adres" value={address} />
          <Detail label="Cep Tel" value={order.pkceptelno} />
          {isPaid ? (
            <Detail label="Ödeme" value={describePayment(order)} isGold />
          ) : (
            <Detail label="Beklenen Ödeme" value={order.beklenenodemesekli} isGold />
          )}
        </View>
        {phone ? (
          <NuvButton
            icon="phone"
            word="Ara"
            label={`${translate._('Ara')}: ${phone}`}
            color={colors.ACTIONPOSITIVE}
            style={styles.call}
            onPress={() => void zxcommon.getPhoneSmsMail('phone', phone)}
          />
        ) : null}
      </View>
      <View style={styles.row}>
        <Text style={styles.sum}>
          {`${translate._('Tutar')}: `}
          <Text style={styles.gold}>{formatNumber(toBigOrZero(order.tumsiparistutari), 2)}</Text>
        </Text>
        {platform ? <PlatformLogo platform={platform} /> : null}
      </View>
    </Pressable>
  );
}

/**
 * Returns what was paid in cash, and the rest of the total as paid otherwise: "Nakit 100,00 TL, Nakit Dışı 50,00 TL". A
 * part of 0 is left out; "" if both are.
 */
function describePayment({ nakitodenen, tumsiparistutari }: RestaurantOrderRow): string {
  // With cash of 405 and a total of 1005 the second part becomes 600. With cash of 0 it is the
  // whole 1005, and only that part is named.
  const cash = toBigOrZero(nakitodenen);
  const parts = [
    ['Nakit', cash],
    ['Nakit Dışı', toBigOrZero(tumsiparistutari).minus(cash)],
  ] as const;
  // An empty array makes flatMap drop the part, so no stray comma is left by it. The test is
  // "greater than 0", so a negative rest, when more cash than the total is recorded, is left out
  // as well.
  return parts
    .flatMap(([name, sum]) => (sum.gt(0) ? `${translate._(name)} ${formatWithCurrency(sum)}` : []))
    .join(', ');
}

function Detail({ label, value, isGold }: { label: string; value?: string; isGold?: boolean }) {
  // Keeps a label from standing alone without a value; callers can therefore pass optional fields
  // unchecked.
  if (!value) return null;
  return (
    <Text style={styles.text}>
      {`${translate._(label)}: `}
      <Text style={[styles.value, isGold && styles.gold]}>{value}</Text>
    </Text>
  );
}

/**
 * Must have an entry for each Platform, as PlatformLogo looks names up by it. The keys also serve
 * as file names of the pictures, the values as visible and spoken text.
 */
const NAMES = { yemeksepeti: 'Yemeksepeti', getiryemek: 'GetirYemek' };

function PlatformLogo({ platform }: { platform: Platform }) {
  // Starts as failed if no address for the pictures is configured, so no request is made for a
  // useless one. Once a picture fails to load, the name stays for as long as this component is
  // mounted.
  const [failed, setFailed] = useState(!appinfo.platformIconsUrl);
  if (failed) return <Text style={styles.platform}>{NAMES[platform]}</Text>;
  return (
    <Image
      source={{ uri: `${appinfo.platformIconsUrl}${platform}.png` }}
      onError={() => setFailed(true)}
      accessibilityLabel={NAMES[platform]}
      accessibilityIgnoresInvertColors
      resizeMode="contain"
      style={styles.logo}
    />
  );
}

const GOLD = '#FFD54A';
const styles = StyleSheet.create({
  card: { padding: 12, gap: 4, borderRadius: 10, backgroundColor: '#00585C' },
  pressed: { opacity: 0.75 },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingBottom: 6,
    borderBottomWidth: 1,
    borderColor: colors.TEXTLIGHT,
  },
  number: { fontSize: 18, fontWeight: 'bold', color: GOLD },
  text: { flexShrink: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTLIGHT },
  waiter: { flex: 1, textAlign: 'right' },
  value: { fontWeight: 'bold' },
  gold: { color: GOLD },
  paying: { padding: 4, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
  cancelled: { fontSize: 22, fontWeight: 'bold', textAlign: 'right', color: '#E3B5FF' },
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  who: { flex: 1, gap: 4 },
  call: { minWidth: 56, minHeight: 56 },
  sum: { fontSize: 24, fontWeight: 'bold', color: colors.TEXTLIGHT },
  platform: {
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: 6,
    fontWeight: 'bold',
    color: '#00585C',
    backgroundColor: colors.TEXTLIGHT,
  },
  logo: { width: 96, height: 32 },
});
