/*
 * Lets a user spread the total of an invoice over several boxes, each with its own currency, and
 * save the result. `Scf4200` creates a `Payment`, has it load and shows `Split` once it is ready,
 * or a loading or failure view with a retry. `Split` asks for a number when a box is tapped and
 * passes it to `Payment`, which holds the amounts and works out the rest. Saving also runs there,
 * and its answer closes the screen.
 */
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
import { KURUS, Payment, type PaymentProps } from './payment';
import type { Box } from './split';

/**
 * Uses the same `KURUS` as the number dialog, so amounts are shown with as many decimals as can be
 * typed.
 */
const money = (value: unknown) => formatNumber(value, KURUS);
const NO_WAY =
  'Bu fatura için ödeme türü yok. Ofiste en az bir ödeme planı el terminali için işaretlenmeli. Sonra faturayı yeniden kaydedin.';

/**
 * Passes everything except `componentId` and `title` on to `Payment`. The first says which screen
 * to close, the second is only shown in the navigation bar.
 */
export function Scf4200({
  componentId,
  title = 'Ödeme Planı',
  ...props
}: PaymentProps & { componentId: string; title?: string }) {
  // The callback is how `Payment` ends the screen: it closes it and hands over the answer. `load`
  // is started without waiting, so the screen is first drawn with whatever `stage` the model has
  // by then.
  const payment = useScreenModel(
    componentId,
    () => new Payment(props, appServices, answer => navigation.closeWithAnswer(componentId, answer)),
    made => void made.load(),
  );
  // The views below test for 'ready', 'loading' and 'failed'; with another value only the
  // navigation bar is drawn.
  const stage = useObservable(payment.stage);
  // Passed down to `Split`, which disables the boxes, the credit button and the save button with
  // it.
  const saving = useObservable(payment.saving);
  // Money may be on its way: the screen waits for it.
  const leave = () => {
    // Reads the current value instead of `saving`, which is as old as the last render. `pop`
    // closes the screen without an answer.
    if (!payment.saving.get()) navigation.pop(componentId);
    // Also true when the screen stays open: the press counts as handled, so the default action of
    // the back button can't close the screen during a save.
    return true;
  };
  // Shares `leave` with the navigation bar, so both ways back wait for a running save.
  useBackHandler(leave);

  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      {stage === 'ready' ? <Split payment={payment} saving={saving} /> : null}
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

/**
 * Needs a loaded `Payment`, since it reads sums and boxes without checking them. It keeps no state
 * of its own.
 */
function Split({ payment, saving }: { payment: Payment; saving: boolean }) {
  // Besides marking the boxes without an entry, this subscription redraws the component, which is
  // when the plain values below are read again.
  const payments = useObservable(payment.payments);
  const taken = useObservable(payment.taken);
  // `left` is renamed to `rest`, the amount of the whole invoice. `payment.rest(box)` is something
  // else: the amount for one box, in that box's currency.
  const { left: rest, owed, due, planned, currency, credit, canUseCredit } = payment;
  // Until all of it is spread, what is left comes first.
  const isOwed = rest.eq(0) && due.gt(0);

  async function enter(box: Box) {
    const most = `${translate._('Kalan Tutar')}: ${money(payment.rest(box))} ${box.currency}`;
    // The dialog starts with the model's proposal for this box, so the user can accept it without
    // typing.
    const typed = await askForNumber({
      title: 'Ödeme Tutarı',
      label: box.title,
      text: most,
      value: payment.proposal(box),
      decimals: KURUS,
    });
    // A typed 0 is passed on too; only undefined leaves the box untouched.
    if (typed !== undefined) payment.enter(box, typed);
  }

  // Example: with a total of 250, a `rest` of 0, 100 `owed` and 80 `due`, "Şimdi Ödenen" is 250 -
  // 0 - 100 = 150 and the large figure is 80, under "Sonra Ödenecek". With a `rest` of 50 they
  // become 250 - 50 - 100 = 100 and 50, under "Kalan". If `planned` is above 0, it takes the place
  // of the paid-now sum. `useCredit` and `clear` are handed over as bare functions, so they can't
  // rely on being called on `payment`.
  return (
    <>
      <View style={styles.head}>
        <Text style={styles.account}>{payment.account}</Text>
        <View style={styles.sums}>
          <Sum title="Tutar" value={payment.total} currency={currency} />
          {planned.gt(0) ? (
            <Sum title="Ödeme Planı" value={planned} currency={currency} />
          ) : (
            <Sum
              title="Şimdi Ödenen"
              value={toBigOrZero(payment.total).minus(rest).minus(owed)}
              currency={currency}
            />
          )}
        </View>
        <Text style={styles.label}>{translate._(isOwed ? 'Sonra Ödenecek' : 'Kalan')}</Text>
        <Text role="status" style={[styles.rest, rest.eq(0) && (isOwed ? styles.owed : styles.settled)]}>
          {`${money(isOwed ? due : rest)} ${currency}`}
        </Text>
        {taken ? <Text style={styles.taken}>{taken}</Text> : null}
        {credit.text ? (
          <View style={styles.credit}>
            <Text style={[styles.taken, styles.boxName]}>{credit.text}</Text>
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
        <NuvButton icon="trash" label={translate._('Tutarları Sıfırla')} onPress={payment.clear} />
      </View>
      <ScrollView style={styles.boxes}>
        {payment.boxes.length ? null : <Text style={styles.noWay}>{translate._(NO_WAY)}</Text>}
        {payment.boxes.map(box => (
          <Pressable
            key={box.id}
            role="button"
            disabled={saving}
            onPress={() => void enter(box)}
            style={({ pressed }) => [styles.box, pressed && styles.pressed]}
          >
            <View style={styles.boxName}>
              <Text style={styles.boxTitle}>{box.title}</Text>
              {box.rate ? <Text style={styles.label}>{box.rate}</Text> : null}
            </View>
            <Text style={[styles.boxAmount, !payments[box.id] && styles.none]}>
              {`${money(payment.amountOf(box))} ${box.currency}`}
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
          onPress={() => void payment.save()}
        />
      </View>
    </>
  );
}

/**
 * Expects an untranslated `title` and translates it here. Each `Sum` takes an equal share of the
 * row's width, through `flex` in its style.
 */
const Sum = ({ title, value, currency }: { title: string; value: unknown; currency: string }) => (
  <View style={styles.sum}>
    <Text style={styles.label}>{translate._(title)}</Text>
    <Text style={styles.text}>{`${money(value)} ${currency}`}</Text>
  </View>
);

/**
 * `boxes` fills the height that the other parts leave, and scrolls. `owed`, `settled` and `none`
 * only override parts of `rest` and `boxAmount`, so they must follow them in the style arrays.
 */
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
