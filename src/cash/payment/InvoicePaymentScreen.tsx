/*
 * Draws the screen on which a user divides an invoice's total among payment methods.
 * `InvoicePaymentScreen` creates a `PaymentModel`, starts its loading and picks the view for its
 * current `stage`. Once that is 'ready', `PaymentEntry` shows the model's totals and passes taps
 * and typed amounts back to it. Neither component keeps amounts of its own: they subscribe to the
 * model's observables and read its plain properties afresh on each render. Finishing happens in
 * the model, whose answer closes the screen, while going back closes it without one.
 */
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation, useBackHandler, useScreenModel } from '@/core/navigation';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { appServices, servicesForPeriod } from '@/framework/appServices';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForNumber } from '@/ui/dialogs/dialogs';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import type { PaymentMethod } from './paymentMethods';
import { AMOUNT_DECIMALS, PaymentModel, type PaymentProps } from './paymentModel';

/** Returns an amount as users write it, with two decimals: "1.234,50". */
const formatAmount = (value: unknown) => formatNumber(value, AMOUNT_DECIMALS);
/**
 * Stays untranslated here and goes through `translate._` when the empty list is drawn. This
 * constant is evaluated once on import, so a translation made here would keep the language of that
 * moment.
 */
const NO_PAYMENT_METHOD =
  'Bu fatura için ödeme türü yok. Ofiste en az bir ödeme planı el terminali için işaretlenmeli. Sonra faturayı yeniden kaydedin.';

/**
 * Here the user enters by which methods an invoice is paid. Opened when he saves the invoice, which the document screen
 * does after this one has closed.
 */
export function InvoicePaymentScreen({
  componentId,
  title = 'Ödeme Planı',
  donem_kodu,
  ...props
}: PaymentProps & { componentId: string; title?: string; donem_kodu?: number }) {
  // `componentId`, `title` and `donem_kodu` are taken out of `props` above, so the model doesn't
  // get the period itself. It gets services already chosen for that period, and whatever it calls
  // through them depends on this choice. The callback hands the model's answer to whoever opened
  // the screen and closes it in the same step.
  const payment = useScreenModel(
    componentId,
    () =>
      new PaymentModel(props, servicesForPeriod(appServices, donem_kodu), answer =>
        navigation.closeWithAnswer(componentId, answer),
      ),
    model => void model.load(),
  );
  // Decides which of the three views below is drawn. With any other value only the navigation bar
  // would show, so a new stage needs a branch of its own.
  const stage = useObservable(payment.stage);
  // This copy is for drawing: it disables buttons and changes the text of the save button. `leave`
  // reads the observable itself instead.
  const isFinishing = useObservable(payment.isFinishing);
  /**
   * Closes the screen without payments. Does nothing while `isFinishing`. Returns true, so that the back button does
   * nothing else.
   */
  const leave = () => {
    // `get()` gives the value at the moment of the press. The `isFinishing` from the last render
    // could still be false if finishing has begun but the screen hasn't been drawn again. Unlike
    // `closeWithAnswer`, `pop` hands over no answer.
    if (!payment.isFinishing.get()) navigation.pop(componentId);
    return true;
  };
  // The back button gets the same function as the arrow in the navigation bar, so the check on
  // `isFinishing` holds for both ways out.
  useBackHandler(leave);

  // `PaymentEntry` is only mounted at 'ready', because it reads totals and methods from the model
  // without checking whether they have been loaded. Both retry handlers call the same `load` as
  // the first start, so it has to cope with being called again on the same model.
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      {stage === 'ready' ? <PaymentEntry payment={payment} isFinishing={isFinishing} /> : null}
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

/** Totals, payment methods and the button that finishes the payment. */
function PaymentEntry({ payment, isFinishing }: { payment: PaymentModel; isFinishing: boolean }) {
  // Serves two purposes: it tells which methods have an entry, by their `id`, and its changes
  // redraw this component. The amounts destructured below are plain values, not observables, so
  // they are only as fresh as the last render.
  const payments = useObservable(payment.payments);
  // Has a subscription of its own, so a change of this text redraws the component even if no
  // amount changes. An empty text hides the line.
  const takenPaymentText = useObservable(payment.takenPaymentText);
  const {
    remaining,
    dueLater,
    dueLaterAfterCredit,
    withUnknownDueDates,
    currencyName,
    customerCredit,
    canUseCredit,
  } = payment;
  // What is due later is only shown once the whole invoice is paid by some method.
  const showsDueLater = remaining.eq(0) && dueLaterAfterCredit.gt(0);

  /** Asks the user how much is paid by this method, and enters it. */
  async function askForAmount(method: PaymentMethod) {
    // The amount stands next to the method's own currency, which needn't be the invoice's, so it
    // comes from `remainingFor(method)` and not from `remaining`. It is worked out before the
    // dialog opens and doesn't change while the user types.
    const remainingText = `${translate._('Kalan Tutar')}: ${formatAmount(payment.remainingFor(method))} ${method.currencyName}`;
    const typedAmount = await askForNumber({
      title: 'Ödeme Tutarı',
      label: method.title,
      text: remainingText,
      value: payment.proposedAmount(method),
      decimals: AMOUNT_DECIMALS,
    });
    // Compares with undefined rather than testing for a truthy value, so a typed 0 still reaches
    // the model. With undefined, the earlier entry stays as it is.
    if (typedAmount !== undefined) payment.enterAmount(method, typedAmount);
  }

  // Example: of a total of 100, 0 remains and 30 is due later, or 20 after credit. "Şimdi Ödenen"
  // is 100 - 0 - 30 = 70, and the large figure is 20 under "Sonra Ödenecek". If 40 still remains,
  // they are 100 - 40 - 30 = 30 and 40 under "Kalan". An amount in `withUnknownDueDates` replaces
  // the paid-now figure. The success colour needs a remainder of exactly 0 and nothing due later.
  // `useCredit` and `clearPayments` are passed without their object, so they must work when called
  // detached from `payment`.
  return (
    <>
      <ScrollView style={styles.head} contentContainerStyle={styles.headContent}>
        <Text style={styles.account}>{payment.customerName}</Text>
        <View style={styles.amounts}>
          <LabelledAmount title="Tutar" value={payment.total} currency={currencyName} />
          {withUnknownDueDates.gt(0) ? (
            <LabelledAmount title="Ödeme Planı" value={withUnknownDueDates} currency={currencyName} />
          ) : (
            <LabelledAmount
              title="Şimdi Ödenen"
              value={toBigOrZero(payment.total).minus(remaining).minus(dueLater)}
              currency={currencyName}
            />
          )}
        </View>
        <Text style={styles.label}>{translate._(showsDueLater ? 'Sonra Ödenecek' : 'Kalan')}</Text>
        <Text
          role="status"
          style={[styles.remaining, remaining.eq(0) && (showsDueLater ? styles.dueLater : styles.settled)]}
        >
          {`${formatAmount(showsDueLater ? dueLaterAfterCredit : remaining)} ${currencyName}`}
        </Text>
        {takenPaymentText ? <Text style={styles.note}>{takenPaymentText}</Text> : null}
        {customerCredit.text ? (
          <View style={styles.credit}>
            <Text style={[styles.note, styles.methodName]}>{customerCredit.text}</Text>
            {canUseCredit ? (
              <NuvButton
                text={translate._('Alacağından Düş')}
                color={colors.ALERTWARNINGBACKGROUND}
                disabled={isFinishing}
                onPress={payment.useCredit}
              />
            ) : null}
          </View>
        ) : null}
      </ScrollView>
      <View style={styles.bar}>
        <Text role="heading" style={styles.barText}>
          {translate._('Ödeme Türleri')}
        </Text>
        <NuvButton icon="trash" label={translate._('Tutarları Sıfırla')} onPress={payment.clearPayments} />
      </View>
      <ScrollView style={styles.methods}>
        {payment.paymentMethods.length ? null : (
          <Text style={styles.noMethod}>{translate._(NO_PAYMENT_METHOD)}</Text>
        )}
        {payment.paymentMethods.map(method => (
          <Pressable
            key={method.id}
            role="button"
            disabled={isFinishing}
            onPress={() => void askForAmount(method)}
            style={({ pressed }) => [styles.method, pressed && styles.pressed]}
          >
            <View style={styles.methodName}>
              <Text style={styles.methodTitle}>{method.title}</Text>
              {method.rateText ? <Text style={styles.label}>{method.rateText}</Text> : null}
            </View>
            <Text style={[styles.methodAmount, !payments[method.id] && styles.unpaid]}>
              {`${formatAmount(payment.amountOf(method))} ${method.currencyName}`}
            </Text>
          </Pressable>
        ))}
      </ScrollView>
      <View style={styles.bottom}>
        <NuvButton
          text={translate._(isFinishing ? 'Kaydediliyor ...' : 'Kaydet')}
          icon="checkmark"
          color={colors.ACTIONPOSITIVE}
          disabled={isFinishing}
          onPress={() => void payment.finish()}
        />
      </View>
    </>
  );
}

/**
 * Translates `title` itself, so callers pass the untranslated text. `currency` is printed as
 * given.
 */
const LabelledAmount = ({ title, value, currency }: { title: string; value: unknown; currency: string }) => (
  <View style={styles.amount}>
    <Text style={styles.label}>{translate._(title)}</Text>
    <Text style={styles.text}>{`${formatAmount(value)} ${currency}`}</Text>
  </View>
);

/**
 * `methods.minHeight` is 112, which is two rows of `method.minHeight` 56: change them together. In
 * style arrays the later entry wins, so `unpaid`, `settled` and `dueLater` must come after the
 * style that they adjust. `methodName` may shrink, so that a long title wraps instead of pushing
 * the amount out of the row; the credit text uses it for the same reason, next to its button.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  // On a small phone a long text scrolls, so that two payment methods stay in view.
  head: { flexGrow: 0, flexShrink: 1 },
  headContent: { padding: 16, gap: 4 },
  account: { fontSize: fonts.FONTSIZETEXTMODAL, fontWeight: 'bold', color: colors.TEXTDARK },
  amounts: { flexDirection: 'row', gap: 16, marginVertical: 8 },
  amount: { flex: 1 },
  label: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTINPUTPPLACEHOLDER },
  text: { fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTDARK },
  remaining: { fontSize: 32, fontWeight: 'bold', color: colors.TEXTORANGE },
  note: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  credit: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  dueLater: { color: colors.TEXTDARK },
  settled: { color: colors.TEXTSUCCESS },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingLeft: 16,
    backgroundColor: colors.BUTTONDARK,
  },
  barText: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
  methods: { flex: 1, minHeight: 112 },
  method: {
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
  methodName: { flexShrink: 1 },
  methodTitle: { fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTDARK },
  methodAmount: { fontSize: fonts.FONTSIZETEXTMODAL, fontWeight: 'bold', color: colors.TEXTDARK },
  noMethod: { padding: 16, fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTDARK },
  unpaid: { fontWeight: 'normal', color: colors.TEXTINPUTPPLACEHOLDER },
  bottom: { padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
});
