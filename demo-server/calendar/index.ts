/** Calendar entries. Some belong to a calendar, the others to the users who share them. */
import { type Area, type CallContext, type Db, dayOf, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';

/**
 * Serves calendar entries that either belong to a calendar or list the users who share them. The
 * lists start from who may see what: maySeeCalendar decides for a calendar, visibleEntries applies
 * that to its entries, and entryRow then adds the display fields. Before an entry is stored,
 * keysOf reads its users, the entry keeps either a calendar or users but not both, and repetitions
 * are added as entries of their own. Stored entries hold user keys as an array, and only list rows
 * have them as text, so visibility must be checked before entryRow.
 */
const keysOf = (value: unknown): bigint[] =>
  (Array.isArray(value) ? value : String(value ?? '').split(',')).map(keyOf).filter(Boolean);

/**
 * Returns the day that is `count` days, weeks, months or years later; `unit` is 'gün', 'hafta', 'ay' or 'yıl'. Any
 * other unit changes nothing.
 */
function shiftDay(day: string, unit: string, count: number): string {
  // Date carries any overflow, so a day that the target month lacks runs into the next month:
  // '2024-01-31' plus one 'ay' is 31 February, which becomes 2 March.
  const [year, month, date] = day.split('-').map(Number);
  const months = { ay: count, yıl: 12 * count }[unit] ?? 0;
  const days = { gün: count, hafta: 7 * count }[unit] ?? 0;
  // Noon is far from midnight, so a change of the clocks cannot move the result to a neighbouring
  // day.
  return dayOf(new Date(year!, month! - 1 + months, date! + days, 12));
}

/**
 * The index is hatirlatmazamanicinsi1. Units 0 and 1 are empty, so shiftDay then keeps the entry's
 * own day; unit 3 with a time of 2 gives 14 days earlier.
 */
const reminderUnits = ['', '', 'gün', 'hafta', 'ay'];

/** Returns a calendar entry as lists show it. */
function entryRow(entry: Row, db: Db): Row {
  const calendar = db.find(entry._key_sis_takvim);
  return {
    ...entry,
    mod_txt: Number(entry.mod) === 2 ? 'Tüm Gün' : 'Normal',
    kullanicikeys: entry.kullanicikeys.join(','),
    takvimaciklama: calendar ? `${calendar.kodu}-${calendar.aciklama}` : null,
  };
}

/** A group's calendar is only for its members. */
const maySeeCalendar = (calendar: Row | undefined, { db, user }: CallContext): boolean => {
  // A calendar without a group has no member list, and then everyone may see it.
  const members = db.find(calendar?._key_sis_grup)?.kullanicikeys;
  return !members || members.includes(user._key);
};

/** Returns the calendar entries that the caller may see: his own, those shared with him, and those of his calendars. */
const visibleEntries = (ctx: CallContext): Row[] =>
  ctx.db
    .table('sis_takvim_girdi')
    .filter(entry =>
      keyOf(entry._key_sis_takvim)
        ? maySeeCalendar(ctx.db.find(entry._key_sis_takvim), ctx)
        : entry.kullanicikeys.includes(ctx.user._key),
    );

export const area: Area = {
  lists: {
    sis4000: 'sis_tumtakvim_girdi',
    sis4001: 'sis_takvim',
  },
  rights: 'gen.sis sis4100*',
  seed(db) {
    const [demo, sales, store] = db.table('sis_kullanici').map(user => user._key);
    // The third user is not a member, so entries of the visits calendar stay hidden from him.
    const team = db.add('sis_kullanici_grup', {
      grupadi: 'SATIS',
      aciklama: 'Satış ekibi',
      durum: 'A',
      kullanicikeys: [demo, sales],
    });
    const visits = db.add('sis_takvim', {
      kodu: 'SAT',
      aciklama: 'Satış ekibi',
      turu: 'G',
      _key_sis_grup: team._key,
    });
    const meetings = db.add('sis_takvim', {
      kodu: 'TOP',
      aciklama: 'Toplantılar',
      turu: 'B',
      _key_sis_grup: 0,
    });
    db.add('sis_takvim_girdi', {
      tarih: db.day(1),
      baslangic: 510,
      sure: 45,
      mod: 1,
      metin: 'Ekip kahvaltısı',
      renk: '#9B59B6',
      kullanicikeys: [],
      _key_sis_takvim: visits._key,
      hatirlatmatipi1: 0,
      _user: sales,
    });
    const texts = ['Haftalık toplantı', 'Bayi ziyareti', 'Sayım hazırlığı', 'Diş hekimi', 'Fuar', 'Eğitim'];
    for (let i = 0; i < 15; i++) {
      const allDay = i % 7 === 4;
      // Entries 0, 3, 6, 9 and 12 go to the open calendar and need no users. The others are the
      // first user's own, and those with an odd number are shared with the two other users.
      const shared = i % 3 === 0;
      db.add('sis_takvim_girdi', {
        tarih: db.day(i - 5),
        baslangic: allDay ? 0 : 540 + (i % 6) * 75,
        sure: allDay ? 0 : 60,
        mod: allDay ? 2 : 1,
        metin: texts[i % texts.length],
        renk: ['#00aa00', '#1E8CCC', '#FF6D00'][i % 3],
        kullanicikeys: shared ? [] : [demo, ...(i % 2 ? [sales, store] : [])],
        _key_sis_takvim: shared ? meetings._key : 0,
        // No reminders for today's entries: their message would disturb tests.
        hatirlatmatipi1: i % 5 === 4 ? 1 : 0,
        hatirlatmazamani1: i % 5 === 4 ? '15' : '',
        hatirlatmazamanicinsi1: 0,
        hatirlatmaprm1: '',
        _user: demo,
      });
    }
  },
  computedLists: {
    sis_takvim_listele: (_, ctx) =>
      ctx.db.table('sis_takvim').filter(calendar => maySeeCalendar(calendar, ctx)),
    sis_tumtakvim_girdi_listele: (_, ctx) => visibleEntries(ctx).map(entry => entryRow(entry, ctx.db)),
    // Entries of a calendar have no users, so their reminder goes to the author. The count is
    // negative because a reminder comes before the entry.
    sis_takvim_girdi_hatirla: (_, ctx) =>
      visibleEntries(ctx)
        .filter(entry => Number(entry.hatirlatmatipi1))
        .map(entry => ({
          ...entryRow(entry, ctx.db),
          _key_sis_kullanicilar: entry.kullanicikeys.length ? entry.kullanicikeys : [entry._user],
          hatirlatmatarihsaat1: shiftDay(
            entry.tarih,
            reminderUnits[Number(entry.hatirlatmazamanicinsi1)] ?? '',
            -Number(entry.hatirlatmazamani1 || 0),
          ),
        })),
  },
  beforeStoring: {
    sis_takvim_girdi(entry, { db, user }, old) {
      if (!entry.metin) throw refusal('Açıklama boş olamaz.');
      // These fields only control the repetition. They are read first and then deleted, so that
      // neither the entry nor its copies store them.
      const { cogalt, tekrarperyoduturu, tekrarperyodu, tekrarsayisi } = entry;
      for (const name of ['cogalt', 'tekrarperyoduturu', 'tekrarperyodu', 'tekrarsayisi', 'mod_txt'])
        delete entry[name];
      entry._key_sis_takvim = keyOf(entry._key_sis_takvim) || 0;
      const shared = keysOf(entry.kullanicikeys);
      // An entry that someone else changes keeps its first author, who also stays among its users.
      const author = old?._user ?? user._key;
      entry.kullanicikeys = entry._key_sis_takvim ? [] : [...new Set([author, ...shared])];
      // The new entry itself counts as the first repetition.
      const more = cogalt ? Number(tekrarsayisi) - (old ? 0 : 1) : 0;
      // A new entry with tekrarsayisi 4 gets 3 copies, a changed one gets 4. At most 366 are made,
      // and a count that is not a number makes none.
      for (let i = 1; i <= Math.min(more, 366); i++) {
        // Each copy is counted from the entry's own day, not from the copy before, so month ends
        // do not drift. With 2 'hafta', the third copy is 6 weeks later.
        const tarih = shiftDay(entry.tarih, String(tekrarperyoduturu), i * Number(tekrarperyodu || 1));
        db.add('sis_takvim_girdi', { ...entry, _key: 0n, tarih, _user: author });
      }
    },
  },
};
