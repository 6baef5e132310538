import type { Row } from '@/framework/list/types';
import { cancelDocument, cancellations } from './cancelling';

const open = { _key: 9223365439785137001n, fisno: 'FT1', iptal: '-', muhasebelesme: '-' };

/** Answers in the order of the questions; the last may be a reason. */
async function run(how: keyof typeof cancellations, row: Row, answers: (string | undefined)[], reason = 'E') {
  const sent: unknown[] = [];
  const told: string[] = [];
  const next = async () => answers.shift();
  const c = {
    sendRowChange: async (_row: Row, _method: string, args: Row) => sent.push(args.kart) > 0,
    describeRow: () => '',
  };
  const io = {
    askUser: next,
    askForText: next,
    showMessage: (text: any) => told.push(text),
    userSettings: () => ({ parameter: () => reason }),
  };
  await cancelDocument(cancellations[how], { ...open, ...row }, c, io as never);
  return sent[0] ?? told[0] ?? 'nothing';
}
const cancelled = { _key: open._key, iptal: 'X' };

test.each<[string, keyof typeof cancellations, Row, (string | undefined)[], unknown]>([
  [
    'without its notes',
    'invoice',
    {},
    ['Evet', 'Hayır', 'Yanlış'],
    { ...cancelled, irsaliyeiptal: false, iptalnedeni: 'Yanlış' },
  ],
  ['the question about the notes is left', 'invoice', {}, ['Evet', undefined, 'Yanlış'], 'nothing'],
  ['the reason is left', 'dispatchNote', {}, ['Evet', undefined], 'nothing'],
  ['no reason is given', 'dispatchNote', {}, ['Evet', ''], { ...cancelled, iptalnedeni: null }],
  ['refused by the user', 'dispatchNote', {}, ['Hayır'], 'nothing'],
  ['cancelled before', 'dispatchNote', { iptal: 'X', __fatura: 'F' }, ['Evet'], 'scf02331'],
  ['invoiced', 'dispatchNote', { __fatura: 'F', muhasebelesme: 'M' }, ['Evet'], 'scf02333'],
])('%s', async (_, how, row, answers, expected) => {
  expect(await run(how, row, answers)).toEqual(expected);
});

test('most companies want no reason', async () => {
  expect(await run('dispatchNote', {}, ['Evet'], 'H')).toEqual(cancelled);
});
