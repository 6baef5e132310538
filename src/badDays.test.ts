/**
 * Saves records of every kind while calls fail in all ways, against the demo company: what is typed stays, and is
 * stored once.
 */
import { twoDigits } from '@/core/days';
import { sameKey } from '@/core/keys';
import type { CallOutcome } from '@/core/webservice';
import type { FormModel } from '@/framework/form/formModel';
import type { FormOpenProps } from '@/framework/form/openedRecord';
import { OpenForm } from '@/framework/form/openForm';
import { createRequestBody } from '@/framework/form/requestBody';
import { valueName } from '@/framework/form/template';
import { createTestServices } from '@/framework/form/testing';
import type { FormDefinition, Values } from '@/framework/form/types';
import { storage } from '@/platform/storage';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany, keepClockRunning, saveFaults } from '../demo-server/testing.ts';

// A killed app holds no locks. Here it lives on, so nothing may be locked.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));
// As in a browser, where the network can send a call twice.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

/**
 * The api string is the stem of the server methods that the tests call: stem x gives x_listele,
 * x_getir, x_ekle and x_guncelle.
 */
type Kind = FormDefinition & { api: string };
/**
 * A screen without a definition, a template array or an api string yields an empty list, which
 * flatMap drops. The rest become [name, def] pairs, the shape in which describe.each takes its
 * titles and arguments.
 */
const forms = [...registeredScreens(require)].flatMap(([name, load]): [string, Kind][] => {
  const def = load()?.def;
  return Array.isArray(def?.template) && typeof def.api === 'string' ? [[name, def]] : [];
});

keepClockRunning();
const demo = createDemoCompany();
demo.setLoggedInUser();
let serial = 0;
// A draft that an earlier test left in storage would be offered to the next form of the same kind,
// and a fault that wasn't used up would hit the wrong test.
beforeEach(async () => {
  for (const name of await storage.keys()) await storage.remove(name);
  demo.clearFaults();
  // Each test has a minute of its own: records of the same second could be taken for duplicates.
  serial++;
  // Splits the serial, counted in minutes, into day, hour and minute: 61 gives 2030-01-01
  // 01:01:00, and 1500 gives 2030-01-02 01:00:00. January has room for serials up to 44639.
  demo.setClock(
    `2030-01-${twoDigits(1 + Math.floor(serial / 1440))} ${twoDigits(Math.floor(serial / 60) % 24)}:${twoDigits(serial % 60)}:00`,
  );
});

/**
 * Gives an empty list where the server has no result. The tests take its length or its keys before
 * a save and compare them afterwards.
 */
const all = ({ api }: Kind): Values[] =>
  demo.fetchResult(`${api}_listele`, { params: { __tumdonemler: true } }) ?? [];

/** Values that a copy needs where the server takes no second record with the same ones. */
const OTHER: Record<string, () => Values> = {
  // The serial differs from test to test, so the code is a new one: serial 12 gives M12.
  Scf2191: () => ({ kod: `M${serial}` }),
  Per1001: () => ({ isebaslamatarihi: '2026-03-02' }),
  // A year for each serial keeps the periods apart: serial 12 gives two days in March 2042, serial
  // 13 the same days in 2043.
  Per1061: () => ({ baslangictarihi: `${2030 + serial}-03-01`, bitistarihi: `${2030 + serial}-03-02` }),
  Per2001: () => ({ duzenlemetarihi: `${2030 + serial}-03-01` }),
};

/**
 * What a test holds of an opened form. `asked` is filled further after the visit was returned, so
 * a test can read it after a save. `closed` is a function because a plain boolean would keep its
 * value from the opening.
 */
interface Visit {
  props: FormOpenProps;
  open: OpenForm;
  form: FormModel;
  asked: string[];
  said: string[];
  closed: () => boolean;
}

/** Opens a form as the app does. `send` takes the place of the demo company's server. */
async function visit(def: Kind, props: FormOpenProps, send = demo.callServer, answers = {}): Promise<Visit> {
  // `answers` maps the title of a question to the reply that the user gives, as in { 'Uyarı!':
  // 'Evet' }.
  const app = createTestServices({ server: send, answers });
  let isClosed = false;
  const open = new OpenForm(def, props, app, () => {
    isClosed = true;
  });
  // The form is there only after loading, so this has to come first. Questions that come up while
  // loading are already in `asked` when the visit is returned.
  await open.load();
  return {
    props,
    open,
    form: open.form!,
    asked: app.questionTitles,
    said: app.messages,
    closed: () => isClosed,
  };
}

/** Returns the names of two fields that take any text. */
const textsOf = (form: FormModel): string[] =>
  form.shownFields
    .filter(field => ['text', 'note', 'txe'].includes(field.widgettype) && !field.readonly)
    .map(field => valueName(field.fieldname))
    .slice(0, 2);

/** Types the values of a record into a new one, for kinds that can't be copied. */
function type(form: FormModel, record: Values): void {
  // Empty values and 0 are passed over, so such a field keeps what the new form has put there.
  for (const name of form.shownFields.map(field => valueName(field.fieldname)))
    if (record[name]) form.setAsUser(name, record[name], record[name]);
  // _key, _cdate and portfoyno are taken out, so that the line goes in as a new one and not as the
  // stored one. Its serino is replaced by one of this test, such as X12.
  for (const tag of form.linesFields)
    for (const { _key, _cdate, portfoyno, ...values } of record[tag] ?? [])
      form.lineList(tag).add({ values: { ...values, serino: `X${serial}` }, names: Object.keys(values) });
}

/** Opens a new record of any kind: a copy of a stored one, with a code of its own. */
async function newOf(def: Kind, send = demo.callServer): Promise<Visit> {
  // The first stored record is the model, so a kind without any record in the demo company can't
  // be tested this way.
  const [data] = all(def) as [Values];
  // Where a kind has a recordKey of its own, that names the record; otherwise its _key does.
  const record = demo.fetchResult(`${def.api}_getir`, { key: def.recordKey?.(data, {}) ?? data._key });
  const copy = await visit(def, { mod: 'Copy', data }, send);
  // A copy that opens read-only can't be filled in. A new form with the same turu takes its place,
  // and `type` enters the values of the record below. The kalemturu is read from the first line of
  // m_ceksenet, if the record has that list.
  const opened = copy.form.isReadOnly.get()
    ? await visit(
        def,
        { mod: 'New', parameters: { turu: record.turu, kalemturu: record.m_ceksenet?.[0].turu } },
        send,
      )
    : copy;
  const { form } = opened;
  if (opened !== copy) type(form, record);
  // Rules may still be filling fields. Asking for the missing ones earlier could put a filler
  // where a rule was about to set a value.
  await form.waitForRules();
  // The filler differs from test to test: serial 12 gives 90012.
  for (const { fieldname } of form.missingFields()) form.setAsUser(fieldname, `${90_000 + serial}`);
  for (const [name, value] of Object.entries(OTHER[def.code]?.() ?? {})) form.setAsUser(name, value);
  // The values just set can start rules again, and a save should meet a form that has come to
  // rest.
  await form.waitForRules();
  return opened;
}

/** Waits until the device has stored the newest state. */
const kept = () => new Promise(resolve => setTimeout(resolve, 12));
// Work put off until the device is idle runs from a timer here, so that the 12 ms of `kept` can
// cover it. The callback gets no deadline argument.
globalThis.requestIdleCallback = run => setTimeout(run as () => void) as unknown as number;
/**
 * The outcome of a call that didn't leave the device. The state is 'unknown' as for a lost answer,
 * and only `unsent` tells the two apart.
 */
const UNSENT: CallOutcome = { state: 'unknown', unsent: true };

test.each(['Scf3101', 'Scf1101'])(
  'a %s isn’t sent again before its user is asked, where a search by time finds nothing at all',
  async code => {
    const def = forms.find(([name]) => name === code)![1];
    const before = all(def).length;
    const { open, asked, closed } = await newOf(def);
    // This fault spoils the search by time and the next one takes the answer away, so the form
    // can't tell in that way that its record has arrived.
    demo.addFault({ kind: 'empty', field: '_cdate', times: 0 });
    demo.addFault({ kind: 'cut', method: `${def.api}_ekle` });
    // The first save stores the record and loses the answer. The second has to stop at the
    // question: sending again would make the difference 2 instead of 1.
    for (let tries = 0; tries < 2; tries++) await open.save();
    expect([closed(), asked.at(-1), all(def).length - before]).toEqual([false, 'Uyarı!', 1]);
  },
);

describe('a colleague works on a record whose answer was lost, and its user saves it with one more change', () => {
  /** Saves the record and loses the answer. Returns a function that reads the record as it is stored by then. */
  async function lose(def: Kind, { open }: Visit): Promise<() => Values> {
    const before = all(def);
    demo.addFault({ kind: 'cut', method: `${def.api}_ekle` });
    // The call for the server's time gets no answer either, so the save ends without knowing
    // whether the record was stored, and the form stays open.
    demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
    await open.save();
    // Reads anew at each call, because the colleague and the second save change the record in
    // between. Each reading also checks that exactly one record was added, so a duplicate fails
    // here.
    return () => {
      const added = all(def).filter(({ _key }) => !before.some(one => sameKey(one._key, _key)));
      expect(added).toHaveLength(1);
      return demo.fetchResult(`${def.api}_getir`, { key: added[0]!._key });
    };
  }
  const formOf = (code: string) => forms.find(([name]) => name === code)![1];

  test('the amount that he has corrected stays', async () => {
    const def = formOf('Scf3101');
    const data = all(def).find(({ turu }) => turu === 'TAH')!;
    const visited = await visit(def, { mod: 'Copy', data }, demo.callServer, { 'Uyarı!': 'Evet' });
    const { form, open, closed } = visited;
    form.setAsForm('scf_kasaislemleri.fisno', 'KS9001');
    for (const [name, value] of Object.entries({ borc: '500', dovizkuru: '1' })) form.setAsUser(name, value);
    await form.waitForRules();
    const stored = await lose(def, visited);
    const kart = { _key: stored()._key, borc: '450', borc_cari: '450' };
    demo.callAsColleague('scf_kasaislemleri_guncelle', { kart }, 'demo');
    // The form still holds 500 when it is saved again. Sending its borc along with the new
    // aciklama would turn the colleague's 450 back into 500.
    form.setAsUser('aciklama', 'Elden');
    await open.save();
    expect([closed(), Number(stored().borc), stored().aciklama]).toEqual([true, 450, 'Elden']);
  });

  test('the address that he has added stays', async () => {
    const def = formOf('Scf1101');
    const visited = await newOf(def);
    const stored = await lose(def, visited);
    const { _key, m_adresler } = stored();
    // The added address is a copy of the first one with _key 0, so it counts as a new line. The
    // stored card then has one address more than the open form knows of.
    const kart = { _key, m_adresler: [{ ...m_adresler[0], _key: 0, adresadi: 'Depo' }] };
    demo.callAsColleague('scf_carikart_guncelle', { kart }, 'demo');
    visited.form.setAsUser('kisaaciklama', 'Yeni');
    await visited.open.save();
    expect([visited.closed(), stored().kisaaciklama]).toEqual([true, 'Yeni']);
    // If the list in the form were taken as the complete one, the colleague's address would be
    // lost and the length would be back at that of m_adresler.
    expect(stored().m_adresler).toHaveLength(m_adresler.length + 1);
  });
});

test('a task that can’t be read whole, and is recognised by its row, doesn’t get its lines twice', async () => {
  const def = forms.find(([name]) => name === 'Gts1001')![1];
  // The task needs lines in m_notlar, or else doubling them would go unnoticed.
  const data = all(def).find(
    ({ _key }) => demo.fetchResult('gts_gorev_getir', { key: _key }).m_notlar.length,
  )!;
  const { open, form } = await visit(def, { mod: 'Copy', data }, demo.callServer, { 'Uyarı!': 'Evet' });
  await form.waitForRules();
  form.setAsUser('gorevno', 'G9');
  // Counted before the first save, as the measure for the end: two lines that are sent twice would
  // be stored as four.
  const { length } = form.lines('m_notlar');
  const method = 'gts_gorev_getir';
  demo.addFault({ kind: 'cut', method: 'gts_gorev_ekle' });
  demo.addFault({ kind: 'silent', method });
  await open.save();
  form.setAsUser('note', 'Ölçü de alınacak');
  // The first save got no answer to this reading; now the server refuses it. What is left to
  // recognise the task by is its row in the list.
  demo.addFault({ kind: 'refused', method });
  await open.save();
  const [stored] = all(def).filter(({ note }) => note === 'Ölçü de alınacak');
  expect(demo.fetchResult(method, { key: stored!._key }).m_notlar.length).toBe(length);
});

// The app never makes new work orders: they are planned in the office.
const made = forms.filter(([name]) => name !== 'Ure3101');

describe.each(made)('%s', (_, def) => {
  // saveFaults supplies pairs: the kind of fault, and whether the record is stored by the save
  // that meets it.
  test.each(saveFaults)('a new one, when the save is %s, is stored once', async (day, stored) => {
    const before = all(def).length;
    const count = () => all(def).length - before;
    // Being offline is played by the function below and not by a fault, because the call must not
    // reach the demo company. Other methods still pass, and clearing the flag brings the
    // connection back.
    let isOffline = day === 'offline';
    const { open, asked, closed } = await newOf(def, (method, args) =>
      isOffline && method === `${def.api}_ekle` ? UNSENT : demo.callServer(method, args),
    );
    if (day !== 'offline') demo.addFault({ kind: day, method: `${def.api}_ekle` });
    // Two taps on "Kaydet" count once.
    await Promise.all([open.save(), open.save()]);
    // A record that was stored closes the form in spite of the fault. Otherwise the form stays
    // open with a message, nothing has been added, and the next save has to succeed.
    expect(closed()).toBe(!!stored);
    if (!stored) {
      expect([count(), open.problem.get()]).toEqual([0, expect.stringMatching(/./)]);
      isOffline = false;
      await open.save();
    }
    await new Promise(resolve => setTimeout(resolve));
    // A call that arrived twice gives a count of 2 and so one twin. That passes only on the day
    // 'closed' and only if 'Uyarı!' was asked; without the question 0 is expected, and the test
    // fails.
    const twins = count() - 1;
    // The user is told of a record that the network has doubled. It is never removed without him.
    expect([closed(), twins]).toEqual([true, day === 'closed' && asked.includes('Uyarı!') ? 1 : 0]);
    // Whatever stayed here would come up again when the same form is opened the next time.
    expect(await storage.keys()).toEqual([]);
  });

  test.each(['at once', 'after the form was left', 'though it can’t be read at first'])(
    'what is typed after a save that nobody answered goes into the same record, %s',
    async how => {
      const before = all(def);
      // Compares keys and not lengths, because the test goes on to read the new record by its key.
      const madeNow = () => all(def).filter(row => !before.some(one => sameKey(one._key, row._key)));
      // Unset at first, so that newOf can work undisturbed. Once set it is asked at every call of
      // this form, which gets 'unknown' for as long as it returns true.
      let isOpening: (() => boolean) | undefined;
      const first = await newOf(def, (method, args) =>
        isOpening?.() ? { state: 'unknown' } : demo.callServer(method, args),
      );
      let { open, closed } = first;
      const { form } = first;
      demo.addFault({ kind: 'cut', method: `${def.api}_ekle` });
      demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
      await open.save();
      expect([closed(), open.problem.get()]).toEqual([false, expect.stringContaining('yapılmış olabilir')]);
      const [text] = textsOf(form);
      if (text) form.setAsUser(text, `S${serial}`);
      const tag = form.linesFields.find(one => form.lines(one).length);
      const lines = tag ? form.lines(tag).length : 0;
      const own = tag && form.linePage(tag)!.alanlar.find(field => field.widgettype === 'text')?.fieldname;
      const name = own && valueName(own);
      // Only the line at index 0 gets the new text. No line is added, so the number in `lines`
      // stays the right one to expect.
      if (name) form.lineList(tag).changeEach((_, at) => (at ? undefined : { [name]: `S${serial}` }));
      // A form without a text field is tested only 'at once', as there is no typed text to look
      // for after it was left.
      if (how !== 'at once' && !text) return;
      await kept();
      if (how === 'though it can’t be read at first') {
        // Saving again first loads the stored record. Calls fail only during that stage, so it has
        // to end at 'failed' while the typed text is kept.
        isOpening = () => first.open.stage.get().at === 'loading';
        await open.save();
        expect(open.stage.get().at).toBe('failed');
      }
      // Opening with the same props has to bring back what was typed. The new visit talks to the
      // demo company directly, and `open` and `closed` must point to it, as the old form is gone.
      if (how !== 'at once') {
        await open.leave();
        isOpening = undefined;
        ({ open, closed } = await visit(def, first.props));
      }
      await open.save();
      const made = madeNow();
      expect(made).toHaveLength(1);
      // Where a stored record can't be changed, the user is told that his later change isn't in it.
      if (open.form!.isReadOnly.get()) {
        if (how === 'at once') expect(open.problem.get()).toContain('içinde değil');
        return;
      }
      expect(closed()).toBe(true);
      const stored = demo.fetchResult(`${def.api}_getir`, { key: made[0]!._key });
      if (text) expect(stored[text]).toBe(`S${serial}`);
      // Lines that were sent again as new ones would make this list longer than the one in the
      // form.
      if (tag) expect(stored[tag]).toHaveLength(lines);
      if (name) expect(stored[tag].map((line: Values) => line[name])).toContain(`S${serial}`);
    },
  );

  test('who leaves while nobody knows whether it is stored hears of it the next time', async () => {
    const before = all(def).length;
    const { open, props, asked } = await newOf(def);
    demo.addFault({ kind: 'cut', method: `${def.api}_ekle` });
    demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
    await open.save();
    await open.leave();
    // Leaving doesn't ask about unsaved changes here, since the next visit takes the matter up
    // again.
    expect(asked).not.toContain('Değişiklik Kaydedilmedi');
    const next = await visit(def, props);
    // The first question is about the earlier save. What the new copy asks comes after it.
    expect([next.asked[0], all(def).length - before]).toEqual(['Kaydet', 1]);
  });

  test('what was typed outlives the app, and what was being saved is stored once', async () => {
    const before = all(def).length;
    const count = () => all(def).length - before;
    // Stands for an app that is gone: code that awaits this promise doesn't run on.
    const never = new Promise<never>(() => {});
    /**
     * Returns a server that never answers, because the app is killed as soon as it saves. `does`: whether the work is
     * done.
     */
    const killed = (does: boolean) => {
      // Until the ekle call the server answers as usual. That call gets 'unknown' and the later
      // ones hang, so the old app can neither look for its record nor learn anything more from the
      // server.
      let isDead = false;
      return (method: string, args?: Values) => {
        if (isDead) return never as never;
        if (method !== `${def.api}_ekle`) return demo.callServer(method, args);
        if (does) demo.callServer(method, args);
        isDead = true;
        return { state: 'unknown' } as never;
      };
    };
    const first = await newOf(def);
    // The form may hold nothing that counts as typed so far. Marking it makes sure that there is a
    // draft to find.
    first.form.markAsChanged();
    // Leaves out hours: those that nobody has typed are always the present ones.
    const typedIn = ({ form }: typeof first) =>
      Object.fromEntries(
        Object.entries(createRequestBody(form)).filter(([, value]) => !/^\d\d:\d\d/.test(String(value))),
      );
    const typed = typedIn(first);
    await kept();

    const second = await visit(def, first.props, killed(false));
    expect(second.asked).toEqual(['Uyarı!']);
    expect(typedIn(second)).toEqual(typed);
    // Not awaited, because this save may wait for its server forever. The pause below gives the
    // device time to note how far it got.
    void second.open.save();
    await kept();

    // The server did nothing for the second app, so the third finds the draft again and no record.
    // Its own server does the work and then falls silent.
    const third = await visit(def, first.props, killed(true));
    expect([third.asked, count()]).toEqual([['Uyarı!'], 0]);
    void third.open.save();
    // Waits for at most 100 turns of 12 ms, about 1.2 seconds, until the record appears. The turn
    // after the loop lets the device store its state as well.
    for (let turn = 0; turn < 100 && !count(); turn++) await kept();
    await kept();

    // Now the record exists, so the first question is about the save ('Kaydet') and not the one
    // asked before ('Uyarı!'), and the count stays at 1.
    const last = await visit(def, first.props);
    expect([last.asked[0], count()]).toEqual(['Kaydet', 1]);

    // A draft that the user gives up is deleted.
    last.form.markAsChanged();
    await kept();
    // Shows that there was a draft. Without this the empty storage at the end would prove nothing.
    expect(await storage.keys()).not.toEqual([]);
    await last.open.leave();
    expect(await storage.keys()).toEqual([]);
  });
});

describe.each(forms)('a stored %s', (_, def) => {
  test.each(['other', 'former'])(
    'after a change that nobody answered the %s text typed since counts',
    async what => {
      const data = all(def)[0]!;
      let isCut = true;
      // The change is stored before its answer is thrown away. isCut limits this to the first
      // update, and the silent reading keeps the form from seeing at once what the server holds.
      const send = (method: string, args?: Values) => {
        const answer = demo.callServer(method, args);
        if (!isCut || method !== `${def.api}_guncelle`) return answer;
        isCut = false;
        demo.addFault({ kind: 'silent', method: `${def.api}_getir` });
        return { state: 'unknown' } as const;
      };
      const { open, form, closed, asked } = await visit(def, { mod: 'Modify', data }, send);
      const name = textsOf(form).at(-1);
      if (form.isReadOnly.get() || !name) return;
      const former = form.values[name];
      form.setAsUser(name, `A${serial}`);
      await open.save();
      expect([closed(), open.problem.get()]).toEqual([false, expect.stringContaining('yapılmış olabilir')]);
      // 'former' types back the value from before the change. The form then looks as it did when
      // it was opened while the server holds A and the serial, so a comparison with the opened
      // record alone would send nothing.
      const text = what === 'former' ? former : `B${serial}`;
      form.setAsUser(name, text);
      await open.save();
      // The form's own change, unanswered so far, must not be taken for that of a colleague.
      expect([closed(), asked.includes('Bu Arada Değişmiş')]).toEqual([true, false]);
      const key = def.recordKey?.(data, {}) ?? data._key;
      // Null and an empty text count as the same here.
      expect(demo.fetchResult(`${def.api}_getir`, { key })[name] || '').toBe(text || '');
    },
  );

  test('what a colleague has changed meanwhile stays, and what both have changed is asked about', async () => {
    const data = all(def)[0]!;
    const key = def.recordKey?.(data, {}) ?? data._key;
    const stored = () => demo.fetchResult(`${def.api}_getir`, { key });
    const opened = async (answers = {}) => {
      const of = await visit(def, { mod: 'Modify', data }, demo.callServer, answers);
      return { ...of, names: textsOf(of.form) };
    };
    const { open, form, names, closed, asked } = await opened();
    const [own, other] = names;
    // Two text fields are needed: one for the user and one for the colleague.
    if (form.isReadOnly.get() || !own || !other) return;
    form.setAsUser(own, `A${serial}`);
    // Written after the form was opened, so the form still shows the former text of this field
    // when it is saved.
    demo.callAsColleague(`${def.api}_guncelle`, { kart: { _key: key, [other]: `B${serial}` } }, 'demo');
    await open.save();
    expect([closed(), asked.includes('Bu Arada Değişmiş')]).toEqual([true, false]);
    expect(stored()).toMatchObject({ [own]: `A${serial}`, [other]: `B${serial}` });

    // The back key is no answer, so nothing is sent.
    for (const [answer, wins] of [
      ['Benimki Kalsın', 'A'],
      ['Sunucudaki Kalsın', 'B'],
      [null, 'B'],
    ] as const) {
      const again = await opened({ 'Bu Arada Değişmiş': answer });
      // Raising the serial gives both a text that wasn't there before, with the same number: A7 by
      // the user, B7 by the colleague. The letter in `wins` then decides which one must be stored.
      again.form.setAsUser(own, `A${++serial}`);
      demo.callAsColleague(`${def.api}_guncelle`, { kart: { _key: key, [own]: `B${serial}` } }, 'demo');
      await again.open.save();
      // With an answer the form closes, whichever side wins. Without one it stays open, and the
      // colleague's text remains.
      expect([again.asked.includes('Bu Arada Değişmiş'), again.closed()]).toEqual([true, !!answer]);
      expect(stored()[own]).toBe(`${wins}${serial}`);
    }
    // The last form is still open with a changed field. Its draft should be written now and not
    // after the next test has emptied the storage.
    await kept();
  });
});
