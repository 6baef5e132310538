/*
 * Shows the user's route day and records its start, visits and end. loadDay fetches the day into
 * loadedDay; on drawing, visits saved since then are added, and the cards derive their state from
 * this merged day with findVisit instead of storing it. A day card leads through
 * askAndSaveDayRecord to a dialog that checks the odometer and saves, after which the day is read
 * again. A customer card opens another screen, and the day is read again when this one reappears.
 * Functions of routeDay decide on refusals; the handlers here only show them.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { hasKey, keyText } from '@/core/keys';
import { navigation, useOnReappear } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { formatNumber } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import { parameter } from '@/core/parameters';
import { hasRight } from '@/core/rights';
import { isScreenAvailable } from '@/core/screenRegistry';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { findUnsavedOrders } from '@/framework/drafts/documentDrafts';
import { locateDevice } from '@/platform/location';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { Icon } from '@/ui/buttons/Icon';
import { type ActionItem, NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import { TabBar } from '@/ui/page/TabBar';
import type { IconName } from '@/utils/images/icons';
import {
  DAY_END,
  DAY_START,
  dayEndConditions,
  dayRefusal,
  findVisit,
  groupByCustomer,
  hoursAndMinutes,
  implausibleDistance,
  odometerProblem,
  positionToSend,
  type RouteCustomer,
  type RouteDay,
  routeKeyOf,
  type StoredVisit,
  VISIT_END,
  VISIT_START,
  visitRefusal,
} from './routeDay';
import { askVisitDetails } from './VisitDialog';
import { UnsentVisits } from './visitOutbox';
import { fetchDay, fetchLastOdometer, saveVisit, visitsSinceLoad } from './visitRequests';

/** Returns whether the company has switched on this setting for visits. */
const isParameterOn = (name: string) => isYes(parameter(`dag.rota.ziyaret.${name}`));

/** Asks the user whether so many kilometres since the last reading are right. */
async function confirmDistance(kilometres: number): Promise<boolean> {
  const text = `${translate._('Son okunandan bu yana yol (km):')} ${formatNumber(kilometres, 0)}\n${translate._('Kilometre doğru mu?')}`;
  // Compares with the one agreeing answer, so whatever else comes back counts as a no.
  return (await askUser({ type: 'Warning', title: 'Araç KM', text, choices: ['Evet', 'Hayır'] })) === 'Evet';
}

/**
 * The user's day on his route: he starts it, visits one customer after the other, and ends it. A second tab lists what
 * he has done.
 */
export function RouteScreen({ componentId }: { componentId: string }) {
  // Undefined until the first successful answer. After that a failed loading leaves the old value
  // in place, so the cards stay usable.
  const [loadedDay, setLoadedDay] = useState<RouteDay>();
  // Visits saved since the last loading belong to the day, so that nothing is started twice while a slow answer is on
  // its way.
  const newVisits = useObservable(visitsSinceLoad);
  // Built anew on each drawing, and undefined as long as nothing is loaded. With 3 loaded visits
  // and 1 saved since, the handlers and cards below see 4. The loaded object itself isn't changed.
  const day = loadedDay && { ...loadedDay, visits: [...loadedDay.visits, ...newVisits] };
  // Reason of the last failure, for the box above the day. It doesn't replace the day.
  const [problem, setProblem] = useState<string>();
  // True from the start, so that the first drawing, which comes before the effect below has run,
  // already shows the loading view and not an empty page.
  const [busy, setBusy] = useState(true);
  const [tab, setTab] = useState(0);
  const takeLatest = useTakeLatest();
  // A ref and not state: a second tap can come before the screen is drawn again, and must see the
  // new value at once.
  const entering = useRef(false);

  /** Reads the day. What is shown stays if that fails, with the reason above it. */
  function loadDay() {
    // Set for reloads too; then the day stays visible with the spinner drawn over it.
    setBusy(true);
    // Remembers which visits were already saved when the request went out. One saved while it is
    // under way may be missing from the answer, so it must not be dropped with the others.
    const before = visitsSinceLoad.get();
    return takeLatest(fetchDay(), answer => {
      setBusy(false);
      if ('value' in answer) {
        // The loaded day is replaced and the visits it now covers leave the extra list in the same
        // callback. Dropping them without a new day would make a finished visit look open again;
        // keeping them would count it twice.
        setLoadedDay(answer.value);
        // Compares the objects themselves. If A was saved before the request and B during it, the
        // list holds A and B here, before holds A, and B remains.
        visitsSinceLoad.set(visitsSinceLoad.get().filter(one => !before.includes(one)));
      }
      // A success clears the reason of an earlier failure.
      setProblem('reason' in answer ? answer.reason : undefined);
    });
  }

  // Without a key for the default vehicle nothing is loaded: the user gets a warning, and the
  // screen closes once he has dismissed it. The key is needed because the records for start and
  // end of the day carry it.
  useEffect(() => {
    if (hasKey(data.ontanimli__key_scf_sevkaraci)) void loadDay();
    else void showWarningDialog('dag00014').then(() => navigation.pop(componentId));
  }, [componentId]);
  // Coming back from the screen of a visit has to refresh the cards, as the visit may have been
  // started or ended there.
  useOnReappear(componentId, () => void loadDay());
  // Route and visits belong to one date, so a day left on the screen overnight has to be replaced.
  useOnNewDay(() => void loadDay());

  /**
   * Asks for note and odometer and saves start or end of the day. Asks once more if so many kilometres are hardly
   * possible. Does nothing if it is already asking.
   */
  async function askAndSaveDayRecord(kind: string) {
    // This flag covers the request for the odometer, which runs before there is a dialog. Without
    // it, two quick taps would both get as far as asking.
    if (entering.current) return;
    entering.current = true;
    setBusy(true);
    // Read before the dialog opens, because the last reading is what the field for the kilometres
    // holds at first.
    const last = await fetchLastOdometer();
    setBusy(false);
    // Released before the dialog is asked for. No await lies between this line and the point where
    // askVisitDetails sets its own flag, so no tap can slip in between the two.
    entering.current = false;
    // Without the last reading there is nothing to compare with, so the dialog isn't opened and
    // the reason appears above the day.
    if ('reason' in last) return setProblem(last.reason);
    // The draft's name holds kind and date, so what was typed for the start isn't offered for the
    // end, nor yesterday's input today. Unsaved orders are looked up for the day's end alone.
    await askVisitDetails({
      title: 'Ziyaret Bilgileri',
      draftName: `${kind}.${day!.date}`,
      entry: { km: String(last.value), note: '' },
      findUnsavedOrders: kind === DAY_END ? () => findUnsavedOrders() : undefined,
      buttons: ['Tamam', 'Vazgeç'],
      // Runs when the user confirms. A returned text keeps the dialog open and is shown in it;
      // undefined means saved. The checks go from refusal to question to saving, so nothing is
      // sent before the input has passed them.
      async send({ km = '', note }) {
        // Read once more, since the dialog may have been open for long and a newer reading may
        // have been stored meanwhile. Both checks below must use this value and not the one from
        // before.
        const now = await fetchLastOdometer();
        if ('reason' in now) return now.reason;
        // This problem can't be overridden: its text goes straight back to the dialog.
        const wrong = odometerProblem(km, now.value);
        if (wrong) return wrong;
        // A distance that is merely unlikely is put to the user. If he says no, the dialog stays
        // open with his input, so that he can correct it.
        const driven = implausibleDistance(km, now.value);
        if (driven && !(await confirmDistance(driven))) return 'Kilometreyi düzeltin.';
        // Blank kilometres are sent as '0', and ' 1520 ' becomes '1520'. The device is located
        // here, after the checks, so a refused input doesn't wait for a position.
        const record = {
          _key_dag_rota: routeKeyOf(day!),
          _key_scf_sevkaraci: data.ontanimli__key_scf_sevkaraci,
          arackm: km.trim() || '0',
          islemturu: kind,
          note,
          ...positionToSend(await locateDevice()),
        };
        // Uses the date of the day that was shown at the tap, the same one as in the draft's name,
        // even if midnight has passed while the dialog was open.
        const answer = await saveVisit(record, day!.date);
        if ('reason' in answer) return answer.reason;
      },
    });
    // Also runs if the user left the dialog; the day is then simply read again.
    await loadDay();
  }

  /**
   * Ends the day, unless customers have to be finished first: then tells the user. If they needn't be, asks him whether
   * to end it all the same.
   */
  async function endDay() {
    // The setting is passed in as a flag, and the result holds a refusal, a question or neither.
    // The refusal is handled first, because a question makes no sense when the day can't be ended.
    const { refusal, question } = dayEndConditions(day!, isParameterOn('carilerbitmedengunbitirilmesin'));
    if (refusal) return void showWarningDialog(refusal);
    const choices = ['Tamam', 'Vazgeç'] as const;
    // Without a question the second half isn't evaluated and the day's end follows directly. With
    // one, an answer other than the first choice leaves the day open.
    if (
      question &&
      (await askUser({ type: 'Warning', title: 'Uyarı!', text: question, choices })) !== choices[0]
    )
      return;
    await askAndSaveDayRecord(DAY_END);
  }

  /** Opens the screen of a visit, or tells the user why this customer can't be visited now. */
  function openVisit(customer: RouteCustomer) {
    // The setting says whether customers have to be visited in order; visitRefusal weighs it
    // against the day's visits.
    const closed = visitRefusal(day!, customer, isParameterOn('ziyaretlersiraliolsun'));
    if (closed) return void showWarningDialog(closed);
    // The next screen gets the customer, whether his visit has already been started, and the date.
    // The start is looked up in the merged day, so one saved a moment ago counts even if the
    // server's list hasn't been read again.
    navigation.push('Dag1100RotaDetay', {
      rotaCariData: customer,
      ziyaretBasladiFisiVarMi: Boolean(findVisit(day!, VISIT_START, customer)),
      gun: day!.date,
    });
  }

  /** Opens the screen to visit somebody who isn't on the route, or tells the user why that isn't possible now. */
  function openVisitOutsideRoute() {
    // Checks the day alone: the order of the route has no bearing on somebody who isn't on it.
    const closed = dayRefusal(day!);
    if (closed) return void showWarningDialog(closed);
    navigation.push('Dag1100RotaDisiZiyaret', {
      title: 'Rota Dışı Ziyaret',
      allZiyaretFisleriInView: day!.visits,
      gun: day!.date,
    });
  }

  // The entry for a visit outside the route needs a loaded day as well as the right, because its
  // handler reads the day without checking for it. The list passes through isScreenAvailable
  // before it is shown.
  const actions: (ActionItem & { screen?: string })[] = [
    {
      key: 'liste',
      value: 'Rota Ziyaret Listesi',
      icon: 'document-text',
      screen: 'Dag1400',
      onPress: () => navigation.push('Dag1400', { screenName: 'Dag1400' }),
    },
    ...(day && hasRight('dag.dag1400.05')
      ? [
          {
            key: 'disi',
            value: 'Rota Dışı Ziyaret Ekle',
            icon: 'map' as const,
            onPress: openVisitOutsideRoute,
          },
        ]
      : []),
    { key: 'yenile', value: 'Yenile', icon: 'refresh', onPress: () => void loadDay() },
  ];

  // Once a day is loaded it stays on the page, with a problem above it if there is one. Before
  // that, either the problem with its button is shown or, while busy, the loading view. Tab 0 is
  // the route; the other tab lists just the visits that have a key.
  return (
    <View style={styles.page}>
      <NuvNavbar title="Rota Tanımları" onBack={() => navigation.pop(componentId)} />
      <TabBar
        tabs={[
          { key: 0, label: 'ROTA' },
          { key: 1, label: 'ZİYARETLER' },
        ]}
        selected={tab}
        onSelect={setTab}
      />
      {problem ? (
        <View style={styles.problem}>
          <Text role="alert" style={styles.problemText}>
            {problem}
          </Text>
          <NuvButton text={translate._('Yenile')} icon="refresh" onPress={() => void loadDay()} />
        </View>
      ) : null}
      {day ? (
        <View style={styles.fill}>
          <ScrollView contentContainerStyle={styles.list}>
            <UnsentVisits onSent={() => void loadDay()} />
            {tab ? (
              <VisitsByCustomer visits={day.visits.filter(one => hasKey(one._key))} />
            ) : (
              <>
                <DayCard day={day} kind={DAY_START} onPress={() => void askAndSaveDayRecord(DAY_START)} />
                {day.customers.map(customer => (
                  <CustomerCard
                    key={keyText(customer._key)}
                    day={day}
                    customer={customer}
                    onPress={() => openVisit(customer)}
                  />
                ))}
                {day.customers.length ? null : <EmptyText text="Bugün için rotanız yok." />}
                <DayCard day={day} kind={DAY_END} onPress={() => void endDay()} />
              </>
            )}
          </ScrollView>
          {/* Drawn over the page, so that no button moves when it appears. */}
          <View style={styles.busy}>
            <NuvSpinner visible={busy} />
          </View>
        </View>
      ) : problem || !busy ? null : (
        <LoadingWithRetry text="Rota Bilgileri" onRetry={() => void loadDay()} />
      )}
      <BottomBarButton>
        <NuvActionButton isInBottomBar items={actions.filter(isScreenAvailable)} />
      </BottomBarButton>
    </View>
  );
}

/**
 * Texts before and after the step, and the icon. DayCard reads its entry without a check, so a
 * further kind of card needs an entry here.
 */
const DAY_TEXTS: Record<string, [open: string, done: string, icon: IconName]> = {
  [DAY_START]: ['Güne Başla', 'Gün Başladı', 'truck'],
  [DAY_END]: ['Günü Bitir', 'Gün Bitti', 'home'],
};

/** The button that starts or ends the day. It shows time and odometer once that is done. */
function DayCard({ day, kind, onPress }: { day: RouteDay; kind: string; onPress: () => void }) {
  // The record of this kind is all that makes the card done: it locks the card, changes the text,
  // and supplies time and odometer.
  const record = findVisit(day, kind);
  const [open, done, icon] = DAY_TEXTS[kind]!;
  // The day's end is grey as long as the day hasn't begun.
  const isNext = kind === DAY_START || findVisit(day, DAY_START);
  // Grey is a matter of looks: the card for the day's end can still be pressed before the start,
  // and endDay then decides what happens. The odometer is rounded for display, so '1520.4' gives
  // 1520, and a missing or unreadable value gives 0.
  return (
    <Pressable
      role="button"
      disabled={Boolean(record)}
      aria-disabled={Boolean(record)}
      onPress={onPress}
      style={({ pressed }) => [
        styles.day,
        record ? styles.dayDone : isNext ? undefined : styles.dayLater,
        pressed && styles.pressed,
      ]}
    >
      <Icon name={icon} size={26} color={colors.TEXTLIGHT} />
      <View style={styles.fill}>
        <Text style={styles.dayText}>{translate._(record ? done : open)}</Text>
        {record ? (
          <Text style={styles.dayDetail}>
            {`${translate._('Araç Km')}: ${Math.round(Number(record.arackm) || 0)}`}
          </Text>
        ) : null}
      </View>
      {record ? <Text style={styles.dayText}>{hoursAndMinutes(record.saat)}</Text> : null}
    </Pressable>
  );
}

/**
 * The colour fills the box with the order number and is used for the state's text as well. An
 * empty text means that the line with state and time is left out.
 */
const CUSTOMER_STATES = {
  open: { color: colors.BUTTONDARK, text: '' },
  here: { color: colors.TEXTORANGE, text: 'Ziyarettesiniz' },
  done: { color: colors.TEXTSUCCESS, text: 'Ziyaret bitti' },
};

/** A customer of the route, with a colour that says whether the visit has begun or ended. */
function CustomerCard({
  day,
  customer,
  onPress,
}: {
  day: RouteDay;
  customer: RouteCustomer;
  onPress: () => void;
}) {
  // The end is looked at before the start, because a finished visit usually has both records. With
  // both the card is 'done', with a start alone 'here', with neither 'open'.
  const end = findVisit(day, VISIT_END, customer);
  const start = findVisit(day, VISIT_START, customer);
  const { color, text } = CUSTOMER_STATES[end ? 'done' : start ? 'here' : 'open'];
  const { unvan, carikartkodu } = customer._key_scf_carikart;
  const { adres1, adres2 } = customer._key_scf_carikart_adresleri;
  // Leaves out missing parts, so that no stray blank appears; if both are missing, the card shows
  // '-'.
  const place = [adres1, adres2].filter(Boolean).join(' ');
  // Locked once the visit has ended; a visit in progress can be opened again. The time beside the
  // state is that of the end or else of the start, while the one at the right edge is the planned
  // time.
  return (
    <Pressable
      role="button"
      disabled={Boolean(end)}
      aria-disabled={Boolean(end)}
      onPress={onPress}
      style={({ pressed }) => [styles.card, end && styles.cardDone, pressed && styles.pressed]}
    >
      <View style={[styles.order, { backgroundColor: color }]}>
        {end ? (
          <Icon name="checkmark" size={22} color={colors.TEXTLIGHT} />
        ) : (
          <Text style={styles.orderText}>{String(customer.sirano)}</Text>
        )}
      </View>
      <View style={styles.fill}>
        <Text style={styles.name}>{unvan}</Text>
        <Text style={styles.detail}>{carikartkodu}</Text>
        <Text style={styles.detail}>{place || '-'}</Text>
        {customer.surucunotu ? (
          <Text style={styles.note}>{`${translate._('Not')}: ${customer.surucunotu}`}</Text>
        ) : null}
        {text ? (
          <Text style={[styles.state, { color }]}>
            {`${translate._(text)} · ${hoursAndMinutes((end ?? start)?.saat)}`}
          </Text>
        ) : null}
      </View>
      <Text style={styles.time}>{hoursAndMinutes(customer.ongorulensaat)}</Text>
    </Pressable>
  );
}

/**
 * Translates the text itself, so callers pass it untranslated.
 */
const EmptyText = ({ text }: { text: string }): ReactNode => (
  <Text style={styles.empty}>{translate._(text)}</Text>
);

/** What was done today, grouped by customer. A tap opens a group. */
function VisitsByCustomer({ visits }: { visits: readonly StoredVisit[] }) {
  // Key of the one open group; opening another closes it.
  const [open, setOpen] = useState<string>();
  const groups = groupByCustomer(visits);
  if (!groups.length) return <EmptyText text="Bugün ziyaret kaydı yok." />;
  return groups.map(group => {
    const first = group[0]!;
    // Records without a customer code, such as start and end of the day, use their own key
    // instead, as React needs one per group.
    const key = first.carikartkodu || keyText(first._key);
    const ofDay = !first.carikartkodu;
    // Groups without a customer have no heading to tap, so their lines are permanently visible and
    // the tap is disabled. With open at 'C1', the group of 'C1' is shown and a tap on it sets open
    // back to undefined.
    const shown = ofDay || open === key;
    return (
      <Pressable
        key={key}
        role="button"
        disabled={ofDay}
        aria-expanded={shown}
        onPress={() => setOpen(shown ? undefined : key)}
        style={({ pressed }) => [styles.card, styles.group, pressed && styles.pressed]}
      >
        {ofDay ? null : (
          <View style={styles.line}>
            <View style={styles.fill}>
              <Text style={styles.name}>{first.cariunvan}</Text>
              <Text style={styles.detail}>{first.carikartkodu}</Text>
            </View>
            <Icon name={shown ? 'chevron-up' : 'chevron-down'} size={22} color={colors.LISTGRAYDARK} />
          </View>
        )}
        {shown ? group.map(visit => <VisitLine key={keyText(visit._key)} visit={visit} />) : null}
      </Pressable>
    );
  });
}

function VisitLine({ visit }: { visit: StoredVisit }) {
  // A document number 57 gives ' (57)'; without one nothing is added. The mark for visits outside
  // the route needs a customer code and no route key, so records of the day itself don't get it.
  const number = visit.islemfisno ? ` (${visit.islemfisno})` : '';
  return (
    <View style={styles.line}>
      <View style={styles.fill}>
        <Text style={styles.visit}>{`${translate._(visit.islemturuack ?? '')}${number}`}</Text>
        {visit.note ? <Text style={styles.note}>{visit.note}</Text> : null}
        {hasKey(visit._key_dag_rota) || !visit.carikartkodu ? null : (
          <Text style={styles.outside}>{translate._('ROTA DIŞI')}</Text>
        )}
      </View>
      <Text style={styles.time}>{hoursAndMinutes(visit.saat)}</Text>
    </View>
  );
}

/**
 * Where styles are combined in a list, the later one wins: dayDone and dayLater rely on coming
 * after day to replace its blue background.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR },
  fill: { flex: 1, gap: 2 },
  list: { padding: 12, gap: 8, width: '100%', maxWidth: 800, alignSelf: 'center' },
  // White, because the spinner can't be seen on the blue button below it.
  busy: {
    position: 'absolute',
    top: 8,
    alignSelf: 'center',
    borderRadius: 30,
    backgroundColor: colors.TEXTLIGHT,
    pointerEvents: 'none',
  },
  problem: { padding: 12, gap: 8, backgroundColor: colors.TEXTLIGHT },
  problemText: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTERROR },
  pressed: { opacity: 0.75 },
  day: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderRadius: 10,
    backgroundColor: '#00589b',
  },
  dayDone: { backgroundColor: '#4f6f78' },
  dayLater: { backgroundColor: colors.LISTGRAYDARK },
  dayText: { fontSize: fonts.FONTSIZEHEADERTEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
  dayDetail: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTLIGHT },
  card: {
    flexDirection: 'row',
    gap: 12,
    padding: 12,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.BORDERCOLOR,
    backgroundColor: colors.TEXTLIGHT,
  },
  cardDone: { backgroundColor: colors.DISABLEDBACKGROUND },
  group: { flexDirection: 'column', gap: 8 },
  order: { width: 36, height: 36, borderRadius: 8, alignItems: 'center', justifyContent: 'center' },
  orderText: { fontSize: fonts.FONTSIZEHEADERTEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  note: { fontSize: fonts.FONTSIZESMALLTEXT, fontStyle: 'italic', color: colors.TEXTDARK },
  state: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'bold' },
  time: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  visit: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  outside: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'bold', color: colors.NUVLOGOPURPLE },
  empty: { padding: 24, fontSize: fonts.FONTSIZETEXT, textAlign: 'center', color: colors.TEXTDARK },
});
