/*
 * Drives the whole demo server in process, through the same calls that the app sends, and checks
 * what documents do to stock, accounts, cash and each other. One server lives for all tests, so
 * what a test books is still there for the next. That is why many tests compare with a figure read
 * beforehand, or take back what they changed. Each test gets a fresh login, and after each the
 * server must not have met a name that it doesn't know. Most tests open a document, fill it by
 * scanning, save it and then read the lists.
 */
import { documentKinds } from '../../src/core/documentKinds.ts';
import { methods, shelfBatches, shelfSlipKinds, shelfSlipSources } from '../../src/core/methods.ts';
import type { Row } from '../core.ts';
import { createErp } from '../erp.ts';

let erp: ReturnType<typeof createErp>;
/**
 * Set by login and sent with each call. Open documents belong to the session, so a new login in
 * the middle of a test makes those opened before unreachable.
 */
let session_id: string;
/**
 * The arguments come last, so a test can replace the session, the company or the period if it has
 * to.
 */
const call = (method: string, args: Row = {}): Row =>
  erp.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
const login = (username = 'demo') => {
  session_id = String(erp.answerCall('login', { username, password: username }).msg);
};

beforeAll(() => {
  erp = createErp();
});
beforeEach(() => login());
// The server collects names that it was asked for but doesn't have, such as a field missing from a
// header. A test fails here even if its own expectations held.
afterEach(() => expect(erp.unknownNames()).toEqual([]));

/**
 * Asks the server each time, so the stock figures are those of the moment. Keep the row in a
 * variable when the earlier figure is needed. The code must exist, as callers read the row without
 * a check.
 */
const stock = (code: string): Row =>
  call('scf_stokkart_listele', { filters: [{ field: 'stokkartkodu', operator: '=', value: code }] })
    .result[0];
const account = (code: string): Row =>
  call('scf_carikart_listele', { filters: [{ field: 'carikartkodu', operator: '=', value: code }] })
    .result[0];

/**
 * Opens a new document, by default a wholesale invoice, and returns it with shortcuts bound to its
 * key. The extra arguments follow key: 0, so a stored document can be opened by passing its key.
 * doc is the reply to the opening; call now() for the state after changes.
 */
function open(sifType = 'FAT', sifTur = '3', more: Row = {}) {
  const doc: Row = call('tsifm_getir', { key: 0, sifType, sifTur, ...more }).result;
  const on = (method: string, args: Row = {}) => call(`tsifm_${method}`, { tsifm_key: doc._key, ...args });
  return {
    doc,
    on,
    // The params carry the answers to questions, such as kalemdepo. Without them a change that
    // raises a question isn't stored.
    set: (veri_key: string, deger: unknown, params: Row = {}) => on('degistir', { veri_key, deger, params }),
    line: (kalem_index: number, veri_key: string, deger: unknown) =>
      on('kalem_degistir', { kalem_index, veri_key, deger }),
    // With kalem_index null the codes belong to no particular line: the server finds the line of
    // the product or adds one.
    scan: (...rows: Row[]) =>
      on('barkod_islem', {
        islem_tipi: 'multi_barcode',
        barkod_seri_bilgisi: rows,
        kalem_index: null,
      }),
    save: (params: unknown = '') => on('islem', { islem_tipi: 'tsifm_save', params }),
    // Asks with the key of the open document, not that of a stored one, so it shows what hasn't
    // been saved yet.
    now: (): Row => call('tsifm_getir', { key: doc._key, sifType, sifTur }).result,
  };
}
/**
 * In these tests 200 is a success and 202 a refusal.
 */
const code = (reply: Row) => Number(reply.code);

test('a sold item is in the invoice list, out of the warehouse and on the account', () => {
  const item = stock('KRT-004');
  // The balance comes without a sign and ba tells its side. Turning (A) into a negative number
  // lets the test subtract two balances even if the account changes sides in between.
  const owing = () => {
    const { bakiye, ba } = account('120.002');
    return Number(bakiye) * (ba === '(A)' ? -1 : 1);
  };
  const [held, owed] = [Number(item.fiili_stok), owing()];
  const { set, scan, line, save } = open();
  expect(set('_key_scf_carikart', account('120.002')._key).result._key_scf_carikart.carikartkodu).toBe(
    '120.002',
  );
  expect(scan({ no: item.barkodu, miktar: '2' }).result).toHaveLength(1);
  // The price is typed with a decimal comma: 2 pieces at 10,5 make 21. With 20% KDV on top the
  // invoice comes to 25.2, the amount that the account must owe more afterwards.
  expect(Number(line(0, 'birimfiyati', '10,5').result.tutari)).toBe(21);
  const saved = save();
  expect(code(saved)).toBe(200);
  const [row] = call('scf_fatura_listele', {
    filters: [{ field: '_key', operator: '=', value: saved.result._key }],
  }).result;
  expect(row).toMatchObject({
    __carikartkodu: '120.002',
    turuack: 'Toptan Satış',
    dovizturu: 'TL',
    iptal: '-',
  });
  expect(Number(row.net)).toBe(25.2);
  expect(Number(stock('KRT-004').fiili_stok)).toBe(held - 2);
  expect(owing() - owed).toBeCloseTo(25.2);
  // Deleting the invoice must give the two pieces back. It also leaves the stock as the next tests
  // expect it.
  expect(call('scf_fatura_sil', { key: row._key, params: { deleteIrsaliyeler: false } }).msg).toContain(
    'silindi',
  );
  expect(Number(stock('KRT-004').fiili_stok)).toBe(held);
});

// Pays one invoice in two currencies. One dollar counts for its rate in lira, so the rest is the
// net amount less that rate, and the two payments together cover the invoice. The balance of the
// account must then be what it was before.
test('a cash invoice is paid at once: the account owes no more, in whatever currency the money came', () => {
  const owing = () => account('120.003').bakiye;
  const before = owing();
  const { set, scan, save, now } = open('FAT', '2');
  set('_key_scf_carikart', account('120.003')._key);
  set('_key_scf_kasa', call('scf_kasakart_listele').result[0]._key);
  scan({ no: stock('KRT-004').barkodu, miktar: '10' });
  const net = Number(now().net);
  const dollar = call('sis_doviz_kuru_listele').result.find((row: Row) => row.adi === 'USD');
  const rest = net - Number(dollar.kur1);
  const _odemeler = [
    { _key_scf_odeme_plani: 3840, tutar: rest, _key_sis_doviz: 0 },
    { _key_scf_odeme_plani: 0, tutar: 1, _key_sis_doviz: dollar._key },
  ];
  const { key } = save({ _odemeler, uuid: '' });
  expect(Number(owing())).toBeCloseTo(Number(before));
  // An invoice with cash movements can't be deleted before these are gone. The movements in turn
  // are locked while the invoice is marked as accounted with M. The steps below follow that chain
  // from the end: remove the mark, then delete the movement.
  expect(call('scf_fatura_sil', { key }).errors).toEqual([expect.stringContaining('kasa işlemlerinden')]);

  const filters = [{ field: '_key_scf_fatura', operator: '=', value: key }];
  const [paid] = call('scf_kasaislemleri_listele', { filters }).result;
  call('scf_fatura_guncelle', { kart: { _key: key, muhasebelesme: 'M' } });
  expect(call('scf_kasaislemleri_sil', { key: paid._key }).errors).toEqual([
    expect.stringContaining('muhasebeleşmiş'),
  ]);
  call('scf_fatura_guncelle', { kart: { _key: key, muhasebelesme: '-' } });
  expect(code(call('scf_kasaislemleri_sil', { key: paid._key }))).toBe(200);
  expect(call('scf_kasaislemleri_listele', { filters }).result).toEqual([]);
});

test('what was paid with an invoice on account is owed no more, and lies in a cash box', () => {
  // Both are functions because they are read twice, before the invoice and after it. The second
  // reads the first cash box in the list, the one that receives the money although the invoice
  // names no box.
  const [owing, box] = [() => account('120.003').bakiye, () => call('scf_kasakart_listele').result[0].bakiye];
  const before = [owing(), box()].map(Number);
  const { set, scan, save, now } = open('FAT', '3');
  set('_key_scf_carikart', account('120.003')._key);
  scan({ no: stock('KRT-004').barkodu, miktar: '10' });
  const rest = Number(now().net) - 30;
  // 30 is paid at once and the rest goes on account. The balance may rise by the rest alone, and
  // the cash box must hold 30 more.
  save({
    _odemeler: [
      { _key_scf_odeme_plani: 0, tutar: 30, _key_sis_doviz: 0 },
      { _key_scf_odeme_plani: 3843, tutar: rest, _key_sis_doviz: 0 },
    ],
    uuid: '',
  });
  expect(Number(owing())).toBeCloseTo(before[0]! + rest);
  expect(Number(box())).toBeCloseTo(before[1]! + 30);
});

describe('an invoice in the list', () => {
  const one = (field: string, value: string): Row =>
    call('scf_fatura_listele', { filters: [{ field, operator: '=', value }], limit: 1 }).result[0];
  // Leaves the dispatch note alone unless a test passes irsaliyeiptal: true, which replaces the
  // false given here.
  const cancel = (row: Row, more: Row = {}) =>
    call('scf_fatura_guncelle', { kart: { _key: row._key, iptal: 'X', irsaliyeiptal: false, ...more } });

  test.each([
    ['locked', 'kilitli', 't'],
    ['accounted', 'muhasebelesme', 'M'],
  ])('that is %s stays', (_, field, value) => {
    const row = one(field, value);
    // The refusal alone isn't enough, so the invoice is read again to show that it is still in the
    // list.
    expect(code(call('scf_fatura_sil', { key: row._key }))).toBe(202);
    expect(one('_key', String(row._key)).fisno).toBe(row.fisno);
  });

  test('that is accounted can not be cancelled', () => {
    expect(code(cancel(one('muhasebelesme', 'M')))).toBe(202);
  });

  // Uses one note twice. Cancelling the first invoice frees the note: it stays valid and counts as
  // not invoiced. A second invoice can therefore take it, and when that one is cancelled together
  // with its note, the note is marked X.
  test('is cancelled together with its dispatch note, or sets it free', () => {
    const [note] = call('scf_irsaliye_listele', {
      filters: [{ field: '__fatura', operator: '=', value: 'F' }],
    }).result;
    const again = () =>
      call('scf_irsaliye_listele', { filters: [{ field: '_key', operator: '=', value: note._key }] })
        .result[0];
    const row = one('_key', String(note._key_scf_fatura));
    expect(code(cancel(row, { iptalnedeni: 'Yanlış cari' }))).toBe(200);
    expect(again()).toMatchObject({ iptal: '-', __fatura: '-' });
    const { on, save } = open();
    on('fis_aktar', { keyler: [String(note._key)], aktarim_tipi: 'irsaliye' });
    const second = one('_key', String(save().result._key));
    expect(code(cancel(second, { irsaliyeiptal: true }))).toBe(200);
    expect(again().iptal).toBe('X');
  });
});

test('codes arrive last first, raise their line, and unknown ones are told apart', () => {
  const [a, b] = [stock('KRT-001'), stock('KRT-004')];
  const { scan, now } = open();
  // The product scanned twice, with 1 and 2, ends up as one line of 3. The unknown code is
  // reported in errors but doesn't stop the others, so the reply is still a success.
  const first = scan(
    { no: a.barkodu, miktar: '1' },
    { no: 'YOK', miktar: '1' },
    { no: b.barkodu, miktar: '3' },
    { no: a.barkodu, miktar: '2' },
  );
  expect(code(first)).toBe(200);
  expect(first.errors).toEqual(['Barkod bulunamadı: YOK']);
  expect(first.result.map((row: Row) => [row._key_kalemturu.stokkartkodu, Number(row.miktar)])).toEqual([
    ['KRT-001', 3],
    ['KRT-004', 3],
  ]);
  // Where no code at all is known, the whole call is refused. A negative amount takes goods back:
  // 3 less 3 leaves nothing, so the line goes and one of the two remains.
  expect(code(scan({ no: 'YOK', miktar: '1' }))).toBe(202);
  expect(scan({ no: a.barkodu, miktar: '-3' }).result).toHaveLength(1);
  expect(now().m_kalemler).toHaveLength(1);
});

// anamiktar is the amount in the base unit of the product. Two boxes of twelve give 24, the code
// from the scale gives 1.25, and the shirt's own barcode must also record which variant was taken,
// in m_varyantlar.
test('a box brings twelve, a scale its weight, a variant its size', () => {
  const boxed = call('scf_stokkart_getir', { key: stock('KRT-004')._key }).result.m_birimler[1];
  const shirt = call('scf_stokkart_getir', { key: stock('OZL-VARYANT')._key }).result.m_varyantlar[2];
  const lines = open().scan(
    { no: boxed.m_barkodlar[0].barkod, miktar: '2' },
    { no: '2700042012507', miktar: '1' },
    { no: shirt.barkod, miktar: '4' },
  ).result;
  expect(lines.map((row: Row) => Number(row.anamiktar))).toEqual([24, 1.25, 4]);
  expect(lines[2]).toMatchObject({ varyantlistok: 1, m_varyantlar: [{ _key_varyant: shirt._key }] });
});

test('a second delivery slip announces what the first one has left, whether that has gone out or not', () => {
  const ordered = open('SIP', '2');
  ordered.set('_key_scf_carikart', account('120.002')._key);
  ordered.scan({ no: stock('KRT-001').barkodu, miktar: '10' });
  const order = ordered.save().result._key;
  // Opens a document, fetches the source into it and returns the amount of its first line, or 0 if
  // the server refuses because nothing is left. As long as it isn't saved it uses up nothing, so
  // the same source can be asked again.
  const take = (sifType: string, turu: string, from: unknown, aktarim_tipi: string) => {
    const taken = open(sifType, turu);
    const reply = taken.on('fis_aktar', { keyler: [String(from)], aktarim_tipi });
    return { ...taken, amount: code(reply) === 200 ? Number(reply.result.m_kalemler[0].miktar) : 0 };
  };
  const first = take('TSL', '2', order, 'siparisfisi');
  // Of 10 ordered the first slip takes 4, so the next is offered 6. When the 4 go out with a
  // dispatch note, the offer must remain 6: slip and note are the same goods and mustn't count
  // twice. After the second slip nothing is left.
  first.line(0, 'miktar', 4);
  const slip = first.save().result._key;
  expect(take('TSL', '2', order, 'siparisfisi').amount).toBe(6);
  take('IRS', '3', slip, 'teslimatfisi').save();
  const second = take('TSL', '2', order, 'siparisfisi');
  expect(second.amount).toBe(6);
  second.save();
  expect(take('TSL', '2', order, 'siparisfisi').amount).toBe(0);
});

test('the last movement of a stock is the latest, whatever was written last', () => {
  const { _key, barkodu } = stock('KRT-004');
  const day = () => call('scf_malzeme_durumu_getir', { key: _key, params: {} }).result.soncikistarihi;
  const before = day();
  const { set, scan, save } = open();
  // The invoice is written last but dated the first of January of the same year. If the server
  // took the newest record instead of the latest date, soncikistarihi would jump back to that day.
  set('tarih', `${before.slice(0, 4)}-01-01`);
  scan({ no: barkodu, miktar: '1' });
  // The answer is given in advance: an e-archive invoice with a past date may raise the question
  // earsivrapor, and an open question would refuse the save.
  expect(code(save({ earsivrapor: true }))).toBe(200);
  expect(day()).toBe(before);
});

describe('a pushed line', () => {
  // The line starts with 1 and "change" sets 5. A push keeps a copy and a pop brings it back, so
  // the first case ends with 1. pop_n_forget_line drops the copy, and a later pop then finds
  // nothing and leaves 5. A second push doesn't replace the first copy, so the pop after it still
  // returns 1.
  test.each<[string, string[], number]>([
    ['comes back', ['push_line', 'change', 'pop_line'], 1],
    ['stays changed', ['push_line', 'change', 'pop_n_forget_line', 'pop_line'], 5],
    ['keeps its first copy', ['push_line', 'change', 'push_line', 'pop_line'], 1],
    ['without a push nothing comes back', ['change', 'pop_line'], 5],
  ])('%s', (_, steps, expected) => {
    const { scan, line, on, now } = open();
    scan({ no: stock('KRT-001').barkodu, miktar: '1' });
    for (const step of steps)
      if (step === 'change') line(0, 'miktar', 5);
      else on('kalem_islem', { kalem_index: 0, islem_tipi: step });
    expect(Number(now().m_kalemler[0].miktar)).toBe(expected);
  });

  test('belongs to its line, not to its place', () => {
    const { scan, line, on } = open();
    scan({ no: stock('KRT-001').barkodu, miktar: '1' }, { no: stock('KRT-004').barkodu, miktar: '1' });
    // The copy is made while the pencil line is at index 1. Deleting the line before it moves it
    // to index 0, and the pop there must still find its copy with 1 instead of 9.
    on('kalem_islem', { kalem_index: 1, islem_tipi: 'push_line' });
    line(1, 'miktar', 9);
    on('kalem_islem', { kalem_index: 0, islem_tipi: 'delete_line' });
    const back = on('kalem_islem', { kalem_index: 0, islem_tipi: 'pop_line' }).result;
    expect([back._key_kalemturu.stokkartkodu, Number(back.miktar)]).toEqual(['KRT-004', 1]);
  });
});

test('a refused value leaves the line as it was', () => {
  const { scan, line, now } = open();
  scan({ no: stock('KRT-001').barkodu, miktar: '2' });
  // Empty, null, a word, a negative amount and a discount above 100 must all be refused with one
  // message. The check after the loop shows that neither field was changed by any of them.
  for (const [name, value] of [
    ['miktar', ''],
    ['miktar', null],
    ['miktar', 'iki'],
    ['miktar', -1],
    ['indirim1', 101],
  ])
    expect(line(0, name as string, value)).toMatchObject({ errors: [expect.any(String)] });
  expect(now().m_kalemler[0]).toMatchObject({ miktar: '2.0000000000', indirim1: '0.0000000000' });
});

describe('a save is refused', () => {
  // Each case has a function that fills the document and a pattern for the message. All of them
  // run through the same save, so a new reason for a refusal needs just one more row.
  test.each<[string, (d: ReturnType<typeof open>) => void, RegExp]>([
    ['without lines', () => {}, /kalemsiz/],
    [
      'below zero stock',
      ({ scan }) => scan({ no: stock('KRT-001').barkodu, miktar: '99999' }),
      /yeterli miktar yok/,
    ],
    [
      'over the risk limit',
      ({ scan, set }) => {
        // The account comes before the goods. The amount must be large enough to pass the
        // account's limit, yet stay within the stock, or the message would be about the stock
        // instead.
        set('_key_scf_carikart', account('120.008')._key);
        scan({ no: stock('KRT-001').barkodu, miktar: '140' });
      },
      /risk limitini/,
    ],
    [
      'without its serials',
      ({ scan }) => scan({ no: stock('OZL-SERI').barkodu, miktar: '1' }),
      /seri numaraları eksik/,
    ],
    [
      'from a warehouse to look at only',
      ({ scan, set, doc }) => {
        scan({ no: stock('KRT-001').barkodu, miktar: '1' });
        const places = call('scf_stok_depo_miktarlari_listele', {
          filters: '',
          params: { _key: doc._key },
        }).result;
        // The goods are already on the document, so a new warehouse raises the question about the
        // lines. kalemdepo: true answers it in the same call; without it the old warehouse would
        // stay and the save wouldn't be refused.
        set('_key_sis_depo_source', places.find((row: Row) => row.depoadi === 'İade Deposu')._key, {
          kalemdepo: true,
        });
      },
      /yetkiniz yok/,
    ],
  ])('%s', (_, fill, text) => {
    const document = open();
    fill(document);
    const reply = document.save();
    expect(code(reply)).toBe(202);
    expect(reply.errors.join()).toMatch(text);
    // The session is still there, so nothing typed is lost.
    expect(document.now()._key).toBe(document.doc._key);
  });
});

test('a serial is sold once, though the warehouse has others, unless the company allows stock below zero', () => {
  // Sells one particular serial on an invoice of its own each time. The first sale takes it out of
  // the warehouse, so the second must fail even though other serials of the product are still
  // there.
  const sell = () => {
    const { on, save } = open();
    const barkod_seri_bilgisi = [{ no: 'BO20261003', turu: 'S' }];
    on('barkod_islem', { islem_tipi: 'multi_serial', barkod_seri_bilgisi, kalem_index: null });
    return save();
  };
  const sold = [sell()];
  expect(sell().errors).toEqual(['Barkod Okuyucu: BO20261003 seri numarası depoda yok.']);
  // With stock below zero allowed, the same serial can be sold again. The parameter is set back at
  // once because the server is shared by the tests.
  erp.set({ parameters: { 'scf.stok.eksiyedusme': 'E' } });
  sold.push(sell());
  erp.set({ parameters: { 'scf.stok.eksiyedusme': 'H' } });
  // Both sales are deleted, so that the serial is back in the warehouse: a later test fetches the
  // same one from a shelf.
  for (const { key } of sold)
    expect(code(call('scf_fatura_sil', { key, params: { deleteIrsaliyeler: false } }))).toBe(200);
});

test('goods that go to another warehouse wait for the answer', () => {
  const { scan, set, now, doc } = open();
  scan({ no: stock('KRT-001').barkodu, miktar: '1' });
  const places = call('scf_stok_depo_miktarlari_listele', { filters: '', params: { _key: doc._key } }).result;
  const shop = places.find((row: Row) => row.depoadi === 'Mağaza')._key;
  // Walks through the three outcomes of a question. Without an answer the server asks, with false
  // the header keeps its warehouse, and with true the change is stored and the line moves along
  // with the header.
  const asked = set('_key_sis_depo_source', shop);
  expect(asked.s_warnings).toEqual([{ kalemdepo: expect.any(String) }]);
  set('_key_sis_depo_source', shop, { kalemdepo: false });
  expect(now()._key_sis_depo_source.depoadi).toBe('Merkez Depo');
  expect(
    set('_key_sis_depo_source', shop, { kalemdepo: true }).result.m_kalemler[0]._key_sis_depo_source.depoadi,
  ).toBe('Mağaza');
});

test('notes, extra materials and the report of a past day', () => {
  const { scan, set, on, save } = open('FAT', '2');
  expect(set('_key_scf_carikart', account('120.009')._key).s_warnings).toEqual([
    { 'info.carinot': expect.any(String) },
  ]);
  const basket = stock('OZL-EK');
  // The question about extra materials has the key of the product as its first property. The order
  // of the properties counts, because a question is recognised by its first key.
  const [question] = scan({ no: basket.barkodu, miktar: '1' }).s_warnings;
  expect([question._key, Object.keys(question)[0]]).toEqual([basket._key, '_key']);
  // Answering false adds nothing, so the basket stays alone. The same call with true adds its
  // extra material as a second line.
  expect(
    on('ek_malzeme_ekle', { ek_malzemeler: [{ ek_malzemeler: false, _key: basket._key }] }).result,
  ).toHaveLength(1);
  expect(
    on('ek_malzeme_ekle', { ek_malzemeler: [{ ek_malzemeler: true, _key: basket._key }] }).result,
  ).toHaveLength(2);
  // Three days before now, counted in milliseconds and cut to the date. Computing it keeps the day
  // in the past whenever the test runs.
  const past = new Date(Date.now() - 3 * 86400000).toISOString().slice(0, 10);
  set('tarih', past);
  // Scenario 2 is E Arşiv Normal. Together with the past date it makes the save ask earsivrapor,
  // and the invoice isn't stored until the second save brings the answer.
  set('efaturasenaryosu', '2');
  const asked = save();
  expect(asked).toMatchObject({ s_warnings: [{ earsivrapor: expect.any(String) }] });
  expect(code(asked)).toBe(202);
  expect(code(save({ earsivrapor: [{ earsivrapor: 'earsivrapor' }] }))).toBe(200);
});

test('goods that a supplier was asked about are ordered once, by his offer or without it', () => {
  const request = open('TLP', '');
  request.scan({ no: stock('KRT-001').barkodu, miktar: '10' });
  request.set('onay', 'KABUL');
  const { key } = request.save();
  const take = (type: string, from: unknown, aktarim_tipi: string) => {
    // The sub-kind depends on the type that is opened: 2 for the offer, 1 for the order.
    const next = open(type, { TEK: '2', SIP: '1' }[type]);
    const reply = next.on('fis_aktar', { keyler: [String(from)], aktarim_tipi });
    return { ...next, amount: code(reply) === 200 ? Number(reply.result.m_kalemler[0].miktar) : 0 };
  };
  const offer = take('TEK', key, 'talepfisi');
  offer.set('onay', 'KABUL');
  const offered = offer.save().key;
  // The saved offer covers all 10 pieces, yet the request still has 10 to order, because an offer
  // orders nothing. An order of 4 made from that offer does count against the request, which then
  // has 6 left.
  expect(take('SIP', key, 'talepfisi').amount).toBe(10);
  const order = take('SIP', offered, 'tekliffisi');
  order.line(0, 'miktar', 4);
  order.save();
  expect(take('SIP', key, 'talepfisi').amount).toBe(6);
});

test('what an order leaves open goes on once, and no more than that', () => {
  // Lists the accepted sales orders with something still open. It is called again at the end, when
  // the order that was delivered must have left the list.
  const orders = () =>
    call('scf_siparis_listele', {
      filters: [
        { field: 'siparisdurum', operator: '!', value: '-' },
        { field: 'onay', operator: '=', value: 'KABUL' },
        { field: 'turu', operator: '=', value: '2' },
      ],
    }).result;
  const [order] = orders();
  const { on, line, save } = open('IRS', '3');
  const taken = on('fis_aktar', { keyler: [String(order._key)], aktarim_tipi: 'siparisfisi' }).result;
  expect(taken._key_scf_carikart._key).toBe(order._key_scf_carikart);
  expect(taken.m_kalemler[0]._key_scf_siparis_kalemi).toMatchObject({ siptarih: order.tarih });
  // The order is already in this document, so fetching it a second time is refused instead of
  // doubling the amounts.
  expect(code(on('fis_aktar', { keyler: [String(order._key)], aktarim_tipi: 'siparisfisi' }))).toBe(202);
  const amount = Number(taken.m_kalemler[0].miktar);
  // One piece more than is open must be refused when saving. With the right amount the same
  // document can be saved, and the order, now delivered, can no longer be deleted.
  line(0, 'miktar', amount + 1);
  expect(save().errors).toEqual([
    expect.any(String),
    expect.stringMatching(/^Satışlarda girilen miktar, bekleyen/),
  ]);
  line(0, 'miktar', amount);
  expect(code(save())).toBe(200);
  expect(orders().some((row: Row) => row._key === order._key)).toBe(false);
  expect(code(call('scf_siparis_sil', { key: order._key }))).toBe(202);
});

test.each([
  ['all of it', 4, '90'],
  ['half of it', 2, '45'],
])('a discount on a whole order holds for the invoice that is made of %s', (_, goes, net) => {
  const item = stock('KRT-004');
  const order = open('SIP', '2');
  order.set('_key_scf_carikart', account('120.002')._key);
  order.scan({ no: item.barkodu, miktar: '4' });
  order.line(0, 'birimfiyati', '25');
  // alt_index null asks for a new footer item, and its index comes back in the reply. Left as it
  // is, the item is a percentage discount, so the test sets nothing but the rate.
  const { alt_index } = order.on('alt_islem', { alt_index: null, islem_tipi: 'push_line' }).result;
  order.on('alt_degistir', { alt_index, veri_key: 'oran', deger: '10' });
  const { key } = order.save();
  const take = () => {
    const next = open();
    next.on('fis_aktar', { keyler: [String(key)], aktarim_tipi: 'siparisfisi' });
    return next;
  };
  // In the second case another invoice takes 2 of the 4 pieces first. The remaining 2 at 25 make
  // 50, less 10% is 45; the whole order makes 100, less 10% is 90.
  if (goes < 4) {
    const first = take();
    first.line(0, 'miktar', '2');
    first.save();
  }
  expect(Number(take().now().net)).toBe(Number(net));
});

test.each([
  ['a tenth off', { oran: '10' }],
  ['ten lira off', { turu: 'TD', oran: '10' }],
  ['rounded down to 190', { turu: 'NE', oran: '190' }],
])('a whole order is %s: so are its parts together, and one invoice of them', (_, item) => {
  // Two products with 4 pieces each at 25 make 200 before the footer item. The net is read before
  // saving and returned with the key, as the sum that the parts must add up to.
  const orderOf = () => {
    const order = open('SIP', '2');
    order.set('_key_scf_carikart', account('120.002')._key);
    for (const at of [0, 1]) {
      order.scan({ no: stock(`KRT-00${at + 1}`).barkodu, miktar: '4' });
      for (const [name, value] of Object.entries({ birimfiyati: '25', kdv: '20' }))
        order.line(at, name, value);
    }
    const { alt_index } = order.on('alt_islem', { alt_index: null, islem_tipi: 'push_line' }).result;
    for (const [veri_key, deger] of Object.entries(item))
      order.on('alt_degistir', { alt_index, veri_key, deger });
    const { net } = order.now();
    return { net, key: order.save().key };
  };
  const take = (type: string, aktarim_tipi: string, keys: unknown[], miktar?: string) => {
    const next = open(type);
    next.on('fis_aktar', { keyler: keys.map(String), aktarim_tipi });
    if (miktar) for (const at of [0, 1]) next.line(at, 'miktar', miktar);
    const { net } = next.now();
    return { net: Number(net), key: next.save().key };
  };
  const { net, key } = orderOf();
  expect(Number(net)).toBeLessThan(200);
  // The two notes aren't equal in size. The first takes 1 piece of each product, and the second is
  // opened without an amount, so it takes the 3 that are left. An amount or a rounding that can't
  // be split evenly must still add up.
  const halves = ['1', undefined].map(miktar => take('IRS', 'siparisfisi', [key], miktar));
  const invoice = take(
    'FAT',
    'irsaliye',
    halves.map(half => half.key),
  );
  // Takes a second, equal order because the first has been used up by the notes. Its lines are
  // fetched one at a time, each onto a note of its own.
  const lines = call('scf_siparis_getir', { key: orderOf().key }).result.m_kalemler;
  const singles = lines.map((line: Row) => take('IRS', 'siparishareketi', [line._key]));
  // Compares three ways to split one order: two partial notes, one invoice of both, and a note for
  // each line. The sums may differ from the order by rounding, but by less than 0.05.
  for (const parts of [halves, [invoice], singles])
    expect(parts.reduce((sum: number, part: Row) => sum + part.net, 0)).toBeCloseTo(Number(net), 1);
});

test('what an offer has become isn’t ordered or billed again, and of an order nothing hides what is left', () => {
  const made = (
    type: string,
    turu: string,
    source: unknown,
    kind: string,
    amounts: Record<number, string> = {},
  ) => {
    const next = open(type, turu);
    next.on('fis_aktar', { keyler: [String(source)], aktarim_tipi: kind });
    for (const [at, amount] of Object.entries(amounts)) next.line(Number(at), 'miktar', amount);
    const left = next.now().m_kalemler.map((line: Row) => Number(line.miktar));
    return { left, key: next.save().key };
  };
  const offer = open('TEK', '1');
  offer.set('_key_scf_carikart', account('120.002')._key);
  offer.set('onay', 'KABUL');
  for (const name of ['KRT-001', 'KRT-004']) offer.scan({ no: stock(name).barkodu, miktar: '5' });
  const { key } = offer.save();
  // The offer has 5 of each product. The invoice takes 2 and 1, so an order made from the same
  // offer afterwards can get 3 and 4.
  made('FAT', '3', key, 'tekliffisi', { 0: '2', 1: '1' });
  const order = made('SIP', '2', key, 'tekliffisi');
  expect(order.left).toEqual([3, 4]);

  erp.set({ parameters: { 'scf.siparis.bekleyenmiktarsatiskontrol': '1' } });
  // The setting lets the note take more than was ordered: 5 where 3 were open, and 2 where 4 were.
  // Both sums are 7, so a server that compared just the totals would call the order done. The
  // second line still lacks 2, and the status has to say so.
  made('IRS', '3', order.key, 'siparisfisi', { 0: '5', 1: '2' });
  erp.set({ parameters: { 'scf.siparis.bekleyenmiktarsatiskontrol': '3' } });
  const filters = [{ field: '_key', operator: '=', value: order.key }];
  expect(call('scf_siparis_listele', { filters }).result[0].siparisdurum).toBe('+ Bekleyen Miktarlar Var');
});

test('an order goes where its offer said, on the day that was promised, and is sold by nobody else', () => {
  const offer = open('TEK', '1');
  offer.set('_key_scf_carikart', account('120.002')._key);
  offer.set('sevkadresi1', 'Şantiye, 2. kapı');
  // An empty second address line and the sales person 0 are choices too. Fetching must carry them
  // over as they are, rather than fill them from the customer's card.
  offer.set('sevkadresi2', '');
  offer.set('onay', 'KABUL');
  // Nobody earns a commission, whoever stands on the customer's card.
  offer.set('_key_scf_satiselemani', 0);
  offer.scan({ no: stock('KRT-004').barkodu, miktar: '1' });
  offer.line(0, 'teslimattarihi', '2026-12-28');
  const taken = open('SIP', '2').on('fis_aktar', {
    keyler: [String(offer.save().key)],
    aktarim_tipi: 'tekliffisi',
  });
  expect(taken.result).toMatchObject({
    sevkadresi1: 'Şantiye, 2. kapı',
    sevkadresi2: '',
    _key_scf_satiselemani: 0,
    m_kalemler: [{ teslimattarihi: '2026-12-28' }],
  });
});

test('what was agreed on the payment reaches the dispatch note also by way of a delivery slip', () => {
  const order = open('SIP', '2');
  // The last plan in the list is chosen for the order by hand. A delivery slip has no field for a
  // payment plan on its screen, so the note made from the slip has to get it from further back.
  const plan = call('scf_odeme_plani_listele').result.at(-1)._key;
  order.set('_key_scf_carikart', account('120.002')._key);
  order.set('_key_scf_odeme_plani', plan);
  order.scan({ no: stock('KRT-004').barkodu, miktar: '1' });
  const go = (type: string, turu: string, key: unknown, aktarim_tipi: string) => {
    const next = open(type, turu);
    next.on('fis_aktar', { keyler: [String(key)], aktarim_tipi });
    return next;
  };
  const slip = go('TSL', '2', order.save().key, 'siparisfisi').save().key;
  expect(go('IRS', '3', slip, 'teslimatfisi').now()._key_scf_odeme_plani._key).toBe(plan);
});

test('what was ordered from the van is sold from the van', () => {
  const item = stock('KRT-004');
  const places = (): Row[] =>
    call('scf_stok_depo_miktarlari_listele', { filters: '', params: { _key: item._key } }).result;
  const held = () => Object.fromEntries(places().map(row => [row.depoadi, Number(row.fiili_stok)]));
  const van = places().find(row => row.depoadi === 'Sahil Depo')!;
  const order = open('SIP', '2');
  order.set('_key_scf_carikart', account('120.002')._key);
  // The warehouse is chosen before anything is scanned, so there are no lines yet and no question
  // comes up.
  order.set('_key_sis_depo_source', van._key);
  order.scan({ no: item.barkodu, miktar: '4' });
  const { key } = order.save();
  // Read after the order is saved and before the invoice. The last check then compares all
  // warehouses at once: the van has 4 less, and the others must be unchanged.
  const before = held();
  const { on, save } = open();
  const taken = on('fis_aktar', { keyler: [String(key)], aktarim_tipi: 'siparisfisi' }).result;
  expect(taken).toMatchObject({
    _key_sis_depo_source: { depoadi: 'Sahil Depo' },
    _key_sis_sube_source: { subeadi: 'Sahil' },
  });
  expect(code(save())).toBe(200);
  expect(held()).toEqual({ ...before, 'Sahil Depo': before['Sahil Depo']! - 4 });
});

test('what is charged for an order’s way is billed also where another order is in the invoice', () => {
  const item = stock('KRT-004');
  // The first order has no charge and the second one of 50. Each has one piece at 25, so the
  // invoice of both must come to 25 + 25 + 50 = 100.
  const [plain, charged] = [0, 50].map(charge => {
    const order = open('SIP', '2');
    order.set('_key_scf_carikart', account('120.002')._key);
    order.scan({ no: item.barkodu, miktar: '1' });
    order.line(0, 'birimfiyati', '25');
    if (charge) {
      const { alt_index } = order.on('alt_islem', { alt_index: null, islem_tipi: 'push_line' }).result;
      for (const [veri_key, deger] of Object.entries({ kalemturu: 'MSRF', turu: 'TEK', oran: charge }))
        order.on('alt_degistir', { alt_index, veri_key, deger });
    }
    return String(order.save().key);
  });
  const invoice = open();
  for (const key of [plain, charged]) invoice.on('fis_aktar', { keyler: [key], aktarim_tipi: 'siparisfisi' });
  expect(Number(invoice.now().net)).toBe(100);
});

test('an invoice made from a dispatch note moves no stock again', () => {
  const [note] = call('scf_irsaliye_listele', {
    filters: [
      { field: '__fatura', operator: '=', value: '-' },
      { field: 'turu', operator: '=', value: '3' },
      { field: 'iptal', operator: '=', value: '-' },
    ],
  }).result;
  const { on, save, now } = open();
  // The goods left the warehouse with the dispatch note. The invoice made from it may change the
  // note's mark to F, but not the stock.
  on('fis_aktar', { keyler: [String(note._key)], aktarim_tipi: 'irsaliye' });
  const item = now().m_kalemler[0]._key_kalemturu.stokkartkodu;
  const held = stock(item).fiili_stok;
  expect(code(save())).toBe(200);
  expect(stock(item).fiili_stok).toBe(held);
  const [after] = call('scf_irsaliye_listele', {
    filters: [{ field: '_key', operator: '=', value: note._key }],
  }).result;
  expect(after.__fatura).toBe('F');
});

test('a dispatch note of which a part is invoiced is owed once', () => {
  const item = stock('KRT-004');
  const note = open('IRS', '1');
  note.set('_key_scf_carikart', account('120.011')._key);
  note.scan({ no: item.barkodu, miktar: '4' });
  note.line(0, 'birimfiyati', '25');
  const { key } = note.save();
  // Returns the balance together with its side, as the amount alone would look the same on either
  // side.
  const owed = () => [account('120.011').bakiye, account('120.011').ba];
  const before = owed();
  const invoice = open('FAT', '1');
  invoice.on('fis_aktar', { keyler: [String(key)], aktarim_tipi: 'irsaliye' });
  // The invoice covers 3 of the 4 pieces. The account owed all 4 through the note, so the invoice
  // takes over its share and the last piece stays with the note: the balance mustn't move.
  invoice.line(0, 'miktar', '3');
  expect(code(invoice.save())).toBe(200);
  expect(owed()).toEqual(before);
});

test('many orders become one document per account', () => {
  const open_ = {
    filters: [
      { field: 'siparisdurum', operator: '!', value: '-' },
      { field: 'onay', operator: '=', value: 'KABUL' },
      { field: 'turu', operator: '=', value: '2' },
    ],
  };
  const orders: Row[] = call('scf_siparis_listele', open_).result.slice(0, 3);
  const before = call('scf_irsaliye_listele').result.length;
  const kart = { islem: shelfBatches.ordersOut.IRS, aktarilanSiparis: orders.map(row => row._key) };
  expect(code(call('scf_siparis_donustur', { kart }))).toBe(200);
  // Counts the different accounts among the three orders, because orders of one account are put
  // together. Two orders of one account and one of another would give two notes.
  const accounts = new Set(orders.map(row => row._key_scf_carikart)).size;
  expect(call('scf_irsaliye_listele').result).toHaveLength(before + accounts);
  const left = new Set(call('scf_siparis_listele', open_).result.map((row: Row) => row._key));
  expect(orders.some(row => left.has(row._key))).toBe(false);
});

test('an order in dollars is fetched and billed at the rate that was agreed', () => {
  const order = open('SIP', '2');
  order.set('_key_scf_carikart', account('120.002')._key);
  order.set('_key_sis_doviz', 1835n);
  // The rate follows the currency, because choosing a currency brings its rate of the day and
  // would overwrite one set earlier.
  order.set('dovizkuru', '39');
  order.scan({ no: stock('KRT-004').barkodu, miktar: '6' });
  const kart = { islem: shelfBatches.ordersOut.FAT, aktarilanSiparis: [order.save().key] };
  const { msg } = call('scf_siparis_donustur', { kart });
  // The reply names the new invoice only in its message, so the number is cut out after the colon
  // and used as a filter.
  const [invoice] = call('scf_fatura_listele', {
    filters: [{ field: 'fisno', operator: '=', value: msg.split(': ')[1] }],
  }).result;
  expect(Number(invoice.dovizkuru)).toBe(39);
});

test('goods in sizes that are fetched in part go onto the new document, the others onto the next', () => {
  const lines: Row[] = call('scf_siparis_listele_ayrintili', { limit: 500 }).result;
  const shirts = lines.find(line => line._key_kalemturu === stock('OZL-VARYANT')._key)!;
  const kart = {
    islem: shelfBatches.ordersOut.IRS,
    aktarilanSiparis: [shirts._key_scf_siparis],
    sipKalDetay: { [String(shirts._key)]: '5' },
  };
  expect(call('scf_siparis_donustur', { kart }).msg).toContain('oluşturuldu');
  // Two of each were ordered.
  const { on, save } = open('IRS', '3');
  const rest = on('fis_aktar', { keyler: [String(shirts._key)], aktarim_tipi: 'siparishareketi' }).result;
  // Two each of six sizes make 12, and 5 are gone, so 7 are left. The first two sizes are used up
  // and don't appear, the third has 1, and the other three still have 2 each.
  expect(rest.m_kalemler[0].m_varyantlar.map((row: Row) => Number(row.miktar))).toEqual([1, 2, 2, 2]);
  expect(code(save())).toBe(200);
});

test('goods that move to another warehouse leave a shelf here, and come onto one there', () => {
  const [[here], [there]] = call(methods.rafYeriTakipliDepolar).result;
  const transfer = open('MAL', '1');
  transfer.set('_key_sis_depo', here);
  transfer.set('_key_sis_depo_dest', there);
  transfer.scan({ no: stock('KRT-004').barkodu, miktar: '5' });
  const belgeKeys = [transfer.save().result._key];
  const places: Row[] = call('scf_rafyeri_listele', { limit: 100 }).result;
  // Goes through a whole shelf slip for one side of the transfer: create it, identify the goods by
  // barcode, choose a shelf, book the amount and close the slip. It returns the code of the
  // booking, so the test can expect success on both sides.
  const work = (fisno: string, turu: string, _key_sis_depo: unknown) => {
    const kart = {
      fisno,
      turu,
      belgeturu: shelfSlipSources.MAL,
      _key_scf_belgeler: belgeKeys,
      _key_sis_depo,
    };
    const { key } = call(methods.rafYeriFisiEkle, { kart });
    const asked = { islem: 'barkodkontrol', barkod: stock('KRT-004').barkodu, belgeKeys };
    const [line] = call(methods.rafYeriFisiIslem, asked).result;
    const holding = { ...line, islem: 'mevcutrafyerleri', _key_sis_depo };
    // Goods can leave only a shelf that holds them, so the exit asks the server for such places.
    // An entry needs no goods there yet, and any shelf of the receiving warehouse will do.
    const [place] =
      turu === shelfSlipKinds.exit
        ? call(methods.rafYeriFisiIslem, holding).result
        : places.filter(one => one._key_sis_depo === _key_sis_depo);
    const step = { ...line, _key: key, _key_scf_rafyeri: place._key, miktar: '5' };
    const booked = code(call(methods.rafYeriFisiGuncelle, { kart: step }));
    call(methods.rafYeriFisiIslem, { islem: 'fisikapat', _key: key });
    return booked;
  };
  expect([
    work('RF-CIKAN', shelfSlipKinds.exit, here),
    work('RF-GELEN', shelfSlipKinds.entry, there),
  ]).toEqual([200, 200]);
});

test('serials and lots that were fetched from the shelves for an order are on its document', () => {
  const order = open('SIP', '2');
  order.set('_key_scf_carikart', account('120.002')._key);
  const [reader, cheese] = [stock('OZL-SERI'), stock('OZL-LOT')];
  order.scan({ no: reader.barkodu, miktar: '2' }, { no: cheese.barkodu, miktar: '12' });
  const [[_key_sis_depo]] = call(methods.rafYeriTakipliDepolar).result;
  const { _key } = order.save().result;
  const belgeKeys = [_key];
  const { key: slip } = call(methods.rafYeriFisiEkle, {
    kart: {
      fisno: 'RF-SERI',
      turu: shelfSlipKinds.exit,
      belgeturu: shelfSlipSources.SIP,
      _key_scf_belgeler: belgeKeys,
      _key_sis_depo,
    },
  });
  const operate = (islem: string, args: Row) => call(methods.rafYeriFisiIslem, { islem, ...args }).result;
  // The amounts match the order: two serials for 2 readers, and 5 and 7 from two lots for 12 of
  // the cheese.
  for (const [serilot, miktar] of [
    ['BO20261002', '1'],
    ['BO20261003', '1'],
    ['PEY-3', '5'],
    ['PEY-4', '7'],
  ]) {
    const [line] = operate('serilotkontrol', { serilot, belgeKeys });
    const [place] = operate('mevcutrafyerleri', { ...line, serilot, _key_sis_depo });
    const kart = { ...line, _key: slip, _key_scf_rafyeri: place._key_scf_rafyeri, serilot, miktar };
    expect(code(call(methods.rafYeriFisiGuncelle, { kart }))).toBe(200);
  }
  // Asks the slip what was fetched for each order line. These amounts go into sipKalDetay, while
  // the key of the slip tells the conversion where to find the serials and lots.
  const fetched = operate('sipariskalemisevk', { rafyerifisi: slip });
  const made = call('scf_siparis_donustur', {
    kart: {
      islem: shelfBatches.ordersOut.IRS,
      aktarilanSiparis: belgeKeys,
      _key_scf_rafyeri_fisi: slip,
      _earsivsenaryosu: '0',
      sipKalDetay: Object.fromEntries(
        fetched.map((row: Row) => [String(row._key_scf_siparis_kalemi), row.anamiktar]),
      ),
    },
  });
  expect(made.msg).toContain('oluşturuldu');
  const [note] = operate('yazdirilacakbelgeler', { _key: slip });
  // Nobody is sent to the shelves for it again.
  expect(operate('belgesevkkontrol', { belgeKeys: [note._key] })).toMatchObject([{ rafyerisevkedildi: 'E' }]);
  const { m_kalemler, eirsaliyesenaryosu } = call('scf_irsaliye_getir', { key: note._key }).result;
  // The scenario given to the conversion must be on the note, since the e-dispatch is created from
  // it in the next step.
  expect(eirsaliyesenaryosu).toBe('0');
  const params = { irsaliyekeys: [note._key] };
  expect(code(call('efa_eirsaliye_olustur', { params }))).toBe(200);
  // The details are written as number and amount and sorted, so the order in which they were
  // stored doesn't matter.
  expect(
    m_kalemler.map((line: Row) =>
      line.m_seriler.map((one: Row) => `${one.numarasi} ${Number(one.miktar)}`).sort(),
    ),
  ).toEqual([
    ['BO20261002 1', 'BO20261003 1'],
    ['PEY-3 5', 'PEY-4 7'],
  ]);
});

test('footer items: a new one is added, taken back by deleting, and counts in the total', () => {
  const { scan, on, now } = open();
  scan({ no: stock('KRT-001').barkodu, miktar: '10' });
  const before = Number(now().toplam);
  const { alt_index } = on('alt_islem', { alt_index: null, islem_tipi: 'push_line' }).result;
  on('alt_degistir', { alt_index, veri_key: 'oran', deger: 10 });
  // The item takes 10% off. The total must be 0.9 of the earlier one, and the total together with
  // the discount must give the earlier one back.
  const { toplam, toplamindirim } = now();
  expect([Number(toplam) / before, Number(toplam) + Number(toplamindirim)]).toEqual([0.9, before]);
  // As TD the rate is an amount instead of a percentage, so a million is more than the whole
  // document and is refused. Deleting the item then restores the first total.
  on('alt_degistir', { alt_index, veri_key: 'turu', deger: 'TD' });
  expect(code(on('alt_degistir', { alt_index, veri_key: 'oran', deger: 1e6 }))).toBe(202);
  expect(on('alt_islem', { alt_index, islem_tipi: 'delete_line' }).result.m_altlar).toEqual([]);
  expect(Number(now().toplam)).toBe(before);
});

test('a document in dollars totals in dollars and books lira', () => {
  const { scan, set, now } = open();
  scan({ no: stock('KRT-001').barkodu, miktar: '10' });
  // The sum in lira is the base for both checks. Changing the currency, and then its rate to 50,
  // must convert this same sum and not one that was already converted.
  const lira = Number(now().toplam);
  const dollar = call('sis_doviz_kuru_listele').result.find((row: Row) => row.adi === 'USD');
  const { result } = set('_key_sis_doviz', dollar._key);
  expect(Number(result.toplam)).toBeCloseTo(lira / Number(dollar.kur1), 1);
  expect(Number(set('dovizkuru', '50').result.toplam)).toBeCloseTo(lira / 50, 1);
});

test('serials and lots: known ones leave, a range comes in with a purchase, and can leave then', () => {
  const sale = open();
  const serial = (no: string, turu: string, miktar = '1') =>
    sale.on('barkod_islem', {
      islem_tipi: 'multi_serial',
      barkod_seri_bilgisi: [{ no, miktar, turu }],
      kalem_index: null,
    });
  // A serial can be added once. The same one again and an unknown one are both refused, and
  // neither leaves a line behind, so the lot that follows is the second line.
  expect(serial('BO20261001', 'S').result[0].m_seriler).toHaveLength(1);
  expect(code(serial('BO20261001', 'S'))).toBe(202);
  expect(code(serial('HAYAL', 'S'))).toBe(202);
  const [, lots] = serial('PEY-3', 'L', '2.5').result;
  expect(Number(lots.miktar)).toBe(2.5);
  // Changes the amount of one lot inside the line, found by its own key. The amount of the line
  // follows its details, from 2.5 down to 1.
  const less = sale.on('kalem_detay_islem', {
    kalem_index: 1,
    detay_index: lots.m_seriler[0]._key,
    detay_value: { miktar: 1, detay_index: 0 },
    islem_tipi: 'update_line',
    detay_tipi: 'detay_seri',
  });
  expect(Number(less.result.miktar)).toBe(1);
  expect(code(sale.save())).toBe(200);

  const purchase = open('IRS', '1');
  purchase.scan({ no: stock('OZL-SERI').barkodu, miktar: '1' });
  // The range counts up the number at the end and keeps its leading zero, so YN098 to YN101 are
  // four serials. The line had an amount of 1 and now follows its serials to 4.
  const range = purchase.on('barkod_islem', {
    islem_tipi: 'serial_interval',
    barkod_seri_bilgisi: [{ start: 'YN098', end: 'YN101' }],
    kalem_index: 0,
  });
  expect(range.result[0].m_seriler.map((row: Row) => row.numarasi)).toEqual([
    'YN098',
    'YN099',
    'YN100',
    'YN101',
  ]);
  expect(Number(range.result[0].miktar)).toBe(4);
  expect(code(purchase.save())).toBe(200);
  // From then on they are known.
  expect(
    code(
      open().on('barkod_islem', {
        islem_tipi: 'multi_serial',
        barkod_seri_bilgisi: [{ no: 'YN100', miktar: '1', turu: 'S' }],
        kalem_index: null,
      }),
    ),
  ).toBe(200);
});

test('a serial that was bought and then moved is in the warehouse that it was moved to', () => {
  const serials = (at: ReturnType<typeof open>, kalem_index: number | null) =>
    at.on('barkod_islem', {
      islem_tipi: 'multi_serial',
      barkod_seri_bilgisi: [{ no: 'TASINAN-1', miktar: '1', turu: 'S' }],
      kalem_index,
    });
  const purchase = open('IRS', '1');
  purchase.scan({ no: stock('OZL-SERI').barkodu, miktar: '1' });
  serials(purchase, 0);
  expect(code(purchase.save())).toBe(200);

  const transfer = open('MAL', '1');
  const to = call('sis_depo_listele').result.find((row: Row) => row.depoadi === 'Sahil Depo')._key;
  transfer.set('_key_sis_depo_dest', to);
  serials(transfer, null);
  expect(code(transfer.save())).toBe(200);

  // The serial now has two movements, the purchase and the transfer. Its row must show the
  // receiving warehouse and still count as inside.
  const filters = [{ field: 'numarasi', operator: '=', value: 'TASINAN-1' }];
  const [row] = call('scf_seri_listele', { filters }).result;
  expect([row._key_sis_depo, row.sldurumu]).toEqual([to, '+ İçeride']);
});

test('a promotion gives its gift once and takes it back', () => {
  const { scan, on } = open('FAT', '2');
  scan({ no: stock('KRT-001').barkodu, miktar: '25' });
  const [offer] = on('promosyon_listele').result;
  // Buying 25 earns two gifts, to be chosen from three products. Asking for 3 is refused, 2 add a
  // second line, and the promotion is then no longer offered. Removing it takes the gift line away
  // again.
  expect([offer.hediyekat, offer.hediyestokdetails.length]).toEqual([2, 3]);
  const [gift] = offer.hediyestokdetails;
  const apply = (miktar: string) =>
    on('promosyon_uygula', {
      promosyon: {
        promosyon_key: offer._key,
        hediyeStoklar: [{ ...gift, _key_scf_kalem_birimleri: gift.birimkey, miktar }],
      },
    });
  expect(code(apply('3'))).toBe(202);
  expect(apply('2').result.m_kalemler).toHaveLength(2);
  expect(on('promosyon_listele').result).toEqual([]);
  expect(on('promosyon_kaldir', { promosyon: { kalem_index: 0 } }).result.m_kalemler).toHaveLength(1);
});

test('what the shelf says in a campaign is what the till takes; wholesale and boxes keep their own prices', () => {
  const pencil = stock('KRT-004');
  const priceIn = (turu: string, unit?: unknown) => {
    const { on } = open('FAT', turu);
    // Without a unit the server chooses one, here the single piece. The box is passed by its key,
    // the first entry of the second unit in the list.
    const mlzm_hizmet_list = [{ key: pencil._key, birim_key: unit }];
    return Number(on('kalem_ekle', { mlzm_hizmet_list }).result.m_kalemler[0].birimfiyati);
  };
  const [, [box]] = pencil.birim_listesi;
  // The retail price of a piece is the campaign's 7.2. Wholesale stays at 8.1, and a box sold
  // retail has its own 103.5 rather than a multiple of the piece price.
  expect([priceIn('2'), priceIn('3'), priceIn('2', box)]).toEqual([7.2, 8.1, 103.5]);
});

test('a gift stays one on its way to the invoice: nothing earns it twice, and no price list makes it dear', () => {
  const order = open('SIP', '2');
  order.set('_key_scf_carikart', account('120.002')._key);
  order.scan({ no: stock('KRT-001').barkodu, miktar: '12' });
  const [{ _key: promosyon_key, hediyestokdetails }] = order.on('promosyon_listele').result;
  order.on('promosyon_uygula', {
    promosyon: { promosyon_key, hediyeStoklar: [{ _key: hediyestokdetails[0]._key, miktar: '1' }] },
  });
  const invoice = open();
  invoice.on('fis_aktar', { keyler: [String(order.save().result._key)], aktarim_tipi: 'siparisfisi' });
  // The invoice has the 12 pieces that earned the gift as well as the gift itself. The promotion
  // must count as used up, or the customer would get a second one.
  expect(invoice.on('promosyon_listele').result).toEqual([]);
  const plan = call('scf_odeme_plani_listele').result.find((row: Row) => row.fiyatno === 2);
  // These two answers together make the header change apply the plan's prices to the lines. The
  // product takes its new price of 34.2, while the gift has to keep its 0.01.
  invoice.set('_key_scf_odeme_plani', plan._key, { update_kalemler: 'tsifm_all', mobilindirimPrm: true });
  expect(invoice.now().m_kalemler.map((line: Row) => Number(line.birimfiyati))).toEqual([34.2, 0.01]);
  // It can also follow later.
  expect(code(invoice.on('kalem_islem', { kalem_index: 1, islem_tipi: 'delete_line' }))).toBe(200);
});

test('a corrected customer takes along the plan and the sales person that he has brought, from the lines too', () => {
  const [one, other] = [account('120.002'), account('120.003')];
  const [plan, chosen] = call('scf_odeme_plani_listele').result;
  const before = one._key_scf_odeme_plani;
  // Gives the customer a plan for this test, so that there is something to bring along. The
  // earlier plan is put back at the end, as the tests share the customers.
  call('scf_carikart_guncelle', { kart: { _key: one._key, _key_scf_odeme_plani: plan._key } });
  const { set, scan, now } = open('SIP', '2');
  set('_key_scf_carikart', one._key);
  scan({ no: stock('KRT-001').barkodu, miktar: '1' });
  // Returns plan and sales person of the header and of the first line, to compare both with one
  // expectation. An empty plan has no key and counts as 0.
  const stands = () => {
    const doc = now();
    return [doc, doc.m_kalemler[0]].map(row => [
      row._key_scf_odeme_plani._key ?? 0,
      row._key_scf_satiselemani._key,
    ]);
  };
  const has = (key: unknown, { _key_scf_satiselemani }: Row) => Array(2).fill([key, _key_scf_satiselemani]);
  expect(stands()).toEqual(has(plan._key, one));
  // The second customer has no plan, so the plan of the first must go from header and line alike.
  // After a plan is chosen by hand, the next customer changes only the sales person.
  set('_key_scf_carikart', other._key);
  expect(stands()).toEqual(has(0, other));
  // What was chosen by hand stays.
  set('_key_scf_odeme_plani', chosen._key, { update_kalemler: 'tsifm_all' });
  set('_key_scf_carikart', account('120.004')._key);
  expect(stands()).toEqual(has(chosen._key, account('120.004')));
  call('scf_carikart_guncelle', { kart: { _key: one._key, _key_scf_odeme_plani: before } });
});

test('a number taken in the meantime becomes the next one', () => {
  const [used] = call('scf_fatura_listele', {
    filters: [{ field: 'turu', operator: '=', value: '3' }],
    limit: 1,
  }).result;
  const { scan, set, save } = open();
  // Types a number that a stored invoice already has. The save succeeds with a warning that names
  // it, and the list must then hold no number twice.
  set('belgeno2', used.belgeno2);
  scan({ no: stock('KRT-001').barkodu, miktar: '1' });
  const saved = save();
  expect(saved.warnings).toEqual([expect.stringContaining(`${used.belgeno2} numarası kullanılmış`)]);
  const numbers = call('scf_fatura_listele').result.map((row: Row) => row.belgeno2);
  expect(new Set(numbers).size).toBe(numbers.length);
});

test('what a payment device has numbered leaves the company’s own series alone', () => {
  const filters = [{ field: 'turu', operator: 'IN', value: '6,2,3,5,10' }];
  const series = { table_name: 'scf_fatura', column_name: 'belgeno2', filters };
  // Asks which number the company's series would give next. The answer must be the same after an
  // invoice with a number from a device has been saved.
  const next = () => call('sis_numara_getir', series).result;
  const before = next();
  const { scan, set, save } = open();
  set('belgeno2', 'PVA2026000000005');
  set('ontanimli_uuid', 'c0ffee');
  scan({ no: stock('KRT-001').barkodu, miktar: '1' });
  expect(code(save())).toBe(200);
  expect(next()).toEqual(before);
});

test('a rebuilt document is the one that was lost', () => {
  const first = open();
  first.set('_key_scf_carikart', account('120.003')._key);
  first.scan({ no: stock('KRT-001').barkodu, miktar: '3' });
  first.line(0, 'birimfiyati', '12.5');
  first.line(0, 'indirim2', '5');
  const lost = first.now();
  // A new login drops the session with the open document. The old key then gets an error about the
  // session, and all that is left is the copy read just before.
  login();
  expect(first.on('kalem_islem', { kalem_index: 0, islem_tipi: 'push_line' })).toMatchObject({
    msg: expect.stringContaining('oturumu'),
  });
  const second = open();
  const [line] = lost.m_kalemler;
  // The values are listed with the account last on purpose: the server has to put it first itself.
  // As there is a list, the single field and value beside it aren't used.
  second.on('degistir', {
    veri_key: 'aciklama',
    deger: '',
    params: {},
    veriler: [
      { veri_key: 'aciklama', deger: 'Geri geldi' },
      { veri_key: '_key_scf_carikart', deger: String(lost._key_scf_carikart._key) },
    ],
  });
  // Adds the line with its old price, discounts, KDV and warehouse, so nothing is taken from the
  // price list anew. If one were lost on the way, the net amount would differ.
  const again = second.on('kalem_ekle', {
    mlzm_hizmet_list: [
      {
        kalem_turu: line.kalemturu,
        key: line._key_kalemturu._key,
        birim_key: line._key_scf_kalem_birimleri.at(-1),
        miktar: line.miktar,
        birimfiyati: line.birimfiyati,
        kdvdurumu: line.kdvdurumu,
        kdv: line.kdv,
        indirim1: '0',
        indirim2: line.indirim2,
        _key_sis_doviz: String(line._key_sis_doviz._key),
        _key_sis_depo: line._key_sis_depo_source._key,
        _key_sis_sube: line._key_sis_depo_source._key_sis_sube,
      },
    ],
  }).result;
  expect([again.net, again.aciklama, again._key_scf_carikart.carikartkodu]).toEqual([
    lost.net,
    'Geri geldi',
    '120.003',
  ]);
});

test('a stored document opens, changes and can be copied', () => {
  const [row] = call('scf_fatura_listele', {
    filters: [
      { field: 'turu', operator: '=', value: '3' },
      { field: 'iptal', operator: '=', value: '-' },
    ],
    limit: 1,
  }).result;
  const change = open('FAT', '3', { key: row._key });
  // An opened document gets a key of its own, and the stored one stays untouched until the save.
  // Saving writes back to the old key, whereas a copy starts without numbers and is stored under a
  // new key.
  expect(change.doc._key).not.toBe(row._key);
  expect([change.doc.fisno, change.doc.net]).toEqual([row.fisno, row.net]);
  change.set('aciklama', 'Değişti');
  expect(change.save().result._key).toBe(row._key);
  const copy = open('FAT', '3', { key: row._key, copy_mode: true });
  expect(copy.doc).toMatchObject({ fisno: '', belgeno2: '', aciklama: 'Değişti', net: row.net });
  expect(copy.save().result._key).not.toBe(row._key);
});

test('a copy has the rates of its own day, also for a line in a third currency', () => {
  const [dollar, euro] = ['USD', 'EUR'].map(name =>
    call('sis_doviz_kuru_listele').result.find((row: Row) => row.adi === name),
  );
  const { set, scan, line, save, now } = open();
  set('_key_scf_carikart', account('120.003')._key);
  set('_key_sis_doviz', dollar._key);
  const today = Number(now().dovizkuru);
  set('dovizkuru', '30');
  scan({ no: stock('KRT-004').barkodu, miktar: '1' }, { no: stock('KRT-001').barkodu, miktar: '2' });
  for (const [at, [currency, price]] of [
    [dollar, '27'],
    [euro, '20'],
  ].entries()) {
    line(at, '_key_sis_doviz', currency._key);
    line(at, 'birimfiyati', price);
  }
  // Read before the rate is overwritten with 33, because the copy must return to this value.
  const todays = Number(now().m_kalemler[1].dovizkuru);
  line(1, 'dovizkuru', '33');
  const copy = open('FAT', '3', { key: save().result._key, copy_mode: true }).doc;
  expect([copy, ...copy.m_kalemler].map(({ dovizkuru }) => Number(dovizkuru))).toEqual([
    today,
    today,
    todays,
  ]);
  // The first line is 27 dollars. The second is 2 x 20 = 40 euros, converted with the rates of the
  // day into the currency of the document.
  expect(Number(copy.toplam)).toBeCloseTo(27 + (40 * todays) / today, 1);
});

// Guards the field lists of the template: a name there that the document lacks would leave a dead
// field on the screen. Runs for each kind, with its first sub-kind or an empty one if it has none.
test.each(Object.values(documentKinds))('every field of the screen "$title" is in the document', kind => {
  const pages: Row[] = call('sis_dinamik_ekran_getir', { screen_name: `scf2201.${kind.template}` }).result;
  const { doc, on } = open(kind.type, kind.subKinds[0]?.turu ?? '');
  const added = on('kalem_ekle', { mlzm_hizmet_list: [{ key: stock('KRT-001')._key, miktar: 1 }] });
  const [line] = added.result.m_kalemler;
  const [item] = on('alt_islem', { alt_index: null, islem_tipi: 'push_line' }).result.m_altlar;
  const missing = pages.flatMap(page => {
    // The fields of the line page are looked up in a line and those of the footer page in a footer
    // item, which is why one of each is added first. The other pages describe the header. Subpages
    // aren't looked at here.
    const record = page.tagname === 'm_kalemler' ? line : page.tagname === 'm_altlar' ? item : doc;
    return page.alanlar
      .map((field: Row) => field.fieldname.split('.')[1])
      .filter((field: string) => !(field in record));
  });
  expect(missing).toEqual([]);
});
