import { dateOf, formatDay } from '@/core/days';
import { translate } from '@/core/translate';
import type { IconName } from '@/utils/images/icons';
import { pickDay, pickTime } from './dayAndTimePickers';
import { withSecondsOf } from './daysAndTimes';
import { FieldButton, type FieldProps, FieldShell } from './Field';

interface ClearableProps extends FieldProps<string | null | undefined, string | null> {
  /** False: there is no clear button. */
  clearable?: boolean;
}

interface DateProps extends ClearableProps {
  /** Shows the name of the weekday behind the date. */
  showsWeekday?: boolean;
  /** Allows no day in the future, as for births: "60" is 1960. */
  onlyPast?: boolean;
}

const WEEKDAYS = ['Paz', 'Pzt', 'Sal', 'Çar', 'Per', 'Cum', 'Cmt'];

/**
 * Lets the user pick a day. Reports it as YYYY-MM-DD, or null when he clears it. A loaded value that has a time, too,
 * stays as it is until then.
 */
export function NuvDatePicker({ showsWeekday, onlyPast, ...p }: DateProps) {
  const date = dateOf(p.value ?? '');
  const name = showsWeekday && date ? ` ${translate._(WEEKDAYS[date.getDay()]!)}` : '';
  return (
    <PickerField
      {...p}
      icon="calendar"
      text={formatDay(p.value) + name}
      pick={() => pickDay(p.label, p.value, onlyPast)}
      placeholder={p.placeholder ?? 'GG.AA.YYYY'}
    />
  );
}

/**
 * Lets the user pick a time. Reports it as HH:MM, with the seconds of the loaded time if it has some, or null when he
 * clears it.
 */
export function NuvTimePicker(p: ClearableProps) {
  return (
    <PickerField
      {...p}
      icon="clock"
      text={(p.value ?? '').slice(0, 5)}
      pick={async () => {
        const picked = await pickTime(p.label, p.value);
        return picked && withSecondsOf(p.value, picked);
      }}
      placeholder={p.placeholder ?? 'SS:DD'}
    />
  );
}

/** Draws a field that calls `pick` when it is tapped, and reports what that returns. */
function PickerField({
  icon,
  text,
  pick,
  clearable = true,
  ...p
}: ClearableProps & { icon: IconName; text: string; pick: () => Promise<string | undefined> }) {
  function reportValue(value: string | null) {
    p.onChange(value);
    p.onDone?.(value);
  }
  /** Lets the user pick a value and reports it. Reports nothing if he leaves. */
  async function openPicker() {
    const picked = await pick();
    if (picked) reportValue(picked);
  }
  return (
    <FieldShell
      {...p}
      actions={
        text && clearable ? [{ icon: 'close', label: 'Temizle', onPress: () => reportValue(null) }] : []
      }
    >
      <FieldButton {...p} text={text} icon={icon} onPress={() => void openPicker()} />
    </FieldShell>
  );
}
