/** Reservations and stays: which state may follow, what a guest owes, payments, and the check-out. */
import { type Area, type CallContext, type Db, decimal, type Row, refusal, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import { nightPrices, nightsOf, numberOf, textOf } from './roomPrices.ts';
import { addGuestCard, allStays, currentStayIn } from './seedHotel.ts';

/**
 * Gives the words for the refusal in beforeStoring that names the state a card is in. The keys are
 * the letters stored in `durum`; "İ" is the dotted Turkish capital, so a plain "I" finds nothing
 * here or in nextStates.
 */
const stateNames: Record<string, string> = {
  R: 'rezervasyon',
  K: 'konaklama',
  A: 'ayrılmış',
  İ: 'iptal',
  B: 'bekleme',
  N: 'no show',
};
/** The states that each state can change into. A stay ends (A) only by the check-out. */
const nextStates: Record<string, string> = { R: 'KİNB', K: 'R', A: 'K', İ: 'R', B: 'Rİ', N: 'Rİ' };

/** Throws a refusal if the stay has no room, or if somebody else lives there. */
function requireFreeRoom(db: Db, stay: Row) {
  // Comes first because the search for another stay compares room keys and needs a room to start
  // from.
  const room = db.find(stay._key_ote_oda);
  if (!room) throw refusal('Oda seçilmeden check-in yapılamaz.');
  const other = currentStayIn(db, room);
  // Finding the stay itself in the room is no conflict. That lets a guest who already lives there
  // pass, for example when a room change names the same room.
  if (other && other._key !== stay._key)
    throw refusal(`${room.odano} numaralı odada ${other.rezno} numaralı konaklama var.`);
}

/**
 * Returns a booking's debit or credit in lira. The stored amount in lira wins over the computed one, because dollars
 * are rounded to cents.
 */
export const localAmount = (row: Row, side: string) =>
  numberOf(row[side]) && (numberOf(row.yereltutar) || numberOf(row[side]) * (numberOf(row.dovizkuru) || 1));

/**
 * Returns all that was charged to a stay and paid for it. `odemeturu`: "E" for the guest's part, "A" for the agency's.
 */
export const folioPostings = (db: Db, stay: Row, odemeturu: string): Row[] =>
  [
    ...db.table('ote_folyoislem'),
    // Payments are the guest's credit. A cash slip has its amount on both sides: its kind tells which one counts.
    ...db
      .table('scf_kasaislemleri')
      .filter(slip => slip.turu === 'OTAH' || slip.turu === 'OODM')
      .map((slip): Row => {
        // An OTAH slip of 500 has that amount in `borc` and becomes debit 0, credit 500, so it
        // lowers the balance. An OODM slip goes the other way: its `alacak` becomes the debit and
        // raises what is owed.
        const [borc, alacak] = slip.turu === 'OTAH' ? [decimal(0), slip.borc] : [slip.alacak, decimal(0)];
        // The copy leaves the slip in the cash table as it was. It keeps `_key`, by which settled
        // postings are recognised, and `yereltutar`, which localAmount needs.
        return { ...slip, borc, alacak };
      }),
  ].filter(row => row._key_ote_rezervasyonkarti === stay._key && row.odemeturu === odemeturu);

/** Returns the postings that weren't settled by closing the balance. */
const unsettledPostings = (db: Db, stay: Row, odemeturu: string): Row[] =>
  folioPostings(db, stay, odemeturu).filter(row => !stay.kapatilan?.includes(row._key));

/** Returns what is owed in each currency. Lira is there even if nothing was posted. */
function folioBalances(db: Db, stay: Row, odemeturu: string) {
  const rows = unsettledPostings(db, stay, odemeturu);
  // A posting without a currency counts as lira. The set keeps the order in which the currencies
  // first appear, and that is the order of the result.
  const currencies = [...new Set(rows.map(row => keyOf(row._key_sis_doviz) || db.lira))];
  const sum = (all: Row[], value: (row: Row) => number) => all.reduce((total, row) => total + value(row), 0);
  return (currencies.length ? currencies : [db.lira]).map(currency => {
    // This must fall back to lira exactly as the list of currencies does. Otherwise a posting
    // without a currency would belong to no group and vanish from the balance.
    const own = rows.filter(row => (keyOf(row._key_sis_doviz) || db.lira) === currency);
    const side = (name: string) => sum(own, row => numberOf(row[name]));
    // Debit and credit stay in the group's own currency, while the balance is in lira, so that
    // owedAmount can add up the groups. A charge of 100 with a `yereltutar` of 3205 gives a debit
    // of 100 and a balance of 3205. A balance below 0 means that more was paid than charged.
    return {
      _key_sis_doviz: currency,
      dovizadi: textOf(db.find(currency), 'adi'),
      alt_borc: decimal(side('borc').toFixed(2)),
      alt_alacak: decimal(side('alacak').toFixed(2)),
      alt_yerelbakiye: decimal(
        sum(own, row => localAmount(row, 'borc') - localAmount(row, 'alacak')).toFixed(2),
      ),
    };
  });
}
/** Returns what is still owed, in lira. `kind`: "E" for the guest's part, "A" for the agency's. */
export const owedAmount = (db: Db, stay: Row, kind: string) =>
  folioBalances(db, stay, kind).reduce((total, row) => total + numberOf(row.alt_yerelbakiye), 0);

/** Returns the reservation or stay with this key. Throws a refusal if there is none. */
function requireStay(db: Db, key: unknown): Row {
  const stay = db.find(key);
  // The key alone doesn't tell the table, so a row found elsewhere is refused too. `includes`
  // compares objects, not their content: what is returned is the table's own row, and callers
  // change the stored stay by assigning to it.
  if (!stay || !allStays(db).includes(stay)) throw refusal('Rezervasyon bulunamadı.');
  return stay;
}

/**
 * Stores a guest's payment as a cash slip and returns it. Does nothing if the amount isn't above 0. Card payments go
 * into no cash box.
 */
export function addPayment(ctx: CallContext, stay: Row, payment: Row) {
  // The amount in lira decides, not `tutar`. Missing or unreadable amounts become 0 in numberOf
  // and are dropped as well.
  if (!(numberOf(payment.yereltutar) > 0)) return undefined;
  // Looked up for card payments too: their slip gets no cash box but still takes the branch of the
  // box that was named.
  const box = ctx.db.find(payment._key_scf_kasa);
  const isCard = ['K', 'G'].includes(ctx.db.find(payment._key_scf_odeme_plani)?.ilksatirodemetipi);
  // The number joins the reservation's number and the count of slips so far: with 5 slips,
  // reservation 10001 gets "OT100015". The amount goes into `borc`, because that is the side which
  // folioPostings reads from an OTAH slip and turns into the guest's credit.
  return ctx.db.add('scf_kasaislemleri', {
    fisno: `OT${stay.rezno}${ctx.db.table('scf_kasaislemleri').length}`,
    turu: 'OTAH',
    tarih: ctx.today(),
    saat: timeOf(ctx.now()),
    _key_scf_kasa: isCard ? 0n : keyOf(payment._key_scf_kasa),
    _key_sis_sube: box?._key_sis_sube ?? 0n,
    _key_ote_rezervasyonkarti: stay._key,
    odemeturu: payment.odemeturu,
    _key_sis_doviz: keyOf(payment._key_sis_doviz),
    dovizkuru: decimal(payment.dovizkuru),
    yereltutar: decimal(payment.yereltutar),
    borc: decimal(payment.tutar),
    alacak: decimal(0),
    aciklama: payment.aciklama,
  });
}

/**
 * Spliced into the field list of the form's price section, so the names need white space between
 * them just as the rest of that list does.
 */
const discountFields = `balayiindirimiuygula grupindirimiuygula uzunkalisindirimiuygulanabilir bayramindirimiuygulanabilir
  ozelindirim1uygulanabilir ozelindirim2uygulanabilir ozelindirim3uygulanabilir ozelindirim4uygulanabilir
  eruygulanabilir aksuygulanabilir`;

/**
 * Split at single spaces before storing. A second space or a line break in here would produce a
 * wrong field name.
 */
const countFields = 'kisisayisi ucretlicocuksayisi ucretsizcocuksayisi bebeksayisi ucretsizgun artigun';

/** Writes lists of keys in these fields as the server stores them: "{12,7}". */
export function storeKeysAsText(row: Row, ...names: string[]) {
  // Text is left alone, so a row that was stored before can pass through again unchanged. An empty
  // list becomes "{}", the same value that the invented stays start with.
  for (const name of names) if (Array.isArray(row[name])) row[name] = `{${row[name].map(keyOf).join(',')}}`;
}

/**
 * The hooks are keyed by table. Those in beforeStoring change the row in place or throw a refusal,
 * and the one in afterStoring adds a row that refers to the stored one. Methods answer with a
 * `msg` to show or a `result` to read. Several methods assign straight to a stored stay, so they
 * make the checks they need themselves.
 */
export const reservations = {
  forms: {
    ote1001: [
      'ote_rezervasyonkarti',
      {
        Rezervasyon: `*rezno# durum *gelistarihi *ayrilistarihi geceleme *_key_ote_oda_tipi _key_ote_oda _key_ote_pansiyon
          *kisisayisi ucretlicocuksayisi ucretsizcocuksayisi bebeksayisi _key_ote_acenta _key_ote_acenta_kontrat
          voucherno _key_sis_uyruk gelissaati ayrilissaati reztarihi odakat_te odaturu konaklamatipi kontenjantipi
          gazetekeys cinnotu coutnotu iptaltarihi iptalnedeni iptaleden ~tarihGuncelle`,
        'm_misafirler:ote_rezervasyonkarti_misafir Misafirler': `_key_ote_misafirkarti turu *adi *soyadi cinsiyet
          dogumtarihi yasi _key_sis_uyruk gelistarihi ayrilistarihi`,
        Fiyat: `_key_sis_doviz dovizkuru odafiyati indirimyuzde ucretsizgun artigun yetiskinindirimorani
          cocukindirimorani aksiyonlaridahilet aksiyonfiyattipi ${discountFields} altindirim1 altindirim2doviztutar
          altindirim3 altindirim4 toplamodafiyatiyerel toplamodafiyatidvz`,
      },
    ],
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
    'ote.misafirkartikodu.enabled': 'E',
    'ote.folyoislem.odemeturuacentetext': 'Acente',
    'ote.misafirkarti.eklemedebenzermisafirkontrolu': 'E',
    'ote.cout.alacakbakiyeuyari': 'E',
    'ote.cout.konaklamaekstresiyaz': 'sor',
    'ote.rezkart.odatipikontrol': 1,
    'ote.rezkart.reznodegistirilemesin': 'H',
    'ote.rezkart.rezervasyonnokontrol': 2,
    'ote.rezkart.vouchernokontrol': 2,
  },
  beforeStoring: {
    // Fills in the moment of the change where the desk left it empty; typed values stay. This hook
    // doesn't touch the stay: its room is changed by ote_rezervasyonkarti_guncelle_basit.
    ote_odadegisim(row: Row, { today, now }: CallContext) {
      row.tarih ||= today();
      row.saat ||= timeOf(now());
    },
    // The checks come before the first assignment, so a refusal leaves the row as it was handed
    // over. `old` is missing for a new card, which may therefore start in a state that an existing
    // card couldn't change into.
    ote_rezervasyonkarti(row: Row, ctx: CallContext, old?: Row) {
      const { db } = ctx;
      // Saving without a change of state passes. From "R" to "K" is fine because "KİNB" contains
      // it; from "K" to "A" is refused, since "K" leads only to "R" here and ote_cout_yap does the
      // check-out.
      if (old && old.durum !== row.durum && !nextStates[old.durum]?.includes(row.durum))
        throw refusal(`Bu kart artık ${stateNames[old.durum]} durumunda. Listeyi yenileyin.`);
      // Written as a negation to catch unreadable dates as well: they give NaN, for which `>= 0`
      // is false. Arrival and departure on the same day give 0 nights and are allowed.
      if (!(nightsOf(row) >= 0)) throw refusal('Ayrılış tarihi gelişten önce olamaz.');
      // Runs when the card enters "K", also for a new card stored directly in that state.
      if (row.durum === 'K' && old?.durum !== 'K') requireFreeRoom(db, row);
      // Set on the change to "İ" alone, so that later edits of a cancelled card don't replace the
      // day and the user of the cancellation.
      if (row.durum === 'İ' && old?.durum !== 'İ')
        Object.assign(row, { iptaltarihi: ctx.today(), iptaleden: ctx.user.kullaniciadi });
      storeKeysAsText(row, 'gazetekeys');
      for (const name of countFields.split(' ')) row[name] = numberOf(row[name]);
      for (const name of ['toplamodafiyatiyerel', 'toplamodafiyatidvz']) row[name] = decimal(row[name]);
      // Derived from the dates whatever the form sent: arrival on the 3rd and departure on the 6th
      // give 3.
      row.geceleme = decimal(nightsOf(row));
      // The loop below and addGuestCard, which looks at the first guest, both need a list, even an
      // empty one.
      row.m_misafirler ??= [];
      // The form's flag asks for the stay's dates to replace those of the guests. Without it,
      // guests keep their own, so one of them may come later or leave earlier.
      if (row.tarihGuncelle)
        for (const guest of row.m_misafirler) {
          guest.gelistarihi = row.gelistarihi;
          guest.ayrilistarihi = row.ayrilistarihi;
        }
      // These are only for the form.
      for (const name of ['tarihGuncelle', 'hesaplananToplam', 'hesaplananToplamDoviz']) delete row[name];
    },
  } satisfies Area['beforeStoring'],
  afterStoring: {
    // Uses the same condition as the check for a free room: entering "K" gives a card, saving a
    // stay that is already there gives no second one. The card refers to the row by its `_key`.
    ote_rezervasyonkarti(row: Row, { db }: CallContext, old?: Row) {
      if (row.durum === 'K' && old?.durum !== 'K') addGuestCard(db, row);
    },
  } satisfies Area['afterStoring'],
  methods: {
    ote_rezervasyonkarti_guncelle_basit({ kart }, { db }) {
      const stay = requireStay(db, kart._key);
      const [from, to] = [db.find(stay._key_ote_oda), db.find(kart._key_ote_oda)];
      // The form sends the room that it showed. If the stored stay has another by now, somebody
      // moved the guests in the meantime, and going on would undo that.
      if (keyOf(kart._key_ote_oda_eski) !== keyOf(stay._key_ote_oda))
        throw refusal('Bu konaklamanın odası başka bir kullanıcı tarafından değiştirildi.');
      if (!to) throw refusal('Oda bulunamadı.');
      if (stay.durum === 'K') {
        // The check gets a copy with the new room, so the stored stay keeps its old one if the
        // check refuses.
        requireFreeRoom(db, { ...stay, _key_ote_oda: to._key });
        // The room's `odadurum` has letters of its own; this "K" isn't the stay's. It is the mark
        // that a check-out leaves too, and is set here because guests lived in the room. A mere
        // reservation leaves it alone.
        if (from) from.odadurum = 'K';
      }
      // The type has to follow the room, since nightPrices takes the listed price from it. Totals
      // already stored on the stay aren't computed again.
      Object.assign(stay, { _key_ote_oda: to._key, _key_ote_oda_tipi: to._key_ote_oda_tipi });
      return { msg: `${stay.rezno}: yeni oda ${to.odano}` };
    },
    // Values for a new reservation. The first row of each table is the default, so the order in
    // which seedHotel stores types and boards matters: "STD" and "OK" come first. These three
    // tables mustn't be empty.
    ote_otelparametre_getir(_, { db }) {
      const first = (table: string) => db.table(table)[0];
      const named = ({ _key, ...row }: Row, field: string) => ({ _key, [field]: row[field] });
      return {
        result: {
          _key_sis_uyruk: named(first('sis_uyruk')!, 'aciklama'),
          _key_ote_oda_tipi: named(first('ote_oda_tipi')!, 'tipkodu'),
          _key_ote_pansiyon: named(first('ote_pansiyon')!, 'pansiyonkodu'),
          konaklamatipi: 'N',
          kontenjantipi: 'N',
          gelissaati: '14:00:00',
          ayrilissaati: '12:00:00',
        },
      };
    },
    // Works on the card as the form holds it and stores nothing. Three nights to pay give three
    // rows; none are left if the free nights use up the stay.
    ote_rezervasyonkarti_fiyat_hesapla: ({ kart }, { db }) => ({
      result: { __data: nightPrices(db, kart).map(netodafiyati => ({ netodafiyati })) },
    }),
    ote_rezervasyonkarti_bakiye_ozet({ params, filters }, { db }) {
      // Two kinds of call arrive here. With `odemeturu` the answer has a row for each currency of
      // that part; without it, the key comes in the first filter and one row has the guest's and
      // the agency's balance in lira.
      if (params?.odemeturu)
        return { result: folioBalances(db, requireStay(db, params._key), params.odemeturu) };
      const stay = requireStay(db, filters?.[0]?.value);
      return {
        result: [
          {
            ekstrabakiyesi: decimal(owedAmount(db, stay, 'E').toFixed(2)),
            acentabakiyesi: decimal(owedAmount(db, stay, 'A').toFixed(2)),
          },
        ],
      };
    },
    ote_bakiye_kapat({ kart }, { db }) {
      const stay = requireStay(db, kart._key);
      if (stay.durum !== 'K') throw refusal('Bu konaklama kapanmış.');
      // Closing posts nothing: it notes the keys of the open charges and payments of one part, and
      // folioBalances then skips them. Later postings aren't in the list and stay open. A second
      // call finds none of the earlier ones, so no key is noted twice.
      const closed = unsettledPostings(db, stay, kart.odemeturu).map(row => row._key);
      stay.kapatilan = [...(stay.kapatilan ?? []), ...closed];
      return { msg: 'Bakiye kapatıldı.' };
    },
    ote_cout_yap({ kart }, ctx) {
      const { db } = ctx;
      const stay = requireStay(db, kart._key);
      // Stops a repeated check-out before its payments are stored a second time.
      if (stay.durum !== 'K') throw refusal('Bu konaklama için check-out daha önce yapılmış.');
      for (const move of kart.__hareketler ?? []) if (move.fisturu === 'OTAH') addPayment(ctx, stay, move);
      // Assigned directly because nextStates has no way from "K" to "A". The departure becomes
      // today whatever was planned. Dropping `kapatilan` makes the settled postings count again,
      // so the balance afterwards covers the whole stay.
      Object.assign(stay, { durum: 'A', ayrilistarihi: ctx.today(), kapatilan: undefined });
      const room = db.find(stay._key_ote_oda);
      if (room) room.odadurum = 'K';
      return { msg: 'Check-out yapıldı.' };
    },
  } satisfies Area['methods'],
  columnTitles: `
    _key_ote_oda_eski    Eski Oda    lookup:ote_oda
    _key_ote_oda_yeni    Yeni Oda    lookup:ote_oda
    _key_ote_acenta_kontrat  Kontrat  lookup:ote_acente_kontrat
    voucherno            Voucher No
    konaklamatipi        Konaklama Tipi   N=Normal|C=Ücretsiz|H=Ev Kullanımı
    kontenjantipi        Kontenjan Tipi   N=Normal|G=Garantili
    odaturu              Oda Türü         DBL=Çift Kişilik|SNG=Tek Kişilik|TRP=Üç Kişilik
    misafirsoyadiadi     Misafir
    ote_rezervasyonkarti.durum  Durumu  B=Bekleme|R=Rezervasyon|K=Konaklama|A=Ayrıldı|İ=İptal|N=No Show
    gelistarihi          Geliş
    ayrilistarihi        Ayrılış
    gelissaati           Geliş Saati
    ayrilissaati         Ayrılış Saati
    kisisayisi           Yetişkin            numeric:0
    ucretlicocuksayisi   Ücretli Çocuk       numeric:0
    ucretsizcocuksayisi  Ücretsiz Çocuk      numeric:0
    bebeksayisi          Bebek               numeric:0
    ucretsizgun          Ücretsiz Gün        numeric:0
    artigun              Artı Gün            numeric:0
    odakat_te            Kat
    cinnotu              Giriş Notu          note
    coutnotu             Çıkış Notu          note
    iptaltarihi          İptal Tarihi        date
    iptalnedeni          İptal Nedeni
    iptaleden            İptal Eden
    ote_rezervasyonkarti_misafir.turu  Türü  Y=Yetişkin|C=Çocuk|B=Bebek
    yasi                 Yaşı                numeric:0
    odafiyati            Oda Fiyatı          numeric
    indirimyuzde         İndirim %           numeric
    yetiskinindirimorani Yetişkin İndirimi %  numeric
    cocukindirimorani    Çocuk İndirimi %    numeric
    aksiyonlaridahilet   Aksiyonları Dâhil Et  H=Hayır|E=Evet
    aksiyonfiyattipi     Aksiyon Fiyat Tipi  0=Yok|1=En Düşük|2=İlk Uyan
    balayiindirimiuygula Balayı İndirimi     H=Hayır|E=Evet
    grupindirimiuygula   Grup İndirimi       H=Hayır|E=Evet
    uzunkalisindirimiuygulanabilir  Uzun Kalış İndirimi  E=Evet|H=Hayır
    bayramindirimiuygulanabilir     Bayram İndirimi      E=Evet|H=Hayır
    ozelindirim1uygulanabilir       Özel İndirim 1       H=Hayır|E=Evet
    ozelindirim2uygulanabilir       Özel İndirim 2       H=Hayır|E=Evet
    ozelindirim3uygulanabilir       Özel İndirim 3       H=Hayır|E=Evet
    ozelindirim4uygulanabilir       Özel İndirim 4       H=Hayır|E=Evet
    eruygulanabilir      Erken Rezervasyon   E=Evet|H=Hayır
    aksuygulanabilir     Aksiyon             E=Evet|H=Hayır
    altindirim1          Alt İndirim 1 %     numeric
    altindirim2doviztutar Alt İndirim 2 (Tutar)  numeric
    altindirim3          Alt İndirim 3 %     numeric
    altindirim4          Alt İndirim 4 %     numeric
    toplamodafiyatiyerel Toplam Oda Fiyatı   numeric
    toplamodafiyatidvz   Toplam Oda Fiyatı (Yerel)  numeric
    uyrukadikisa         Uyruk
    kisicocukbebek       Yetişkin+Çocuk+Bebek
  `,
};
