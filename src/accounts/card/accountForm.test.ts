/*
 * Runs the account form and its line forms against the demo server, without drawing a screen.
 * `openCard` opens a form the way the app would, and its helpers type, edit lines and save as a
 * user does. The tests then look at the `kart` that was sent, at the messages, or at what the
 * server has stored. The server is shared by all tests and keeps their changes, so added accounts
 * need codes of their own, and a test sees what earlier ones did to the same account.
 */
import { parseJson } from '@/core/json';
import { methods } from '@/core/methods';
import type { CallOutcome } from '@/core/webservice';
import { addLine, editLine } from '@/framework/form/formSteps';
import type { FormOpenProps } from '@/framework/form/openedRecord';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { createTestServices, delayAnswers, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { createErp } from '../../../demo-server/erp.ts';
import { writeJson } from '../../../demo-server/json.ts';
import { AccountForm } from './accountForm';
import * as lineForms from './accountLineForms';

const demo = createErp();
/**
 * The login's reply carries the session id in `msg`; `call` adds it to each request.
 */
const session_id = demo.answerCall('login', { username: 'demo', password: 'demo' }).msg;
/**
 * The reply goes through JSON text and back, so a test gets values parsed as from a real answer,
 * and changing them doesn't touch the server's data.
 */
const call = (method: string, args: Values): any =>
  parseJson(writeJson(demo.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args })));
const account = (code: string) =>
  call('scf_carikart_listele', { filters: [{ field: 'carikartkodu', operator: '=', value: code }] })
    .result[0];

/**
 * Opens an account's form. `line` opens the form of a line, fills it in and accepts it. The answers of the `slow`
 * methods only arrive when `comes` is called.
 */
async function openCard(props: FormOpenProps, around: TestSetup = {}, ...slow: string[]) {
  // Each text pushed here refuses one coming save, in order; once the list is empty, saves go
  // through again.
  const refusals: string[] = [];
  const server = (method: string, args: Values): CallOutcome => {
    // Only methods that add or update take a refusal from the list, so loading a record in between
    // doesn't use one up.
    const refusal = /_(ekle|guncelle)$/.test(method) && refusals.shift();
    // A refused save never reaches the demo server, whose data therefore stay as they were.
    const reply = refusal ? { code: 202, errors: [refusal] } : call(method, args);
    return Number(reply.code) === 200
      ? { state: 'done', reply }
      : { state: 'refused', reply, reasons: [refusal || String(reply.msg)] };
  };
  let edits: Values = {};
  let meanwhile: (() => Promise<void>) | undefined;
  const screens = Object.fromEntries(
    Object.values(lineForms).map(({ line }) => [
      line.code,
      (opening: any) =>
        new Promise(resolve => {
          // `world` is declared further down; that works because this function first runs when a
          // line is opened, long after the setup. Closing the line resolves the promise that the
          // opener waits for.
          const open = new OpenLine(line, opening, world, resolve);
          for (const [name, value] of Object.entries(edits)) open.form.setAsUser(name, value);
          // The line is accepted only after `meanwhile` has finished, which lets something happen
          // behind an open line.
          void Promise.resolve(meanwhile?.()).then(() => open.saveAndClose());
        }),
    ]),
  );
  // What the test gives comes last, so its own `server` replaces the one above, and with it the
  // list of refusals.
  const told = createTestServices({ server, screens, ...around });
  const { app, letAnswer } = delayAnswers(told, ...slow);
  // `app` comes last so that its delayed answers take the place of the immediate ones.
  const world = { ...told, ...app };
  const close = jest.fn();
  const open = new OpenForm(AccountForm.def, props, world, close);
  // The form exists only once the record has been loaded.
  await open.load();
  const form = open.form!;
  const lines = (tag: string) => form.lineList(tag).list;
  return {
    form,
    world,
    open,
    close,
    refusals,
    comes: letAnswer,
    // Without an index a line is added. Otherwise the index counts in the list as it is now, after
    // any removals.
    async line(tag: string, index: number | undefined, values: Values, during?: () => Promise<void>) {
      edits = values;
      meanwhile = during;
      await (index === undefined
        ? addLine(world, form, tag)
        : editLine(world, form, tag, lines(tag)[index]!.id));
    },
    remove: (tag: string, index: number) => form.lineList(tag).remove(lines(tag)[index]!.id),
    async save(): Promise<Values> {
      await open.save();
      // Returns the last `kart` sent at all. If a check stops the save, that is the one of an
      // earlier save, or undefined if there was none.
      return world.calls.findLast(one => 'kart' in one.args)?.args.kart;
    },
  };
}

test('after a refused save, an edit changes the line that the user sees', async () => {
  const row = account('120.003');
  const card = await openCard({ mod: 'Modify', data: row });
  // The account has three addresses, of which the last two matter here.
  const [, depot, branch] = card.form.lines('m_adresler').map(line => line._key);
  card.remove('m_adresler', 1);
  card.refusals.push('Kayıt kilitli.');
  await card.save();
  expect(card.open.problem.get()).toBe('Kayıt kilitli.');
  // After the depot is gone, index 1 is the branch. An edit that went by the old positions would
  // hit the removed line.
  await card.line('m_adresler', 1, { ceptel: '0532 111 22 33' });
  const kart = await card.save();
  expect(kart.m_silinecek_adresler).toEqual([depot]);
  // The untouched main address isn't sent, and the branch keeps its stored mark "0" although it is
  // now the first line in the body.
  expect(kart.m_adresler).toMatchObject([{ _key: branch, ceptel: '0532 111 22 33', anaadres: '0' }]);
  expect(card.close).toHaveBeenCalledTimes(1);
  expect(call('scf_carikart_getir', { key: row._key }).result.m_adresler).toHaveLength(2);
});

test('the registry of taxpayers fills name, tax office and main address, and the phone number stays', async () => {
  const card = await openCard({ mod: 'Modify', data: account('120.001') });
  await card.line('m_adresler', 0, { ceptel: '0532 111 22 33' });
  card.form.setAsUser('verginumarasi', '1234567890');
  card.form.emit('press:verginumarasi');
  // Saved right after the press, without waiting for the rules: the name and address from the
  // registry must be in the `kart` all the same.
  const kart = await card.save();
  expect(kart.unvan).toBe('Söğütpınarı 890 Ticaret Ltd. Şti.');
  expect(kart.m_adresler).toMatchObject([
    {
      ceptel: '0532 111 22 33',
      ilce: 'Üsküdar',
      adres2: 'Gülbükmez Sok. Kapı No:12 Daire No:3',
      anaadres: '1',
    },
  ]);
});

test.each([
  ['while the line is open', true],
  ['after it was accepted', false],
])(
  'a phone number is typed on while the registry is asked, and its late address comes in %s',
  async (_, isOpen) => {
    const card = await openCard({ mod: 'New' }, {}, methods.mukellef);
    card.form.setAsUser('verginumarasi', '1234567890');
    card.form.emit('press:verginumarasi');
    // Lets the held-back answer arrive. It is either handed to `line`, which runs it before the
    // line is accepted, or called afterwards.
    const answer = () => card.comes(methods.mukellef);
    await card.line('m_adresler', 0, { ceptel: '0532 111 22 33' }, isOpen ? answer : undefined);
    if (!isOpen) await answer();
    await card.form.waitForRules();
    expect(card.form.lines('m_adresler')).toMatchObject([{ ceptel: '0532 111 22 33', ilce: 'Üsküdar' }]);
  },
);

test('a new customer’s first address is the main one, and the next is added to it', async () => {
  const card = await openCard({ mod: 'New' });
  card.form.setAsUser('carikartkodu', '120.903');
  card.form.setAsUser('unvan', 'Yeni');
  // The form starts with an unfilled main address, and adding fills that one: it keeps the name
  // "Fatura Adresi", and the save has two addresses, not three.
  await card.line('m_adresler', undefined, { adres1: 'Çarşı Cad. 4', ceptel: '0532 111 22 33' });
  await card.line('m_adresler', undefined, { adresadi: 'Depo', adres1: 'Sanayi Sit. 9' });
  expect((await card.save()).m_adresler).toMatchObject([
    { adresadi: 'Fatura Adresi', adres1: 'Çarşı Cad. 4', ceptel: '0532 111 22 33', anaadres: '1' },
    { adresadi: 'Depo', adres1: 'Sanayi Sit. 9', anaadres: '0' },
  ]);
});

test('the registry’s answer is ignored if the tax number was corrected meanwhile', async () => {
  const card = await openCard({ mod: 'New' }, {}, methods.mukellef);
  card.form.setAsUser('verginumarasi', '1234567890');
  card.form.emit('press:verginumarasi');
  // The number changes while the answer is still held back, so the answer belongs to a number that
  // is no longer in the field.
  card.form.setAsUser('verginumarasi', '1234567891');
  await card.comes(methods.mukellef);
  await card.form.waitForRules();
  expect(card.form.values.unvan).toBeFalsy();
});

test('a number that the registry does not know changes nothing and says so', async () => {
  const card = await openCard({ mod: 'Modify', data: account('120.002') });
  const { unvan } = card.form.values;
  card.form.setAsUser('verginumarasi', '12345');
  card.form.emit('press:verginumarasi');
  await card.form.waitForRules();
  expect(card.world.messages).toContain('Sorgu yapılırken hata oluştu!');
  // The typed number stays, so that the user can correct it.
  expect(card.form.values).toMatchObject({ unvan, verginumarasi: '12345' });
});

test('a copy is sent with all lines, and removes none of its source', async () => {
  const row = account('120.015');
  const card = await openCard({ mod: 'Modify', isDataCopy: true, data: row });
  expect(card.form.values.carikartkodu).toBeUndefined();
  card.form.setAsUser('carikartkodu', '120.900');
  // Two of three addresses remain. They are numbered anew as "1" and "0", and the removed one must
  // not turn up among the deletions, since it belongs to the source.
  card.remove('m_adresler', 2);
  await card.line('m_yetkililer', undefined, { m_adsoyad: 'Ayşe Çınar' });
  const kart = await card.save();
  expect(card.open.problem.get()).toBe('');
  expect(kart._key).toBeUndefined();
  expect(kart.m_silinecek_adresler).toEqual([]);
  expect(kart.m_adresler.map((line: Values) => line.anaadres)).toEqual(['1', '0']);
  // Key 0 instead of the source's key: the copied person is stored as a new line, just like the
  // one typed here.
  expect(kart.m_yetkililer).toMatchObject([{ _key: 0 }, { _key: 0, m_adsoyad: 'Ayşe Çınar' }]);
  const copied = call('scf_carikart_getir', { key: account('120.900')._key }).result;
  const original = call('scf_carikart_getir', { key: row._key }).result;
  // The source still has the address that was removed from the copy.
  expect(original.m_adresler).toHaveLength(3);
  const { koordinat_latitude, koordinat_longitude } = original.m_adresler[0];
  expect(copied.m_adresler[0]).toMatchObject({ koordinat_latitude, koordinat_longitude });
  expect(copied.m_yetkililer[0]._key_sis_rehber_karti.adsoyad).toBe(
    original.m_yetkililer[0]._key_sis_rehber_karti.adsoyad,
  );
});

test('a new customer is saved only after the code that was sent to his mobile phone is typed', async () => {
  const parameters = { 'sms.sms.cari_yenialici': 'E' };
  const card = await openCard(
    { mod: 'New', templateType: 'miy1001' },
    { parameters, typed: { 'İYS KODU': ['', '1', '123456'] } },
  );
  card.form.setAsUser('carikartkodu', 'P.900');
  card.form.setAsUser('unvan', 'Yeni');
  // Nothing has been sent yet, so `save` returns undefined; the check for the consent has stopped
  // it.
  expect(await card.save()).toBeUndefined();
  const press = async (ceptel: string) => {
    await card.line('m_adresler', 0, { ceptel });
    card.form.emit('press:iys');
    await card.form.waitForRules();
  };
  await press('');
  await press('+49 151 23456789');
  // The first message comes from the refused save, the others from pressing the button with no
  // number and with a foreign one.
  expect(card.world.messages).toEqual(['scf03527', 'scf03549', 'scf03550']);
  await press('532 111 22 33');
  expect(card.world.messages.slice(3)).toEqual(['scf03552', 'scf03528']);
  // The spaces go and +90 is put in front. `find` takes the first call with a number, so this also
  // shows that the foreign one was never sent.
  expect(card.world.calls.find(one => one.args.ceptel)?.args.ceptel).toBe('+905321112233');
  expect(await card.save()).toMatchObject({ acikrizaformuonayi: 't', potansiyel: 'E' });
  expect(card.close).toHaveBeenCalledTimes(1);
});

test('a new customer gets the company’s credit limit, a copied one that of his source', async () => {
  const parameters = { 'scf.cari.risk.ontanimli': '5000' };
  const fresh = await openCard({ mod: 'New' }, { parameters });
  fresh.form.setAsUser('carikartkodu', '120.901');
  fresh.form.setAsUser('unvan', 'Yeni');
  expect((await fresh.save()).risklimiti).toBe('5000');
  // The source is stored with 800, unlike the parameter's 5000, so the result tells which of them
  // the copy took.
  call('scf_carikart_ekle', { kart: { carikartkodu: 'S2', unvan: 'Eski', risklimiti: '800' } });
  const another = await openCard({ mod: 'Modify', isDataCopy: true, data: account('S2') }, { parameters });
  another.form.setAsUser('carikartkodu', '120.902');
  expect(Number((await another.save()).risklimiti)).toBe(800);
});

test('if a colleague has deleted the account, the user is told and his input stays', async () => {
  // The key is all that the form needs to load the record.
  const row = { _key: call('scf_carikart_ekle', { kart: { carikartkodu: 'S1', unvan: 'Silinecek' } }).key };
  const card = await openCard({ mod: 'Modify', data: row });
  card.form.setAsUser('unvan', 'Yeni Ünvan');
  // Deleted behind the open form, so the save is the first to notice.
  expect(call('scf_carikart_sil', { key: row._key }).code).toBe(200);
  await card.save();
  expect(card.open.problem.get()).toBe('Kayıt bulunamadı.');
  expect(card.form.values.unvan).toBe('Yeni Ünvan');
  expect(card.close).not.toHaveBeenCalled();
});

test.each([null, '', undefined])(
  'a customer of all branches, whose branch comes as %p, stays one',
  async none => {
    const row = account('120.003');
    const server = (method: string, args: Values): CallOutcome => {
      const reply = call(method, args);
      // Changes only this reply; the account on the server keeps its branch.
      if (method === 'scf_carikart_getir') reply.result._key_sis_sube = none;
      return { state: 'done', reply };
    };
    // The default branch 7 is the trap: if the empty branch were taken for "not chosen", the save
    // would send 7.
    const card = await openCard({ mod: 'Modify', data: row }, { server, defaults: { branch: 7 } });
    card.form.setAsUser('aciklama', 'Yeni not');
    expect((await card.save())._key_sis_sube).toBe(0);
  },
);

const H = ['potansiyel', 'H'];
const E = ['potansiyel', 'E'];
const perBranch = { 'scf.cari.carikodsubekontrolu': 'E' };
/**
 * Looked up while the table is built, before the first test runs.
 */
const prospect = { mod: 'Modify', templateType: 'miy1001', data: account('P.001') } as const;
const copy = { mod: 'Modify', isDataCopy: true, data: account('120.001') } as const;
// The columns are the name, how the form is opened, the parameters, the edits, the expected
// filters in their order, and other properties expected of the field.
test.each<[string, FormOpenProps, Values, Values, string[][], Values]>([
  ['new', { mod: 'New' }, {}, {}, [H, ['_key_sis_sube', '7']], { subekey: 7 }],
  ['new prospect', { mod: 'New', templateType: 'miy1001' }, {}, {}, [E], { templateType: '' }],
  ['another branch', { mod: 'New' }, {}, { _key_sis_sube: 8 }, [H], { subekey: 8, widgetUpdate: false }],
  [
    'another branch with a series of its own',
    { mod: 'New' },
    perBranch,
    { _key_sis_sube: 8 },
    [['_key_sis_sube', '8'], H],
    { widgetUpdate: true },
  ],
  ['now a prospect', { mod: 'New' }, {}, { potansiyel: 'E' }, [E], { widgetUpdate: true }],
  ['now a customer', prospect, {}, { potansiyel: 'H' }, [H], { widgetUpdate: true, oneki: '' }],
  ['copy', copy, {}, {}, [H], { getDataOnStart: false }],
  ['copy of a prospect', { ...prospect, isDataCopy: true }, {}, {}, [E], { getDataOnStart: false }],
  ['copy per branch', copy, perBranch, {}, [['_key_sis_sube', '0'], H], { getDataOnStart: true }],
])('the next account code is requested with: %s', async (_, props, parameters, edits, filters, more) => {
  const { form } = await openCard(props, { parameters, defaults: { branch: 7 } });
  for (const [name, value] of Object.entries(edits)) form.setAsUser(name, value);
  const { field } = form.observableField('carikartkodu').get();
  // Values are compared as texts, so it doesn't matter whether a branch is a number or a text.
  expect(field.filters!.map((one: Values) => [one.field, String(one.value)])).toEqual(filters);
  expect(field).toMatchObject(more);
});
