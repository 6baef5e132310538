/*
 * Draws the calendar page: a week or month to pick a day from, with that day's entries and those
 * after it listed next to or below it. The chosen day is the state that the rest hangs on, since
 * the title, the days shown, the start of the list and the month to fetch are all derived from it.
 * A change of month triggers a fetch through an effect, whereas a move within the month, a return
 * from the form, a resumed app, a deletion or a new choice of calendars ask for one directly. The
 * answers end up in one shared list of entries, which feeds both the marks in the day picker and
 * the agenda. Dialogs for months, calendars and deletions are awaited, and a dismissed one changes
 * nothing.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { currentTime, type Day, formatDay, MONTHS, today } from '@/core/days';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText } from '@/core/keys';
import { navigation, useOnReappear } from '@/core/navigation';
import { useOnAppResume } from '@/core/polling';
import type { CalendarEntryRow, CalendarRow } from '@/core/records/system';
import { hasRight } from '@/core/rights';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { listArguments, rowsOf, webservice } from '@/core/webservice';
import { appServices, confirmRemoval } from '@/framework/appServices';
import { calendarChoice } from '@/shell/calendar';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, openSheet, pickOptions, showWarningDialog } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { NuvSlider } from '@/ui/fields/NuvSlider';
import { useHasLittleHeight } from '@/ui/page/columns';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { DayPicker } from './DayPicker';
import {
  ALL_DAY,
  agendaFrom,
  calendarName,
  DEFAULT_COLOR,
  dayForMonthView,
  daysToFetch,
  describeOtherOwners,
  firstOfOtherMonth,
  formatTimes,
  mondayOf,
  monthIndex,
  moveDay,
  type CalendarView as Shown,
  yearOf,
} from './days';
import { fetchEntries } from './fetchEntries';

/** Returns the translated name of the day's month. */
const monthName = (day: Day) => translate._(MONTHS[monthIndex(day)]!);

/**
 * Fetches the calendars, asks the user which to show, and stores his choice on the device. Returns whether he has
 * chosen; the caller then fetches the entries. False also if there are no calendars or no answer, after telling him.
 */
async function chooseCalendars(): Promise<boolean> {
  const outcome = await waitWithProgress(
    'Takvimler Yükleniyor',
    webservice.call<CalendarRow[]>(
      'sis_takvim_listele',
      listArguments({ filters: [], params: {}, limit: 500, offset: 0 }),
    ),
  );
  // The outcome can be missing altogether as well as unsuccessful, and neither leaves anything to
  // choose from.
  if (outcome?.state !== 'done') return false;
  const calendars = outcome.reply.result ?? [];
  if (!calendars.length) {
    await showWarningDialog('Etkinlik olan takvim bulunmamakta');
    return false;
  }
  // The stored choice is one text of keys joined by commas, so it is split here to tick the
  // calendars chosen last time. The options carry their keys as text for the same reason.
  const keys = await pickOptions({
    title: 'Takvim Seç',
    options: calendars.map(one => [keyText(one._key), `${one.kodu} - ${one.aciklama}`] as const),
    values: (await calendarChoice.get()).split(','),
  });
  // A dismissed dialog gives nothing here. The stored choice then stays as it was, and the result
  // false spares the caller a fetch.
  if (keys) await calendarChoice.set(keys);
  return !!keys;
}

/** Lets the user choose a month, and returns its first day. */
const pickMonth = (day: Day): Promise<Day | undefined> =>
  openSheet<Day>('Yıl Seçimi', close => <MonthPicker day={day} close={close} />);

/**
 * The slider only changes the year held here; nothing reaches the caller until a month is pressed.
 * The index of the month is the distance from January, so with 2024 on the slider the third button
 * (index 2) closes with 2024-03-01. "Kapat" closes without a day, and the screen then keeps the
 * one it has.
 */
function MonthPicker({ day, close }: { day: Day; close: (day?: Day) => void }) {
  const [year, setYear] = useState(yearOf(day));
  return (
    <DialogBox title="Yıl Seçimi" buttons={[{ text: 'Kapat', onPress: () => close() }]}>
      <NuvSlider
        label="Yıl"
        value={year}
        min={2004}
        max={currentTime().getFullYear() + 20}
        onChange={setYear}
      />
      <View style={styles.months}>
        {MONTHS.map((name, at) => (
          <NuvButton
            key={name}
            text={translate._(name)}
            onPress={() => close(firstOfOtherMonth(`${year}-01-01`, at))}
            style={styles.month}
          />
        ))}
      </View>
    </DialogBox>
  );
}

interface Props {
  componentId: string;
  /** The day that is shown at first; today if not given. */
  eklenenEtkinlikTarihi?: Day;
}

/** Shows a week or month, and the entries from the chosen day on. Entries can be added, changed and deleted. */
export function CalendarScreen({ componentId, ...opening }: Props) {
  // The given day may carry a time, which is cut off because days are compared as plain texts of
  // ten characters: "2024-03-15T08:00" becomes "2024-03-15". It is read for the first render only,
  // so a later change of the property doesn't move the calendar.
  const [day, setDay] = useState(() => opening.eklenenEtkinlikTarihi?.slice(0, 10) ?? today());
  const [view, setView] = useState<Shown>('week');
  /** The entries of the month that was fetched last. Undefined if they couldn't be read. */
  const [entries, setEntries] = useState<CalendarEntryRow[] | undefined>([]);
  // True from the start, because the list begins empty and would otherwise claim that there are no
  // entries before the first answer is in.
  const [loading, setLoading] = useState(true);
  /** Key of the entry that is being deleted, "" if none is. */
  const [keyBeingDeleted, setKeyBeingDeleted] = useState('');
  const takeLatest = useTakeLatest();
  const hasLittleHeight = useHasLittleHeight();
  // This right works the other way round from the two further down: whoever holds it gets no
  // agenda, no marks in the day picker and no button to choose calendars.
  const showsEntries = !hasRight('gen.sis.sis4100.00');

  /** Fetches the entries of the shown month and shows them, or why there are none. */
  const fetchAndShow = () =>
    takeLatest(fetchEntries(webservice.call, ...daysToFetch(day)), answer => {
      // An unreadable answer gives undefined here, which is kept apart from an empty list: the
      // first shows the failure with its retry button, the second an agenda without entries.
      setEntries(rowsOf(answer));
      setLoading(false);
    });
  // Puts the loading state in place of the list, for a new month or after a failure. The other
  // refreshes call fetchAndShow alone, so the old entries stay visible until the new ones replace
  // them.
  function retry() {
    setLoading(true);
    void fetchAndShow();
  }
  // The first seven characters, such as "2024-03". Being a text, it stays equal while the day
  // moves within a month, so the effect below doesn't run again.
  const month = day.slice(0, 7);
  // An effect event sees the values of the latest render, so the fetch uses the current day
  // although the effect depends on the month alone.
  const onMonth = useEffectEvent(retry);
  // Runs on mounting and whenever the month changes, however the day was set: by an arrow, a tap
  // in the picker or the choice of a month. Those places therefore needn't fetch for a new month
  // themselves.
  useEffect(() => onMonth(), [month]);
  useOnReappear(componentId, () => void fetchAndShow());
  useOnAppResume(() => void fetchAndShow());

  /** Shows another day. Fetches the entries again, because colleagues enter things, too. */
  function showDay(next: Day) {
    setDay(next);
    // fetchAndShow still holds the day of this render, not the next one, which does no harm only
    // while both lie in the same month. From 2024-03-15 to 2024-03-20 it fetches March again here;
    // for 2024-04-01 the prefix differs, and the effect fetches April after the render. Without
    // the condition, a change of month would also request the old month.
    if (next.startsWith(month)) void fetchAndShow();
  }

  /**
   * Asks the user, deletes the entry on the server and fetches all entries again. The question says from whom else it
   * disappears.
   */
  async function confirmAndDelete(entry: CalendarEntryRow) {
    const { _key, metin, tarih } = entry;
    // Entries with the same text can stand on several days.
    const what = [
      `${formatDay(tarih)} · ${metin}`,
      describeOtherOwners(entry, data.kullaniciKey, data.kullaniciList),
    ];
    // The line about other owners is undefined if nobody else loses the entry, and the filter
    // keeps it from leaving an empty line in the question.
    if (!(await confirmRemoval(appServices, what.filter(Boolean).join('\n')))) return;
    // Set only after the user has agreed. It dims the row and disables both of its buttons, so the
    // entry can't be opened or deleted a second time meanwhile.
    setKeyBeingDeleted(keyText(_key));
    const outcome = await webservice.call('sis_takvim_girdi_sil', { key: _key as Key, params: '' });
    if (outcome.state === 'done') infoPanel.updatePanel(outcome.reply.msg ?? 'Silindi', 'Success');
    // Fetches whatever the outcome was, so that the list follows the server rather than a guess.
    // The key is cleared only after this wait, or the row could be pressed again before the new
    // list is in.
    await fetchAndShow();
    setKeyBeingDeleted('');
  }

  async function chooseAndFetch() {
    if (await chooseCalendars()) await fetchAndShow();
  }

  /** Opens the form of an entry, or for a new one. The entries are fetched again when the user comes back. */
  const openEntry = (props: object) => navigation.push('Sis4001', { title: 'Takvim Girdisi', ...props });

  // A week is named after its Monday, which can lie in another month than the chosen day:
  // 2024-03-01 is a Friday, its week began on 2024-02-26, and the title is that of February 2024.
  // The fetch still goes by the chosen day, so it is for March.
  const heading = view === 'week' ? mondayOf(day) : day;
  const title = `${monthName(heading)} ${yearOf(heading)}`;
  // The order of the cases below matters: the right comes first, then loading, then failure, and
  // only then the agenda, which needs a list. With little height the picker and the agenda stand
  // side by side, each with its own scrolling.
  return (
    <View style={styles.screen}>
      <NuvNavbar
        title="Takvim"
        onBack={() => navigation.pop(componentId)}
        actions={[
          view === 'week'
            ? {
                icon: 'grid',
                label: 'Ay görünümü',
                onPress: () => {
                  // The day can move to the first of its month: 2024-02-02 becomes 2024-02-01, as
                  // its week began in January, while 2024-02-14 stays. The month remains the same,
                  // so plain setDay is enough and no fetch follows.
                  setDay(dayForMonthView(day));
                  setView('month');
                },
              }
            : { icon: 'list', label: 'Hafta görünümü', onPress: () => setView('week') },
          ...(showsEntries
            ? [
                {
                  icon: 'filter' as const,
                  label: 'Takvim Seç',
                  onPress: () => void chooseAndFetch(),
                },
              ]
            : []),
          { icon: 'calendar', label: 'Bugün', onPress: () => showDay(today()) },
        ]}
      />
      <View style={[styles.fill, hasLittleHeight && styles.beside]}>
        <ScrollView style={hasLittleHeight ? styles.fill : styles.above}>
          <View style={styles.bar}>
            <NuvButton icon="chevron-back" label="Önceki" onPress={() => showDay(moveDay(day, view, -1))} />
            <Pressable
              role={view === 'month' ? 'button' : 'heading'}
              disabled={view === 'week'}
              onPress={() => void pickMonth(day).then(picked => picked && setDay(picked))}
              style={styles.title}
            >
              <Text style={styles.titleText}>{title}</Text>
            </Pressable>
            <NuvButton
              icon="chevron-forward"
              label="Sonraki"
              onPress={() => showDay(moveDay(day, view, 1))}
            />
          </View>
          <DayPicker
            view={view}
            chosenDay={day}
            daysWithEntries={new Set(showsEntries ? entries?.map(entry => entry.tarih.slice(0, 10)) : [])}
            onChoose={setDay}
          />
        </ScrollView>
        <View style={styles.fill}>
          {!showsEntries ? null : loading ? (
            <LoadingWithRetry text="Takvim" onRetry={retry} />
          ) : !entries ? (
            <LoadFailure text="Takvim okunamadı." onRetry={retry} />
          ) : (
            <Agenda
              entries={entries}
              day={day}
              keyBeingDeleted={keyBeingDeleted}
              onOpen={entry => openEntry({ __mod: 'Modify', date: entry.tarih.slice(0, 10), data: entry })}
              onRemove={hasRight('gen.sis.sis4100.04') ? entry => void confirmAndDelete(entry) : undefined}
            />
          )}
        </View>
      </View>
      {hasRight('gen.sis.sis4100.02') ? (
        <BottomBarButton>
          <NuvActionButton
            isInBottomBar
            label="Yeni"
            onPress={() => openEntry({ __mod: 'New', date: day })}
          />
        </BottomBarButton>
      ) : null}
    </View>
  );
}

interface AgendaProps {
  entries: CalendarEntryRow[];
  day: Day;
  /**
   * The key as text, since it is compared with the text form of each row's key.
   */
  keyBeingDeleted: string;
  onOpen: (entry: CalendarEntryRow) => void;
  /**
   * Left out for users without the right to delete, and the rows then have no delete button.
   */
  onRemove?: (entry: CalendarEntryRow) => void;
}

/** The entries by day, from the chosen day to the end of the month. */
function Agenda({ entries, day, keyBeingDeleted, onOpen, onRemove }: AgendaProps) {
  // The fetched entries can reach into the neighbouring months, because the weeks at both ends are
  // read for the picker's marks. These are dropped here, as are the days before the chosen one, so
  // the list can be empty although the picker shows marks.
  const days = agendaFrom(entries, day);
  return (
    <ScrollView contentContainerStyle={styles.agenda}>
      {days.length ? null : <Text style={styles.none}>{translate._('Etkinlik Yok')}</Text>}
      {days.map(({ day: on, entries: entriesOfDay }) => (
        <View key={on}>
          <Text role="heading" style={styles.day}>
            {`${on.slice(8)} ${monthName(on)} ${yearOf(on)}`}
          </Text>
          {entriesOfDay.map(entry => (
            <EntryRow
              key={keyText(entry._key)}
              entry={entry}
              isGoing={keyText(entry._key) === keyBeingDeleted}
              onPress={() => onOpen(entry)}
              onRemove={onRemove && (() => onRemove(entry))}
            />
          ))}
        </View>
      ))}
    </ScrollView>
  );
}

/** One entry with its times, colour and calendar. */
function EntryRow(p: {
  entry: CalendarEntryRow;
  isGoing: boolean;
  onPress: () => void;
  onRemove?: () => void;
}) {
  const { entry } = p;
  // The column for the times grows with the user's font size: at a scale of 1 it is 60 wide, at
  // 1.5 it is 72. The minimum holds up to a scale of 1.25.
  const { fontScale } = useWindowDimensions();
  const calendar = calendarName(entry);
  // The comparison uses the untranslated text as it is stored; only what is shown is translated.
  // An all-day entry gets this single line instead of its times, and the first line is the bold
  // one.
  const times = entry.mod_txt === ALL_DAY ? [translate._(ALL_DAY)] : formatTimes(entry);
  return (
    <View style={[styles.row, p.isGoing && styles.pressed]}>
      <Pressable
        role="button"
        disabled={p.isGoing}
        onPress={p.onPress}
        style={({ pressed }) => [styles.entry, pressed && styles.pressed]}
      >
        <View style={[styles.times, { width: Math.max(60, 48 * fontScale) }]}>
          {times.map((time, at) => (
            <Text key={at ? 'end' : 'start'} style={at ? styles.end : styles.start}>
              {time}
            </Text>
          ))}
        </View>
        <View style={[styles.color, { backgroundColor: entry.renk || DEFAULT_COLOR }]} />
        <View style={styles.texts}>
          {calendar ? <Text style={styles.calendar}>{calendar}</Text> : null}
          <Text style={styles.text}>{entry.metin || translate._('Etkinlik Yok')}</Text>
        </View>
      </Pressable>
      {p.onRemove ? (
        <Pressable
          role="button"
          accessibilityLabel={`${translate._('Sil')} ${entry.metin}`}
          disabled={p.isGoing}
          onPress={p.onRemove}
          style={({ pressed }) => [styles.remove, pressed && styles.pressed]}
        >
          <Text style={styles.removeText}>{translate._('Sil')}</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

/**
 * "above" stops the scroll view from growing, so the picker takes the height of its content and
 * leaves the rest to the agenda. Three months of 31% fit in a row, and the remaining 7% become the
 * gaps between them.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  fill: { flex: 1 },
  beside: { flexDirection: 'row' },
  above: { flexGrow: 0, flexShrink: 0 },
  bar: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 8, paddingTop: 8 },
  title: { flex: 1, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
  titleText: { fontSize: fonts.FONTSIZENAVBAR, fontWeight: 'bold', color: colors.BUTTONDARK },
  months: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', rowGap: 8 },
  month: { width: '31%' },
  // Room for the button, which would cover the last entry.
  agenda: { paddingBottom: 88 },
  none: { padding: 32, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  day: {
    paddingHorizontal: 12,
    paddingVertical: 6,
    fontSize: fonts.FONTSIZESMALLTEXT,
    fontWeight: 'bold',
    color: colors.BUTTONDARK,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  row: { flexDirection: 'row', borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  entry: { flex: 1, flexDirection: 'row', minHeight: 60, padding: 8, gap: 10 },
  pressed: { opacity: 0.6 },
  times: { justifyContent: 'center', alignItems: 'flex-end' },
  start: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', textAlign: 'right', color: colors.TEXTDARK },
  end: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  color: { width: 5, borderRadius: 3 },
  texts: { flex: 1, justifyContent: 'center' },
  calendar: { alignSelf: 'flex-end', fontSize: fonts.FONTSIZESMALLTEXT, color: colors.BUTTONDARK },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  remove: { minWidth: 56, alignItems: 'center', justifyContent: 'center' },
  removeText: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTERROR },
});
