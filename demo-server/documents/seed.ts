/** The company's papers: written with the same session that a client uses, so they can't contradict it. */

import type { SifType } from '../../src/core/documentKinds.ts';
import { companyOf } from '../companies.ts';
import type { CallContext, Db, Row } from '../core.ts';
import { itemInTurn } from '../inventedNames.ts';
import { big, written } from './compute.ts';
import { newLine, setLine, sumDetails } from './documentLines.ts';
import { stockBookings } from './ledger.ts';
import { change, findSession, openSession, total } from './openDocuments.ts';
import { store, takeNumbers } from './save.ts';
import { transfer } from './transfer.ts';

/**
 * Describes one document for `write`. Its lines are either given in `lines` or drawn from other
 * documents by `from`; no call below uses both.
 */
interface Paper {
  /**
   * Without it, `write` leaves the account as it is in the opened session.
   */
  account?: Row;
  /** Counted from today. */
  day?: number;
  /**
   * Values by field name. They are merged over the finished document once more when it is stored,
   * so they win over whatever the steps in between have put there.
   */
  header?: Row;
  /**
   * `amount` counts only if the line has neither serials nor variants after `values` were assigned
   * to it.
   */
  lines?: [card: Row, amount: number, values?: Row][];
  /** Documents whose open quantities go into this one. */
  from?: [type: string, rows: Row[]];
}

/** The numbers that each series begins with; the rest counts on from there. */
const series: Record<SifType, string> = {
  TEK: 'TK',
  SIP: 'SP',
  IRS: 'IR',
  FAT: 'FT',
  MAL: 'ML',
  TLP: 'TL',
  TSL: 'TS',
};
/**
 * Kinds that aren't listed get no `belgeno2` from `write` with their first document.
 */
const official: Partial<Record<SifType, string>> = { FAT: 'YLD', IRS: 'YLI' };

/**
 * Writes the documents in an order that matters: opening stock, then papers of their own, then
 * those that draw on earlier ones, and the removal of sold-out goods at the end. Users, periods,
 * cards, accounts and warehouses must be in `db` already, as the lookups use `!` and don't check
 * for missing rows.
 */
export function seedDocuments(db: Db) {
  const clerk = db.table('sis_kullanici')[0]!;
  // Dates the opening stock, and its first four characters go into the official numbers.
  const begin = db.table('sis_donem').find(row => row.ontanimli === 't')!.baslangictarihi;
  // The cast hides absent members from the type check: if a called function starts to read another
  // member of the context, it gets undefined at run time. All papers share the one `state` map.
  const ctx = {
    db,
    user: clerk,
    login: { state: new Map() },
    now: db.now,
    today: () => db.day(),
    // Throwing ends the whole seeding at the first thing that is reported as unknown.
    reportUnknown: (what: string) => {
      throw new Error(what);
    },
  } as unknown as CallContext;

  // Opens a session, fills the header, adds or transfers lines, then totals, numbers and stores.
  // It returns what `store` returns, and later papers take such rows as their source.
  function write(
    sifType: SifType,
    sifTur: string,
    { account, day = 0, header = {}, lines = [], from }: Paper,
  ): Row {
    const opened = openSession({ sifType, sifTur }, ctx).result as Row;
    const session = findSession({ tsifm_key: opened._key }, ctx);
    const { doc, kind } = session;
    change(session, 'tarih', db.day(day), ctx);
    // Derives the time from the day, so it is the same on each run: day -4 gives hour 9 + 4 and
    // minute 28, thus 13:28:00. The hour stays between 9 and 17.
    doc.saat = `${String(9 + (Math.abs(day) % 9)).padStart(2, '0')}:${String((Math.abs(day) * 7) % 60).padStart(2, '0')}:00`;
    if (account) change(session, '_key_scf_carikart', account._key, ctx);
    // These three are held back from `change` and reach the document only through `...header` in
    // the last step, so lines and totals are made before the marks are set.
    const { kilitli, iptal, muhasebelesme, ...values } = header;
    for (const [name, value] of Object.entries(values)) change(session, name, value, ctx);
    for (const [card, amount, more = {}] of lines) {
      const line = newLine(session, card, 0n, ctx);
      // Has to happen before the test below, which looks at the serials and variants that `more`
      // brings. With them the quantity comes from the details and `amount` is ignored.
      Object.assign(line, more);
      if (line.m_seriler.length || line.m_varyantlar.length) sumDetails(session, line, ctx);
      else setLine(session, line, 'miktar', amount, ctx);
      doc.m_kalemler.push(line);
    }
    // The keys can be those of documents or, as with `siparishareketi` below, of a single line.
    if (from)
      transfer({ tsifm_key: session.key, aktarim_tipi: from[0], keyler: from[1].map(row => row._key) }, ctx);
    // An empty table has no number to count on from, so the first document sets it before
    // `takeNumbers` runs. The first order, for example, gets SP000001.
    if (!db.table(kind.table).length) {
      doc.fisno = `${series[sifType]}000001`;
      if (official[sifType]) doc.belgeno2 = `${official[sifType]}${begin.slice(0, 4)}000000001`;
    }
    total(session);
    takeNumbers(session, ctx);
    return store(kind, { ...doc, ...header, _user: clerk._key }, undefined, ctx);
  }

  const stocks = db.table('scf_stokkart');
  // Cards whose quantity can be set directly. The others need serials, lots or variants, which
  // `some` doesn't supply.
  const plain = stocks.filter(card => card.takip === '-' && card.durum === 'A' && !card.m_varyantlar.length);
  const stock = (code: string) => stocks.find(card => card.stokkartkodu === code)!;
  // `i` is the place in the whole table, so the first account is skipped whatever its state. Those
  // with `potansiyel` 'E' get their own offers further down.
  const accounts = db
    .table('scf_carikart')
    .filter((row, i) => i > 0 && row.durum === 'A' && row.potansiyel !== 'E');
  // The gap skips the third warehouse, which gets no opening stock and isn't cleared at the end.
  const [main, shop, , coast] = db.table('sis_depo') as [Row, Row, Row, Row];
  const services = db.table('scf_hizmetkart');
  const detail = (values: Row) => ({ _key: db.nextKey(), ...values });

  // Everything began with what was there: serials, lots and variants by name.
  const opening = (place: Row, lines: Paper['lines']) =>
    write('MAL', '5', {
      header: { _key_sis_depo: place._key, aciklama: 'Dönem başı devri', tarih: begin, saat: '00:00:00' },
      lines,
    });
  // Each serial or lot gets the full `amount`, so three lots with 40 each would make a line of
  // 120.
  const tracked = (card: Row, amount: number) => ({
    m_seriler: db
      .table('scf_serilot')
      .filter(row => row._key_kalemturu === card._key)
      .map(row =>
        detail({
          _key_scf_serilot: row._key,
          numarasi: row.numarasi,
          turu: row.turu,
          miktar: written(big(amount)),
        }),
      ),
  });
  const variants = (card: Row, amount: number) => ({
    varyantlistok: 1,
    m_varyantlar: card.m_varyantlar.map((row: Row) =>
      detail({
        _key_varyant: row._key,
        miktar: written(big(amount)),
        birimfiyati: card.m_birimler[0].fiyat10,
      }),
    ),
  });
  const [reader, cheese, shirt] = ['OZL-SERI', 'OZL-LOT', 'OZL-VARYANT'].map(stock) as [Row, Row, Row];
  // Plain cards get 150 to 450 in steps of 50, and the eighth starts at 150 again. The 0 of the
  // last three isn't used as long as they have details.
  opening(main, [
    ...plain.map((card, i): [Row, number] => [card, 150 + (i % 7) * 50]),
    [reader, 0, tracked(reader, 1)],
    [cheese, 0, tracked(cheese, 40)],
    [shirt, 0, variants(shirt, 30)],
  ]);
  for (const place of [shop, coast])
    opening(
      place,
      plain.map((card, i) => [card, 20 + (i % 5) * 10]),
    );

  // Varies cards, quantities and length by `i` alone, without chance. `some(3)` makes four lines
  // from the places 15, 18, 21 and 24, with the quantities 4, 5, 6 and 1.
  const some = (i: number, count = 1 + (i % 4)): Paper['lines'] =>
    Array.from({ length: count }, (_, n) => [itemInTurn(plain, i * 5 + n * 3), 1 + ((i + n) % 6)]);
  const when = (i: number) => -1 - i * 2;

  for (let i = 0; i < 53; i++) {
    const turu = itemInTurn(['3', '2', '3', '1', '2', '3'], i);
    // A shop's customer often has no name.
    const account = turu === '2' && i % 2 ? undefined : itemInTurn(accounts, i);
    // `i % 40` limits the age: i = 39 falls on day -79, and i = 40 is back at -1.
    write('FAT', turu, {
      account,
      day: when(i % 40),
      lines: some(i),
      header: turu === '1' ? { belgeno2: `TED${String(5200 + i * 37).padStart(9, '0')}` } : {},
    });
  }
  const dollars = db.table('sis_doviz')[1]!._key;
  write('FAT', '3', { account: accounts[5], day: -4, header: { _key_sis_doviz: dollars }, lines: some(3) });
  write('FAT', '5', {
    account: accounts[2],
    day: -6,
    lines: [
      [services[0]!, 1],
      [services[1]!, 3],
    ],
  });
  write('FAT', '4', {
    account: accounts[4],
    day: -9,
    header: { belgeno2: 'ELK000000771' },
    lines: [[services[5]!, 1]],
  });
  write('FAT', '3', {
    account: accounts[1],
    day: -3,
    header: { kilitli: 't', aciklama: 'Kilitli' },
    lines: some(5),
  });
  write('FAT', '3', {
    account: accounts[2],
    day: -3,
    header: { iptal: 'X', aciklama: 'İptal edildi' },
    lines: some(6),
  });
  write('FAT', '3', { account: accounts[3], day: -12, header: { muhasebelesme: 'M' }, lines: some(7) });

  const orders = Array.from({ length: 26 }, (_, i) =>
    write('SIP', i % 5 === 4 ? '1' : '2', {
      account: itemInTurn(accounts, i * 3),
      day: when(i),
      lines: some(i + 2),
      // The customer's own number.
      header: {
        onay: itemInTurn(['KABUL', 'KABUL', 'KABUL', 'TEKLIF'], i),
        belgeno: i % 3 ? `S-${1040 + i * 7}` : '',
      },
    }),
  );
  const received = orders.filter(row => row.turu === '2' && row.onay === 'KABUL');
  write('SIP', '2', {
    account: accounts[1],
    day: -2,
    header: { onay: 'RET', aciklama: 'Reddedildi' },
    lines: some(9),
  });

  for (let i = 0; i < 22; i++)
    write('IRS', itemInTurn(['3', '2', '1'], i), {
      account: itemInTurn(accounts, i * 2),
      day: when(i),
      lines: some(i + 4),
    });
  // All of the first order has left, half of the second.
  const shipped = write('IRS', '3', { day: -1, from: ['siparisfisi', [received[0]!]] });
  // The order of i = 1 fits, since `some(3)` gave it four lines. `i > 0` passes over the order
  // that was just shipped.
  const half = received.find((row, i) => i > 0 && row.m_kalemler.length > 1)!;
  write('IRS', '3', { day: -1, from: ['siparishareketi', [half.m_kalemler[0]]] });
  write('FAT', '3', { from: ['irsaliye', [shipped]] });
  write('IRS', '3', { account: accounts[2], day: -5, header: { iptal: 'X' }, lines: some(8) });

  for (let i = 0; i < 28; i++)
    write('TEK', i % 6 === 5 ? '2' : '1', {
      account: itemInTurn(accounts, i * 4),
      day: when(i),
      lines: some(i + 6),
      header: {
        onay: itemInTurn(['KABUL', 'TEKLIF', 'ANALIZ', 'KABUL', 'RET'], i),
        sontarih: db.day(30 - i),
      },
    });
  // Needs the loop above, which wrote such an offer with i = 0.
  const offer = db.table('scf_teklif').find(row => row.onay === 'KABUL' && row.turu === '1')!;
  write('SIP', '2', { day: 0, from: ['tekliffisi', [offer]] });

  for (let i = 0; i < 12; i++) {
    const turu = itemInTurn(['1', '3', '8', '4', '9'], i);
    const header = { _key_sis_depo: main._key, ...(turu === '1' && { _key_sis_depo_dest: shop._key }) };
    write('MAL', turu, { day: when(i), header, lines: some(i + 1, 2) });
  }
  for (let i = 0; i < 10; i++)
    write('TLP', '', {
      day: when(i),
      header: { onay: itemInTurn(['KABUL', 'TEKLIF'], i) },
      lines: some(i + 3, 2),
    });
  // Starts at index 3 and so leaves out the two orders that were shipped from above.
  for (const order of received.slice(3, 9)) write('TSL', '2', { day: -1, from: ['siparisfisi', [order]] });

  // Shirts come in sizes and colours, whichever paper they stand on.
  const shirts: Paper['lines'] = [[shirt, 0, variants(shirt, 2)]];
  const customer = { account: accounts[1], day: -1, lines: shirts };
  for (const [type, turu] of [
    ['FAT', '3'],
    ['IRS', '3'],
    ['SIP', '2'],
    ['TEK', '1'],
  ] as const)
    write(type, turu, customer);
  write('TLP', '', { day: -1, lines: shirts });
  const prospects = db.table('scf_carikart').filter(row => row.potansiyel === 'E');
  for (const [i, account] of prospects.slice(0, 3).entries())
    write('TEK', '1', { account, day: -1 - 3 * i, lines: some(12 + i), header: { onay: 'TEKLIF' } });
  // Orders from the company's shops on the internet.
  for (const orijin of ['B2B', 'B2C'])
    write('SIP', '2', { account: accounts[2], day: 0, lines: some(11), header: { onay: 'KABUL' } }).orijin =
      orijin;

  // What is sold out has left the shelves for good.
  const { soldOut } = companyOf(db);
  // Has to come last: it takes away what the bookings leave at this moment, and a later paper
  // could move the stock again.
  for (const place of [main, shop, coast]) {
    const gone = plain
      .filter(card => soldOut.test(card.stokkartkodu))
      .map((card): [Row, number] => {
        const moved = stockBookings(db).filter(
          row => row._key_scf_stokkart === card._key && row._key_sis_depo === place._key,
        );
        return [card, moved.reduce((sum, row) => sum + Number(row.giren) - Number(row.cikan), 0)];
      });
    if (gone.length) write('MAL', '9', { header: { _key_sis_depo: place._key }, lines: gone });
  }
}
