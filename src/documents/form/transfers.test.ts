/*
 * Checks transfers and promotions against a scripted server whose answers depend on how often it
 * has been called. The scripted calls change variables that the document functions read, so a
 * later fetch shows what an earlier call did. An 'unknown' outcome plays a lost answer, after
 * which the code has to find out whether its work was done. The remaining tests check which orders
 * the lists refuse, and compare the tables of document kinds without a server.
 */
import { documentKinds, findSubKind } from '@/core/documentKinds';
import type { DocumentContext } from '../documentContext';
import { applyPromotion, removePromotion } from '../lines/promotions';
import { OrderLineList } from '../lists/lineLists';
import { OrderList } from '../lists/orderList';
import { createTestContext } from '../testing';
import { selectAndTransfer, sendTransfer } from './transfers';

async function takeOrder(context: DocumentContext) {
  await sendTransfer(context, ['9'], 'siparisfisi');
  // Whose document it is shows at once.
  expect(context.session.document!._key_scf_carikart?._key).toBe(7);
}
const applyOne = (context: DocumentContext) => applyPromotion(context, { _key: 5, hediyeturu: 3 }, {});

test.each([
  ['an order', 'done', 1, takeOrder, 'tsifm_fis_aktar'],
  ['an order', 'not done', 2, takeOrder, 'tsifm_fis_aktar'],
  ['a promotion', 'done', 1, applyOne, 'tsifm_promosyon_uygula'],
  ['a promotion', 'not done', 2, applyOne, 'tsifm_promosyon_uygula'],
])('%s taken over without an answer comes in once: %s', async (_, work, calls, take, method) => {
  // Keys this large must be bigints: as plain numbers, ones that end in 0001 and 0005 could round
  // to the same value.
  const line = { _key: 0, _key_scf_siparis_kalemi: { _key: 9223365439785130005n }, miktar: '2' };
  let isIn = false;
  const document = () => ({
    result: {
      _key: 9223365439785130001n,
      _key_scf_carikart: { _key: isIn ? 7 : 0 },
      m_kalemler: isIn ? [line] : [],
    },
  });
  const tries: unknown[] = [];
  const { context } = await createTestContext(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    {},
    {
      answers: {
        tsifm_getir: document,
        [method](args) {
          // This has to come before the push. In the 'not done' case the first call finds no tries
          // and leaves the document empty; the second finds one and adds the line, hence 2 calls.
          isIn = work === 'done' || tries.length > 0;
          tries.push(args);
          return tries.length === 1 ? 'unknown' : document();
        },
      },
    },
  );
  await take(context);
  expect(tries).toHaveLength(calls);
  expect(context.session.lines).toHaveLength(1);
});

test('a promotion goes off a document, also when the first call didn’t arrive', async () => {
  let tries = 0;
  // The promotion stays on the line until the second removal call: tries 0 and 1 give key 5, 2
  // gives 0.
  const document = () => ({
    _key: 1,
    m_kalemler: [{ _key: 1, miktar: '2', _key_scf_promosyon: { _key: tries < 2 ? 5 : 0 } }],
  });
  const opened = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } };
  const { context } = await createTestContext(opened, document(), {
    answers: {
      tsifm_getir: () => ({ result: document() }),
      tsifm_promosyon_kaldir: () => (++tries === 1 ? 'unknown' : { result: document() }),
    },
  });
  await removePromotion(context, context.session.state.lineIds[0]!);
  expect(context.session.lines[0]!._key_scf_promosyon._key).toBe(0);
});

test.each([
  ['is refused to an invoice, or they would leave twice', 'FAT', 'scf03647'],
  ['gives its rest to a further slip', 'TSL', undefined],
])('an order that has delivery slips %s', async (_, sifType, reason) => {
  const order = { _key: 5, bagliteslimatfisleri: 'TS000001' };
  const refused: unknown[] = [];
  // Plays the list screen: it records the reason for this order and returns undefined, so nothing
  // is selected. An undefined reason is recorded too, which proves that the list was opened.
  const chosenIn =
    ({ def }: typeof OrderList) =>
    (props: unknown) =>
      void refused.push(def.pick!.refusalReason!(order, { screenParams: { props } } as never));
  const opens = { Scf2200: chosenIn(OrderList), Scf2270: chosenIn(OrderLineList) };
  const { context } = await createTestContext({ parameters: { sifType, sifTur: '2' } }, {}, { opens });
  await selectAndTransfer(context, 'siparisfisi');
  await selectAndTransfer(context, 'siparishareketi');
  expect(refused).toEqual([reason, reason]);
});

test('goods that came back aren’t billed with those that were delivered', () => {
  const billed = documentKinds.FAT.subKinds.flatMap(({ name, group, billedDispatchNotes = [] }) =>
    billedDispatchNotes.map(turu => [name, group, findSubKind('IRS', turu)!.group]),
  );
  // Comparing the mismatches with [] makes a failure name the kinds concerned.
  expect(billed.filter(([, group, its]) => its !== group)).toEqual([]);
});
