import { documentKinds } from '@/core/documentKinds';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { createNewDocumentIn } from '../testing';
import { changePaymentPlan } from './headerChanges';

const demo = createDemoCompany();
const plans = demo.fetchResult('scf_odeme_plani_listele');
const goods = demo.findRow('scf_stokkart', 'stokkartkodu', 'KRT-001');
const [own] = demo.fetchResult('scf_stokkart_getir', { key: goods._key }).m_birimler;
/** Without VAT, wholesale. */
const listed = Number(own.fiyat2);
const sum = (price: number) => (price * 10 * 1.2).toFixed(2).replace('.', ',');

test.each<[string, price: number | undefined, answer: string, without: string[], number, asked: string[]]>([
  ['goods at their usual price need no question', undefined, 'never asked', [], listed, []],
  ['a bargained one stays', 30, 'Vazgeç', [], 30, [`${sum(30)} → ${sum(listed)} TL`]],
  ['unless somebody gives it up', 30, 'Tamam', [], listed, [`${sum(30)} → ${sum(listed)} TL`]],
  ['nobody is asked who may change none', 30, 'never asked', documentKinds.FAT.changePricesRights!, 30, []],
])('a payment plan is chosen after the goods: %s', async (_, price, answer, without, expected, asked) => {
  demo.resetData();
  const { context, session, asked: told } = await createNewDocumentIn(demo, 'FAT', '3', { answer, without });
  await session.changeHeader(
    '_key_scf_carikart',
    demo.findRow('scf_carikart', 'carikartkodu', '120.003')._key,
  );
  await session.addLines([{ kalem_turu: 'MLZM', key: goods._key, miktar: '10' }]);
  if (price) await session.changeLine(session.state.lineIds[0]!, 'birimfiyati', price);
  const plan = plans.find(({ fiyatno }: { fiyatno: number }) => fiyatno === 2);
  await changePaymentPlan(context, plan._key);
  expect(session.document!._key_scf_odeme_plani?._key).toBe(plan._key);
  expect(Number(session.lines[0]!.birimfiyati)).toBe(expected);
  expect(told.map(text => text.split('\n').at(-1))).toEqual(asked);
});
