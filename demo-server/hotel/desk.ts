/** The front desk: what a reservation may become, what a stay costs, what a guest owes, and the way out. */
import { type Area, type Ctx, type Db, decimal, type Row, refuse, TL_KEY, timeText } from '../core.ts';
import { keyOf } from '../json.ts';
import { rateOf } from '../system/company.ts';
import { stayIn, stays, text } from './house.ts';

const names: Record<string, string> = {
  R: 'rezervasyon',
  K: 'konaklama',
  A: 'ayrılmış',
  İ: 'iptal',
  B: 'bekleme',
  N: 'no show',
};
/** What each state may turn into. Nobody leaves but by the check-out. */
const next: Record<string, string> = { R: 'KİNB', K: 'R', A: 'K', İ: 'R', B: 'Rİ', N: 'Rİ' };

/**
 * Only checks and changes nothing: it throws without a room, or if another stay is in it. Callers
 * write the new state or room afterwards.
 */
function moveIn(db: Db, stay: Row) {
  const room = db.find(stay._key_ote_oda);
  if (!room) throw refuse('Oda seçilmeden check-in yapılamaz.');
  const other = stayIn(db, room);
  // Finding the same stay is fine. Keys are compared, not objects, because callers pass edited
  // copies.
  if (other && other._key !== stay._key)
    throw refuse(`${room.odano} numaralı odada ${other.rezno} numaralı konaklama var.`);
}

/**
 * Doesn't round: '12.5' gives 12.5. Empty, missing or unreadable values count as 0.
 */
const whole = (value: unknown) => Number(value) || 0;
/**
 * Cuts off the time of day, so 1 May 14:00 to 3 May 12:00 is 2 nights. Dates alone are read as
 * UTC, so a clock change can't shift the result. A missing date gives NaN.
 */
const nightsOf = (kart: Row) =>
  Math.round(
    (Date.parse(text(kart, 'ayrilistarihi').slice(0, 10)) -
      Date.parse(text(kart, 'gelistarihi').slice(0, 10))) /
      86_400_000,
  );
const roomPrices: Record<string, number> = { STD: 3200, DLX: 4150, AILE: 5200, SUIT: 7600 };

/** A price for each night: the contract's for the type of room, or the one that the desk has typed. */
export function nightPrices(db: Db, kart: Row): string[] {
  // The list prices are in local money. Dividing by the rate of the arrival day turns them into
  // the card's currency.
  const rate = Number(
    rateOf(db, keyOf(kart._key_sis_doviz) || TL_KEY, text(kart, 'gelistarihi') || undefined),
  );
  const type = text(db.find(kart._key_ote_oda_tipi), 'tipkodu');
  const listed = Math.round((roomPrices[type] ?? 3200) / rate);
  // With a contract the typed price is ignored. A typed 0 or an empty field falls back to the
  // listed price.
  const typed = keyOf(kart._key_ote_acenta_kontrat) ? 0 : whole(kart.odafiyati);
  // Each paying child adds 30 percent. With a price of 3200, two such children and 10 percent off:
  // 3200 × 1.6 × 0.9 = 4608.
  const children = 1 + whole(kart.ucretlicocuksayisi) * 0.3;
  const price = (typed || listed) * children * (1 - whole(kart.indirimyuzde) / 100);
  // Five nights with one free and two extra give six equal prices. More free nights than nights
  // give an empty list.
  const nights = nightsOf(kart) - whole(kart.ucretsizgun) + whole(kart.artigun);
  return Array.from({ length: Math.max(0, nights) }, () => decimal(price.toFixed(2)));
}

/**
 * A missing or zero rate counts as 1, so 100 at a rate of 35 is 3500, and 100 without a rate stays
 * 100.
 */
const local = (row: Row, side: string) => whole(row[side]) * (whole(row.dovizkuru) || 1);

/** What the folio of one kind says, by currency: postings, and what was paid at the desk. */
function folio(db: Db, stay: Row, odemeturu: string) {
  const rows = [
    ...db.table('ote_folyoislem'),
    // Money that came into the box is the guest's credit.
    ...db
      .table('scf_kasaislemleri')
      .filter(slip => slip.turu === 'OTAH' || slip.turu === 'OODM')
      .map((slip): Row => ({ ...slip, borc: slip.alacak, alacak: slip.borc })),
  ].filter(row => row._key_ote_rezervasyonkarti === stay._key && row.odemeturu === odemeturu);
  // Postings without a currency count as TL_KEY, here and in the filter below; both have to agree,
  // or such rows would drop out of the sums.
  const currencies = [...new Set(rows.map(row => keyOf(row._key_sis_doviz) || TL_KEY))];
  const sum = (all: Row[], value: (row: Row) => number) => all.reduce((total, row) => total + value(row), 0);
  // A stay without postings still gets one row, with zeros in TL_KEY.
  return (currencies.length ? currencies : [TL_KEY]).map(currency => {
    const own = rows.filter(row => (keyOf(row._key_sis_doviz) || TL_KEY) === currency);
    // A balance closed by ote_bakiye_kapat reads as zero in every column, though its postings stay
    // in the tables.
    const closed = stay.kapatilan?.[odemeturu] === true;
    const side = (name: string) => (closed ? 0 : sum(own, row => whole(row[name])));
    return {
      _key_sis_doviz: currency,
      dovizadi: text(db.find(currency), 'adi'),
      alt_borc: decimal(side('borc').toFixed(2)),
      alt_alacak: decimal(side('alacak').toFixed(2)),
      alt_yerelbakiye: decimal(
        closed ? 0 : sum(own, row => local(row, 'borc') - local(row, 'alacak')).toFixed(2),
      ),
    };
  });
}
/**
 * Adds the local balances of all currencies: 100 owed at a rate of 35, less 1000 paid in TL_KEY,
 * leaves 2500. Below zero, the guest has credit.
 */
const owed = (db: Db, stay: Row, kind: string) =>
  folio(db, stay, kind).reduce((total, row) => total + whole(row.alt_yerelbakiye), 0);

/**
 * The key could belong to a record of another table, so the row must also be among the stays.
 * Returns the stored row itself: callers change it in place.
 */
function stayOf(db: Db, key: unknown): Row {
  const stay = db.find(key);
  if (!stay || !stays(db).includes(stay)) throw refuse('Rezervasyon bulunamadı.');
  return stay;
}

/**
 * Books a payment as a slip with its amount in borc, which folio then swaps to the guest's credit.
 * Zero, negative or unreadable local amounts make no slip. The table's length in fisno keeps
 * several slips of one check-out apart.
 */
function collect(ctx: Ctx, stay: Row, move: Row) {
  if (!(whole(move.yereltutar) > 0)) return;
  ctx.db.add('scf_kasaislemleri', {
    fisno: `OT${stay.rezno}${ctx.db.table('scf_kasaislemleri').length}`,
    turu: 'OTAH',
    tarih: ctx.today(),
    saat: timeText(ctx.now()),
    _key_scf_kasa: keyOf(move._key_scf_kasa),
    _key_ote_rezervasyonkarti: stay._key,
    odemeturu: move.odemeturu,
    _key_sis_doviz: keyOf(move._key_sis_doviz),
    dovizkuru: decimal(move.dovizkuru),
    borc: decimal(move.tutar),
    alacak: decimal(0),
    aciklama: move.aciklama,
  });
}

/**
 * Used with ??= below, so these fill only missing values.
 */
const free = { ucretsizgun: 0, ucretlicocuksayisi: 0, ucretsizcocuksayisi: 0, bebeksayisi: 0 };

export const desk = {
  forms: {
    ote1601: [
      'ote_odadegisim',
      {
        'Oda Değişim':
          '*tarih saat *_key_ote_rezervasyonkarti *_key_ote_oda_eski *_key_ote_oda_yeni aciklama',
      },
    ],
  } satisfies Area['forms'],
  parameters: {
    'ote.cin.cinnotuuyarisi': 'E',
    'ote.cout.alacakbakiyeuyari': 'E',
    'ote.cout.konaklamaekstresiyaz': 'sor',
    'ote.rezkart.odatipikontrol': 1,
    'ote.rezkart.reznodegistirilemesin': 'H',
    'ote.rezkart.rezervasyonnokontrol': 2,
    'ote.rezkart.vouchernokontrol': 2,
  },
  before: {
    ote_odadegisim(row: Row, { today, now }: Ctx) {
      row.tarih ||= today();
      row.saat ||= timeText(now());
    },
    // Completes the row in place. The checks come first, so a refused card is left as it was sent.
    ote_rezervasyonkarti(row: Row, ctx: Ctx, old?: Row) {
      const { db } = ctx;
      // A new card may start in any state. From R a card may go to K, İ, N or B, but from K only
      // back to R.
      if (old && old.durum !== row.durum && !next[old.durum]?.includes(row.durum))
        throw refuse(`Bu kart artık ${names[old.durum]} durumunda. Listeyi yenileyin.`);
      // Written with a negation so that NaN from a missing date is refused too. Leaving on the day
      // of arrival gives 0 and passes.
      if (!(nightsOf(row) >= 0)) throw refuse('Ayrılış tarihi gelişten önce olamaz.');
      // Only on entering K, so saving a card already in that state doesn't ask for the room again.
      if (row.durum === 'K' && old?.durum !== 'K') moveIn(db, row);
      if (row.durum === 'İ' && old?.durum !== 'İ')
        Object.assign(row, { iptaltarihi: ctx.today(), iptaleden: ctx.user.kullaniciadi });
      // A list of keys is stored as one text, such as {12,15}. Text that comes in stays as it is.
      if (Array.isArray(row.gazetekeys)) row.gazetekeys = `{${row.gazetekeys.map(keyOf).join(',')}}`;
      for (const [name, none] of Object.entries(free)) row[name] ??= none;
      row.geceleme = decimal(nightsOf(row));
      row.m_misafirler ??= [];
      // Has to run before tarihGuncelle is deleted below. Without that mark the guests keep dates
      // of their own.
      if (row.tarihGuncelle)
        for (const guest of row.m_misafirler) {
          guest.gelistarihi = row.gelistarihi;
          guest.ayrilistarihi = row.ayrilistarihi;
        }
      // What only the card shows.
      for (const name of ['tarihGuncelle', 'hesaplananToplam', 'hesaplananToplamDoviz']) delete row[name];
    },
  } satisfies Area['before'],
  methods: {
    ote_rezervasyonkarti_guncelle_basit({ kart }, { db }) {
      const stay = stayOf(db, kart._key);
      const [from, to] = [db.find(stay._key_ote_oda), db.find(kart._key_ote_oda)];
      // The card sends the room it last saw. If the stay has another one by now, the move would
      // overwrite somebody's change.
      if (keyOf(kart._key_ote_oda_eski) !== keyOf(stay._key_ote_oda))
        throw refuse('Bu konaklamanın odası başka bir kullanıcı tarafından değiştirildi.');
      if (!to) throw refuse('Oda bulunamadı.');
      if (stay.durum === 'K') {
        // Tests the new room on a copy, so the stored stay keeps its old room if this throws.
        moveIn(db, { ...stay, _key_ote_oda: to._key });
        // This K is a state of the room, not of the stay; the check-out sets the same one.
        if (from) from.odadurum = 'K';
      }
      // The type follows the room, because nightPrices looks up the listed price by type.
      Object.assign(stay, { _key_ote_oda: to._key, _key_ote_oda_tipi: to._key_ote_oda_tipi });
      return { msg: `${stay.rezno}: yeni oda ${to.odano}` };
    },
    // Offers the first row of each table as the default, so all three tables need at least one
    // row.
    ote_otelparametre_getir(_, { db }) {
      const first = (table: string) => db.table(table)[0];
      const named = ({ _key, ...row }: Row, field: string) => ({ _key, [field]: row[field] });
      return {
        result: {
          _key_sis_uyruk: named(first('sis_uyruk'), 'aciklama'),
          _key_ote_oda_tipi: named(first('ote_oda_tipi'), 'tipkodu'),
          _key_ote_pansiyon: named(first('ote_pansiyon'), 'pansiyonkodu'),
          konaklamatipi: 'N',
          kontenjantipi: 'N',
          gelissaati: '14:00:00',
          ayrilissaati: '12:00:00',
        },
      };
    },
    ote_rezervasyonkarti_fiyat_hesapla: ({ kart }, { db }) => ({
      result: { __data: nightPrices(db, kart).map(netodafiyati => ({ netodafiyati })) },
    }),
    // Answers two kinds of question: with odemeturu, one row per currency of that folio; otherwise
    // the key comes from the first filter, and one row gives both local balances.
    ote_rezervasyonkarti_bakiye_ozet({ params, filters }, { db }) {
      if (params?.odemeturu) return { result: folio(db, stayOf(db, params._key), params.odemeturu) };
      const stay = stayOf(db, filters?.[0]?.value);
      return {
        result: [
          {
            ekstrabakiyesi: decimal(owed(db, stay, 'E').toFixed(2)),
            acentabakiyesi: decimal(owed(db, stay, 'A').toFixed(2)),
          },
        ],
      };
    },
    ote_bakiye_kapat({ kart }, { db }) {
      const stay = stayOf(db, kart._key);
      if (stay.durum !== 'K') throw refuse('Bu konaklama kapanmış.');
      // Keeps the marks set earlier, so one kind can be closed after the other.
      stay.kapatilan = { ...stay.kapatilan, [kart.odemeturu]: true };
      return { msg: 'Bakiye kapatıldı.' };
    },
    ote_cout_yap({ kart }, ctx) {
      const { db } = ctx;
      const stay = stayOf(db, kart._key);
      if (stay.durum !== 'K') throw refuse('Bu konaklama için check-out daha önce yapılmış.');
      const moves: Row[] = kart.__hareketler ?? [];
      // Moves with a payment plan are payments; the first other move of kind E is the closing one.
      const paid = moves.filter(move => keyOf(move._key_scf_odeme_plani));
      for (const move of paid) collect(ctx, stay, move);
      const closing = moves.find(move => move.odemeturu === 'E' && !paid.includes(move));
      // It takes what the payments have left open.
      const rest = whole(closing?.tutar) - paid.reduce((sum, move) => sum + whole(move.yereltutar), 0);
      // With 5000 to close and 3000 paid, this books 2000. If the payments cover everything, the
      // rest is 0 and collect writes no slip.
      if (closing) collect(ctx, stay, { ...closing, tutar: rest, yereltutar: rest });
      // Writes to the stored stay directly, since the table of next states has no way from K to A.
      // The departure becomes today, even if another day was planned.
      Object.assign(stay, { durum: 'A', ayrilistarihi: ctx.today(), kapatilan: undefined });
      const room = db.find(stay._key_ote_oda);
      if (room) room.odadurum = 'K';
      return { msg: 'Check-out yapıldı.' };
    },
  } satisfies Area['methods'],
  words: `
    _key_ote_oda_eski    Eski Oda    lookup:ote_oda
    _key_ote_oda_yeni    Yeni Oda    lookup:ote_oda
    voucherno            Voucher No
    konaklamatipi        Konaklama Tipi   N=Normal|C=Ücretsiz|H=Ev Kullanımı
    kontenjantipi        Kontenjan Tipi   N=Normal|G=Garantili
    odaturu              Oda Türü         =Normal|U=Upgrade
    misafirsoyadiadi     Misafir
    uyrukadikisa         Uyruk
    kisicocukbebek       Yetişkin+Çocuk+Bebek
  `,
};
