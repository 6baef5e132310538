import { type ReactNode, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import {
  addDays,
  currentTime,
  type Day,
  dateOf,
  dayOf,
  formatDay,
  formatTime,
  MONTHS,
  today,
  twoDigits,
} from '@/core/days';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '../buttons/Icon';
import { NuvButton } from '../buttons/NuvButton';
import { DialogBox, type DialogButton, openDialog } from '../dialogs/dialogs';
import { useOutsideTap } from '../dialogs/Sheet';
import { useTooLowForDialog } from '../page/columns';
import { NuvTextInput } from './NuvTextInput';
import { hasMouse } from './shown';
import { readTime, typedDay } from './times';

/**
 * The browser's own date field follows the browser's language, not the user's, so this one draws a month. Far
 * days are typed.
 */
const sheet = { isQuestion: true, isSheet: true, closesOnOutsideTap: true };

/** @param past the day can't lie ahead */
export const pickDay = (title: string, day?: Day | null, past = false): Promise<Day | undefined> =>
  openDialog<Day>(
    title,
    close => <MonthSheet title={title} day={day?.slice(0, 10)} past={past} close={close} />,
    sheet,
  );

export const pickTime = (title: string, time?: string | null): Promise<string | undefined> =>
  openDialog<string>(
    title,
    close => <ClockSheet title={title} time={time?.slice(0, 5)} close={close} />,
    sheet,
  );

const WEEKDAYS = 'Pzt Sal Çar Per Cum Cmt Paz'.split(' ');

const firstOfMonth = (day: Day, months = 0): Day => {
  const date = dateOf(day)!;
  return dayOf(new Date(date.getFullYear(), date.getMonth() + months, 1, 12));
};

/** Six weeks from Monday on, so that the sheet keeps its height. */
function weeksOf(month: Day): Day[][] {
  const start = addDays(month, -((dateOf(month)!.getDay() + 6) % 7));
  return Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, at) => addDays(start, week * 7 + at)),
  );
}

/** A day or an hour that is typed. What is none is said, and nothing but "Vazgeç" drops it. */
function useTyped(
  first: string,
  read: (text: string) => string | undefined,
  wrong: string,
  close: (value?: string) => void,
) {
  const [text, setText] = useState(first);
  const [isAsked, setAsked] = useState(false);
  const value = read(text);
  const accept = () => (value ? close(value) : setAsked(true));
  useOutsideTap(() => (text === first || !text ? close() : accept()));
  const digits = text.replace(/\D/g, '').length;
  // Between two digits of a day, a month or an hour nobody has typed it yet.
  const isWhole = isAsked || (digits > 3 && digits % 2 === 0);
  const type = (next: string) => {
    setText(next);
    setAsked(false);
  };
  const button: DialogButton = {
    text: 'Tamam',
    testID: 'picker-tamam-btn',
    color: colors.ACTIONPOSITIVE,
    disabled: !text,
    onPress: accept,
  };
  const field = { value: text, onSubmit: accept, error: text && !value && isWhole ? wrong : undefined };
  return { value, type, button, field };
}

/** What is typed and the buttons stand above and below what is tapped, or beside it on a phone on its side. */
function PickerBox(p: { title: string; buttons: DialogButton[]; head: ReactNode; children: ReactNode }) {
  const low = useTooLowForDialog();
  // One tree for both, so that whoever turns the phone types on.
  return (
    <DialogBox
      title={low ? undefined : p.title}
      buttons={low ? [] : p.buttons}
      maxWidth={low ? 760 : undefined}
    >
      <View style={low && styles.sides}>
        <View style={low && styles.side}>
          {low ? (
            <Text role="heading" numberOfLines={1} style={styles.month}>
              {translate._(p.title)}
            </Text>
          ) : null}
          {p.head}
          {low ? (
            <View style={styles.sideButtons}>
              {p.buttons.map(button => (
                <NuvButton
                  {...button}
                  key={button.text}
                  text={translate._(button.text)}
                  style={styles.sideButton}
                />
              ))}
            </View>
          ) : null}
        </View>
        <View style={low && styles.main}>{p.children}</View>
      </View>
    </DialogBox>
  );
}

function MonthSheet(p: { title: string; day?: Day; past: boolean; close: (day?: Day) => void }) {
  const now = today();
  const first = dateOf(p.day ?? '') ? p.day! : now;
  const read = (text: string) => typedDay(text, first, p.past);
  const {
    value: typed,
    type,
    button,
    field,
  } = useTyped(formatDay(p.day), read, 'Böyle bir gün yok.', p.close);
  const [month, setMonth] = useState(firstOfMonth(first));
  const date = dateOf(month)!;
  const name = `${translate._(MONTHS[date.getMonth()]!)} ${date.getFullYear()}`;
  return (
    <PickerBox
      title={p.title}
      buttons={[
        button,
        { text: 'Bugün', color: colors.ACTIONBUTTONCOLOR, onPress: () => p.close(now) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => p.close() },
      ]}
      head={
        <>
          <NuvTextInput
            label="Tarih"
            hideLabel
            kind="digits"
            placeholder="GG.AA.YYYY"
            {...field}
            maxLength={10}
            autoFocus={hasMouse()}
            onChange={next => {
              type(next);
              const day = read(next);
              if (day) setMonth(firstOfMonth(day));
            }}
          />
          <View style={styles.head}>
            <Turn icon="chevron-back" label="Önceki ay" onPress={() => setMonth(firstOfMonth(month, -1))} />
            <Text aria-live="polite" style={styles.month}>
              {name}
            </Text>
            <Turn
              icon="chevron-forward"
              label="Sonraki ay"
              onPress={() => setMonth(firstOfMonth(month, 1))}
            />
          </View>
        </>
      }
    >
      <View role="group" accessibilityLabel={name}>
        <View style={styles.row}>
          {WEEKDAYS.map(weekday => (
            <Text key={weekday} style={[styles.cell, styles.weekday]}>
              {translate._(weekday)}
            </Text>
          ))}
        </View>
        {weeksOf(month).map(week => (
          <View key={week[0]} style={styles.row}>
            {week.map(day => (
              <Cell
                key={day}
                text={String(Number(day.slice(8)))}
                label={formatDay(day)}
                chosen={day === typed}
                marked={day === now}
                pale={day.slice(0, 7) !== month.slice(0, 7)}
                onPress={() => p.close(day)}
              />
            ))}
          </View>
        ))}
      </View>
    </PickerBox>
  );
}

const rowsOf = (count: number, step: number, width: number) =>
  Array.from({ length: count / width }, (_, row) =>
    Array.from({ length: width }, (_, at) => twoDigits((row * width + at) * step)),
  );

function ClockSheet(p: { title: string; time?: string; close: (time?: string) => void }) {
  const [now] = useState(() => formatTime(currentTime()));
  const {
    value: time,
    type,
    button,
    field,
  } = useTyped(p.time || now, readTime, 'Böyle bir saat yok.', p.close);
  const low = useTooLowForDialog();
  const [hour, minute] = (time ?? ':').split(':');
  const part = (
    name: string,
    rows: string[][],
    chosen: string | undefined,
    choose: (value: string) => void,
  ) => (
    <View role="group" accessibilityLabel={translate._(name)}>
      <Text style={styles.part}>{translate._(name)}</Text>
      {rows.map(row => (
        <View key={row[0]} style={styles.row}>
          {row.map(value => (
            <Cell
              key={value}
              text={value}
              label={`${translate._(name)} ${value}`}
              chosen={value === chosen}
              onPress={() => choose(value)}
            />
          ))}
        </View>
      ))}
    </View>
  );
  return (
    <PickerBox
      title={p.title}
      buttons={[button, { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => p.close() }]}
      head={
        <NuvTextInput
          label="Zaman"
          hideLabel
          kind="digits"
          placeholder="SS:DD"
          {...field}
          maxLength={5}
          autoFocus={hasMouse()}
          onChange={type}
        />
      }
    >
      {part('Saat', rowsOf(24, 1, low ? 8 : 6), hour, value => type(`${value}:${minute || '00'}`))}
      {part('Dakika', rowsOf(12, 5, 6), minute, value => type(`${hour || '00'}:${value}`))}
    </PickerBox>
  );
}

function Turn({ icon, label, onPress }: { icon: string; label: string; onPress: () => void }) {
  return (
    <Pressable role="button" accessibilityLabel={translate._(label)} onPress={onPress} style={styles.turn}>
      <Icon name={icon} color={colors.BUTTONDARK} />
    </Pressable>
  );
}

interface CellProps {
  text: string;
  label: string;
  chosen?: boolean;
  marked?: boolean;
  pale?: boolean;
  onPress: () => void;
}

function Cell({ text, label, chosen, marked, pale, onPress }: CellProps) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      aria-pressed={chosen}
      onPress={onPress}
      style={({ pressed }) => [styles.cell, marked && styles.marked, (chosen || pressed) && styles.chosen]}
    >
      {({ pressed }) => (
        <Text style={[styles.number, pale && styles.pale, (chosen || pressed) && styles.numberChosen]}>
          {text}
        </Text>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  // Six weeks fill a small phone's height.
  sides: { flexDirection: 'row', gap: 12, marginHorizontal: -4, marginVertical: -12 },
  side: { width: '38%', justifyContent: 'center' },
  main: { flex: 1, justifyContent: 'center' },
  sideButtons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  sideButton: { flexGrow: 1, minWidth: 80 },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  month: { fontSize: fonts.FONTSIZEHEADERTEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  turn: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  row: { flexDirection: 'row' },
  cell: { flex: 1, minHeight: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 8 },
  weekday: {
    minHeight: 24,
    textAlign: 'center',
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.LISTGRAYDARK,
  },
  part: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: '600', color: colors.TEXTDARK, paddingTop: 4 },
  marked: { borderWidth: 1, borderColor: colors.ACTIONBUTTONCOLOR },
  chosen: { backgroundColor: colors.ACTIONBUTTONCOLOR },
  number: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  pale: { color: colors.LISTGRAYDARK },
  numberChosen: { color: colors.TEXTLIGHT, fontWeight: 'bold' },
});
