import { dateOf, formatDay } from '@/core/days';
import { translate } from '@/core/translate';
import { pickDay, pickTime } from './dayAndTimePickers';
import { withSecondsOf } from './daysAndTimes';
import { FieldButton, type FieldProps, FieldShell } from './Field';

interface ClearableProps extends FieldProps<string | null | undefined, string | null> {
  /** false: no clear button. */
  clearable?: boolean;
}

interface DateProps extends ClearableProps {
  /** The name of the day behind the date. */
  showsWeekday?: boolean;
  /** The day can't lie ahead, as with births: "60" is 1960. */
  onlyPast?: boolean;
}

const WEEKDAYS = ['Paz', 'Pzt', 'Sal', 'Çar', 'Per', 'Cum', 'Cmt'];

/**
 * A calendar day, given as YYYY-MM-DD or null. A loaded text that carries a time behind the day stays as it is
 * until the user picks.
 */
export function NuvDatePicker({ showsWeekday, onlyPast, ...p }: DateProps) {
  const date = dateOf(p.value ?? '');
  const name = showsWeekday && date ? ` ${translate._(WEEKDAYS[date.getDay()]!)}` : '';
  return (
    <PickerField
      {...p}
      icon="date"
      text={formatDay(p.value) + name}
      pick={() => pickDay(p.label, p.value, onlyPast)}
      placeholder={p.placeholder ?? 'GG.AA.YYYY'}
    />
  );
}

/** A time of day, given as HH:MM or null; with the seconds of the loaded time when it had some. */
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

function PickerField({
  icon,
  text,
  pick,
  clearable = true,
  ...p
}: ClearableProps & { icon: string; text: string; pick: () => Promise<string | undefined> }) {
  function reportValue(value: string | null) {
    p.onChange(value);
    p.onDone?.(value);
  }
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
