/*
 * Checks which exchange rate and currency a document and its lines end up with after a transfer, a
 * new date, another currency or another customer. The tests up to the dispatched order run against
 * a demo company, whose server works out rates and totals. The later ones give the context canned
 * replies to `tsifm_degistir` and read two logs: `sent` for the requests and `told` for what the
 * user saw. The first request logged is the change under test, so what follows it are the
 * corrections sent to bring back a currency or rate.
 */
import type { Row } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { createNewDocumentIn, createTestContext } from '../testing';
import { currentRates, updateRatesToDate } from './exchangeRates';
import { changeHeaderField } from './headerChanges';
import { selectAndTransfer } from './transfers';

/**
 * The tests share this company, so those that write documents start with `resetData`. The two rows
 * below are looked up only once, so their keys have to stay the same after a reset.
 */
const demo = createDemoCompany();
const goods = demo.findRow('scf_stokkart', 'takip', '-');
const EUR = demo.findRow('sis_doviz', 'adi', 'EUR')._key;

/** Without an `answer` its user may not change rates. */
const writing = (sifType: string, answer = '', chosen: Row[] = []) =>
  createNewDocumentIn(demo, sifType, sifType === 'SIP' ? '2' : '3', {
    answer,
    open: async () => chosen,
    without: answer ? [] : ['gen.sis.sis1250.06'],
  });

/** Ten pieces at 100 euros, at a rate that was agreed; answers the document as its list shows it. */
async function agreed(type: 'SIP' | 'IRS', dovizkuru: string, tarih?: string): Promise<Row> {
  const { session } = await writing(type);
  const _key_scf_carikart = demo.findRow('scf_carikart', 'carikartkodu', '120.003')._key;
  // The order counts, as the fields are sent one by one: a change of currency makes the server set
  // the day's rate, so the agreed `dovizkuru` has to come last.
  const header = { _key_scf_carikart, ...(tarih && { tarih }), _key_sis_doviz: EUR, dovizkuru };
  for (const [name, value] of Object.entries(header)) await session.changeHeader(name, value);
  const line = { miktar: '10', birimfiyati: '100', kdvdurumu: 'H', kdv: '20', _key_sis_doviz: EUR };
  await session.addLines([{ kalem_turu: 'MLZM', key: goods._key, ...line }]);
  const saved: any = await session.save({});
  return demo.findRow(type === 'SIP' ? 'scf_siparis' : 'scf_irsaliye', '_key', saved.reply.key);
}

test.each<[string, 'SIP' | 'IRS', rates: string, answer: string, expected: string]>([
  ['a note', 'IRS', '47', '', '47'],
  ['two notes with a rate each', 'IRS', '48 49', '', '48 49'],
  ['an order of before, at its rate', 'SIP', '47', 'Vazgeç', '47'],
  ['an order of before, at the day’s', 'SIP', '47', 'Tamam', ''],
  ['an order of before, by somebody who may not change rates', 'SIP', '47', '', '47'],
])('an invoice that is being written takes over %s', async (_, type, rates, answer, expected) => {
  demo.resetData();
  const sources: Row[] = [];
  // "48 49" gives two documents. Orders get a fixed date that has to lie before the invoice's,
  // because `restoreAgreedRates` asks only about rates agreed on an earlier day.
  for (const rate of rates.split(' '))
    sources.push(await agreed(type, rate, type === 'SIP' ? '2026-12-01' : undefined));
  const { context, session, asked } = await writing('FAT', answer, sources);
  await selectAndTransfer(context, type === 'IRS' ? 'irsaliye' : 'siparisfisi');
  await session.rereadRecord();
  const today = demo.fetchResult('sis_doviz_kuru_getir', { _key_sis_doviz: EUR })[0].kur1;
  // An empty `expected` stands for the day's `kur1`; "48 49" becomes one rate for each line, in
  // order.
  const right: number[] = String(expected || today)
    .split(' ')
    .map(Number);
  expect(session.lines.map(({ dovizkuru }) => Number(dovizkuru))).toEqual(right);
  // 1 000 and 20 % VAT of each, in euros and in lira.
  const { net, dovizkuru } = session.document!;
  // With 48 and 49 that is 57,600 + 58,800 = 116,400 lira for 2,400 euros, so the document itself
  // needs the weighted average, 48.5.
  const lira = right.reduce((sum, rate) => sum + 1200 * rate, 0);
  expect(
    [toBigOrZero(net), toBigOrZero(net).times(toBigOrZero(dovizkuru))].map(sum => sum.toFixed(2)),
  ).toEqual([(1200 * right.length).toFixed(2), lira.toFixed(2)]);
  // The question stands on a line between title and rates, so the dot must match line breaks too.
  // Document and line both go from 47 to the same rate, but equal descriptions are shown once.
  expect(asked).toEqual(answer ? [expect.stringMatching(/^Döviz Kuru .*\nEUR: 47 → [\d,]+$/s)] : []);
});

test.each([
  ['the same day', ''],
  ['another day', '2026-02-03'],
])('a price list in euros counts at the bank’s selling rate, and still does on %s', async (_, other) => {
  demo.resetData();
  const rateOn = (tarih: unknown): string =>
    demo.fetchResult('sis_doviz_kuru_getir', { _key_sis_doviz: EUR, tarih })[0].kur2;
  const { context, session } = await writing('FAT', 'Tamam');
  await session.addLines([{ kalem_turu: 'MLZM', key: goods._key, miktar: '1' }]);
  const [[id] = []] = session.linesById();
  await session.changeLine(id!, '_key_sis_doviz', EUR);
  await session.changeLine(id!, 'dovizkuru', rateOn(session.document!.tarih));
  // Has to be read before the date changes: `updateRatesToDate` compares this day with the new one
  // and does nothing if they are equal.
  const before = currentRates(context);
  if (other) await session.changeHeader('tarih', other);
  // The line's rate is recognised as the old day's `kur2`, so it is replaced by the new day's
  // `kur2`. This user may change rates, so it is `mayAskUser` that prevents a question.
  await updateRatesToDate(context, before, { mayAskUser: false });
  // Allows a difference below 0.00005, since the new rate is rounded to the company's decimal
  // places.
  expect(Number(session.findLine(id!)!.dovizkuru)).toBeCloseTo(Number(rateOn(session.document!.tarih)), 4);
});

test('an order is shipped by somebody who may not change rates: whoever bills it is asked', async () => {
  demo.resetData();
  const note = await writing('IRS', '', [await agreed('SIP', '47', '2026-12-01')]);
  await selectAndTransfer(note.context, 'siparisfisi');
  const { reply }: any = await note.session.save({});
  const invoice = await writing('FAT', 'Vazgeç', [demo.findRow('scf_irsaliye', '_key', reply.key)]);
  await selectAndTransfer(invoice.context, 'irsaliye');
  // The invoice asks although the note isn't dated back: the day that counts is that of the order,
  // which the line still refers to.
  expect([note, invoice].map(({ asked }) => asked.length)).toEqual([0, 1]);
  expect(Number(invoice.session.lines[0]!.dovizkuru)).toBe(47);
});

const [LIRA, DOLLAR] = [{ _key: 1 }, { _key: 2 }];
/**
 * Its rate differs from the document's 39.5, so bringing back the dollars would mean bringing back
 * two rates.
 */
const old = { _key_kalemturu: { _key: 5 }, _key_sis_doviz: DOLLAR, dovizkuru: '30' };

test('who has left while another customer was on his way isn’t asked about that one’s currency', async () => {
  const lira = { result: { _key_sis_doviz: LIRA, dovizkuru: '1' } };
  const { context, sent, told } = await createTestContext(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    { _key_sis_doviz: DOLLAR, dovizkuru: '39.5', m_kalemler: [old] },
    { answers: { tsifm_degistir: lira } },
  );
  // The session holds only until the first request is sent, so it is gone when `askWhichCurrency`
  // checks it before its question.
  context.ensureSession = async () => !sent.length;
  await changeHeaderField(context, '_key_scf_carikart', { _key: 8 });
  expect(told).toEqual([]);
});

test('where the company takes no dollars from a customer his invoice in lira doesn’t get the dollar’s rate', async () => {
  const lira = { result: { _key_sis_doviz: LIRA, dovizkuru: '1' } };
  const { context, sent } = await createTestContext(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    { _key_sis_doviz: DOLLAR, dovizkuru: '39.5', m_kalemler: [old] },
    {
      answers: {
        tsifm_degistir: ({ veri_key }) =>
          veri_key === '_key_sis_doviz' ? { code: 202, errors: ['?'] } : lira,
      },
      says: { 'Döviz Değişikliği!': 'Kalsın' },
    },
  );
  await changeHeaderField(context, '_key_scf_carikart', { _key: 8 });
  // After the refused currency neither 39.5 nor 30 may follow, as they would be applied to an
  // invoice in lira.
  expect(sent.map(([, { veri_key }]) => veri_key)).toEqual(['_key_scf_carikart', '_key_sis_doviz']);
});

// Currency and rate of the document, rate of its line; the server answers with dollars at the day's 41.
test.each([
  ['lira lines become dollars at the dollar’s rate', '_key_sis_doviz', LIRA, '1', '1', []],
  ['a dollar line brings its rate to what was in lira', '_key_sis_doviz', LIRA, '1', '39.5', ['39.5']],
  [
    'dollars stay at their rate when the customer is corrected',
    '_key_scf_carikart',
    DOLLAR,
    '39.5',
    '1',
    ['39.5'],
  ],
])('another currency or customer: %s', async (_, field, _key_sis_doviz, dovizkuru, rate, rates) => {
  const line = { _key_kalemturu: { _key: 5 } };
  const dollars = { _key_sis_doviz: DOLLAR, dovizkuru: '41', m_kalemler: [{ ...line, dovizkuru: '41' }] };
  const { context, sent, told } = await createTestContext(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    { _key_sis_doviz, dovizkuru, m_kalemler: [{ ...line, dovizkuru: rate }] },
    { answers: { tsifm_degistir: { result: dollars } }, says: { 'Döviz Kuru Değişikliği!': 'Vazgeç' } },
  );
  await changeHeaderField(context, field, { _key: 2 });
  // In the second case the document's own 1 is passed over and the line's 39.5 differs from the
  // new 41, so 39.5 is sent for the document after the user declines the day's rate.
  expect(sent.slice(1).map(([, { deger }]) => deger)).toEqual(rates);
  expect(told).toHaveLength(rates.length);
});

// Columns are the answer, the field changed beforehand, and the values sent after the customer. An
// empty answer means leaving the question, which keeps the dollars just as "Kalsın" does.
test.each([
  ['Kalsın', '', [2]],
  ['', '', [2]],
  ['Değişsin', '', []],
  ['Kalsın', '_key_sis_doviz', [2]],
  // Who has picked a wrong customer hasn't agreed on his currency.
  ['never asked', '_key_scf_carikart', []],
])(
  'what was sold in dollars is paid in a corrected customer’s lira only if the user says so: "%s" %s',
  async (answer, before, changes) => {
    // Without a line there would be no question. Its rate is 1 before and after, so only the
    // currency is sent back.
    const line = { _key_kalemturu: { _key: 5 }, _key_sis_doviz: LIRA, dovizkuru: '1' };
    const dollars = { _key_sis_doviz: DOLLAR, dovizkuru: '39.5' };
    const lira = { _key_sis_doviz: LIRA, dovizkuru: '1' };
    const { context, sent, told } = await createTestContext(
      { parameters: { sifType: 'FAT', sifTur: '3' } },
      { ...dollars, m_kalemler: [line] },
      {
        answers: { tsifm_degistir: ({ deger }) => ({ result: deger === 8 ? lira : dollars }) },
        says: { 'Döviz Değişikliği!': answer },
      },
    );
    if (before) await changeHeaderField(context, before, { _key: 2 });
    // Empties the log in place, so that the earlier change isn't counted. `told` is kept, so the
    // earlier change must not have asked anything either.
    sent.length = 0;
    await changeHeaderField(context, '_key_scf_carikart', { _key: 8 });
    expect(sent.slice(1).map(([, { deger }]) => deger)).toEqual(changes);
    expect(context.session.document).toMatchObject(changes.length ? dollars : lira);
    expect(told).toHaveLength(answer === 'never asked' ? 0 : 1);
  },
);

test('the user is told if the document can’t have the rate that was agreed', async () => {
  const { context, told } = await createTestContext(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    { _key_sis_doviz: DOLLAR, dovizkuru: '39.5', m_kalemler: [old] },
    {
      answers: {
        // The dollars are accepted but come back at 41, so 39.5 has to be sent again, and only
        // that request is refused.
        tsifm_degistir: ({ veri_key }) =>
          veri_key === 'dovizkuru'
            ? { code: 202, errors: ['Kur değiştirilemez.'] }
            : {
                result:
                  veri_key === '_key_sis_doviz'
                    ? { _key_sis_doviz: DOLLAR, dovizkuru: '41' }
                    : { _key_sis_doviz: LIRA, dovizkuru: '1' },
              },
      },
      says: { 'Döviz Değişikliği!': 'Kalsın' },
    },
  );
  await changeHeaderField(context, '_key_scf_carikart', { _key: 8 });
  // The question about the currency is in `told` as well, so the refusal can't be expected to
  // stand alone.
  expect(told).toContain('Kur değiştirilemez.');
});
