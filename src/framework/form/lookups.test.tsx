import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { navigation } from '@/core/navigation';
import { registerScreens } from '@/core/screenRegistry';
import { type CallOutcome, webservice } from '@/core/webservice';
import { finishLookups } from '@/ui/lookup/lookup';
import { Fields } from './Fields';
import { createFormDraft, restoreFormDraft } from './formDraft';
import { OpenForm } from './openForm';
import { clearWhenChanged } from './optionEntries';
import { field, page } from './template';
import { createTestServices } from './testing';
import type { FormDefinition, FormPatch, Values } from './types';

const eight = { _key: 8, carikartkodu: 'C8' };
/** The customer of before, which the server is asked for. */
let lastOne = (_: FormPatch) => {};
const target = { targetscreenid: 'scf1100', targetresultkey: 'carikartkodu' };
const def: FormDefinition = {
  code: 'Fis1',
  title: 'Fiş',
  template: [
    page('Genel', [
      field('fis._key_cari', 'Cari', 'lookup', target),
      field('fis.doviz', 'Döviz'),
      field('fis.aciklama', 'Açıklama'),
      field('fis._key_adres', 'Adres', 'lookup', { ...target, targetresultkey: 'adresadi' }),
    ]),
  ],
  api: 'fis',
  fieldStates: form => ({
    _key_adres: { lookupFilter: [['carikartkodu', '=', form.values._key_cari?.carikartkodu]] },
  }),
  rules: [
    { on: '_key_cari', run: (_, __, { row }) => ({ set: { doviz: row?.doviz, aciklama: row?.unvan } }) },
    clearWhenChanged('art', '_key_cari'),
    { on: 'press:kart', run: () => ({ set: { _key_cari: eight } }) },
    { on: 'press:son', run: () => ({ later: new Promise(done => (lastOne = done)) }) },
  ],
};
registerScreens({ Scf1100: async () => ({ draw: () => null, method: 'scf_carikart_listele' }) });

const found: CallOutcome = {
  state: 'done',
  reply: { code: 200, result: [{ _key: 7, carikartkodu: 'C7', unvan: 'Narsöken', doviz: 'USD' }] },
};
const [all, others] = [['fis._key_cari', 'fis.doviz', 'fis.aciklama'], ['fis.aciklama']];

/** A form with a customer, and a server that answers when the test says so. */
async function opened() {
  const waiting: ((answer: CallOutcome) => void)[] = [];
  jest.spyOn(webservice, 'call').mockImplementation(() => new Promise(done => waiting.push(done)));
  const before = { _key: 5, _key_cari: { _key: 1, carikartkodu: 'C1' } };
  const app = createTestServices({ replies: { fis_getir: before } });
  const open = new OpenForm(def, { mod: 'Modify', data: { _key: 5 } }, app, () => {});
  await open.load();
  const form = open.form!;
  const { rerender } = await render(<Fields form={form} names={all} />);
  return {
    form,
    code: () => screen.getByLabelText('Cari').props.value,
    type: async (label: string, text: string) => {
      await fireEvent(screen.getByLabelText(label), 'focus');
      await fireEvent.changeText(screen.getByLabelText(label), text);
      await fireEvent(screen.getByLabelText(label), 'blur');
    },
    comes: (outcome: CallOutcome) =>
      act(async () => {
        const settled = finishLookups();
        await new Promise(setImmediate);
        for (const answer of waiting.splice(0)) answer(outcome);
        await settled;
      }),
    page: (names: string[]) => rerender(<Fields form={form} names={names} />),
  };
}
type Opened = Awaited<ReturnType<typeof opened>>;

const currency = ({ type }: Opened) => type('Döviz', 'TL');
const code = ({ type }: Opened) => type('Cari', 'C7');
const answer = ({ comes }: Opened) => comes(found);
const silence = ({ comes }: Opened) => comes({ state: 'unknown' });
const list = () => fireEvent.press(screen.getByRole('button', { name: 'Cari: Ara' }));
const away = ({ page }: Opened) => page(others);
const back = ({ page }: Opened) => page(all);
const asked = ({ form }: Opened) => form.emit('press:son');
const told = () => act(async () => lastOne({ set: { _key_cari: eight } }));
const card = ({ form }: Opened) => act(async () => form.emit('press:kart'));

test.each<[string, ((form: Opened) => unknown)[], Values]>([
  ['after what was typed before its code', [currency, code, answer], { doviz: 'USD' }],
  ['after what was typed since', [code, currency, answer], { doviz: 'TL', aciklama: 'Narsöken' }],
  ['from the list, after all', [code, currency, list, answer], { doviz: 'USD' }],
  ['when its page is out of sight', [code, away, answer], { aciklama: 'Narsöken' }],
  ['when its page is seen again', [code, away, back, answer], { aciklama: 'Narsöken' }],
  ['after an older proposal', [asked, code, told, answer], { aciklama: 'Narsöken' }],
  ['at the second try, as old as its code', [code, silence, currency, answer], { doviz: 'TL' }],
])('a record comes %s', async (_, steps, expected) => {
  jest.spyOn(navigation, 'openScreen').mockResolvedValue((found as any).reply.result[0]);
  const it = await opened();
  for (const step of steps) await step(it);
  expect(it.form.values).toMatchObject({ ...expected, _key_cari: { _key: 7 } });
  expect(it.form.firstInvalidField()).toBeUndefined();
});

test.each([
  ['after a look at another page', [code, silence, away, back]],
  ['when the page was left before that was known', [code, away, silence, back]],
  ['when the list was left again', [code, silence, list]],
])('a code without an answer stays and holds the save up: %s', async (_, steps) => {
  jest.spyOn(navigation, 'openScreen').mockResolvedValue(undefined);
  const it = await opened();
  for (const step of steps) await step(it);
  expect(it.code()).toBe('C7');
  expect(it.form.firstInvalidField()).toBeDefined();
});

test('a record that was chosen from elsewhere meanwhile is newer than the code', async () => {
  const it = await opened();
  for (const step of [code, card, answer]) await step(it);
  expect([it.code(), it.form.values._key_cari]).toEqual(['C8', eight]);
});

test('a record that was typed for another kind goes when it comes, and what was typed for the new one stays', async () => {
  const it = await opened();
  await act(async () => it.form.setAsUser('_key_cari', null));
  await code(it);
  it.form.setAsUser('art', 2);
  await answer(it);
  expect(it.form.values._key_cari).toBeNull();
  it.form.setAsUser('art', 3);
  for (const step of [code, answer]) await step(it);
  expect(it.form.values).toMatchObject({ _key_cari: { _key: 7 } });
});

test('a typed address is looked for among those of the customer who was typed before it', async () => {
  const it = await opened();
  await it.page(['fis._key_cari', 'fis._key_adres']);
  const asked: unknown[] = [];
  let come = (_: CallOutcome) => {};
  const late = new Promise<CallOutcome>(done => (come = done));
  jest.spyOn(webservice, 'call').mockImplementation((_, { filters }: any) => {
    asked.push(filters);
    return late;
  });
  await code(it);
  await it.type('Adres', 'DEPO');
  await act(async () => {
    come(found);
    await finishLookups();
  });
  expect(asked).toEqual([[], [{ field: 'carikartkodu', operator: '=', value: 'C7' }]]);
});

test('a code without an answer is there again after the app was closed', async () => {
  const before = await opened();
  for (const step of [code, silence]) await step(before);
  const state = JSON.parse(JSON.stringify(createFormDraft(before.form)));
  const it = await opened();
  await act(() => restoreFormDraft(it.form, state));
  expect(it.form.firstInvalidField()).toBeDefined();
  for (const step of [away, back]) await step(it);
  expect(it.code()).toBe('C7');
  await answer(it);
  expect(it.form.values).toMatchObject({ _key_cari: { _key: 7 } });
  expect(it.form.firstInvalidField()).toBeUndefined();
});

test('a warehouse that its user isn’t offered stands there by its name', async () => {
  const warehouse = field('fis._key_sis_depo', 'Depo', 'combo', { widgetinit: '[[1, "Merkez Depo"]]' });
  const own: FormDefinition = {
    code: 'Fis2',
    title: 'Fiş',
    template: [page('Genel', [warehouse])],
    api: 'fis',
  };
  const app = createTestServices({
    replies: { fis_getir: { _key: 5, _key_sis_depo: { _key: 9, depoadi: 'Sahil Depo' } } },
  });
  const open = new OpenForm(own, { mod: 'Modify', data: { _key: 5 } }, app, () => {});
  await open.load();
  await render(<Fields form={open.form!} names={['fis._key_sis_depo']} />);
  expect(screen.getByText('Sahil Depo')).toBeTruthy();
});
