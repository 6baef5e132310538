import DateTimePicker, { DateTimePickerAndroid } from '@react-native-community/datetimepicker';
import { useState } from 'react';
import { Platform } from 'react-native';
import { colors } from '@/core/colors';
import { currentTime, type Day, dateOf, dayOf, formatTime, today } from '@/core/days';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { useOutsideTap } from '@/ui/dialogs/Sheet';
import { useTooLowForDialog } from '@/ui/page/columns';
import { dateAtTime } from './daysAndTimes';

/**
 * Opens the device's own picker for a day or a time, and waits. Returns a Date of which only the chosen day or time
 * counts. Undefined if the user leaves, or if the picker can't be opened. Nothing after `maximumDate` can be chosen.
 */
function openPlatformPicker(
  mode: 'date' | 'time',
  title: string,
  value: Date,
  maximumDate?: Date,
): Promise<Date | undefined> {
  if (Platform.OS === 'android')
    return new Promise(resolve =>
      DateTimePickerAndroid.open({
        mode,
        value,
        maximumDate,
        is24Hour: true,
        firstDayOfWeek: 1,
        onValueChange: (_, date) => resolve(date),
        onDismiss: () => resolve(undefined),
        onError: () => resolve(undefined),
      }),
    );
  return openDialog<Date>(title, close => <PickerSheet {...{ mode, title, value, maximumDate, close }} />, {
    isQuestion: true,
    isSheet: true,
    closesOnOutsideTap: true,
  });
}

/** Draws the picker of iOS. */
function PickerSheet(p: {
  mode: 'date' | 'time';
  title: string;
  value: Date;
  maximumDate?: Date;
  close: (date?: Date) => void;
}) {
  const [value, setValue] = useState(p.value);
  const low = useTooLowForDialog();
  useOutsideTap(() => p.close(value === p.value ? undefined : value));
  return (
    <DialogBox
      title={p.title}
      buttons={[
        {
          text: 'Tamam',
          testID: 'picker-tamam-btn',
          color: colors.ACTIONPOSITIVE,
          onPress: () => p.close(value),
        },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => p.close() },
      ]}
    >
      <DateTimePicker
        testID="picker-wheel"
        mode={p.mode}
        value={value}
        maximumDate={p.maximumDate}
        display={p.mode === 'date' && !low ? 'inline' : 'spinner'}
        locale="tr-TR"
        themeVariant="light"
        onValueChange={(_, date) => setValue(date)}
      />
    </DialogBox>
  );
}

/**
 * Lets the user pick a day, beginning with `day` or today. Undefined if he leaves. `onlyPast` allows none in the
 * future.
 */
export async function pickDay(title: string, day?: Day | null, onlyPast = false): Promise<Day | undefined> {
  const date = await openPlatformPicker(
    'date',
    title,
    dateOf(day || today()) ?? currentTime(),
    onlyPast ? currentTime() : undefined,
  );
  return date && dayOf(date);
}

/** Lets the user pick a time, beginning with `time` or now. Returns "HH:MM"; undefined if he leaves. */
export async function pickTime(title: string, time?: string | null): Promise<string | undefined> {
  const date = await openPlatformPicker('time', title, dateAtTime(time));
  return date && formatTime(date);
}
