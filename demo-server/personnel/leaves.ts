/** Leaves: what each year of work earns, what was taken, and what is left. */
import { addDays } from '../../src/core/days.ts';
import { leaveDayFields } from '../../src/core/methods.ts';
import { choiceTextOf } from '../columns.ts';
import { type CallContext, type Db, decimal, type Row, refusal } from '../core.ts';
import { itemInTurn } from '../inventedNames.ts';
import { keyOf } from '../json.ts';
import { formatDay } from '../reports/reportParts.ts';
import { employeeColumns } from './employees.ts';

const yearOf = (day: string) => Number(day.slice(0, 4));
const sumField = (rows: Row[], name: string) => rows.reduce((sum, row) => sum + Number(row[name] || 0), 0);
const isAnnualLeave = (db: Db, leave: Row) => db.find(leave._key_per_izinkarti)?.izinturu === '1';

/** Returns an employee's leaves, approved or not, without those that were refused. */
const unrefusedLeaves = (db: Db, person: unknown) =>
  db
    .table('per_izinler')
    .filter(row => keyOf(row._key_per_personel) === keyOf(person) && row.onaydurumu !== 'R');

/**
 * Returns what an employee has earned in each year, has taken of it, and has left. The oldest year is used up first.
 */
function leaveEntitlements(db: Db, person: unknown): Row[] {
  let taken = sumField(
    unrefusedLeaves(db, person).filter(row => isAnnualLeave(db, row)),
    'izinligunsayisi',
  );
  return db
    .table('per_yillikizin_hakedisleri')
    .filter(row => row._key_per_personel === keyOf(person))
    .map(row => {
      const used = Math.min(taken, Number(row[leaveDayFields.earned]));
      taken -= used;
      return {
        ...row,
        [leaveDayFields.taken]: decimal(used),
        [leaveDayFields.left]: decimal(Number(row[leaveDayFields.earned]) - used),
      };
    });
}

/** Returns another leave of the same employee on the same days. Undefined if there is none. */
const findOverlappingLeave = (db: Db, row: Row, old?: Row): Row | undefined =>
  unrefusedLeaves(db, row._key_per_personel).find(
    one => one !== old && one.baslangictarihi < row.bitistarihi && row.baslangictarihi < one.bitistarihi,
  );

/** Stores earned and taken leaves of all employees. */
export function seedLeaves(db: Db, people: Row[]): void {
  const year = yearOf(db.day());
  const [annual, unpaid, excused, ill] = db.table('per_izinkarti') as [Row, Row, Row, Row];
  const approver = db.table('sis_kullanici').find(row => row.rol === 'personel')!;
  for (const [i, { _key: _key_per_personel, sicilno, isebaslamatarihi }] of people.entries()) {
    for (const yil of [year - 1, year]) {
      const worked = yil - yearOf(isebaslamatarihi);
      if (worked < 1) continue;
      const earned = worked < 5 ? 14 : worked < 15 ? 20 : 26;
      db.add('per_yillikizin_hakedisleri', {
        _key_per_personel,
        yil: String(yil),
        [leaveDayFields.earned]: decimal(earned),
      });
    }
    const add = (card: Row, from: string, days: number, onaydurumu: string) => {
      const row: Row = {
        _key_per_personel,
        sicilno,
        _key_per_izinkarti: card._key,
        izinturu: card.izinturu,
        baslangictarihi: from,
        // Weekends within a longer leave don't count as leave days.
        bitistarihi: addDays(from, days + 2 * Math.floor(days / 5)),
        izinligunsayisi: decimal(days),
        izindurumu: from < db.day() ? 'K' : 'P',
        onaydurumu,
        onaytarihi: onaydurumu === 'O' ? addDays(from, -12) : null,
        _key_sis_kullanici_onay: onaydurumu === 'O' ? approver._key : 0,
        izineklecikar: 'E',
        bodroyaaktar: 'H',
        aciklama: '',
      };
      if (!findOverlappingLeave(db, row)) db.add('per_izinler', row);
    };
    if (yearOf(isebaslamatarihi) < year - 1) add(annual, `${year - 1}-07-${10 + (i % 15)}`, 7, 'O');
    if (yearOf(isebaslamatarihi) < year) add(annual, `${year}-0${1 + (i % 3)}-1${i % 9}`, 3 + (i % 4), 'O');
    if (i % 5 === 4) add(itemInTurn([ill, excused, unpaid], i), db.day(-9 - i), 1 + (i % 3), 'O');
    if (i % 4 === 1) add(annual, db.day(6 + i), 2, 'B');
  }
}

/**
 * Completes a leave before it is stored. Throws a refusal if it overlaps with another one, or if more annual leave is
 * asked for than is left.
 */
export function checkLeave(row: Row, { db, user, today }: CallContext, old?: Row): void {
  if (row.bitistarihi < row.baslangictarihi) throw refusal('Bitiş tarihi başlangıçtan önce olamaz.');
  const taken = findOverlappingLeave(db, row, old);
  if (taken && row.onaydurumu !== 'R')
    throw refusal(
      `${formatDay(taken.baslangictarihi)} - ${formatDay(taken.bitistarihi)} tarihlerinde başka bir izni var.`,
    );
  if (isAnnualLeave(db, row) && row.onaydurumu !== 'R') {
    const free =
      sumField(leaveEntitlements(db, row._key_per_personel), leaveDayFields.left) +
      (old && isAnnualLeave(db, old) ? Number(old.izinligunsayisi) : 0);
    if (Number(row.izinligunsayisi) > free)
      throw refusal(`Kalan yıllık izin ${free} gün, daha fazlası girilemez.`);
  }
  row.izinturu = db.find(row._key_per_izinkarti)?.izinturu ?? '';
  if (row.onaydurumu === old?.onaydurumu) return;
  const approved = row.onaydurumu === 'O';
  Object.assign(row, {
    onaytarihi: approved ? today() : null,
    _key_sis_kullanici_onay: approved ? user._key : 0,
  });
}

/** Returns the columns about a leave's approval and state. */
const approvalColumns = (db: Db, row: Row): Row => ({
  onaytarihi: row.onaytarihi,
  onaydurumu: choiceTextOf('per_izinler', 'onaydurumu', row),
  onay_personeladisoyadi: db.find(row._key_sis_kullanici_onay)?.gercekadi ?? '',
  izindurumuack: choiceTextOf('per_izinler', 'izindurumu', row),
});

/** Lists of leaves, of what each employee has left, and of what he has earned in each year. */
export const leaveLists: Record<string, (args: Row, ctx: CallContext) => Row[]> = {
  per_izinler_listele: (_, { db }) =>
    db
      .table('per_izinler')
      .map(row => ({
        ...row,
        ...employeeColumns(db, row),
        ...approvalColumns(db, row),
        izinkarti: db.find(row._key_per_izinkarti)?.aciklama ?? '',
      }))
      .sort((a: Row, b: Row) => String(b.baslangictarihi).localeCompare(String(a.baslangictarihi))),
  per_hakedilen_izin_listele: (_, { db }) =>
    db
      .table('per_personel')
      .filter(person => person.durum === 'A')
      .map(person => {
        const years = leaveEntitlements(db, person._key);
        const last = unrefusedLeaves(db, person._key).at(-1);
        return {
          _key: person._key,
          ...employeeColumns(db, { _key_per_personel: person._key }),
          ...approvalColumns(db, last ?? {}),
          izinligunsayisi: decimal(sumField(years, leaveDayFields.taken)),
          [leaveDayFields.earned]: decimal(sumField(years, leaveDayFields.earned)),
          [leaveDayFields.left]: decimal(sumField(years, leaveDayFields.left)),
        };
      }),
  per_yillikizin_hakedisleri_listele: ({ params }, { db }) =>
    (params?._key ? [params._key] : db.table('per_personel').map(row => row._key))
      .flatMap(person => leaveEntitlements(db, person))
      .reverse(),
};
