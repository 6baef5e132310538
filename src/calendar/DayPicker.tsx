/*
 * Lays out days in rows of seven under the names of the weekdays and reports the one that is
 * pressed. It holds no choice of its own: the parent passes the chosen day and the marked days,
 * and a press only calls back. Today's date is the exception, as each cell observes it by itself.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { type Day, formatDay } from '@/core/days';
import { fonts } from '@/core/fonts';
import { shownDay } from '@/core/newDay';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { daysOfWeek, isWeekend, type CalendarView as Shown, weeksOfMonth } from './days';

/**
 * Monday comes first, and the order has to match that of the days within a week, because names and
 * days line up by position alone. The names also serve as keys for the blank cells.
 */
const WEEKDAYS = ['Pts', 'Sal', 'Çar', 'Per', 'Cum', 'Cmt', 'Paz'];

interface Props {
  view: Shown;
  /**
   * Compared as text with the days of the grid, so it must be a bare date without a time;
   * otherwise no cell appears chosen. The same goes for the marked days.
   */
  chosenDay: Day;
  daysWithEntries: ReadonlySet<Day>;
  onChoose: (day: Day) => void;
}

/** The days of one week or month, to choose one. Days with entries are marked. */
export function DayPicker({ view, chosenDay, daysWithEntries, onChoose }: Props) {
  // Both views become a list of weeks, so one layout serves them. A month has blanks before its
  // first and after its last day, drawn as empty cells to keep the columns aligned. A week's row
  // is keyed by its first real day, since it may begin with blanks.
  const weeks = view === 'week' ? [daysOfWeek(chosenDay)] : weeksOfMonth(chosenDay);
  return (
    <View style={styles.picker}>
      <View style={styles.week}>
        {WEEKDAYS.map(name => (
          <Text key={name} maxFontSizeMultiplier={MAX_FONT_SCALE} style={styles.name}>
            {translate._(name)}
          </Text>
        ))}
      </View>
      {weeks.map(week => (
        <View key={week.find(Boolean)} style={styles.week}>
          {week.map((day, at) =>
            day ? (
              <DayCell
                key={day}
                day={day}
                isChosen={day === chosenDay}
                isMarked={daysWithEntries.has(day)}
                onPress={() => onChoose(day)}
              />
            ) : (
              <View key={WEEKDAYS[at]} style={styles.cell} />
            ),
          )}
        </View>
      ))}
    </View>
  );
}

/** One day, with a ring if it has entries. */
function DayCell(p: { day: Day; isChosen: boolean; isMarked: boolean; onPress: () => void }) {
  // Follows the observable, so the highlight can move to the next cell at midnight without the
  // parent passing a new date.
  const isToday = useObservable(shownDay, today => today === p.day);
  // The ring is only visible, so the label says in words that there are entries.
  return (
    <Pressable
      role="button"
      aria-pressed={p.isChosen}
      accessibilityLabel={`${formatDay(p.day)}${p.isMarked ? `, ${translate._('Etkinlik var')}` : ''}`}
      onPress={p.onPress}
      style={({ pressed }) => [styles.cell, pressed && styles.pressed]}
    >
      <View style={[styles.circle, p.isChosen && styles.chosen, isToday && styles.today]}>
        <Text
          maxFontSizeMultiplier={MAX_FONT_SCALE}
          style={[styles.number, isWeekend(p.day) && styles.weekend, (isToday || p.isChosen) && styles.light]}
        >
          {Number(p.day.slice(8))}
        </Text>
      </View>
      <View style={[styles.ring, p.isMarked && styles.marked]} />
    </Pressable>
  );
}

/** Larger texts don't fit: there are seven days side by side on the smallest phone. */
const MAX_FONT_SCALE = 1.4;

/**
 * Later styles win in the cell, so today keeps its own colour even when it is chosen. The ring
 * takes up its space on unmarked days too, with a transparent border, so the numbers stay at one
 * height.
 */
const styles = StyleSheet.create({
  picker: {
    paddingHorizontal: 8,
    paddingVertical: 6,
    backgroundColor: colors.TEXTLIGHT,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  week: { flexDirection: 'row' },
  name: { flex: 1, textAlign: 'center', fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  cell: { flex: 1, minHeight: 48, alignItems: 'center', justifyContent: 'center', gap: 2 },
  pressed: { opacity: 0.6 },
  circle: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  chosen: { backgroundColor: '#00a9fb' },
  today: { backgroundColor: '#004b71' },
  number: { fontSize: fonts.FONTSIZETEXT, color: '#000000' },
  weekend: { color: '#6b6b6b' },
  light: { color: colors.TEXTLIGHT, fontWeight: 'bold' },
  ring: { width: 7, height: 7, borderRadius: 4, borderWidth: 2, borderColor: 'transparent' },
  marked: { borderColor: '#ff2629' },
});
