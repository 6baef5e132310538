/*
 * Checks how form fields show a server's values while the user's own changes are still on their
 * way. Each test builds a form with a simulated server behind it, changes fields as a user would,
 * and then releases the answers one by one. A change passes from the form's rule through
 * `sendChange` into the change queue, and reaches the shared `stored` values only when its answer
 * is released. The form is then refreshed from `stored`, except in fields that are still pending.
 */
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { FormModel } from '@/framework/form/formModel';
import { field, page } from '@/framework/form/template';
import { createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { trackLookup } from '@/ui/lookup/lookup';
import { ChangeQueue } from './changeQueue';
import { ServerFields } from './serverFields';

/** A header whose server answers when the test says so. */
function header(widget = 'text') {
  const stored: Values = { tarih: '1', _key_sis_doviz: 1, dovizkuru: '40', not: '', cari: '' };
  const open: Record<string, () => void> = {};
  const sent: string[] = [];
  const order = new ChangeQueue(new ScanQueue(async () => true));
  // Has to exist before the form, which takes over its rules, so it gets the form through a
  // function that is called later.
  const live: ServerFields = new ServerFields(
    () => form,
    () => stored,
    order.enqueue,
  );
  const form: FormModel = new FormModel(
    {
      code: 'Belge',
      rules: [
        ...live.rules,
        {
          on: Object.keys(stored),
          run: (_f, _io, { field: name, value }) =>
            live.sendChange(name, async () => {
              // Noted when the queue lets the change start, not when the user makes it, so `sent`
              // shows the order of sending.
              sent.push(name);
              await new Promise<void>(go => (open[name] = go));
              stored[name] = value;
              // The server has the day's rate at hand.
              if (name === 'cari') stored._key_sis_doviz = 1;
              if (name === 'tarih' || name === '_key_sis_doviz') stored.dovizkuru = '41';
            }),
        },
      ],
    },
    {
      mode: 'Modify',
      record: stored,
      pages: [
        page(
          'Genel',
          Object.keys(stored).map(name => field(name, name, widget)),
        ),
      ],
    },
    createTestServices().userSettings(),
    () => createTestServices(),
  );
  const answers = async (name: string) => {
    // The change must have started, otherwise there is no answer to release. The wait afterwards
    // lets the form refresh and the queue start its next change.
    open[name]!();
    await new Promise(setImmediate);
    return { ...form.values };
  };
  return { form, answers, sent };
}

test('an answer shows what the server made of a change, and leaves alone what was typed since', async () => {
  const { form, answers } = header();
  form.setAsUser('tarih', '2');
  form.setWhileTyping('not', 'Acil');
  expect(await answers('tarih')).toMatchObject({ tarih: '2', dovizkuru: '41', not: 'Acil' });
  form.leaveField('not');
  form.setAsUser('tarih', '3');
  form.setAsUser('dovizkuru', '42');
  expect(await answers('not')).toMatchObject({ tarih: '3', dovizkuru: '42', not: 'Acil' });
  // The date's answer sets the stored rate to 41, but 42 is still pending and stays.
  expect(await answers('tarih')).toMatchObject({ tarih: '3', dovizkuru: '42', not: 'Acil' });
  expect(await answers('dovizkuru')).toMatchObject({ tarih: '3', dovizkuru: '42', not: 'Acil' });
});

test('an answer leaves alone a field whose code is looked up', async () => {
  const { form, answers } = header();
  form.setAsUser('tarih', '2');
  form.setPendingLookup('dovizkuru', { text: 'C7', over: undefined });
  expect(await answers('tarih')).toMatchObject({ tarih: '2', dovizkuru: '40' });
  expect(form.pendingLookup('dovizkuru')).toBeDefined();
});

test('nothing newer goes out before a change is through: sent again, or answered late, that one would replace it', async () => {
  const { form, answers, sent } = header();
  form.setAsUser('tarih', '2');
  form.setAsUser('not', 'Pazartesi');
  form.setAsUser('not', 'Salı');
  expect(sent).toEqual(['tarih']);
  expect(form.values).toMatchObject({ tarih: '2', dovizkuru: '40', not: 'Salı' });
  expect(await answers('tarih')).toMatchObject({ tarih: '2', dovizkuru: '41', not: 'Salı' });
  expect(sent).toEqual(['tarih', 'not']);
  // The first of two changes stores "Pazartesi". The field is still listed as pending once for the
  // second, so "Salı" stays on the screen.
  expect(await answers('not')).toMatchObject({ not: 'Salı' });
  expect(sent).toEqual(['tarih', 'not', 'not']);
});

test('the rate of another currency is gone at once, and one can be typed before the server’s comes', async () => {
  const { form, answers } = header();
  form.setAsUser('_key_sis_doviz', 2);
  expect(form.values.dovizkuru).toBeNull();
  form.setAsUser('dovizkuru', '42');
  // The server has stored rate 41 with the currency, but the typed 42 is still waiting for its own
  // answer.
  expect(await answers('_key_sis_doviz')).toMatchObject({ _key_sis_doviz: 2, dovizkuru: '42' });
  expect(await answers('dovizkuru')).toMatchObject({ dovizkuru: '42' });
  form.setAsUser('_key_sis_doviz', 3);
  expect(await answers('_key_sis_doviz')).toMatchObject({ _key_sis_doviz: 3, dovizkuru: '41' });
});

test.each([
  [
    'the account’s currency gives way to the one that was chosen since',
    'C7',
    ['cari', '_key_sis_doviz', 'not'],
  ],
  ['what waited for a code that is none goes out without it', undefined, ['_key_sis_doviz', 'not']],
])('a code is looked up slowly: %s', async (_, cari, order) => {
  // Text fields and others are queued with a different last argument, so both kinds are tried.
  for (const widget of ['text', 'combo']) {
    const { form, answers, sent } = header(widget);
    let found = () => {};
    const search = async () => {
      await new Promise<void>(go => (found = go));
      if (!cari) return;
      form.setWhileTyping('cari', cari);
      form.leaveField('cari');
    };
    form.setPendingLookup('cari', { text: 'C7', over: undefined });
    void trackLookup(search());
    form.setAsUser('_key_sis_doviz', 2);
    form.setAsUser('not', 'Acil');
    expect(sent).toEqual([]);
    found();
    await new Promise(setImmediate);
    // With a code found, the account goes first although it was filled in last. Its answer stores
    // currency 1, then the user's waiting change stores 2.
    for (const name of order) await answers(name);
    expect(sent).toEqual(order);
    expect(form.values).toMatchObject({ _key_sis_doviz: 2, not: 'Acil', ...(cari && { cari }) });
  }
});
