import { data, type UserWarehouse } from '@/core/data';
import { isYes } from '@/core/flags';
import type { Key } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import type { Promotion } from '@/core/records/documents';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { recordConfirmationTexts } from '@/framework/question/testing';
import type { Row } from '@/framework/session/editingSession';
import { lineName, lineUnits } from '@/framework/session/lineInfo';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { pickDay } from '@/ui/fields/dayAndTimePickers';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { createLineEditor } from '../lines/lineEditor';
import { applyPromotion, defaultGiftQuantities, fetchPromotions, removePromotion } from '../lines/promotions';
import { runDocumentAction } from './documentActions';
import { OpenDocument } from './openDocument';
import type { ActionKey } from './transfers';

jest.mock('@/ui/dialogs/numberKeypad');
jest.mock('@/ui/fields/dayAndTimePickers');

const demo = createDemoCompany('demo');

/** A new document, or a stored one that is changed. */
async function open(sifType: string, sifTur: string, more: Row = {}, data?: Row, isDataCopy = false) {
  grantRights();
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => demo.callServer(method, args));
  jest.spyOn(navigation, 'pop').mockReturnValue();
  jest.spyOn(appServices, 'showMessage').mockReturnValue();
  jest
    .spyOn(appServices, 'askUser')
    .mockImplementation(async (_title, _text, choices = ['Tamam'] as never) => choices[0]);
  const parameters = { sifType, sifTur, ...more };
  const mod = data ? 'Modify' : 'New';
  const document = new OpenDocument({ componentId: 'a', mod, data, isDataCopy, parameters }, () => ({}));
  await document.load();
  return document;
}
afterEach(() => jest.restoreAllMocks());

test('goods for two sites of a builder: the question says where they go, and whose order wanted them elsewhere', async () => {
  demo.resetData();
  const { _key } = demo.findRow('scf_carikart', 'carikartkodu', '120.004');
  const [first] = demo.fetchResult('scf_carikart_getir', { key: _key }).m_adresler;
  const orders: Row[] = [];
  const order = async (at: number) => {
    const cariData = demo.fetchResult('scf_carikart_getir', { key: _key });
    const _key_scf_carikart_adresleri = cariData.m_adresler[at]._key;
    const document = await open('SIP', '2', { cariData, _key_scf_carikart_adresleri });
    await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
    await document.session.changeHeader('fisno', `A-${at}`);
    const facts = await recordConfirmationTexts(document);
    await document.save();
    orders.push(demo.findRow('scf_siparis', 'fisno', `A-${at}`));
    return facts;
  };
  // Who has one address is at it.
  expect((await order(0)).join()).not.toContain('Sevk Adresi');
  const m_adresler = [first, { ...first, _key: 0, anaadres: '0', adresadi: 'Kartal Şantiyesi' }];
  demo.callServer('scf_carikart_guncelle', { kart: { _key, m_adresler } });
  expect(await order(1)).toContain('Sevk Adresi: Kartal Şantiyesi');

  const note = await open('IRS', '3');
  jest.spyOn(appServices, 'openScreen').mockResolvedValue(orders);
  await runDocumentAction(note, 'siparisfisi');
  expect(await recordConfirmationTexts(note)).toEqual(
    expect.arrayContaining([
      `Sevk Adresi: ${first.adresadi}`,
      `${orders[1]!.fisno} siparişinin adresi farklı: Kartal Şantiyesi`,
    ]),
  );
  demo.addFault({ kind: 'silent', method: 'scf_siparis_listele' });
  expect((await recordConfirmationTexts(note)).at(-1)).toMatch(/^Siparişlerin sevk adresi okunamadı/);
  await note.leave();
});

test('an order takes its own branch along into a sale at this till: the question names whose stock it leaves', async () => {
  demo.resetData();
  const [own, other] = demo.fetchResult('sis_sube_listele', {}) as Row[];
  const session = appServices.userSettings;
  jest.spyOn(appServices, 'userSettings').mockImplementation(period => {
    const now = session(period);
    return { ...now, defaults: Object.assign(Object.create(now.defaults), { branch: own!._key }) };
  });
  const says = async (branch: Row) => {
    const note = await open('IRS', '3');
    note.form!.setAsUser('_key_sis_sube_source', branch._key);
    await note.form!.waitForRules();
    const facts = await recordConfirmationTexts(note);
    await note.leave();
    return facts.filter(text => text.startsWith('Şube'));
  };
  expect([await says(own!), await says(other!)]).toEqual([[], [`Şube: ${other!.subeadi}`]]);
});

/** An order of the office, whose goods are in its own warehouse; what the driver makes of it, whose van is another; whose leave then. */
test.each<
  [string, string, (note: OpenDocument, order: (into: OpenDocument) => Promise<void>) => unknown, string]
>([
  ['an invoice says so', 'FAT', (note, order) => order(note), 'Merkez Depo'],
  ['a dispatch note says so', 'IRS', (note, order) => order(note), 'Merkez Depo'],
  [
    'an invoice that has goods already says so',
    'FAT',
    async (note, order) => {
      await note.enterCodes('multi_barcode', [{ no: '2000042000066', miktar: '1' }]);
      await order(note);
    },
    'Merkez Depo',
  ],
  [
    'whoever chooses it himself reads nothing',
    'FAT',
    async (note, order) => {
      await order(note);
      note.form!.setAsUser('_key_sis_depo_source', demo.findRow('sis_depo', 'depoadi', 'İade Deposu')._key);
      await note.form!.waitForRules();
    },
    'İade Deposu',
  ],
  [
    'goods that have left by a dispatch note have left',
    'FAT',
    async (note, order) => {
      const slip = await open('IRS', '3');
      await order(slip);
      await slip.session.changeHeader('fisno', 'A-2');
      await slip.save();
      jest.spyOn(appServices, 'openScreen').mockResolvedValue([demo.findRow('scf_irsaliye', 'fisno', 'A-2')]);
      await runDocumentAction(note, 'irsaliye');
    },
    'Mağaza',
  ],
])('an order brings its own warehouse along: %s', async (_, type, take, from) => {
  demo.resetData();
  const depolar = ['Merkez Depo', 'Mağaza'].map(
    name => demo.findRow('sis_depo', 'depoadi', name) as UserWarehouse & { _key_sis_sube: Key },
  );
  const [own, other] = [depolar[0]!, depolar[1]!];
  jest.replaceProperty(data, 'ontanimli__key_sis_depo', own._key);
  jest.replaceProperty(data, 'subeler', [{ _key: own._key_sis_sube, subeadi: 'Merkez', depolar }]);
  const order = await open('SIP', '2', { cariData: demo.findRow('scf_carikart', 'carikartkodu', '120.003') });
  await order.session.changeHeader('_key_sis_depo_source', other._key);
  await order.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '10' }]);
  await order.session.changeHeader('fisno', 'A-1');
  await order.save();

  const note = await open(type, '3');
  await take(note, async into => {
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([demo.findRow('scf_siparis', 'fisno', 'A-1')]);
    await runDocumentAction(into, 'siparisfisi');
  });
  const says = async () => (await note.confirmationLines()).filter(({ text }) => text.startsWith('Depo'));
  const [moved] = await says();
  expect(moved?.text).toBe(from === own.depoadi ? 'Depo: Mağaza, sizinki Merkez Depo' : undefined);
  await moved?.alternative?.apply();
  expect(await says()).toEqual([]);
  expect(new Set(note.session.lines.map(line => line._key_sis_depo_source?.depoadi))).toEqual(
    new Set([from]),
  );
  await note.leave();
});

/** What is replaced costs nothing. Whoever scans the next customer's has both in one line. */
test.each([
  ['indirim1', '100', '1'],
  ['birimfiyati', '0', '1.5'],
])(
  'behind goods that are free by their %s the next ones are named, and paid for if they were meant',
  async (field, value, many) => {
    demo.resetData();
    const note = await open('IRS', '3', {
      cariData: demo.findRow('scf_carikart', 'carikartkodu', '120.003'),
    });
    const scan = (miktar: string) => note.enterCodes('multi_barcode', [{ no: '2000042000011', miktar }]);
    const says = async () =>
      (await note.confirmationLines()).filter(({ text }) => text.startsWith('Ücretsiz'));
    await scan(many);
    const price = toBigOrZero(note.session.lines[0]!.birimfiyati).toFixed(2);
    await note.session.changeLine(note.session.state.lineIds[0]!, field, value);
    expect(await says()).toHaveLength(1);
    await scan('2');
    const [both] = await says();
    expect(both).toMatchObject({
      text: expect.stringContaining(`: 3${many.slice(1).replace('.', ',')} `),
      kind: 'warning',
    });
    jest.mocked(askForNumberOnKeypad).mockResolvedValue(many);
    demo.addFault({ kind: 'refused', method: 'tsifm_kalem_degistir' });
    await both!.alternative!.apply();
    expect(note.session.lines).toHaveLength(1);
    await both!.alternative!.apply();
    const [first, next] = note.session.lines;
    expect([first, next].map(line => toBigOrZero(line!.miktar).toFixed())).toEqual([many, '2']);
    expect([toBigOrZero(next!.birimfiyati).toFixed(2), Number(next!.indirimtoplam)]).toEqual([price, 0]);
    await note.leave();
  },
);

test('a charge in per cent has no VAT until somebody types it: the question says so', async () => {
  demo.resetData();
  const bill = await open('FAT', '3', { cariData: demo.findRow('scf_carikart', 'carikartkodu', '120.003') });
  await bill.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '10' }]);
  const item = bill.session.editFooter();
  for (const [name, value] of Object.entries({ kalemturu: 'MSRF', turu: 'TEY', oran: '25' }))
    await item.change(name, value);
  await item.commit();
  const says = async () => (await bill.confirmationLines()).filter(({ text }) => text.startsWith('Masraf'));
  const [charge] = await says();
  expect(charge).toMatchObject({
    kind: 'warning',
    text: expect.stringMatching(/^Masraf: Toplama Ekle \(%\), .*, KDV yok$/),
  });
  expect(charge!.alternative!.text).toBe('KDV %20');
  await charge!.alternative!.apply();
  expect(await says()).toEqual([{ kind: 'small', text: expect.stringContaining(' + KDV %20') }]);
  expect(bill.session.footers.map(({ kdv }) => Number(kdv))).toEqual([20]);
  // Its amount is in lira, also where the total isn't.
  const { _key: dollar } = demo.findRow('sis_doviz', 'adi', 'USD');
  Object.assign(data, { anadovizadi: 'TL', dovizKurList: [{ _key: dollar, adi: 'USD' }] });
  await bill.session.changeHeader('_key_sis_doviz', dollar);
  expect((await says())[0]!.text).toMatch(/\d,\d\d TL \+ KDV %20$/);
  await bill.leave();
});

test('on a slow line the question is there at once: the customer’s addresses were read while his goods came in', async () => {
  demo.resetData();
  const document = await open('FAT', '3', {
    cariData: demo.findRow('scf_carikart', 'carikartkodu', '120.003'),
  });
  await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  await document.overview.waitForPromotions();
  const call = jest.mocked(webservice.call);
  call.mockClear();
  expect(await recordConfirmationTexts(document)).toContain('Sevk Adresi: Fatura Adresi');
  expect(call).not.toHaveBeenCalled();
  await document.leave();
});

test('a producer is paid what is left after his tax, whose usual rate is asked for before the save; a rate that was typed stays', async () => {
  demo.resetData();
  const cariData = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  const buy = async (fisno: string, typed?: string) => {
    const document = await open('FAT', '15', { cariData });
    const ask = jest.mocked(appServices.askUser);
    ask.mockClear();
    await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '10' }]);
    await document.session.changeHeader('fisno', fisno);
    if (typed) {
      document.form!.emit('tab:Stopaj');
      await document.form!.waitForRules();
      expect(Number(document.session.document!.stopajyuzde)).toBe(20);
      document.form!.setWhileTyping('stopajyuzde', typed);
      document.form!.leaveField('stopajyuzde');
      await document.form!.waitForRules();
    }
    await document.save();
    const asked = ask.mock.calls.map(([title, text]) => `${title} ${text}`);
    const { stopajyuzde, stopajtutari, toplam } = demo.findRow('scf_fatura', 'fisno', fisno);
    expect(Number(stopajtutari)).toBeCloseTo((toplam * stopajyuzde) / 100, 2);
    return { asked, rate: Number(stopajyuzde) };
  };
  const usual = await buy('A-1');
  expect(usual.rate).toBe(20);
  expect(usual.asked.filter(text => text.includes('stopaj oranı'))).toHaveLength(1);
  expect(usual.asked.find(text => text.startsWith('Kaydet'))).toMatch(/Stopaj: %20, \d/);
  const own = await buy('A-2', '4');
  expect(own.rate).toBe(4);
  expect(own.asked.filter(text => text.includes('stopaj oranı'))).toHaveLength(1);
});

test.each<[string, vat: string | undefined, rate: number]>([
  ['who charges no VAT is paid without his income tax', '0', 20],
  ['who has a firm, and charges VAT, is paid all of it', undefined, 0],
])('of private persons %s', async (_, vat, rate) => {
  demo.resetData();
  const cariData = demo.findRow('scf_carikart', 'carikayitturu', 'SHS');
  const bill = await open('FAT', '1', { cariData });
  await bill.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '10' }]);
  if (vat) await bill.session.changeLine(bill.session.state.lineIds[0]!, 'kdv', vat);
  await bill.session.changeHeader('fisno', 'HURDA');
  await bill.save();
  const texts = jest.mocked(appServices.askUser).mock.calls.map(([, text]) => text);
  expect(Number(demo.findRow('scf_fatura', 'fisno', 'HURDA').stopajyuzde)).toBe(rate);
  expect(texts.join('\n').includes('Stopaj: %20')).toBe(rate > 0);
});

test('whoever is quick reads which gift he hasn’t given; another twelve earn another one, once he says so', async () => {
  demo.resetData();
  const document = await open('FAT', '3');
  const { context, session } = document;
  const gift = 'Uygulanmayan promosyon: 12 defter alana 1 kalem';
  for (const gifts of [1, 2]) {
    await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '12' }]);
    expect(await recordConfirmationTexts(document)).toContain(gift);
    const [promotion] = (await fetchPromotions(context)) as [Promotion];
    const pencil = promotion.hediyestokdetails[0]!;
    // Only where there is nothing to choose its quantity needn't be typed.
    expect(defaultGiftQuantities(promotion)).toEqual({});
    expect(defaultGiftQuantities({ ...promotion, hediyestokdetails: [pencil] })).toEqual({
      [String(pencil._key)]: '1',
    });
    const give = (many: string) =>
      applyPromotion(context, promotion, { [String(promotion.hediyestokdetails[0]!._key)]: many });
    // The list that comes back would hide the bar.
    for (const [many, why] of [
      ['', 'Hediye miktarını yazın.'],
      ['9', 'En fazla 1 miktar girebilirsiniz!'],
    ] as const) {
      await give(many);
      expect(appServices.askUser).toHaveBeenLastCalledWith('Promosyon Uygula', why, ['Tamam'], 'Warning');
    }
    jest.mocked(appServices.askUser).mockClear();
    await give('1');
    expect(await recordConfirmationTexts(document)).not.toContain(gift);
    expect(session.lines.filter(line => Number(line.hediye))).toHaveLength(gifts);
    // Whether it is given once more.
    expect(appServices.askUser).toHaveBeenCalledTimes(gifts - 1);
  }
  await removePromotion(context, session.state.lineIds[0]!);
  expect(await recordConfirmationTexts(document)).toContain(gift);
  await document.leave();
});

test('the gift is named also where the total is known before it', async () => {
  demo.resetData();
  const document = await open('FAT', '3');
  await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '12' }]);
  const item = document.session.editFooter();
  await item.change('oran', '10');
  await item.commit();
  const read: string[] = [];
  jest.mocked(webservice.call).mockImplementation(async (method, args) => {
    if (method === 'tsifm_promosyon_listele') await new Promise(done => setTimeout(done, 50));
    read.push(method);
    return demo.callServer(method, args);
  });
  expect(await recordConfirmationTexts(document)).toContain(
    'Uygulanmayan promosyon: 12 defter alana 1 kalem',
  );
  expect(read).toEqual(['tsifm_getir', 'tsifm_promosyon_listele']);
  await document.leave();
});

test('"make it 300" holds for what comes in later, too: the question says what was taken off', async () => {
  demo.resetData();
  const document = await open('FAT', '2');
  const { session } = document;
  await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '10' }]);
  const item = session.editFooter();
  await item.change('turu', 'NE');
  await item.change('oran', '300');
  await item.commit();
  const taken = async () => {
    const fact = (await recordConfirmationTexts(document)).find(text => text.startsWith('İndirim'));
    expect(fact).toMatch(/^İndirim: G.Toplamı eşitle, /);
    return toBigOrZero(fact!.split(', ')[1]!.replace(',', '.')).toFixed(2);
  };
  const fixed = async () =>
    (await recordConfirmationTexts(document)).filter(text => text.startsWith('Toplam'));
  // 10 × 38,00 with 20 % VAT are 316,67 without it; 300,00 are 250,00.
  expect([await taken(), await fixed()]).toEqual(['66.67', []]);
  await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  const said = 'Toplam 300,00 olarak sabit: sonra eklenenler ücretsiz kalır [İndirimi Kaldır]';
  expect([await taken(), await fixed()]).toEqual(['98.33', [said]]);
  await document.session.changeHeader('fisno', 'SABIT');
  await document.save();
  const row = { ...demo.findRow('scf_fatura', 'fisno', 'SABIT') };
  const copied = async () => {
    const copy = await open('FAT', '2', {}, row, true);
    const facts = await recordConfirmationTexts(copy);
    await copy.leave();
    return facts;
  };
  expect(await copied()).toContain(said);
  expect((await copied()).join()).not.toContain('Fiyatlar');
  row.tarih = '2026-01-05';
  expect(await copied()).toContain('Fiyatlar 05.01.2026 tarihli belgeden kopyalandı');
});

/** Stores a document with some of the same goods, and returns it as its list shows it. */
async function store(sifType: string, sifTur: string, fisno: string, miktar: string, header: Row = {}) {
  const cariData = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  const document = await open(sifType, sifTur, { cariData });
  await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar }]);
  for (const [name, value] of Object.entries({ fisno, ...header }))
    await document.session.changeHeader(name, value);
  await document.save();
  return demo.findRow(document.setup.kind.table, 'fisno', fisno);
}
/** Returns the lines of the question, for what is made from these documents, that contain this text. */
async function linesWith(text: string, [type, turu]: [string, string], action: ActionKey, sources: Row[]) {
  const document = await open(type, turu);
  jest.spyOn(appServices, 'openScreen').mockResolvedValue(sources);
  await runDocumentAction(document, action);
  const lines = await recordConfirmationTexts(document);
  await document.leave();
  return lines.filter(line => line.includes(text));
}

test('an offer that has run out names its last day, whatever is made of it; one that still holds doesn’t', async () => {
  demo.resetData();
  const offers: Row[] = [];
  for (const sontarih of ['2026-01-05', '2099-01-05'])
    offers.push(await store('TEK', '1', sontarih, '10', { onay: 'KABUL', sontarih }));
  const says = (type: string, turu: string, offer: Row) =>
    linesWith('geçerliydi', [type, turu], 'tekliffisi', [offer]);
  const expired = ['Teklif 05.01.2026 tarihine kadar geçerliydi'];
  expect(await says('SIP', '2', offers[0]!)).toEqual(expired);
  expect(await says('FAT', '3', offers[0]!)).toEqual(expired);
  expect(await says('SIP', '2', offers[1]!)).toEqual([]);
});

test('an order from an offer names deliveries that should have been before it, and gives them the day that the user picks', async () => {
  demo.resetData();
  const offer = await open('TEK', '1', { cariData: demo.findRow('scf_carikart', 'carikartkodu', '120.003') });
  for (const [at, no] of ['2000042000011', '2000042000066', '2000042000028'].entries()) {
    await offer.enterCodes('multi_barcode', [{ no, miktar: '1' }]);
    const day = ['2025-12-18', '2099-01-10', ''][at];
    await offer.session.changeLine(offer.session.state.lineIds[at]!, 'teslimattarihi', day);
  }
  for (const [name, value] of Object.entries({ fisno: 'T-1', onay: 'KABUL' }))
    await offer.session.changeHeader(name, value);
  await offer.save();
  const row = demo.findRow('scf_teklif', 'fisno', 'T-1');
  const order = await open('SIP', '2');
  jest.spyOn(appServices, 'openScreen').mockResolvedValue([row]);
  await runDocumentAction(order, 'tekliffisi');
  const late = async () => (await order.confirmationLines()).filter(({ text }) => text.includes('geçmiş'));
  const [warning, another] = await late();
  expect([warning!.text, another]).toEqual(['Teslimat Tarihi geçmiş: 18.12.2025', undefined]);
  jest.mocked(pickDay).mockResolvedValue('2099-01-05');
  await warning!.alternative!.apply();
  const days = order.session.lines.map(({ teslimattarihi }) => teslimattarihi);
  expect([days, await late()]).toEqual([['2099-01-05', '2099-01-10', ''], []]);
  await order.leave();
});

test.each([
  ['came back from a customer', '3', '8'],
  ['went back to a supplier', '1', '6'],
])('a month’s invoice names the goods that %s and wait to be credited', async (_, turu, returned) => {
  demo.resetData();
  const note = await store('IRS', turu, 'A-1', '10');
  const says = () => linesWith('ade irsaliye', ['FAT', turu], 'irsaliye', [note]);
  expect(await says()).toEqual([]);
  const back = await store('IRS', returned, 'A-2', '2');
  const sum = Number(back.net).toFixed(2).replace('.', ',');
  expect(await says()).toEqual([`Faturalanmamış iade irsaliyesi: 1 (${sum} TL)`]);
  demo.addFault({ kind: 'silent', method: 'scf_irsaliye_listele' });
  expect(await says()).toEqual(['İade irsaliyeleri okunamadı, kontrol edin']);
  demo.fetchResult('scf_irsaliye_guncelle', { kart: { _key: back._key, iptal: 'X' } });
  expect(await says()).toEqual([]);
});

test('whoever bills a part of a dispatch note reads what is left over, also when he opens the invoice again', async () => {
  demo.resetData();
  const cariData = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  const note = await open('IRS', '3', { cariData });
  for (const [no, miktar] of [
    ['2000042000011', '10'],
    ['2000042000066', '3'],
  ])
    await note.enterCodes('multi_barcode', [{ no, miktar }]);
  const names = note.session.lines.map(lineName);
  await note.session.changeHeader('fisno', 'A-1');
  await note.save();
  const says = async (document: OpenDocument) =>
    (await recordConfirmationTexts(document)).filter(text => /^İrsaliye(de olup| kalem)/.test(text));
  const bill = async () => {
    const invoice = await open('FAT', '3');
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([demo.findRow('scf_irsaliye', 'fisno', 'A-1')]);
    await runDocumentAction(invoice, 'irsaliye');
    return invoice;
  };
  const invoice = await bill();
  expect(await says(invoice)).toEqual([]);
  await invoice.session.changeLine(invoice.session.state.lineIds[0]!, 'miktar', '6');
  expect(await says(invoice)).toEqual([`İrsaliyede olup faturalanmayan: 4 Adet ${names[0]}`]);
  demo.addFault({ kind: 'silent', method: 'scf_irsaliye_listele_ayrintili' });
  expect(await says(invoice)).toEqual(['İrsaliye kalemleri okunamadı, kontrol edin']);
  // Whoever may not list them can't check anything either.
  demo.addFault({ kind: 'refused', method: 'scf_irsaliye_listele_ayrintili' });
  expect(await says(invoice)).toEqual([]);
  await invoice.session.changeHeader('fisno', 'A-1');
  await invoice.save();

  // Servers that offer the rest again get an invoice with all of it.
  const rest = await bill();
  expect([rest.session.lines.map(({ miktar }) => Number(miktar)), await says(rest)]).toEqual([[4], []]);
  await rest.leave();

  const again = await open('FAT', '3', {}, demo.findRow('scf_fatura', 'fisno', 'A-1'));
  await again.session.changeLine(again.session.state.lineIds[1]!, 'miktar', '1');
  expect(await says(again)).toEqual([
    `İrsaliyede olup faturalanmayan: 4 Adet ${names[0]}, 2 Adet ${names[1]}`,
  ]);
  await again.leave();
});

test('whoever bills goods on consignment reads how much of them came back, until he bills no more than the rest', async () => {
  demo.resetData();
  const cariData = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  const card = demo.findRow('scf_stokkart', 'stokkartkodu', 'KRT-008');
  const [, box] = demo.fetchResult('scf_stokkart_getir', { key: card._key }).m_birimler;
  const store = async (turu: string, fisno: string, line: Row) => {
    const note = await open('IRS', turu, { cariData });
    await note.session.addLines([{ kalem_turu: 'MLZM', key: card._key, birim_key: box._key, ...line }]);
    await note.session.changeHeader('fisno', fisno);
    await note.save();
    return demo.findRow('scf_irsaliye', 'fisno', fisno);
  };
  const note = await store('5', 'A-1', { miktar: '3' });
  const bill = async () => {
    const invoice = await open('FAT', '3');
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([note]);
    await runDocumentAction(invoice, 'irsaliye');
    return invoice;
  };
  const says = async (invoice: OpenDocument) =>
    (await recordConfirmationTexts(invoice)).filter(text => /^(İrsaliyede|Konsinye)/.test(text));
  const early = await bill();
  expect(await says(early)).toEqual([]);
  await early.leave();
  const [given] = demo.fetchResult('scf_irsaliye_getir', { key: note._key }).m_kalemler;
  await store('11', 'A-2', { miktar: '1', _key_scf_irsaliye_kalemi_iade: given._key });
  const invoice = await bill();
  const [line] = invoice.session.lines;
  expect(Number(line!.miktar)).toBe(3);
  expect(await says(invoice)).toEqual([
    `Konsinyeden geri gelen: 1 ${lineUnits(line!).unitName} ${lineName(line!)}`,
  ]);
  await invoice.session.changeLine(invoice.session.state.lineIds[0]!, 'miktar', '2');
  expect(await says(invoice)).toEqual([]);
  await invoice.leave();
});

test.each([
  ['whoever sees amounts takes the discount off', 'IRS', '3', true],
  ['whoever sees none reads it as well', 'IRS', '3', false],
  ['a delivery slip says so, too', 'TSL', '2', true],
])(
  'a part of an order for which its discount is too large is a sale below zero: %s',
  async (_, type, turu, seesAmounts) => {
    demo.resetData();
    const cariData = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
    const order = await open('SIP', '2', { cariData });
    for (const no of ['2000042000011', '2000042000066'])
      await order.enterCodes('multi_barcode', [{ no, miktar: '10' }]);
    const item = order.session.editFooter();
    const [first, second] = order.session.lines.map(line => toBigOrZero(line.tutari));
    await item.change('turu', 'TD');
    await item.change('oran', (first!.gt(second!) ? second : first)!.plus(1).toFixed(2));
    await item.commit();
    await order.session.changeHeader('fisno', 'A-1');
    await order.save();

    const note = await open(type, turu);
    if (!seesAmounts)
      jest.spyOn(note.setup, 'hasRight').mockImplementation(right => !/^gen\.scf\.scf2(100|000)/.test(right));
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([demo.findRow('scf_siparis', 'fisno', 'A-1')]);
    await runDocumentAction(note, 'siparisfisi');
    const warnings = async () =>
      (await note.confirmationLines()).filter(({ text }) => text.includes('sıfırın altında'));
    expect(await warnings()).toEqual([]);
    const larger = first!.gt(second!) ? 0 : 1;
    await note.session.deleteLine(note.session.state.lineIds[larger]!);
    const [warned] = await warnings();
    expect([warned?.kind, warned?.alternative?.text]).toEqual([
      'warning',
      seesAmounts ? 'İndirimi Kaldır' : undefined,
    ]);
    await warned!.alternative?.apply();
    expect(await warnings()).toHaveLength(seesAmounts ? 0 : 1);
    await note.leave();
  },
);

const account = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
const [cash, onAccount] = ['NAKIT', 'AÇIK HESAP'].map(name =>
  demo.findRow('scf_odeme_plani', 'aciklama', name),
);
const drawer = demo.findRow('scf_kasakart', 'kasakartkodu', 'K01');
const UNBOOKED = /^Kasaya işlenmez/;
/** What is opened, what is done to it, the line that it is about, and whether the question has it. */
test.each<[string, turu: string, more: Row, changes: Row, RegExp, boolean]>([
  ['a sale over the counter reaches no cash box', '2', {}, {}, UNBOOKED, true],
  ['nor with a customer', '2', { cariData: account }, {}, UNBOOKED, true],
  ['unless it has a plan', '2', { cariData: account }, { _key_scf_odeme_plani: cash!._key }, UNBOOKED, false],
  ['or is opened from the box', '2', { cariData: account, isKasaFisi: true }, {}, UNBOOKED, false],
  [
    'nor does it where it is paid later',
    '2',
    { cariData: account },
    { _key_scf_odeme_plani: onAccount!._key },
    /^Kasaya işlenmez: AÇIK HESAP$/,
    true,
  ],
  [
    'also if it is opened from the box',
    '3',
    { cariData: account, isKasaFisi: true },
    { _key_scf_odeme_plani: onAccount!._key },
    UNBOOKED,
    true,
  ],
  [
    'whose drawer is named for cash only',
    '3',
    { cariData: account, isKasaFisi: true },
    { _key_scf_odeme_plani: onAccount!._key, _key_scf_kasa: drawer!._key },
    /^Nakit ödenirse kasa: Merkez Kasa$/,
    true,
  ],
  [
    'and for all of what is paid at once',
    '3',
    { cariData: account, isKasaFisi: true },
    { _key_scf_odeme_plani: cash!._key, _key_scf_kasa: drawer!._key },
    /^Kasa: Merkez Kasa$/,
    true,
  ],
  ['what isn’t sold there needn’t', '3', { cariData: account }, {}, UNBOOKED, false],
  ['an invoice of today needn’t say so', '3', {}, {}, /^Tarih/, false],
  ['one of another day does', '3', {}, { tarih: '2026-12-01' }, /^Tarih: 01.12.2026$/, true],
])('%s', async (_, turu, more, changes, line, isSaid) => {
  const document = await open('FAT', turu, more);
  for (const [name, value] of Object.entries({ _key_scf_odeme_plani: 0, ...changes }))
    await document.session.changeHeader(name, value);
  document.refreshHeader();
  const lines = await recordConfirmationTexts(document);
  expect([lines, lines.some(text => line.test(text))]).toEqual([lines, isSaid]);
  await document.leave();
});

test('before a card is charged its user reads which lots and serials are missing', async () => {
  const document = await open('FAT', '3', { isKasaFisi: true });
  const lacks = async () =>
    (await recordConfirmationTexts(document)).filter(text => text.includes('seri ya da lot'));
  const [lot, serial] = ['OZL-LOT', 'OZL-SERI'].map(code =>
    demo.findRow('scf_stokkart', 'stokkartkodu', code),
  );
  for (const { barkodu } of [lot, serial] as Row[])
    await document.enterCodes('multi_barcode', [{ no: barkodu, miktar: '1' }]);
  expect(await lacks()).toHaveLength(2);
  const { numarasi: no } = demo.findRow('scf_serilot', '_key_kalemturu', lot!._key);
  await document.session.scanCodes(
    'multi_serial',
    [{ no, turu: 'L', miktar: '1' }],
    document.session.state.lineIds[0],
  );
  expect(await lacks()).toEqual([`${serial!.aciklama}: seri ya da lot numarası eksik`]);
  await document.leave();
});

test('whoever cuts an order below what has left reads so: what he typed was to be sent yet', async () => {
  demo.resetData();
  const rice = [{ no: '2000042000011', miktar: '10' }];
  const order = await open('SIP', '2', { cariData: demo.findRow('scf_carikart', 'carikartkodu', '120.003') });
  await order.enterCodes('multi_barcode', rice);
  await order.session.changeHeader('fisno', 'A-1');
  await order.save();
  const stored = demo.findRow('scf_siparis', 'fisno', 'A-1');
  const note = await open('IRS', '3');
  jest.spyOn(appServices, 'openScreen').mockResolvedValue([stored]);
  await runDocumentAction(note, 'siparisfisi');
  await note.session.changeLine(note.session.state.lineIds[0]!, 'miktar', '6');
  await note.session.changeHeader('fisno', 'A-1');
  await note.save();

  const again = await open('SIP', '2', {}, demo.findRow('scf_siparis', 'fisno', 'A-1'));
  const says = async (many: string) => {
    await again.session.changeLine(again.session.state.lineIds[0]!, 'miktar', many);
    return (await recordConfirmationTexts(again)).filter(text => text.includes('sevk edilmiş'));
  };
  expect(await says('8')).toEqual([]);
  expect(await says('2')).toEqual([expect.stringMatching(/: siparişte 2 kalacak, 6 sevk edilmiş$/)]);
  await again.leave();
});

test('whoever adds to a request reads first that it was ordered', async () => {
  demo.resetData();
  const { _key } = demo.findRow('scf_talep', 'onaybilgi', 'Onaylandı');
  const read = async () => {
    const document = await open('TLP', '', {}, demo.findRow('scf_talep', '_key', _key));
    const asked = jest.mocked(appServices.askUser).mock.calls.map(([, text]) => text);
    await document.leave();
    return asked;
  };
  expect(await read()).toEqual([]);
  const order = await open('SIP', '1');
  jest.spyOn(appServices, 'openScreen').mockResolvedValue([demo.findRow('scf_talep', '_key', _key)]);
  await runDocumentAction(order, 'talepfisi');
  await order.session.changeHeader('fisno', 'A-1');
  await order.save();
  jest.mocked(appServices.askUser).mockClear();
  expect(await read()).toEqual([expect.stringContaining('talebin siparişi verilmiş')]);
});

test('a copied invoice earns its campaigns itself: they are offered, and nothing is left of those that its source was given', async () => {
  demo.resetData();
  const source = await open('FAT', '3');
  await source.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '12' }]);
  const [promotion] = (await fetchPromotions(source.context)) as [Promotion];
  const gift = promotion.hediyestokdetails[0]!;
  await applyPromotion(source.context, promotion, { [String(gift._key)]: '1' });
  await source.session.changeHeader('fisno', 'KAMPANYA');
  await source.save();
  const copy = await open('FAT', '3', {}, demo.findRow('scf_fatura', 'fisno', 'KAMPANYA'), true);
  expect(copy.session.lines.map(line => [Number(line.miktar), isYes(line.hediye)])).toEqual([[12, false]]);
  expect(await recordConfirmationTexts(copy)).toContain('Uygulanmayan promosyon: 12 defter alana 1 kalem');
  await copy.leave();
});

test('goods that come back on a route are offered from what their customer has bought', async () => {
  const cariData = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  const question = expect.stringContaining('İade ürünleri listeden');
  for (const sifTur of ['8', '3']) {
    const before = jest.spyOn(appServices, 'askUser').mock.calls.length;
    const document = await open('FAT', sifTur, { cariData });
    await document.form!.waitForRules();
    const all = jest
      .mocked(appServices.askUser)
      .mock.calls.slice(before)
      .map(([, text]) => text);
    if (sifTur === '8') expect(all).toEqual([question]);
    else expect(all).toEqual([]);
    await document.leave();
  }
});

test('a line that changes its currency shows both prices: dollars became as many lira', async () => {
  demo.resetData();
  const document = await open('FAT', '3');
  await document.enterCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  const [id] = document.session.state.lineIds;
  await document.session.changeLine(id!, 'birimfiyati', '401.5');
  const item = createLineEditor('line', document, id!, {});
  const title = () => item.form.observableField('scf_fatura_kalemi._key_sis_doviz').get().field.title;
  expect(title()).toBe('Döviz');
  item.form.setAsUser('_key_sis_doviz', demo.findRow('sis_doviz', 'adi', 'USD')._key);
  await item.form.waitForRules();
  expect(title()).toBe('Döviz: 401,50 TL → 401,50 USD');
  await document.leave();
});
