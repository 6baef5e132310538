import { dateOf, formatDay } from '@/core/days';
import { translate } from '@/core/translate';
import { FieldButton, type FieldProps, FieldShell } from './Field';
import { pickDay, pickTime } from './pick';
import { replaceTime } from './times';

interface Clearable extends FieldProps<string | null | undefined, string | null> {
  /** false: no clear button. */
  clear?: boolean;
}

interface DateProps extends Clearable {
  /** The name of the day behind the date. */
  weekday?: boolean;
  /** The day can't lie ahead, as with births: "60" is 1960. */
  past?: boolean;
}

const WEEKDAYS = ['Paz', 'Pzt', 'Sal', 'Çar', 'Per', 'Cum', 'Cmt'];

/**
 * A calendar day, given as YYYY-MM-DD or null. A loaded text that carries a time behind the day stays as it is
 * until the user picks.
 */
export function NuvDatePicker({ weekday, past, ...p }: DateProps) {
  const date = dateOf(p.value ?? '');
  const name = weekday && date ? ` ${translate._(WEEKDAYS[date.getDay()]!)}` : '';
  return (
    <PickerField
      {...p}
      icon="date"
      text={formatDay(p.value) + name}
      pick={() => pickDay(p.label, p.value, past)}
      placeholder={p.placeholder ?? 'GG.AA.YYYY'}
    />
  );
}

/** A time of day, given as HH:MM or null; with the seconds of the loaded time when it had some. */
export function NuvTimePicker(p: Clearable) {
  return (
    <PickerField
      {...p}
      icon="clock"
      text={(p.value ?? '').slice(0, 5)}
      pick={async () => {
        const picked = await pickTime(p.label, p.value);
        return picked && replaceTime(p.value, picked);
      }}
      placeholder={p.placeholder ?? 'SS:DD'}
    />
  );
}

function PickerField({
  icon,
  text,
  pick,
  clear = true,
  ...p
}: Clearable & { icon: string; text: string; pick: () => Promise<string | undefined> }) {
  function tell(value: string | null) {
    p.onChange(value);
    p.onDone?.(value);
  }
  async function open() {
    const picked = await pick();
    if (picked) tell(picked);
  }
  return (
    <FieldShell
      {...p}
      actions={text && clear ? [{ icon: 'close', label: 'Temizle', onPress: () => tell(null) }] : []}
    >
      <FieldButton {...p} text={text} icon={icon} onPress={() => void open()} />
    </FieldShell>
  );
}
