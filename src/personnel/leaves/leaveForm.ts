import { hasKey, keyOf } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import type { Leave } from '@/core/records/personnel';
import { defineForm } from '@/framework/form/defineForm';
import type { Form } from '@/framework/form/types';
import { copyRegistrationNumberRule, requireEmployee, withEmployeeName } from '@/framework/records/employee';
import { warnAboutTimesheets } from '@/personnel/timesheetWarnings';
import { countDaysAway, monthsOfUnpaidLeave } from './leaveDays';

const NO_DAYS =
  'İzin gün sayısı SIFIR olmamalıdır. Bitiş tarihi işe dönülen gündür: bir günlük izin ertesi gün biter.';

const leaveParameter = (name: string) => `per.personelizin.${name}`;
/** Returns state and approval of a new leave, as the company wants them. */
const initialApproval = (form: Form<Leave>) => ({
  izindurumu: form.parameter(leaveParameter('ontanimliizindurumu')),
  onaydurumu: form.parameter(leaveParameter('ontanimlionaydurumu')),
});

/** Fields that only make sense together. Whoever approves a leave has seen all of them. */
const LEAVE_FIELDS =
  '_key_per_personel _key_per_izinkarti baslangictarihi bitistarihi izinligunsayisi onaydurumu';

/** Changes an employee's leave. */
export const LeaveForm = defineForm<Leave>({
  code: 'Per1061',
  leadingFields: ['_key_per_personel', 'baslangictarihi', 'izinligunsayisi', 'onaydurumu'],
  title: 'Personel İzni',
  template: ['per1061', ''],
  api: 'per_izinler',
  emptiedInCopy: ['izinturu'],
  initialValues: form => ({
    ...initialApproval(form),
    izineklecikar: form.parameter(leaveParameter('ontanimliyillikizneetkisi')),
    bodroyaaktar: form.parameter(leaveParameter('yillikizinhaketmedenkullanma')),
  }),
  // Only for yearly leave the user can choose whether it counts.
  fieldStates: form => ({
    izineklecikar: { locked: String(form.values.$izinkarti?.izinturu) !== '1' },
    bitistarihi: { title: 'Bitiş Tarihi (işe dönüş günü)' },
    izinligunsayisi: { required: 'amount' },
  }),
  // An approval is for these days and this kind of leave.
  mergeTogether: [LEAVE_FIELDS],
  rules: [
    copyRegistrationNumberRule,
    {
      // A copied leave isn't approved or taken yet.
      on: 'open',
      run(form) {
        const { izindurumu = null, onaydurumu = null } = initialApproval(form);
        return form.isCopy ? { set: { izindurumu, onaydurumu } } : undefined;
      },
    },
    {
      on: '_key_per_izinkarti',
      alsoRunsFor: 'load',
      run: (_, __, { value, row = value }) => ({ set: { $izinkarti: row } }),
    },
    {
      on: ['baslangictarihi', 'bitistarihi'],
      run({ values, record }, app) {
        const days = countDaysAway(values.baslangictarihi, values.bitistarihi);
        if (days === undefined) return undefined;
        const stored = countDaysAway(record.baslangictarihi, record.bitistarihi);
        const approved = toBigOrZero(record.izinligunsayisi);
        // Somebody had left out weekends and holidays by hand. Now they are counted again, so that a shorter leave can
        // have more days.
        if (stored !== undefined && !approved.eq(stored))
          app.showMessage(
            `Takvimden yeniden sayıldı: ${formatNumber(approved)} yerine ${days} gün. Hafta sonu ve tatilleri çıkarın.`,
            'Warning',
          );
        else if (stored === undefined && days > 1)
          app.showMessage(`Takvimden sayıldı: ${days} gün. Hafta sonu ya da tatil varsa çıkarın.`, 'Warning');
        return { set: { izinligunsayisi: `${days}.0000` } };
      },
    },
  ],
  saveChecks: [
    requireEmployee,
    form => (hasKey(keyOf(form.values._key_per_izinkarti)) ? undefined : 'İzin türü belirtilmelidir.'),
    form =>
      form.values.bitistarihi &&
      String(form.values.bitistarihi).slice(0, 10) < String(form.values.baslangictarihi ?? '').slice(0, 10)
        ? 'Bitiş tarihi başlangıç tarihinden önce olamaz.'
        : undefined,
    form => (toBigOrZero(form.values.izinligunsayisi).eq(0) ? NO_DAYS : undefined),
    'requiredFields',
  ],
  prepareBody: withEmployeeName,
  async afterSave(_, form, app) {
    const isChange = form.mode === 'Modify' && !form.isCopy;
    if (isChange && !form.lastSetByUser(...LEAVE_FIELDS.split(' '))) return;
    const leave = { ...form.values, _key_per_izinkarti: form.values.$izinkarti };
    warnAboutTimesheets((isChange ? [form.record, leave] : [leave]).flatMap(monthsOfUnpaidLeave), app);
  },
});
