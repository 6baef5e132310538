import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation, useBackHandler, useScreenModel } from '@/core/navigation';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForNumber } from '@/ui/dialogs/dialogs';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import type { PaymentMethod } from './paymentMethods';
import { AMOUNT_DECIMALS, PaymentModel, type PaymentProps } from './paymentModel';

const formatAmount = (value: unknown) => formatNumber(value, AMOUNT_DECIMALS);
const NO_PAYMENT_METHOD =
  'Bu fatura için ödeme türü yok. Ofiste en az bir ödeme planı el terminali için işaretlenmeli. Sonra faturayı yeniden kaydedin.';

export function InvoicePaymentScreen({
  componentId,
  title = 'Ödeme Planı',
  ...props
}: PaymentProps & { componentId: string; title?: string }) {
  const payment = useScreenModel(
    componentId,
    () => new PaymentModel(props, appServices, answer => navigation.closeWithAnswer(componentId, answer)),
    made => void made.load(),
  );
  const stage = useObservable(payment.stage);
  const saving = useObservable(payment.isFinishing);
  // Money may be on its way: the screen waits for it.
  const leave = () => {
    if (!payment.isFinishing.get()) navigation.pop(componentId);
    return true;
  };
  useBackHandler(leave);

  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      {stage === 'ready' ? <PaymentEntry payment={payment} saving={saving} /> : null}
      {stage === 'loading' ? (
        <LoadingWithRetry text="Ödeme Türleri" onRetry={() => void payment.load()} />
      ) : null}
      {stage === 'failed' ? (
        <LoadFailure
          text="Fatura ve ödeme türleri okunamadı. Ödeme alınmadı, fatura duruyor."
          onRetry={() => void payment.load()}
        />
      ) : null}
    </View>
  );
}

function PaymentEntry({ payment, saving }: { payment: PaymentModel; saving: boolean }) {
  const payments = useObservable(payment.payments);
  const taken = useObservable(payment.takenPaymentText);
  const {
    remaining: rest,
    dueLater,
    dueLaterAfterCredit,
    withUnknownDueDates,
    currencyName,
    customerCredit,
    canUseCredit,
  } = payment;
  // Until all of it is spread, what is left comes first.
  const showsDueLater = rest.eq(0) && dueLaterAfterCredit.gt(0);

  async function askForAmount(box: PaymentMethod) {
    const remainingText = `${translate._('Kalan Tutar')}: ${formatAmount(payment.remainingFor(box))} ${box.currencyName}`;
    const typed = await askForNumber({
      title: 'Ödeme Tutarı',
      label: box.title,
      text: remainingText,
      value: payment.proposedAmount(box),
      decimals: AMOUNT_DECIMALS,
    });
    if (typed !== undefined) payment.enterAmount(box, typed);
  }

  return (
    <>
      <View style={styles.head}>
        <Text style={styles.account}>{payment.customerName}</Text>
        <View style={styles.sums}>
          <LabelledAmount title="Tutar" value={payment.total} currency={currencyName} />
          {withUnknownDueDates.gt(0) ? (
            <LabelledAmount title="Ödeme Planı" value={withUnknownDueDates} currency={currencyName} />
          ) : (
            <LabelledAmount
              title="Şimdi Ödenen"
              value={toBigOrZero(payment.total).minus(rest).minus(dueLater)}
              currency={currencyName}
            />
          )}
        </View>
        <Text style={styles.label}>{translate._(showsDueLater ? 'Sonra Ödenecek' : 'Kalan')}</Text>
        <Text
          role="status"
          style={[styles.rest, rest.eq(0) && (showsDueLater ? styles.owed : styles.settled)]}
        >
          {`${formatAmount(showsDueLater ? dueLaterAfterCredit : rest)} ${currencyName}`}
        </Text>
        {taken ? <Text style={styles.taken}>{taken}</Text> : null}
        {customerCredit.text ? (
          <View style={styles.credit}>
            <Text style={[styles.taken, styles.boxName]}>{customerCredit.text}</Text>
            {canUseCredit ? (
              <NuvButton
                text={translate._('Alacağından Düş')}
                color={colors.ALERTWARNINGBACKGROUND}
                disabled={saving}
                onPress={payment.useCredit}
              />
            ) : null}
          </View>
        ) : null}
      </View>
      <View style={styles.bar}>
        <Text role="heading" style={styles.barText}>
          {translate._('Ödeme Türleri')}
        </Text>
        <NuvButton icon="trash" label={translate._('Tutarları Sıfırla')} onPress={payment.clearPayments} />
      </View>
      <ScrollView style={styles.boxes}>
        {payment.paymentMethods.length ? null : (
          <Text style={styles.noWay}>{translate._(NO_PAYMENT_METHOD)}</Text>
        )}
        {payment.paymentMethods.map(box => (
          <Pressable
            key={box.id}
            role="button"
            disabled={saving}
            onPress={() => void askForAmount(box)}
            style={({ pressed }) => [styles.box, pressed && styles.pressed]}
          >
            <View style={styles.boxName}>
              <Text style={styles.boxTitle}>{box.title}</Text>
              {box.rateText ? <Text style={styles.label}>{box.rateText}</Text> : null}
            </View>
            <Text style={[styles.boxAmount, !payments[box.id] && styles.none]}>
              {`${formatAmount(payment.amountOf(box))} ${box.currencyName}`}
            </Text>
          </Pressable>
        ))}
      </ScrollView>
      <View style={styles.bottom}>
        <NuvButton
          text={translate._(saving ? 'Kaydediliyor ...' : 'Kaydet')}
          icon="ico_ok_light"
          color={colors.ACTIONPOSITIVE}
          disabled={saving}
          onPress={() => void payment.finish()}
        />
      </View>
    </>
  );
}

const LabelledAmount = ({ title, value, currency }: { title: string; value: unknown; currency: string }) => (
  <View style={styles.sum}>
    <Text style={styles.label}>{translate._(title)}</Text>
    <Text style={styles.text}>{`${formatAmount(value)} ${currency}`}</Text>
  </View>
);

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  head: { padding: 16, gap: 4 },
  account: { fontSize: fonts.FONTSIZETEXTMODAL, fontWeight: 'bold', color: colors.TEXTDARK },
  sums: { flexDirection: 'row', gap: 16, marginVertical: 8 },
  sum: { flex: 1 },
  label: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTINPUTPPLACEHOLDER },
  text: { fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTDARK },
  rest: { fontSize: 32, fontWeight: 'bold', color: colors.TEXTORANGE },
  taken: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  credit: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  owed: { color: colors.TEXTDARK },
  settled: { color: colors.TEXTSUCCESS },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingLeft: 16,
    backgroundColor: colors.BUTTONDARK,
  },
  barText: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
  boxes: { flex: 1 },
  box: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR },
  boxName: { flexShrink: 1 },
  boxTitle: { fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTDARK },
  boxAmount: { fontSize: fonts.FONTSIZETEXTMODAL, fontWeight: 'bold', color: colors.TEXTDARK },
  noWay: { padding: 16, fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTDARK },
  none: { fontWeight: 'normal', color: colors.TEXTINPUTPPLACEHOLDER },
  bottom: { padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
});
