/*
 * Draws the payment page of one bill on top of a payment model, which does the loading, saving and
 * closing and whose `entry` holds the amounts and choices. The components subscribe to the
 * observables of both, and what the user taps or picks goes back as a call on them. Sums are
 * therefore never kept in component state; only whether the options are unfolded is. The page ends
 * in two ways: the user leaves, after a question if something would be lost, or the model reports
 * the bill as paid and the page closes with the answer true.
 */
import { useEffect, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { keyText } from '@/core/keys';
import { navigation, useScreenModel, useUnsavedCheck } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { askWhichRecord } from '@/restaurant/order/waiterQuestions';
import { formatMoney, formatWithCurrency } from '@/restaurant/shared/amounts';
import { ProblemBar } from '@/restaurant/shared/ProblemBar';
import type { Row } from '@/restaurant/shared/types';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { confirmDiscard, useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { MONEY_RULES } from '@/ui/fields/numberTyping';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { useLabelsFitBeside } from '@/ui/page/columns';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { isMethodOffered, methodColor, type PaymentMethod, paymentRefusal, remainingIn } from './billAmounts';
import type { BillPayment, PaymentQuestions } from './billPayment';
import { billKindOf, type PaymentParams } from './billToPay';
import { userPayments } from './paymentStore';

/**
 * Returns a function that opens a list, in which the user picks one record, and waits for that. It returns the record,
 * undefined if he leaves. `screenName`: the list's code, such as "Scf1100".
 */
const createPicker = (screenName: string, lookupCode: string) => () =>
  navigation.openScreen<Row>(screenName, {
    screenName,
    isLookup: true,
    pageType: 'LOOKUP',
    lookupCode,
    listFilter: [],
  });

/**
 * The questions that the payment model can put to the user, handed to it by openPayment. The
 * object is made once for all payments, so it may hold nothing that belongs to a single bill: what
 * differs comes in as an argument.
 */
const asked: PaymentQuestions = {
  askForAmount: (method, value, limit) =>
    askForNumberOnKeypad({ text: method.aciklama, value, limit, ...MONEY_RULES }),
  pickAccount: createPicker('Scf1100', 'unvan'),
  pickGuestCard: createPicker('Ote1060', 'kartno'),
  askWhichRecord,
};

/**
 * Milliseconds between two refreshes of the bill, so ten seconds.
 */
const FOLLOW_MS = 10_000;

/**
 * Apart from `componentId` and `title`, all props are passed on as they are to openPayment, which
 * makes the model from them.
 */
interface Props extends PaymentParams {
  /**
   * Names this screen to the navigation: the model, the way back and the answer all go by it, so
   * they must use the same one.
   */
  componentId: string;
  title?: string;
}

/** Waiters and couriers take the money for a bill here. Hands back true when it is paid. */
export function PaymentScreen({ componentId, title = 'Tahsilat', ...screenParams }: Props) {
  // load isn't awaited, so the page can be drawn before it has finished, with what the entry holds
  // until then.
  const collection = useScreenModel(
    componentId,
    () => userPayments().openPayment(screenParams, appServices, asked),
    made => void made.load(),
  );
  const [hasInfo, setInfo] = useState(false);
  const { entry } = collection;
  const bill = useObservable(entry.bill);
  const isSaving = useObservable(collection.isSaving);
  const problem = useObservable(collection.problem);
  // Above 700 the two blocks stand side by side, at exactly 700 still below each other. The `wide`
  // style reverses the row, so the amounts, which come first in the tree, are on top of a narrow
  // page but to the right of the buttons on a wide one.
  const isWide = useWindowDimensions().width > 700;
  const prints = useObservable(entry.usesTerminal);
  const atOnce = useObservable(entry.paysAllAtOnce);
  // The name stands on the button, so the waiter sees a wrong guest or account before the money is booked to it.
  const card = useObservable(entry.guestCard);
  // Looked up by the `turu` of a method; other kinds find undefined. A part of the guest's text
  // that is missing is dropped with its separator, and without a card the text is empty, which
  // MethodButton treats like no payer. The hook inside the literal is fine as long as it runs at
  // each render: don't put it behind a condition.
  const payers: Record<string, string | undefined> = {
    O: [card?.odano, card?.misafiradisoyadi].filter(Boolean).join(' · '),
    A: useObservable(entry.account)?.unvan,
  };
  // This only hides buttons. A method that is filtered out stays in `bill.methods` with the amount
  // it has.
  const offered = bill.methods.filter(method => isMethodOffered(method, prints));
  // More was taken than is owed, for instance 580 by card for a bill that has since become 500.
  // The buttons then leave out what remains, which would be -80.
  const isOver = toBigOrZero(bill.remaining).lt(0);
  // What kept the bill open leaves the message bar when it is paid, or when something else is missing.
  const refusal = paymentRefusal(bill) ?? '';
  // The cleanup still knows the refusal of the render that set it up. So when the text changes,
  // the old message is removed and not the new one, and closing the screen removes the last.
  useEffect(() => () => infoPanel.removeMessage(refusal), [refusal]);

  // Nothing to warn about means no question. If the user keeps his entries, closeScreen must not
  // be called, so it stands last in the condition; it can also refuse by itself, and then the page
  // stays.
  const leave = useLeaveScreen(async () => {
    // Read with `get` at the moment of leaving, as the value from the last render may be out of
    // date. During a save there is no question, and closeScreen alone decides.
    const text = collection.isSaving.get() ? undefined : await collection.leaveWarning();
    if ((!text || (await confirmDiscard(text))) && collection.closeScreen()) navigation.pop(componentId);
  });
  // A function, so that the entry is looked at when the check is made and not when the page was
  // drawn.
  useUnsavedCheck(() => entry.hasPayments);
  // Only a payment that was opened with an `order` is refreshed; for others the last argument is
  // false.
  usePolling(() => collection.refreshBill(), FOLLOW_MS, !!screenParams.order);
  // The screen closes once the bill is paid, also if the payment was sent at an earlier visit.
  useEffect(() => {
    // The timeout lets the code that has just set `isPaid` run to its end before the screen goes
    // away.
    const close = () => setTimeout(() => navigation.closeWithAnswer(componentId, true));
    // The bill can be paid already when this effect runs, and then no change would follow that
    // `watch` could report.
    if (collection.isPaid.get()) close();
    // React calls what `watch` returns as the cleanup, so a closed screen no longer reacts.
    return collection.isPaid.watch(close);
  }, [collection, componentId]);

  // `rest` stays undefined for the kind 'B' and for all methods once too much was taken, which
  // makes MethodButton leave out that line. During a save the methods, the reset and the save
  // button are disabled, but the options can still be unfolded.
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      <ScrollView contentContainerStyle={[styles.page, isWide && styles.wide]}>
        <View style={isWide && styles.side}>
          {screenParams.about ? <Text style={styles.about}>{screenParams.about.join(' · ')}</Text> : null}
          {atOnce ? (
            <Text role="status" style={styles.atOnce}>
              {translate._('Direkt tahsilat: ilk dokunuş hesabın tamamını alır ve kapatır.')}
            </Text>
          ) : null}
          <BillAmounts collection={collection} />
          {hasInfo ? <PaymentOptions collection={collection} /> : null}
        </View>
        <View style={[styles.ways, isWide && styles.side]}>
          {offered.map(method => (
            <MethodButton
              key={method.id}
              method={method}
              rest={method.turu === 'B' || isOver ? undefined : remainingIn(bill, method)}
              payer={payers[method.turu]}
              disabled={isSaving}
              onPress={() => void collection.enterPayment(method)}
            />
          ))}
        </View>
      </ScrollView>
      <CashToHandOver name="Para Üstü" sum={bill.change} />
      <CashToHandOver name="Bahşiş İçin Eksik" sum={bill.missingForTip} isMissing />
      <ProblemBar text={problem} />
      <View style={styles.foot}>
        <NuvButton
          icon="options"
          testID="restoran-kasa-switch"
          word="Bilgiler"
          onPress={() => setInfo(!hasInfo)}
        />
        <NuvButton
          icon="filter-remove"
          word="Tutarları Sıfırla"
          color={colors.ACTIONNEGATIVE}
          disabled={isSaving}
          onPress={entry.clearAmounts}
        />
        <NuvButton
          text={translate._(isSaving ? 'Kaydediliyor ...' : 'Tahsilat Yap')}
          testID="restoran-tahsilat-yap"
          icon={isSaving ? undefined : 'checkmark'}
          color={colors.ACTIONPOSITIVE}
          disabled={isSaving}
          style={styles.save}
          onPress={() => void collection.save()}
        />
      </View>
    </View>
  );
}

/** What the guest gets back, or has still to give. */
function CashToHandOver({ name, sum, isMissing }: { name: string; sum: string; isMissing?: boolean }) {
  // Zero or less draws nothing, so the page can place both bars without a check: a change of
  // "74.50" shows, "0.00" doesn't.
  if (!toBigOrZero(sum).gt(0)) return null;
  return (
    <View style={[styles.change, isMissing && styles.missing]}>
      <Text style={styles.changeText}>{translate._(name)}</Text>
      <Text role="status" style={styles.changeText}>
        {formatWithCurrency(sum)}
      </Text>
    </View>
  );
}

/**
 * The sums of the bill, with what is left in large type. That has the error color until it is
 * exactly 0. A surplus paid ahead counts as settled and loses its minus sign, while an ordinary
 * bill that fell below what was taken keeps the sign and the error color.
 */
function BillAmounts({ collection }: { collection: BillPayment }) {
  const bill = useObservable(collection.entry.bill);
  // Only a table's final bill starts from all that was ordered; the others start from what is due.
  const showsAdvance = billKindOf(collection.screenParams) === 'table' && !bill.isAdvance;
  // What was paid ahead is the difference: 480 ordered and 300 due give 180. The row is left out
  // if this is 0 or negative.
  const advances = toBigOrZero(bill.ordered).minus(toBigOrZero(bill.due));
  // A party can pay ahead for more than it has ordered by now.
  const isOver = bill.isAdvance && toBigOrZero(bill.remaining).lt(0);
  // The name is also the React key, so no two rows may share one. The values are partly text and
  // partly big numbers, and formatWithCurrency takes both.
  const rows: [string, unknown][] = [
    ['Tutar', showsAdvance ? bill.ordered : bill.due],
    ...(showsAdvance && advances.gt(0) ? ([['Ön Ödeme', advances]] as [string, unknown][]) : []),
    ['Ödenen', bill.paid],
  ];
  // The hint to choose another method needs a bill that is paid in part, such as 15 of 40; before
  // the first payment and after the last it is absent. The no-break space keeps the amount and its
  // currency on one line.
  return (
    <View style={styles.amounts}>
      <View style={styles.sums}>
        {rows.map(([name, value]) => (
          <View key={name}>
            <Text style={styles.label}>{translate._(name)}</Text>
            <Text style={styles.text}>{formatWithCurrency(value)}</Text>
          </View>
        ))}
      </View>
      <View>
        <Text style={styles.label}>{translate._(isOver ? 'Siparişten Fazla' : 'Kalan')}</Text>
        <Text
          role="status"
          style={[styles.left, (isOver || toBigOrZero(bill.remaining).eq(0)) && styles.settled]}
        >
          {`${formatMoney(isOver ? toBigOrZero(bill.remaining).abs() : bill.remaining)}\u00a0${data.anadovizadi}`}
        </Text>
        {!bill.isAdvance && toBigOrZero(bill.paid).gt(0) && toBigOrZero(bill.remaining).gt(0) ? (
          <Text style={styles.text}>{translate._('Başka ödeme türü seçin')}</Text>
        ) : null}
      </View>
    </View>
  );
}

/**
 * The middle line of the button shows the payer if the method has an amount and a payer is known,
 * otherwise what remains, and nothing if that is undefined.
 */
function MethodButton({
  method,
  rest,
  payer,
  disabled,
  onPress,
}: {
  method: PaymentMethod;
  /**
   * In the currency of the method: for a bill of 125.50 the euro button gets "4.18".
   */
  rest?: string;
  payer?: string;
  disabled: boolean;
  onPress: () => void;
}) {
  // A guest or account that was chosen before any amount was entered isn't shown yet; the button
  // still tells what remains.
  const isUsed = toBigOrZero(method.tutar).gt(0);
  // Without this room the buttons get a basis of 45% instead of 30%, so two stand in a row instead
  // of three.
  const roomy = useLabelsFitBeside();
  return (
    <Pressable
      role="button"
      testID={method.aciklama}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.way,
        !roomy && styles.large,
        { backgroundColor: methodColor(method) },
        pressed && styles.pressed,
      ]}
    >
      <Text numberOfLines={2} style={styles.wayName}>
        {method.aciklama}
      </Text>
      {isUsed && payer ? (
        <Text numberOfLines={2} style={styles.rest}>
          {payer}
        </Text>
      ) : rest === undefined ? null : (
        <Text style={styles.rest}>{`${translate._('Kalan')}: ${formatMoney(rest)}`}</Text>
      )}
      <Text style={[styles.wayAmount, isUsed && styles.used]}>{formatMoney(method.tutar)}</Text>
    </Pressable>
  );
}

/**
 * The entry "-" must stay first, since PaymentOptions removes it with `slice(1)`.
 */
const BILLING = [
  ['-', '-'],
  ['O', 'Özet'],
  ['D', 'Detaylı'],
] as const;

/**
 * Each change goes straight into the entry; there is nothing to confirm. Folding the options away
 * unmounts them, but the choices stay, as they live in the entry.
 */
function PaymentOptions({ collection }: { collection: BillPayment }) {
  const { entry, screenParams } = collection;
  const atOnce = useObservable(entry.paysAllAtOnce);
  const box = useObservable(entry.cashBox);
  const account = useObservable(entry.account);
  const card = useObservable(entry.guestCard);
  const billing = useObservable(entry.invoicing);
  const hasTerminal = useObservable(entry.hasTerminal);
  const prints = useObservable(entry.usesTerminal);
  const { restaurantData, advance } = screenParams;
  // Money in advance can't go on an account, whatever the setting says. `advance` also hides the
  // guest card and the choice of invoice below.
  const hasAccounts = !advance && isYes(restaurantData.settings.tahsilattaacikhesap);
  // When the terminal prints, "-" is no longer offered for the invoice, unless it is the current
  // value: the combo would otherwise hold a value that is missing from its options.
  return (
    <View style={styles.info}>
      <NuvSwitch label="Direkt Tahsilat" value={atOnce} onChange={on => entry.setPaysAllAtOnce(on)} />
      {hasTerminal ? (
        <NuvSwitch label="Pavo'ya Fiş Gönder" value={prints} onChange={on => entry.setUsesTerminal(on)} />
      ) : null}
      <NuvCombo
        label="Kasa"
        testID="restoran-tahsilat-kasa"
        options={restaurantData.cashBoxes}
        value={keyText(box)}
        onChange={key => entry.cashBox.set(key)}
      />
      {hasAccounts ? (
        <NuvLookup
          label="Cari Kart"
          targetscreenid="scf1100"
          targetresultkey="unvan"
          value={account}
          onChange={(_, row) => entry.setAccount(row)}
          onUnresolved={collection.onUnresolved('account')}
        />
      ) : null}
      {!advance && appServices.userSettings().hasRight('ote.ote1060.00') ? (
        <NuvLookup
          label="Pos Kart"
          targetscreenid="ote1060"
          targetresultkey="kartno"
          infofields={['misafiradisoyadi']}
          value={card}
          onChange={(_, row) => entry.guestCard.set(row)}
          onUnresolved={collection.onUnresolved('card')}
        />
      ) : null}
      {!advance && billKindOf(screenParams) !== 'delivery' ? (
        <NuvCombo
          label="Faturala"
          testID="restoran-tahsilat-faturala"
          options={prints && billing !== '-' ? BILLING.slice(1) : BILLING}
          value={billing}
          onChange={key => entry.invoicing.set(key)}
        />
      ) : null}
    </View>
  );
}

/**
 * `maxWidth` keeps a lone button in the last row from growing across the page. `large` has to come
 * after `way` in the style list, because it overrides its basis and maximum.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  page: { padding: 8, gap: 8 },
  wide: { flexDirection: 'row-reverse' },
  side: { flex: 1 },
  about: { padding: 8, fontSize: fonts.FONTSIZEHEADERTEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  atOnce: {
    padding: 10,
    marginBottom: 8,
    borderRadius: 8,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTLIGHT,
    backgroundColor: colors.ALERTWARNINGBACKGROUND,
  },
  amounts: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    columnGap: 12,
    justifyContent: 'space-between',
    padding: 12,
    borderRadius: 8,
    backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR,
  },
  sums: { gap: 2 },
  label: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  left: { fontSize: 28, fontWeight: 'bold', color: colors.TEXTERROR },
  settled: { color: colors.TEXTSUCCESS },
  info: { padding: 8, gap: 8 },
  ways: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  way: {
    flexBasis: '30%',
    maxWidth: '33%',
    flexGrow: 1,
    minHeight: 88,
    padding: 8,
    borderRadius: 8,
    justifyContent: 'space-between',
  },
  large: { flexBasis: '45%', maxWidth: '50%' },
  pressed: { opacity: 0.6 },
  wayName: { fontSize: 15, fontWeight: 'bold', color: colors.TEXTDARK },
  rest: { fontSize: 12, color: colors.TEXTDARK },
  wayAmount: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', textAlign: 'right', color: colors.TEXTDARK },
  used: { color: '#0B5A30' },
  change: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    padding: 12,
    backgroundColor: colors.ALERTSUCCESSBACKGROUND,
  },
  missing: { backgroundColor: colors.ALERTWARNINGBACKGROUND },
  changeText: { fontSize: 20, fontWeight: 'bold', color: colors.TEXTLIGHT },
  foot: { flexDirection: 'row', gap: 8, padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  save: { flex: 1, minHeight: 52 },
});
