import { OpenForm } from './open';
import { atRate, rateOf, twoSides } from './rates';
import { field, page } from './template';
import { type Surroundings, testIo } from './testing';
import type { FormDef, Values } from './types';

const [LIRA, DOLLAR, EURO] = [1, 2, 3];

/** A new slip whose rates come when the test says so: `rate(41.2498)` answers the oldest question. */
async function slip(more: Partial<FormDef> = {}, around: Surroundings = {}) {
  const asked: ((rate?: string) => void)[] = [];
  const io = testIo({ replies: { fis_ekle: {} }, ...around });
  io.rate = () => new Promise(answer => asked.push(answer));
  const names = ['tutar', 'yerel', 'dovizkuru', 'borc', 'alacak', 'yerelborc', 'yerelalacak'];
  const def: FormDef = {
    code: 'Fis1',
    title: 'Fiş',
    template: [
      page('Genel', [
        field('fis._key_sis_doviz', 'Döviz', 'combo'),
        ...names.map(name => field(`fis.${name}`, name, 'numeric')),
      ]),
    ],
    api: { add: 'fis_ekle' },
    question: false,
    first: () => ({ _key_sis_doviz: LIRA, dovizkuru: '1' }),
    look: () => ({ dovizkuru: { must: true } }),
    ties: [atRate('tutar', 'yerel')],
    rules: [rateOf('_key_sis_doviz', 'dovizkuru')],
    ...more,
  };
  const open = new OpenForm(def, { mod: 'New' }, io, () => {});
  await open.load();
  const form = open.form!;
  const steps: Record<string, (value: any) => unknown> = {
    rate: async now => {
      asked.shift()!(now);
      await new Promise(setImmediate);
    },
    type: ([name, value]) => form.type(name, value),
    leave: name => form.leave(name),
  };
  return {
    open,
    io,
    form,
    async does(...actions: [string, any][]) {
      for (const [name, value] of actions) await (steps[name] ?? (() => form.choose(name, value)))(value);
    },
  };
}

const usd: [string, any] = ['_key_sis_doviz', DOLLAR];
const rate: [string, any] = ['rate', '41.2498'];
const own: [string, any] = ['tutar', '100'];
const lira: [string, any] = ['yerel', '6400'];

test.each<[string, [string, any][], Values]>([
  ['the amount, then the rate', [usd, own, rate], { tutar: '100', yerel: '4124.980' }],
  ['the amount before the currency', [own, usd, rate], { tutar: '100', yerel: '4124.980' }],
  ['lira while the rate is on its way', [usd, lira, rate], { tutar: '155.152', yerel: '6400' }],
  [
    'lira typed and not yet left',
    [usd, ['type', lira], rate, ['leave', 'yerel']],
    { tutar: '155.152', yerel: '6400' },
  ],
  ['both, lira last', [usd, own, lira, rate], { tutar: '155.152', yerel: '6400' }],
  ['both, lira first', [usd, lira, own, rate], { tutar: '100', yerel: '4124.980' }],
  [
    'a typed rate stays when the day’s comes late',
    [usd, own, ['dovizkuru', '40'], rate],
    { yerel: '4000.000', dovizkuru: '40' },
  ],
  ['another rate: lira stay', [usd, rate, lira, ['dovizkuru', '40']], { tutar: '160.000', yerel: '6400' }],
  [
    'another rate: the amount stays',
    [usd, rate, lira, own, ['dovizkuru', '40']],
    { tutar: '100', yerel: '4000.000' },
  ],
  [
    'another currency before the first rate is there',
    [usd, own, ['_key_sis_doviz', EURO], rate, ['rate', '50']],
    { dovizkuru: '50', yerel: '5000.000' },
  ],
  [
    'back to lira before the rate is there',
    [usd, own, ['_key_sis_doviz', LIRA], rate],
    { dovizkuru: '1', yerel: '100.000' },
  ],
  ['rounded once, to kuruş', [usd, rate, ['tutar', '2.5']], { yerel: '103.120' }],
])('%s', async (_, actions, expected) => {
  const { does, form } = await slip();
  await does(...actions);
  expect(form.v).toMatchObject(expected);
});

test('nothing is computed with the rate of another currency, and a save waits for the new one', async () => {
  const { does, form, open, io } = await slip();
  await does(usd, own, rate, ['_key_sis_doviz', EURO]);
  expect(form.v).toMatchObject({ tutar: '100', yerel: null, dovizkuru: null });
  const saved = open.save();
  await new Promise(setImmediate);
  expect(io.calls).toEqual([]);
  await does(['rate', undefined]);
  await saved;
  expect(open.problem.get()).toContain('dovizkuru');
  expect(io.calls).toEqual([]);
  await does(['dovizkuru', '50']);
  await open.save();
  expect(io.calls.at(-1)?.args.kart).toMatchObject({ tutar: '100', yerel: '5000.000', dovizkuru: '50' });
});

test('a late rate moves neither side of a voucher’s line', async () => {
  const { does, form } = await slip({ ties: [twoSides] });
  await does(usd, ['borc', '100'], ['yerelalacak', '6400'], rate);
  expect(form.v).toMatchObject({ borc: '0.00', yerelborc: '0.00', alacak: '155.152', yerelalacak: '6400' });
  await does(['yerelalacak', null]);
  expect(form.v).toMatchObject({ alacak: '0.00', yerelalacak: '0.00' });
});

test('what follows from a late answer, however many steps later, leaves typed values alone', async () => {
  let answer: (value: string) => void = () => {};
  const { does, form } = await slip({
    ties: [],
    rules: [
      { on: '_key_sis_doviz', run: () => new Promise(r => (answer = value => r({ set: { borc: value } }))) },
      { on: 'borc', by: 'form', run: (_, __, { value }) => ({ set: { alacak: value, tutar: value } }) },
      { on: 'alacak', by: 'form', run: () => ({ set: { yerel: '1', dovizkuru: '1' }, whole: true }) },
    ],
  });
  await does(usd, ['tutar', '7'], ['yerel', '8']);
  answer('3');
  await form.settle();
  expect(form.v).toMatchObject({ borc: '3', alacak: '3', tutar: '7', yerel: '8' });
  expect(form.typed('tutar', 'yerel', 'borc')).toBe('yerel');
});
