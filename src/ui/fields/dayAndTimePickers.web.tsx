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
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, type DialogButton, openDialog } from '@/ui/dialogs/dialogs';
import { useOutsideTap } from '@/ui/dialogs/Sheet';
import { useTooLowForDialog } from '@/ui/page/columns';
import type { IconName } from '@/utils/images/icons';
import { parseTime, parseTypedDay } from './daysAndTimes';
import { NuvTextInput } from './NuvTextInput';
import { hasMouse } from './visibility';

const SHEET_OPTIONS = { isQuestion: true, isSheet: true, closesOnOutsideTap: true };

/**
 * Lets the user pick or type a day; undefined if he leaves. Draws its own month, because a browser's date picker
 * follows the browser's language.
 */
export const pickDay = (title: string, day?: Day | null, onlyPast = false): Promise<Day | undefined> =>
  openDialog<Day>(
    title,
    close => <MonthSheet title={title} day={day?.slice(0, 10)} onlyPast={onlyPast} close={close} />,
    SHEET_OPTIONS,
  );

export const pickTime = (title: string, time?: string | null): Promise<string | undefined> =>
  openDialog<string>(
    title,
    close => <ClockSheet title={title} time={time?.slice(0, 5)} close={close} />,
    SHEET_OPTIONS,
  );

const WEEKDAYS = 'Pzt Sal Çar Per Cum Cmt Paz'.split(' ');

/** Returns the first day of the month of this day, or of the month so many months later. */
const firstOfMonth = (day: Day, monthsLater = 0): Day => {
  const date = dateOf(day)!;
  return dayOf(new Date(date.getFullYear(), date.getMonth() + monthsLater, 1, 12));
};

/**
 * Returns the six weeks that show a month, given by its first day, each from Monday on. Always six, so that the sheet
 * keeps its height.
 */
function weeksShownFor(month: Day): Day[][] {
  const start = addDays(month, -((dateOf(month)!.getDay() + 6) % 7));
  return Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, at) => addDays(start, week * 7 + at)),
  );
}

/**
 * Holds the text of a day or time that the user types in a picker, and closes the picker with its value once he
 * confirms it. An invalid text shows `invalidText` then, and the picker stays. A tap outside confirms a text that he
 * has changed; if he has changed nothing, it closes the picker without a value.
 */
function useTypedEntry(
  initialText: string,
  parse: (text: string) => string | undefined,
  invalidText: string,
  close: (value?: string) => void,
): {
  /** The typed day or time; undefined while the text is invalid. */
  value: string | undefined;
  type(text: string): void;
  /** The confirming button. */
  button: DialogButton;
  /** Props of the input. */
  field: { value: string; onSubmit: () => void; error: string | undefined };
} {
  const [text, setText] = useState(initialText);
  const [isSubmitted, setSubmitted] = useState(false);
  const value = parse(text);
  /** Closes the picker with the typed value, or shows that it is invalid. */
  const submit = () => (value ? close(value) : setSubmitted(true));
  useOutsideTap(() => (text === initialText || !text ? close() : submit()));
  const digits = text.replace(/\D/g, '').length;
  // With an odd number of digits the user is still typing, so the text isn't called invalid yet.
  const looksComplete = isSubmitted || (digits > 3 && digits % 2 === 0);
  const typeText = (next: string) => {
    setText(next);
    setSubmitted(false);
  };
  const button: DialogButton = {
    text: 'Tamam',
    testID: 'picker-tamam-btn',
    color: colors.ACTIONPOSITIVE,
    disabled: !text,
    onPress: submit,
  };
  const field = {
    value: text,
    onSubmit: submit,
    error: text && !value && looksComplete ? invalidText : undefined,
  };
  return { value, type: typeText, button, field };
}

/** Draws the input above and the buttons below the days or times; on a phone held sideways both stand beside them. */
function PickerBox(p: { title: string; buttons: DialogButton[]; input: ReactNode; children: ReactNode }) {
  const isLowWindow = useTooLowForDialog();
  // The same elements in both cases, so that the input keeps its text and focus when the phone is turned.
  return (
    <DialogBox
      title={isLowWindow ? undefined : p.title}
      buttons={isLowWindow ? [] : p.buttons}
      maxWidth={isLowWindow ? 760 : undefined}
    >
      <View style={isLowWindow && styles.sides}>
        <View style={isLowWindow && styles.side}>
          {isLowWindow ? (
            <Text role="heading" numberOfLines={1} style={styles.month}>
              {translate._(p.title)}
            </Text>
          ) : null}
          {p.input}
          {isLowWindow ? (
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
        <View style={isLowWindow && styles.main}>{p.children}</View>
      </View>
    </DialogBox>
  );
}

function MonthSheet(p: { title: string; day?: Day; onlyPast: boolean; close: (day?: Day) => void }) {
  const now = today();
  const first = dateOf(p.day ?? '') ? p.day! : now;
  const read = (text: string) => parseTypedDay(text, first, p.onlyPast);
  const {
    value: typed,
    type,
    button,
    field,
  } = useTypedEntry(formatDay(p.day), read, 'Böyle bir gün yok.', p.close);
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
      input={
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
            <MonthButton
              icon="chevron-back"
              label="Önceki ay"
              onPress={() => setMonth(firstOfMonth(month, -1))}
            />
            <Text aria-live="polite" style={styles.month}>
              {name}
            </Text>
            <MonthButton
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
        {weeksShownFor(month).map(week => (
          <View key={week[0]} style={styles.row}>
            {week.map(day => (
              <PickerCell
                key={day}
                text={String(Number(day.slice(8)))}
                label={formatDay(day)}
                isSelected={day === typed}
                isToday={day === now}
                isOtherMonth={day.slice(0, 7) !== month.slice(0, 7)}
                onPress={() => p.close(day)}
              />
            ))}
          </View>
        ))}
      </View>
    </PickerBox>
  );
}

/** Returns `count` two-digit texts (0, `step`, 2 × `step` …) in rows of `perRow`. */
const numberRows = (count: number, step: number, perRow: number) =>
  Array.from({ length: count / perRow }, (_, row) =>
    Array.from({ length: perRow }, (_, at) => twoDigits((row * perRow + at) * step)),
  );

function ClockSheet(p: { title: string; time?: string; close: (time?: string) => void }) {
  const [now] = useState(() => formatTime(currentTime()));
  const {
    value: time,
    type,
    button,
    field,
  } = useTypedEntry(p.time || now, parseTime, 'Böyle bir saat yok.', p.close);
  const isLowWindow = useTooLowForDialog();
  const [hour, minute] = (time ?? ':').split(':');
  /** Draws the hours or the minutes as buttons. */
  const renderNumbers = (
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
            <PickerCell
              key={value}
              text={value}
              label={`${translate._(name)} ${value}`}
              isSelected={value === chosen}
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
      input={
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
      {renderNumbers('Saat', numberRows(24, 1, isLowWindow ? 8 : 6), hour, value =>
        type(`${value}:${minute || '00'}`),
      )}
      {renderNumbers('Dakika', numberRows(12, 5, 6), minute, value => type(`${hour || '00'}:${value}`))}
    </PickerBox>
  );
}

function MonthButton({ icon, label, onPress }: { icon: IconName; label: string; onPress: () => void }) {
  return (
    <Pressable role="button" accessibilityLabel={translate._(label)} onPress={onPress} style={styles.turn}>
      <Icon name={icon} color={colors.BUTTONDARK} />
    </Pressable>
  );
}

interface CellProps {
  text: string;
  label: string;
  isSelected?: boolean;
  isToday?: boolean;
  isOtherMonth?: boolean;
  onPress: () => void;
}

function PickerCell({ text, label, isSelected, isToday, isOtherMonth, onPress }: CellProps) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      aria-pressed={isSelected}
      onPress={onPress}
      style={({ pressed }) => [
        styles.cell,
        isToday && styles.marked,
        (isSelected || pressed) && styles.chosen,
      ]}
    >
      {({ pressed }) => (
        <Text
          style={[styles.number, isOtherMonth && styles.pale, (isSelected || pressed) && styles.numberChosen]}
        >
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
