/*
 * Checks what a change of payment plan does to the prices of goods in invoices and orders, and
 * which question it puts to the user. The tests run against a demo company, enter goods, a
 * customer or a plan in varying order, and then compare unit prices or formatted totals with
 * figures computed from the goods' own price fields. Answers to questions are fixed beforehand,
 * and the questions asked are collected so that their text can be checked too.
 */
import { documentKinds } from '@/core/documentKinds';
import { grantRights } from '@/core/testing';
import { createNewDocumentIn } from '../testing';
import { changeHeaderField, changePaymentPlan } from './headerChanges';
import { demoCompany as demo, openInCompany, storedOrder } from './testing';

/**
 * Read once when the module loads, yet used after the demo data is reset, so the tests rely on
 * keys and prices that a reset leaves as they were.
 */
const plans = demo.fetchResult('scf_odeme_plani_listele');
/** The payment plan that has wholesale prices. */
const wholesale = plans.find(({ fiyatno }: { fiyatno: number }) => fiyatno === 2);
const goods = demo.findRow('scf_stokkart', 'stokkartkodu', 'KRT-001');
const [own] = demo.fetchResult('scf_stokkart_getir', { key: goods._key }).m_birimler;
/** Without VAT, wholesale. */
const listed = Number(own.fiyat2);
/**
 * Totals are compared as text with a decimal comma, so 360 becomes 360,00 and rounding to two
 * places happens before the comparison.
 */
const formatSum = (sum: number) => sum.toFixed(2).replace('.', ',');
/**
 * Ten pieces with VAT on top: a price of 30 gives 30 * 10 * 1.2, that is 360,00. The quantity must
 * match the miktar of the lines added below.
 */
const sum = (price: number) => formatSum(price * 10 * 1.2);

test.each<[string, price: number | undefined, answer: string, expected: number, asked: string[]]>([
  ['goods at their usual price need no question', undefined, 'never asked', listed, []],
  ['a bargained one stays', 30, 'Vazgeç', 30, [`${sum(30)} → ${sum(listed)} TL`]],
  ['unless somebody gives it up', 30, 'Tamam', listed, [`${sum(30)} → ${sum(listed)} TL`]],
])('a payment plan is chosen after the goods: %s', async (_, price, answer, expected, asked) => {
  demo.resetData();
  const { context, session, asked: told } = await createNewDocumentIn(demo, 'FAT', '3', { answer });
  await session.changeHeader(
    '_key_scf_carikart',
    demo.findRow('scf_carikart', 'carikartkodu', '120.003')._key,
  );
  await session.addLines([{ kalem_turu: 'MLZM', key: goods._key, miktar: '10' }]);
  // Without a price in the row, the line keeps the one it got with the goods, which must not lead
  // to a question.
  if (price) await session.changeLine(session.state.lineIds[0]!, 'birimfiyati', price);
  await changePaymentPlan(context, wholesale._key);
  // The plan reaches the header whatever the answer is; declining only keeps the price of the
  // line.
  expect(session.document!._key_scf_odeme_plani?._key).toBe(wholesale._key);
  expect(Number(session.lines[0]!.birimfiyati)).toBe(expected);
  // Only the last line of a question holds the two totals, so the wording above it can change
  // freely.
  expect(told.map(text => text.split('\n').at(-1))).toEqual(asked);
});

const withoutRight = documentKinds.SIP.changePricesRights!;
/** The retail price is with VAT. */
const [retail, withPlan] = [formatSum(own.fiyat1 * 10), sum(listed)];
/** The payment plans on the customers' cards. All others have none. */
const PLANS_OF_CUSTOMERS = { '120.003': '05', '120.004': '03' };
/** What is entered into an order one after the other, and what 10 pieces cost then. */
const ORDERS: [steps: string, total: string][] = [
  ['plan 05, goods', withPlan],
  ['goods, plan 05', withPlan],
  ['goods, customer 120.003', withPlan],
  ['plan 05, goods, plan 03', retail],
  ['plan 05, goods, no plan', retail],
  ['plan 05, goods, customer 120.004', retail],
  ['customer 120.003, goods, customer 120.013', retail],
];
// Each sequence runs twice, with and without the right to change prices, and has to end at the
// same total.
test.each(
  ORDERS.flatMap(([steps, total]) => [
    ['who may change prices and agrees', steps, total, []] as const,
    ['who may change none', steps, total, withoutRight] as const,
  ]),
)(
  'an order costs the same whatever was entered first, for somebody %s: %s',
  async (_, steps, total, without) => {
    demo.resetData();
    const customerKey = (code: string) => demo.findRow('scf_carikart', 'carikartkodu', code)._key;
    const planKey = (code: string) => demo.findRow('scf_odeme_plani', 'kodu', code)._key;
    // The cards get their plans after the reset, which would otherwise undo them, and before a
    // customer is chosen.
    for (const [code, plan] of Object.entries(PLANS_OF_CUSTOMERS)) {
      const kart = { _key: customerKey(code), _key_scf_odeme_plani: planKey(plan) };
      demo.callAsColleague('scf_carikart_guncelle', { kart });
    }
    const options = { answer: 'Tamam', without: [...without] };
    const { context, session, asked } = await createNewDocumentIn(demo, 'SIP', '2', options);
    for (const step of steps.split(', ')) {
      // For "no plan" this gives "no" as what, so the last branch below passes undefined and
      // clears the plan.
      const [what, code] = step.split(' ') as [string, string];
      if (what === 'goods') await session.addLines([{ kalem_turu: 'MLZM', key: goods._key, miktar: '10' }]);
      else if (what === 'customer') await changeHeaderField(context, '_key_scf_carikart', customerKey(code));
      else await changePaymentPlan(context, what === 'plan' ? planKey(code) : undefined);
    }
    expect(formatSum(Number(session.document!.net))).toBe(total);
    // Takes what follows the arrow, the new total. Questions without an arrow drop out.
    const told = asked.flatMap(text => text.split(' → ')[1] ?? []);
    // If the goods come last, the plan is there before any line has a price to change. In "plan
    // 05, goods, plan 03" only the second plan finds a line, so one total is expected.
    expect(told).toEqual(steps.endsWith('goods') || without.length ? [] : [`${total} TL`]);
  },
);

test('who may change no prices reads the old and the new total, also of a plan that comes with its customer', async () => {
  grantRights(right => !withoutRight.includes(right));
  demo.resetData();
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } });
  const customer = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  demo.callAsColleague('scf_carikart_guncelle', {
    kart: { _key: customer._key, _key_scf_odeme_plani: wholesale._key },
  });
  await document.session.addLines([{ kalem_turu: 'MLZM', key: goods._key, miktar: '10' }]);
  // Goes through the form as a user would. The question can be read only once the rules have run,
  // and its text is the second argument of the latest call.
  const choose = async (field: string, value: unknown) => {
    document.form!.setAsUser(field, value);
    await document.form!.waitForRules();
    return ask.mock.calls.at(-1)?.[1];
  };
  expect(await choose('_key_scf_carikart', customer)).toContain(`\n${retail} → ${withPlan} TL`);
  expect(await choose('_key_scf_odeme_plani', null)).toContain(`\n${withPlan} → ${retail} TL`);
  // One question for each choice, which also proves that the second text read above is not left
  // over from the first.
  expect(ask).toHaveBeenCalledTimes(2);
  await document.leave();
});

test('a payment plan can be chosen in a new order that the server has sent without a list of lines', async () => {
  demo.resetData();
  // Passes calls on to the demo company, but removes the list of lines from the reply for key 0,
  // so that the property is absent rather than empty.
  const callServer: typeof demo.callServer = (method, args) => {
    const outcome = demo.callServer(method, args);
    if (args?.key === '0' && 'reply' in outcome) delete outcome.reply?.result.m_kalemler;
    return outcome;
  };
  const { context, session } = await createNewDocumentIn({ callServer }, 'SIP', '2', {
    without: withoutRight,
  });
  await session.addLines([{ kalem_turu: 'MLZM', key: goods._key, miktar: '10' }]);
  await changePaymentPlan(context, wholesale._key);
  expect(formatSum(Number(session.document!.net))).toBe(withPlan);
});

test('a line keeps the payment plan that was chosen for it, with its price, if its user wants that', async () => {
  demo.resetData();
  const options = { answer: 'Vazgeç', without: withoutRight };
  const { context, session, asked } = await createNewDocumentIn(demo, 'SIP', '2', options);
  await session.addLines([{ kalem_turu: 'MLZM', key: goods._key, miktar: '10' }]);
  const { _key: cash } = demo.findRow('scf_odeme_plani', 'kodu', '03');
  // The line gets its own plan before the header changes, so the two differ when the question
  // comes.
  await session.changeLine(session.state.lineIds[0]!, '_key_scf_odeme_plani', cash);
  await changePaymentPlan(context, wholesale._key);
  expect(asked).toHaveLength(1);
  expect(session.document!._key_scf_odeme_plani?._key).toBe(wholesale._key);
  expect(session.lines[0]!._key_scf_odeme_plani?._key).toBe(cash);
  // The header now has the wholesale plan, but the total still follows the plan of the line.
  expect(formatSum(Number(session.document!.net))).toBe(retail);
});

test.each([
  ['what a colleague has agreed on stays if the user wants it to', '30', 'Vazgeç', 30],
  ['the usual price becomes that of the plan', undefined, 'Vazgeç', listed],
])('in a stored order, for somebody who may change no prices: %s', async (_, price, answer, expected) => {
  const { data, props, colleague } = storedOrder();
  const card = { veri_key: '_key_kalemturu', deger: goods._key };
  // The price is entered after the goods, and only if the row has one.
  const changes = [card, ...(price ? [{ veri_key: 'birimfiyati', deger: price }] : [])];
  colleague(changes.map(change => ['tsifm_kalem_degistir', { kalem_index: 0, ...change }]));
  const { context, session } = await createNewDocumentIn(demo, 'SIP', '2', { answer, without: withoutRight });
  // Replaces the new document in this session with the stored order, so that the answer and the
  // missing rights set above apply to it.
  await session.open({ key: data._key, ...props.parameters });
  await changePaymentPlan(context, wholesale._key);
  // The second row would decline too, yet its price changes, as nobody had bargained for it.
  expect(Number(session.lines[0]!.birimfiyati)).toBe(expected);
});
