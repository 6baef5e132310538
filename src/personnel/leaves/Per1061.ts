/*
 * Changes a leave, counts its days from the dates, and reports unpaid leave to the timesheets
 * after saving. Choosing a leave card puts its row into `$izinkarti`, which `look` reads to lock a
 * field and `after` hands on. The rule for the dates writes `izinligunsayisi`, and the checks
 * refuse to save if that is zero.
 */
import { hasKey, keyOf } from '@/core/keys';
import { amount, showNumber } from '@/core/numbers';
import { defineForm } from '@/framework/form/define';
import type { Form } from '@/framework/form/types';
import { hasPerson, namedPerson, numberFollows } from '@/framework/records/person';
import { tellTimesheets } from '../timesheets';
import { daysAway, unpaidIn } from './days';

const NO_DAYS =
  'İzin gün sayısı SIFIR olmamalıdır. Bitiş tarihi işe dönülen gündür: bir günlük izin ertesi gün biter.';

const setting = (name: string) => `per.personelizin.${name}`;
/** A leave that is only asked for. */
const asked = (f: Form) => ({
  izindurumu: f.par(setting('ontanimliizindurumu')),
  onaydurumu: f.par(setting('ontanimlionaydurumu')),
});

/**
 * Used twice: `whole` takes the text as it is, and `after` splits it at the spaces to ask what the
 * user has typed. A field added here changes both.
 */
const LEAVE = '_key_per_personel _key_per_izinkarti baslangictarihi bitistarihi izinligunsayisi onaydurumu';

export const Per1061 = defineForm({
  code: 'Per1061',
  lead: ['_key_per_personel', 'baslangictarihi', 'izinligunsayisi', 'onaydurumu'],
  title: 'Personel İzni',
  template: ['per1061', ''],
  api: 'per_izinler',
  clears: ['izinturu'],
  first: f => ({
    ...asked(f),
    izineklecikar: f.par(setting('ontanimliyillikizneetkisi')),
    bodroyaaktar: f.par(setting('yillikizinhaketmedenkullanma')),
  }),
  // Only annual leave can count against what was earned, or not.
  look: f => ({
    izineklecikar: { lock: String(f.v.$izinkarti?.izinturu) !== '1' },
    bitistarihi: { title: 'Bitiş Tarihi (işe dönüş günü)' },
    izinligunsayisi: { must: 'amount' },
  }),
  // Whoever agrees has seen whose leave it is, of which kind, and from when to when.
  whole: [LEAVE],
  rules: [
    numberFollows,
    {
      // Nobody has agreed to a copy yet, or gone on it.
      on: 'open',
      run(f) {
        // A setting that gives undefined becomes null, so a copy gets an explicit value for both
        // fields.
        const { izindurumu = null, onaydurumu = null } = asked(f);
        return f.copy ? { set: { izindurumu, onaydurumu } } : undefined;
      },
    },
    {
      on: '_key_per_izinkarti',
      by: 'load',
      // Where no `row` comes along, the value itself is kept.
      run: (_, __, { value, row = value }) => ({ set: { $izinkarti: row } }),
    },
    {
      on: ['baslangictarihi', 'bitistarihi'],
      run({ v, record }, io) {
        const days = daysAway(v.baslangictarihi, v.bitistarihi);
        if (days === undefined) return undefined;
        // Compares the stored days with the count for the stored dates, to see whether they were
        // corrected by hand. If those dates count 7 days but 5 are stored, and the new dates count
        // 6, the message names 5 and 6, and the field gets 6.
        const stored = daysAway(record.baslangictarihi, record.bitistarihi);
        const approved = amount(record.izinligunsayisi);
        // Weekends and holidays were taken out by hand, and are in again: a shorter leave can count for more days.
        if (stored !== undefined && !approved.eq(stored))
          io.say(
            `Takvimden yeniden sayıldı: ${showNumber(approved)} yerine ${days} gün. Hafta sonu ve tatilleri çıkarın.`,
            'Warning',
          );
        else if (stored === undefined && days > 1)
          io.say(`Takvimden sayıldı: ${days} gün. Hafta sonu ya da tatil varsa çıkarın.`, 'Warning');
        // Set even when a message was shown, so the user's own correction has to come after the
        // dates. A count of 6 is written as 6.0000.
        return { set: { izinligunsayisi: `${days}.0000` } };
      },
    },
  ],
  checks: [
    hasPerson,
    f => (hasKey(keyOf(f.v._key_per_izinkarti)) ? undefined : 'İzin türü belirtilmelidir.'),
    f =>
      f.v.bitistarihi && String(f.v.bitistarihi).slice(0, 10) < String(f.v.baslangictarihi ?? '').slice(0, 10)
        ? 'Bitiş tarihi başlangıç tarihinden önce olamaz.'
        : undefined,
    f => (amount(f.v.izinligunsayisi).eq(0) ? NO_DAYS : undefined),
    'must',
  ],
  send: namedPerson,
  // A change that touches none of the fields in `LEAVE` ends early; new leaves and copies go on
  // regardless. A change hands over both `f.record` and the form's values, anything else just the
  // values. `flatMap` joins the results into one list, so there is a single call.
  async after(_, f, io) {
    const isChange = f.mode === 'Modify' && !f.copy;
    if (isChange && !f.typed(...LEAVE.split(' '))) return;
    const leave = { ...f.v, _key_per_izinkarti: f.v.$izinkarti };
    tellTimesheets((isChange ? [f.record, leave] : [leave]).flatMap(unpaidIn), io);
  },
});
