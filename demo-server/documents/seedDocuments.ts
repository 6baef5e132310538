/** The invented documents of a new company. */

import type { SifType } from '../../src/core/documentKinds.ts';
import { companyOf } from '../companies.ts';
import type { CallContext, Db, Row } from '../core.ts';
import { itemInTurn } from '../inventedNames.ts';
import { big, toDecimal } from './amounts.ts';
import { stockBookings } from './bookings.ts';
import { changeLineField, createLine, setQuantityFromDetails } from './documentLines.ts';
import { findSession, openSession, setHeaderField, updateTotals } from './openDocuments.ts';
import { assignNumbers, storeDocument } from './saveDocument.ts';
import { transferLines } from './transferLines.ts';

/**
 * What `writeDocument` needs for one document. `transferLines` copies account, terms and currency
 * only into a document that has no lines yet, so a document with both `lines` and `transferFrom`
 * would miss them.
 */
interface DocumentToWrite {
  /**
   * Can be left out with `transferFrom`, because an empty document takes the account of its
   * source.
   */
  account?: Row;
  /** Days from today: -1 is yesterday. */
  day?: number;
  header?: Row;
  /**
   * `values` go onto the line unchecked. If they bring serials or variants, these decide the
   * quantity instead of `amount`.
   */
  lines?: [card: Row, amount: number, values?: Row][];
  /** Documents whose open quantities it gets, and how they are transferred. */
  transferFrom?: [type: string, rows: Row[]];
}

/** With these the slip numbers of each kind begin. */
const slipPrefixes: Record<SifType, string> = {
  TEK: 'TK',
  SIP: 'SP',
  IRS: 'IR',
  FAT: 'FT',
  MAL: 'ML',
  TLP: 'TL',
  TSL: 'TS',
};
/**
 * In the first document of the kind, the prefix is followed by four characters of `firstDay` and
 * nine digits.
 */
const officialPrefixes: Partial<Record<SifType, string>> = { FAT: 'YLD', IRS: 'YLI' };

/**
 * Stores the invented documents of a new company. They are made as a client makes them, so they can't contradict each
 * other.
 */
export function seedDocuments(db: Db) {
  // Stands as `_user` in each document that is stored here.
  const clerk = db.table('sis_kullanici')[0]!;
  const firstDay = db.table('sis_donem').find(row => row.ontanimli === 't')!.baslangictarihi;
  const ctx = {
    db,
    user: clerk,
    login: { state: new Map() },
    now: db.now,
    // Asks `db` again on each call, while `now` is read once, when this object is built.
    today: () => db.day(),
    reportUnknown: (what: string) => {
      throw new Error(what);
    },
  } as unknown as CallContext;

  // Takes a document through the same steps as a session: header, lines, transfer, totals,
  // numbers, storing. The order counts, because the totals need all lines and the numbers must be
  // in `doc` before it is copied for storing. The result serves later calls as a source for
  // `transferFrom`.
  function writeDocument(
    sifType: SifType,
    sifTur: string,
    { account, day = 0, header = {}, lines = [], transferFrom }: DocumentToWrite,
  ): Row {
    const opened = openSession({ sifType, sifTur }, ctx).result as Row;
    // The session itself is needed here, as its `doc` is filled directly below. `transferLines`
    // finds the same session by its key.
    const session = findSession({ tsifm_key: opened._key }, ctx);
    const { doc, kind } = session;
    setHeaderField(session, 'tarih', db.day(day), ctx);
    // Spreads the documents over the working day without chance: day -12 gives hour 9 + 3 and
    // minute 84 % 60, thus 12:24:00.
    doc.saat = `${String(9 + (Math.abs(day) % 9)).padStart(2, '0')}:${String((Math.abs(day) * 7) % 60).padStart(2, '0')}:00`;
    // Comes before the other header fields, because an account brings its own terms, and a value
    // in `header` must replace those.
    if (account) setHeaderField(session, '_key_scf_carikart', account._key, ctx);
    // Locking, cancelling and posting are left out of the loop below. They come in with
    // `...header` when the document is stored.
    const { kilitli, iptal, muhasebelesme, ...values } = header;
    for (const [name, value] of Object.entries(values)) setHeaderField(session, name, value, ctx);
    for (const [card, amount, more = {}] of lines) {
      const line = createLine(session, card, 0n, ctx);
      Object.assign(line, more);
      // Reads the details that were just assigned. A line whose details are empty falls back to
      // `amount`.
      if (line.m_seriler.length || line.m_varyantlar.length) setQuantityFromDetails(session, line, ctx);
      else changeLineField(session, line, 'miktar', amount, ctx);
      doc.m_kalemler.push(line);
    }
    // Throws if none of the sources can be added, which would end the seeding. So a source must
    // not be cancelled, must have 'KABUL' if it has an `onay`, and must still have an open
    // quantity.
    if (transferFrom)
      transferLines(
        {
          tsifm_key: session.key,
          aktarim_tipi: transferFrom[0],
          keyler: transferFrom[1].map(row => row._key),
        },
        ctx,
      );
    // Only the first document of a table gets its numbers here; the first invoice, for example,
    // gets FT000001. `assignNumbers` comes afterwards and finds them in `doc`.
    if (!db.table(kind.table).length) {
      doc.fisno = `${slipPrefixes[sifType]}000001`;
      if (officialPrefixes[sifType])
        doc.belgeno2 = `${officialPrefixes[sifType]}${firstDay.slice(0, 4)}000000001`;
    }
    updateTotals(session);
    assignNumbers(session, ctx);
    // `header` comes after `doc`, so a `belgeno2` given by the caller stays, whatever
    // `assignNumbers` has set.
    return storeDocument(kind, { ...doc, ...header, _user: clerk._key }, undefined, ctx);
  }

  const products = db.table('scf_stokkart');
  // The only products that `someLines` uses, because a bare quantity is enough for them.
  const plainProducts = products.filter(
    card => card.takip === '-' && card.durum === 'A' && !card.m_varyantlar.length,
  );
  const productByCode = (code: string) => products.find(card => card.stokkartkodu === code)!;
  const accounts = db
    .table('scf_carikart')
    .filter((row, i) => i > 0 && row.durum === 'A' && row.potansiyel !== 'E');
  // Takes the first, second and fourth warehouse; the third has no part in the seeding.
  const [main, shop, , coast] = db.table('sis_depo') as [Row, Row, Row, Row];
  const services = db.table('scf_hizmetkart');
  const withKey = (values: Row) => ({ _key: db.nextKey(), ...values });

  // The year begins with an opening stock, for which serials, lots and variants must be named.
  const writeOpeningStock = (place: Row, lines: DocumentToWrite['lines']) =>
    writeDocument('MAL', '5', {
      header: { _key_sis_depo: place._key, aciklama: 'Dönem başı devri', tarih: firstDay, saat: '00:00:00' },
      lines,
    });
  // `amount` is per serial or lot, not for the line: 1 for each serial of the reader, 40 for each
  // lot of the cheese.
  const allSerialsOf = (card: Row, amount: number) => ({
    m_seriler: db
      .table('scf_serilot')
      .filter(row => row._key_kalemturu === card._key)
      .map(row =>
        withKey({
          _key_scf_serilot: row._key,
          numarasi: row.numarasi,
          turu: row.turu,
          miktar: toDecimal(big(amount)),
        }),
      ),
  });
  // Here, too, `amount` is for each variant. The price is that of the product's first unit.
  const allVariantsOf = (card: Row, amount: number) => ({
    varyantlistok: 1,
    m_varyantlar: card.m_varyantlar.map((row: Row) =>
      withKey({
        _key_varyant: row._key,
        miktar: toDecimal(big(amount)),
        birimfiyati: card.m_birimler[0].fiyat10,
      }),
    ),
  });
  const [reader, cheese, shirt] = ['OZL-SERI', 'OZL-LOT', 'OZL-VARYANT'].map(productByCode) as [
    Row,
    Row,
    Row,
  ];
  writeOpeningStock(main, [
    ...plainProducts.map((card, i): [Row, number] => [card, 150 + (i % 7) * 50]),
    [reader, 0, allSerialsOf(reader, 1)],
    [cheese, 0, allSerialsOf(cheese, 40)],
    [shirt, 0, allVariantsOf(shirt, 30)],
  ]);
  // The smaller places get 20 to 60 of each product: the fifth has 60, the sixth 20 again.
  for (const place of [shop, coast])
    writeOpeningStock(
      place,
      plainProducts.map((card, i) => [card, 20 + (i % 5) * 10]),
    );

  // The same `i` gives the same lines on each run. `someLines(5)` makes two, from the places 25
  // and 28, with the quantities 6 and 1. A given `count` replaces the one that follows from `i`.
  const someLines = (i: number, count = 1 + (i % 4)): DocumentToWrite['lines'] =>
    Array.from({ length: count }, (_, n) => [itemInTurn(plainProducts, i * 5 + n * 3), 1 + ((i + n) % 6)]);
  // Counts back from yesterday in steps of two days, so within a loop the later documents have the
  // earlier dates: 0 gives -1, 25 gives -51.
  const dayOfNumber = (i: number) => -1 - i * 2;

  for (let i = 0; i < 53; i++) {
    // The first '2' falls on i = 1, which is odd, and has no account; the next falls on i = 4 and
    // has one.
    const turu = itemInTurn(['3', '2', '3', '1', '2', '3'], i);
    // Many retail invoices have no account.
    const account = turu === '2' && i % 2 ? undefined : itemInTurn(accounts, i);
    // The invoices with '1' bring their own `belgeno2`: i = 3 gives 5200 + 111, thus TED000005311.
    writeDocument('FAT', turu, {
      account,
      day: dayOfNumber(i % 40),
      lines: someLines(i),
      header: turu === '1' ? { belgeno2: `TED${String(5200 + i * 37).padStart(9, '0')}` } : {},
    });
  }
  const dollars = db.table('sis_doviz')[1]!._key;
  writeDocument('FAT', '3', {
    account: accounts[5],
    day: -4,
    header: { _key_sis_doviz: dollars },
    lines: someLines(3),
  });
  writeDocument('FAT', '5', {
    account: accounts[2],
    day: -6,
    lines: [
      [services[0]!, 1],
      [services[1]!, 3],
    ],
  });
  writeDocument('FAT', '4', {
    account: accounts[4],
    day: -9,
    header: { belgeno2: 'ELK000000771' },
    lines: [[services[5]!, 1]],
  });
  writeDocument('FAT', '3', {
    account: accounts[1],
    day: -3,
    header: { kilitli: 't', aciklama: 'Kilitli' },
    lines: someLines(5),
  });
  writeDocument('FAT', '3', {
    account: accounts[2],
    day: -3,
    header: { iptal: 'X', aciklama: 'İptal edildi' },
    lines: someLines(6),
  });
  writeDocument('FAT', '3', {
    account: accounts[3],
    day: -12,
    header: { muhasebelesme: 'M' },
    lines: someLines(7),
  });

  // Every third order, from i = 0 on, has an empty `belgeno`; i = 1 has S-1047. The rows are kept
  // because deliveries and slips are made from them below.
  const orders = Array.from({ length: 26 }, (_, i) =>
    writeDocument('SIP', i % 5 === 4 ? '1' : '2', {
      account: itemInTurn(accounts, i * 3),
      day: dayOfNumber(i),
      lines: someLines(i + 2),
      // The number that the customer has given his order.
      header: {
        onay: itemInTurn(['KABUL', 'KABUL', 'KABUL', 'TEKLIF'], i),
        belgeno: i % 3 ? `S-${1040 + i * 7}` : '',
      },
    }),
  );
  // `transferLines` refuses orders with another `onay`, so only these can be sources.
  const acceptedOrders = orders.filter(row => row.turu === '2' && row.onay === 'KABUL');
  writeDocument('SIP', '2', {
    account: accounts[1],
    day: -2,
    header: { onay: 'RET', aciklama: 'Reddedildi' },
    lines: someLines(9),
  });

  for (let i = 0; i < 22; i++)
    writeDocument('IRS', itemInTurn(['3', '2', '1'], i), {
      account: itemInTurn(accounts, i * 2),
      day: dayOfNumber(i),
      lines: someLines(i + 4),
    });
  // The first order is delivered, the second one in part.
  const shipped = writeDocument('IRS', '3', { day: -1, transferFrom: ['siparisfisi', [acceptedOrders[0]!]] });
  // This is the order of i = 1 with its four lines. The first accepted order has nothing open any
  // more and would be refused.
  const secondOrder = acceptedOrders.find((row, i) => i > 0 && row.m_kalemler.length > 1)!;
  // Given the key of a line, `findSource` returns that line alone, so the other three stay open.
  writeDocument('IRS', '3', { day: -1, transferFrom: ['siparishareketi', [secondOrder.m_kalemler[0]]] });
  // Account, warehouse and lines all come from the delivery, which therefore has to be stored
  // first.
  writeDocument('FAT', '3', { transferFrom: ['irsaliye', [shipped]] });
  writeDocument('IRS', '3', { account: accounts[2], day: -5, header: { iptal: 'X' }, lines: someLines(8) });

  // While the dates go back, `sontarih` comes closer: 30 days ahead for i = 0, 3 days for i = 27.
  for (let i = 0; i < 28; i++)
    writeDocument('TEK', i % 6 === 5 ? '2' : '1', {
      account: itemInTurn(accounts, i * 4),
      day: dayOfNumber(i),
      lines: someLines(i + 6),
      header: {
        onay: itemInTurn(['KABUL', 'TEKLIF', 'ANALIZ', 'KABUL', 'RET'], i),
        sontarih: db.day(30 - i),
      },
    });
  // Has to follow the loop, and has to look for 'KABUL', since an offer that isn't accepted can't
  // become an order.
  const offer = db.table('scf_teklif').find(row => row.onay === 'KABUL' && row.turu === '1')!;
  writeDocument('SIP', '2', { day: 0, transferFrom: ['tekliffisi', [offer]] });

  for (let i = 0; i < 12; i++) {
    const turu = itemInTurn(['1', '3', '8', '4', '9'], i);
    // Only '1' gets a second warehouse; for the others `false` is spread, which adds nothing.
    const header = { _key_sis_depo: main._key, ...(turu === '1' && { _key_sis_depo_dest: shop._key }) };
    writeDocument('MAL', turu, { day: dayOfNumber(i), header, lines: someLines(i + 1, 2) });
  }
  for (let i = 0; i < 10; i++)
    writeDocument('TLP', '', {
      day: dayOfNumber(i),
      header: { onay: itemInTurn(['KABUL', 'TEKLIF'], i) },
      lines: someLines(i + 3, 2),
    });
  // The accepted orders at 0 and 1 were drawn on above, so the slips begin at 3, where everything
  // is still open.
  for (const order of acceptedOrders.slice(3, 9))
    writeDocument('TSL', '2', { day: -1, transferFrom: ['siparisfisi', [order]] });

  // Each kind of document has a line with variants.
  const shirts: DocumentToWrite['lines'] = [[shirt, 0, allVariantsOf(shirt, 2)]];
  const customer = { account: accounts[1], day: -1, lines: shirts };
  for (const [type, turu] of [
    ['FAT', '3'],
    ['IRS', '3'],
    ['SIP', '2'],
    ['TEK', '1'],
  ] as const)
    writeDocument(type, turu, customer);
  writeDocument('TLP', '', { day: -1, lines: shirts });
  const prospects = db.table('scf_carikart').filter(row => row.potansiyel === 'E');
  // Gives the days -1, -4 and -7 with one, two and three lines, or fewer offers if there are fewer
  // prospects.
  for (const [i, account] of prospects.slice(0, 3).entries())
    writeDocument('TEK', '1', {
      account,
      day: -1 - 3 * i,
      lines: someLines(12 + i),
      header: { onay: 'TEKLIF' },
    });
  // Orders from the company's web shops.
  for (const orijin of ['B2B', 'B2C'])
    writeDocument('SIP', '2', {
      account: accounts[2],
      day: 0,
      lines: someLines(11),
      header: { onay: 'KABUL' },
    }).orijin = orijin;

  // Takes the sold-out products from all warehouses.
  const { soldOut } = companyOf(db);
  for (const place of [main, shop, coast]) {
    const gone = plainProducts
      .filter(card => soldOut.test(card.stokkartkodu))
      .map((card): [Row, number] => {
        // Read anew for each product and warehouse, so the documents written so far are counted,
        // including the opening stock.
        const moved = stockBookings(db).filter(
          row => row._key_scf_stokkart === card._key && row._key_sis_depo === place._key,
        );
        // What came in minus what went out, which is 0 without bookings. With 60 in and 12 out,
        // the document takes away 48.
        return [card, moved.reduce((sum, row) => sum + Number(row.giren) - Number(row.cikan), 0)];
      });
    // Without a sold-out product no empty document is written.
    if (gone.length) writeDocument('MAL', '9', { header: { _key_sis_depo: place._key }, lines: gone });
  }
}
