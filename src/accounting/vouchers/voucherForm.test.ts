/*
 * Runs the accounting voucher form and its line forms against a demo server that is called
 * in-process, and checks what the user sees, what is sent and what is stored. `open` is the
 * centre: it builds the services, opens the voucher and hands back helpers that open a line, type
 * into it, accept it and save. Most expectations concern the body of the save or the voucher read
 * back afterwards. The server, its session and the global `data` are shared module state; server
 * and session are replaced before each test, so voucher numbers may recur. Several tests supply
 * their own `server` to lose answers, or change rates between two steps.
 */
import { LedgerAccountList } from '@/accounting/accounts/ledgerAccountList';
import { data } from '@/core/data';
import { parseJson } from '@/core/json';
import { keyOf } from '@/core/keys';
import { sumField } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import type { FormModel } from '@/framework/form/formModel';
import { editLine } from '@/framework/form/formSteps';
import type { FormOpenProps } from '@/framework/form/openedRecord';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { askUserWith, createTestServices, openWithSlowRates, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { createErp } from '../../../demo-server/erp.ts';
import { writeJson } from '../../../demo-server/json.ts';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { VoucherForm } from './voucherForm';
import * as lineForms from './voucherLineForms';

/**
 * Currency keys stay strings because the first is larger than 2^53, so a JavaScript number could
 * not hold it exactly. `USD` is small enough for `Number(USD)`, which one expectation uses.
 */
const [TL, USD] = ['9223365439785136625', '1835'];
let demo = createErp();
let session_id = '';
beforeEach(() => {
  demo = createErp();
  session_id = demo.answerCall('login', { username: 'demo', password: 'demo' }).msg ?? '';
  data.datalogin = { ...data.datalogin, user_name: 'demo' };
  data.loginNumber++;
});
/**
 * The reply goes through `writeJson` and `parseJson`, so a test gets it as it would arrive over
 * the wire and not as the server's own objects. `args` are spread last and can therefore replace
 * the session, company or period. `demo` and `session_id` are read at the time of the call, which
 * is why the new ones from `beforeEach` take effect.
 */
const call = (method: string, args: Values): any =>
  parseJson(writeJson(demo.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args })));
/**
 * Returns the first match. With no match it is undefined in spite of the declared type, and one
 * test relies on this to show that a refused voucher was not stored.
 */
const one = (method: string, field: string, value: string): Values =>
  call(method, { filters: [{ field, operator: '=', value }], params: { __tumdonemler: true } }).result[0];
const account = (code: string) => one('muh_hesapkarti_listele', 'hesapkodu', code);
const centre = (code: string) => one('muh_masrafmerkezi_listele', 'kodu', code);
const voucher = (aciklama: string) => one('muh_muhasebefisi_listele', 'aciklama', aciklama);

/** A voucher as the accountant has it before him: `line` opens a line's form, works in it and accepts. */
async function open(props: FormOpenProps, around: TestSetup = {}) {
  // Any code other than 200 becomes a refusal with the server's `msg` as its one reason. Tests
  // that need an unknown outcome pass their own `server`, which replaces this one completely.
  const server = (method: string, args: Values): CallOutcome => {
    const reply = call(method, args);
    return Number(reply.code) === 200
      ? { state: 'done', reply }
      : { state: 'refused', reply, reasons: [String(reply.msg)] };
  };
  type Work = (form: FormModel) => unknown;
  // Work for line forms that are about to open. `line` adds an entry just before `editLine`, and
  // the screen takes it out as it opens. A cost share can be opened inside a line's work because
  // the outer entry has already left the queue by then.
  const waiting: Work[] = [];
  // Maps the code of both line forms to a function that plays the screen: it creates the
  // `OpenLine`, lets the queued work act on its form, then accepts. `world` is declared further
  // down, which is fine because these functions run only once a line is opened.
  const screens = Object.fromEntries(
    [lineForms.VoucherLineForm, lineForms.VoucherCostShareForm].map(({ line }) => [
      line.code,
      async (opening: any) => {
        // Stays undefined if `OpenLine` never hands over a result, for example because the line
        // was refused.
        let answer: unknown;
        const item = new OpenLine(line, opening, world, given => {
          answer = given;
        });
        // Work must be queued before a line form opens; with an empty queue this call throws.
        await waiting.shift()!(item.form);
        await item.saveAndClose();
        return answer;
      },
    ]),
  );
  // `around` comes last and replaces whole entries without merging them: `rates: {}` leaves no
  // rate at all, not the default 41.2345.
  const world = createTestServices({
    server,
    screens,
    rates: { [USD]: '41.2345' },
    defaults: { currency: TL },
    ...around,
  });
  const opened = new OpenForm(VoucherForm.def, props, world, () => {});
  await opened.load();
  // Without an index a new line is opened. With one, the position is turned into the line's id at
  // the time of the call, so positions count the lines as they are then, after earlier removals.
  // Plain values are typed with `fill`; a function gets the line's form and can do anything in it,
  // also open a cost share.
  const line = async (form: FormModel, tag: string, index: number | undefined, work: Work | Values) => {
    waiting.push(typeof work === 'function' ? (work as Work) : inner => fill(inner, work));
    await editLine(world, form, tag, index === undefined ? undefined : form.lineList(tag).list[index]!.id);
  };
  const form = opened.form!;
  return {
    opened,
    form,
    world,
    line,
    write: (edits: Values, index?: number) => line(form, 'm_kalemler', index, edits),
    problem: () => opened.problem.get(),
    async save(): Promise<Values | undefined> {
      await opened.save();
      // Takes the latest call that carried a `kart`. If a check stops the save, nothing new was
      // sent, so this gives the body of an earlier save, or undefined if there was none.
      return world.calls.findLast(({ args }) => 'kart' in args)?.args.kart;
    },
  };
}

/**
 * Types the fields one after another and lets the rules finish after each, so the order of the
 * entries matters: a currency listed before an amount has its rate by the time the amount is
 * typed. An object, such as an account row, is also passed as the third argument. Don't use it
 * while a rule waits for something the test itself has yet to deliver, as it would never return.
 */
async function fill(form: FormModel, edits: Values) {
  for (const [name, value] of Object.entries(edits)) {
    form.setAsUser(name, value, typeof value === 'object' ? value : undefined);
    await form.waitForRules();
  }
}
/**
 * Kind codes are the ones a stored voucher has in `turu`.
 */
const fresh = (kind: string): FormOpenProps => ({ mod: 'New', parameters: { fisTurNoSend: kind } });

test.each<[does: string, kind: string, lira: string, problem: string]>([
  // 36.41 dollars are 1501.348145 lira: no amount of money meets that to the last digit.
  ['dollars meet lira as they are booked', '1', '1501.35', ''],
  ['a kuruş too little', '1', '1501.34', 'Alacak ve borç miktarı eşit olmalıdır!'],
  ['some kinds have one side only', '4', '7', ''],
])('%s', async (_, kind, lira, problem) => {
  const slip = await open(fresh(kind));
  slip.form.setAsUser('fisno', 'MF900');
  await slip.write({ _key_muh_hesapkarti: account('102.03'), _key_sis_doviz: USD, borc: '36.41' });
  await slip.write({ _key_muh_hesapkarti: account('320.01'), alacak: lira });
  await slip.save();
  expect(slip.problem()).toBe(problem);
  // A refused voucher must not reach the server, so looking it up by number has to find nothing.
  expect(one('muh_muhasebefisi_listele', 'fisno', 'MF900')?.turu).toBe(problem ? undefined : kind);
});

test.each([
  ['whose list names its currency', {}],
  ['whose card alone does', { _key_sis_doviz: undefined }],
])(
  '5 000 dollars are no 5 000 lira, though nobody has chosen their currency: an account %s',
  async (_, more) => {
    // Sets the main currency and the names of currencies, which the texts below need: "TL" in the
    // confirmation and "USD" on the card.
    Object.assign(data, { anadovizkey: TL, anadovizadi: 'TL', dovizKurList: [{ _key: USD, adi: 'USD' }] });
    const slip = await open(fresh('1'));
    await slip.write({ _key_muh_hesapkarti: { ...account('102.03'), ...more }, borc: '5000' });
    await slip.write({ _key_muh_hesapkarti: account('320.01'), alacak: '206172.5' });
    // 5000 × 41.2345 = 206172.5, written with three decimals. The lira line has rate 1.
    expect(slip.form.lines('m_kalemler')).toMatchObject([
      { _key_sis_doviz: Number(USD), yerelborc: '206172.500' },
      { dovizkuru: '1' },
    ]);
    expect(await recordConfirmationTexts(slip.opened)).toContain('Toplam: 206 172,50 TL');
    // Calls the card's own text function for both lines. A line in the main currency gives "", so
    // its amount isn't shown twice.
    const [foreign, own] = slip.form.lines('m_kalemler').map(VoucherForm.def.tabs![0]!.cardTexts!);
    expect([foreign, own]).toEqual([{ foreign: '5 000,00 USD' }, { foreign: '' }]);
  },
);

// Covers both sources of a line's currency: chosen by the user in a new voucher, and read from the
// server. In both cases 100 dollars × 41.2345 must remain 4123.45 lira after the account is
// changed. Kind 4 may be saved with a single line.
test('dollars that were chosen, or are booked, stay dollars when their line gets another account', async () => {
  const dollars = { _key_sis_doviz: USD, dovizkuru: '41.2345', borc: '100.00', yerelborc: '4123.450' };
  const slip = await open(fresh('4'));
  slip.form.setAsUser('fisno', 'MF901');
  await slip.write({ _key_muh_hesapkarti: account('320.01'), _key_sis_doviz: USD, borc: '100.00' });
  await slip.write({ _key_muh_hesapkarti: account('100.01') }, 0);
  expect(slip.form.lines('m_kalemler')).toMatchObject([dollars]);
  await slip.save();
  const { _key } = one('muh_muhasebefisi_listele', 'fisno', 'MF901')!;
  const stored = await open({ mod: 'Modify', data: { _key } });
  await stored.write({ _key_muh_hesapkarti: account('320.01') }, 0);
  const [line] = stored.form.lines('m_kalemler');
  // The stored currency may be a record or a bare key, and the server writes decimals its own way,
  // so both values are normalised before they are compared.
  expect([String(keyOf(line!._key_sis_doviz)), Number(line!.yerelborc)]).toEqual([USD, 4123.45]);
});

// The line starts with shares of 50, 30 and 20 percent. The last is swapped for a new one of 20,
// and the amount becomes 1000, so the parts must be 500, 300 and 200. The other two lines are set
// to 200 and 800 on the opposite side because this kind has to balance.
test('another amount is divided again, and every share is sent with its key', async () => {
  const slip = await open({ mod: 'Modify', data: voucher('Ofis kirası ve aidat') });
  await slip.line(slip.form, 'm_kalemler', 0, async line => {
    line.lineList('m_masrafkalemleri').remove(line.lineList('m_masrafkalemleri').list[2]!.id);
    await slip.line(line, 'm_masrafkalemleri', undefined, {
      _key_muh_masrafmerkezi: centre('MM005'),
      oran: '20',
    });
    await fill(line, { alacak: '1000' });
  });
  await slip.write({ borc: '200' }, 1);
  await slip.write({ borc: '800' }, 2);
  // `form.record` still holds the voucher as it was read, so the keys of all three old shares can
  // be found here, also that of the removed one.
  const before = slip.form.record.m_kalemler[0].m_masrafkalemleri;
  const [rent] = (await slip.save())!.m_kalemler;
  expect(slip.problem()).toBe('');
  expect(rent.m_masrafkalemleri).toMatchObject([
    { _key: before[0]._key, alacak: '500' },
    { _key: before[1]._key, alacak: '300' },
    { _key: 0, alacak: '200' },
  ]);
  expect(rent.m_silinecek_masrafkalemleri).toEqual([before[2]._key]);
});

// The user typed lira, so lira stay and dollars follow the rate: 4000 / 40 = 100, then 4000 / 32 =
// 125. The cost centre's 60 percent goes from 60 to 75 although its line isn't opened again.
test('another day’s rate changes the dollars of an amount in lira, also for cost centres and reports', async () => {
  const rates = { [USD]: '40' };
  const slip = await open(fresh('4'), { rates });
  await slip.line(slip.form, 'm_kalemler', undefined, async line => {
    await fill(line, { _key_muh_hesapkarti: account('770.01'), _key_sis_doviz: USD, yerelborc: '4000' });
    await slip.line(line, 'm_masrafkalemleri', undefined, {
      _key_muh_masrafmerkezi: centre('MM005'),
      oran: '60',
    });
  });
  slip.form.setAsUser('fisno', 'MF902');
  slip.form.setAsUser('_key_sis_doviz_raporlama', USD);
  // Changes the object that the services were given. It has to come before the new date, since the
  // date is what makes the form look for a rate again.
  rates[USD] = '32';
  slip.form.setAsUser('tarih', '2026-02-02');
  const sent = (await slip.save())!;
  expect(sent.raporlamadovizkuru).toBe('32');
  const [spread] = sent.m_kalemler;
  expect(spread).toMatchObject({ borc: '125.000', m_masrafkalemleri: [{ borc: '75' }] });
});

// When the new day has no rate, the reporting rate of 40 stays and a message mentions the old
// rate. When there was no rate to begin with, the field remains null and no message may appear.
test.each([
  ['never keeps the old rate for the reports without a word', '40', [expect.stringContaining('eski kur')]],
  ['has nothing to say where there was none', null, []],
])('a voucher of another day %s', async (_, rate, said) => {
  const rates: Record<string, string> = rate ? { [USD]: rate } : {};
  const { form, world } = await open(fresh('4'), { rates });
  form.setAsUser('_key_sis_doviz_raporlama', USD);
  await form.waitForRules();
  delete rates[USD];
  form.setAsUser('tarih', '2026-02-02');
  await form.waitForRules();
  expect([form.values.raporlamadovizkuru, world.messages]).toEqual([rate, said]);
});

// At the new rate 4000 / 41.23 is 97.017 dollars. Percentages that add up to 100 must give exactly
// that sum, with nothing lost to rounding. Two shares of 25 percent are 24.25425 each, and the
// expected 48.50 is twice 24.25.
test.each([
  ['all of it', ['33.33', '33.33', '33.34'], '97.017'],
  ['half of it', ['25', '25'], '48.50'],
])('cost centres have %s, whatever a new rate makes of the dollars', async (_, percents, expected) => {
  const rates = { [USD]: '41.2345' };
  const slip = await open(fresh('4'), { rates });
  await slip.line(slip.form, 'm_kalemler', undefined, async line => {
    await fill(line, { _key_muh_hesapkarti: account('770.01'), _key_sis_doviz: USD, yerelborc: '4000' });
    for (const oran of percents)
      await slip.line(line, 'm_masrafkalemleri', undefined, {
        _key_muh_masrafmerkezi: centre('MM005'),
        oran,
      });
  });
  rates[USD] = '41.23';
  slip.form.setAsUser('tarih', '2026-02-02');
  slip.form.setAsUser('fisno', `MF91${percents.length}`);
  const [sent] = (await slip.save())!.m_kalemler;
  expect(sent.borc).toBe('97.017');
  expect(sumField(sent.m_masrafkalemleri, 'borc').eq(expected)).toBe(true);
});

// The counterpart to typed lira: here the dollars were stored, so they stay at 100 and the lira
// follow, from 4000 at rate 40 to 3200 at rate 32. The share therefore stays at 60 and is sent
// with the decimals the server gave it. A copy has to behave the same.
test.each([false, true])(
  'stored dollars keep their cost centres on another day; a copy: %s',
  async isDataCopy => {
    const shares = [{ _key_muh_masrafmerkezi: centre('MM005')._key, oran: '60', borc: '60', alacak: '0' }];
    const dollars = { _key_sis_doviz: USD, dovizkuru: '40', m_masrafkalemleri: shares };
    // The order of the spreads matters: `line` sets `yerelborc` to the same 100 as `borc`, and the
    // later entry replaces it with 4000.
    const m_kalemler = [{ ...line(account('770.01'), '100'), ...dollars, yerelborc: '4000' }];
    const kart = { turu: '4', fisno: 'MF903', tarih: '2026-03-01', m_kalemler };
    const { key } = call('muh_muhasebefisi_ekle', { kart });
    const props: FormOpenProps = { mod: 'Modify', data: { _key: key, turu: '4' }, isDataCopy };
    // A key with a date after the currency gives the rate of that day alone; other days use the
    // plain key.
    const slip = await open(props, { rates: { [USD]: '40', [`${USD} 2026-02-02`]: '32' } });
    slip.form.setAsUser('tarih', '2026-02-02');
    await slip.form.waitForRules();
    slip.form.setAsUser('fisno', 'MF904');
    const [sent] = (await slip.save())!.m_kalemler;
    expect(sent).toMatchObject({ yerelborc: '3200.000', m_masrafkalemleri: [{ borc: '60.0000000000' }] });
  },
);

test('after a change to last year’s fiscal period all that is entered and shown belongs to that year', async () => {
  // `data` is shared by all tests here, and `beforeEach` doesn't reset the period, so the old
  // dates are kept and put back at the end.
  const { donem_baslangic_tarihi, donem_bitis_tarihi } = data;
  Object.assign(data, { donem_baslangic_tarihi: '2025-01-01', donem_bitis_tarihi: '2025-12-31' });
  const [plain, opening] = [await open(fresh('4')), await open(fresh('6'))];
  // Kind 4 gets the last day of the finished year, while kind 6, which opens a period, gets its
  // first day.
  expect([plain, opening].map(({ form }) => form.values.tarih)).toEqual(['2025-12-31', '2025-01-01']);
  // `baseRequest` is a function, so the period is read when the list asks and not when the module
  // is loaded.
  const { params } = (LedgerAccountList.def.baseRequest as () => Values)();
  expect(params).toEqual({ baslangictarihi: '2025-01-01', tarih: '2025-12-31' });
  Object.assign(data, { donem_baslangic_tarihi, donem_bitis_tarihi });
});

test('a rate that arrives while a cost centre’s share is entered counts for that share', async () => {
  const slip = await open(fresh('4'));
  // Filled with the promise's resolver once the form asks for a rate, so the test decides when the
  // answer comes.
  let comes: (rate: string) => void = () => {};
  slip.world.fetchRate = () => new Promise(answer => (comes = answer));
  await slip.line(slip.form, 'm_kalemler', undefined, async line => {
    // These two fields are set without waiting for the rules. The currency's rule is held up by
    // the rate, which comes only later inside the share, so `fill` would block here for good.
    line.setAsUser('_key_sis_doviz', USD);
    line.setAsUser('yerelborc', '4000');
    await slip.line(line, 'm_masrafkalemleri', undefined, async share => {
      await fill(share, { _key_muh_masrafmerkezi: centre('MM005'), oran: '60' });
      // The share already has its 60 percent while the line still has no dollars. The rate then
      // makes 4000 / 40 = 100 of them, and the share must become 60.
      comes('40');
      await line.waitForRules();
    });
    await fill(line, { _key_muh_hesapkarti: account('770.01') });
  });
  slip.form.setAsUser('fisno', 'MF905');
  expect((await slip.save())!.m_kalemler).toMatchObject([
    { borc: '100.000', m_masrafkalemleri: [{ borc: '60' }] },
  ]);
});

// Two people open the same voucher before either saves. One sets the first share to 10 percent,
// the other sets the amount to 1000. Whoever saves second must send both changes, 100, 300 and
// 200, without being asked, because they touched different things.
test.each(['first', 'last'])(
  'one gives a cost centre another part while somebody else changes the amount: the part is stored %s',
  async turn => {
    const data = voucher('Ofis kirası ve aidat');
    const [one, other] = [await open({ mod: 'Modify', data }), await open({ mod: 'Modify', data })];
    await one.line(one.form, 'm_kalemler', 0, line => one.line(line, 'm_masrafkalemleri', 0, { oran: '10' }));
    await other.write({ alacak: '1000' }, 0);
    await other.write({ borc: '200' }, 1);
    await other.write({ borc: '800' }, 2);
    const [before, after] = turn === 'first' ? [one, other] : [other, one];
    await before.save();
    const [rent] = (await after.save())!.m_kalemler;
    expect(rent.m_masrafkalemleri.map(({ alacak }: Values) => Number(alacak))).toEqual([100, 300, 200]);
    expect(after.world.questionTitles).not.toContain('Bu Arada Değişmiş');
  },
);

// The middle column lists new percentages for existing shares, by position; the last one lists all
// shares expected on the server at the end. A duplicate set of shares after the second save would
// make that list longer.
test.each([
  ['new', [], ['30', '70']],
  ['stored', ['20'], ['20', '30', '20', '30']],
  ['copied', [], ['50', '30', '20']],
])(
  'a %s voucher whose answer was lost takes what is typed since, and keeps one set of cost centres',
  async (state, changed, percents) => {
    let network = 'there';
    const server = (method: string, args: Values): CallOutcome => {
      const reply = call(method, args);
      // The first save reaches the server before the connection is marked as gone, so the voucher
      // is stored and only the answer is lost. Later calls also stay unanswered until the test
      // sets "back". That value differs from "there" so that the second save isn't cut off too.
      if (network === 'there' && /_(ekle|guncelle)$/.test(method)) network = 'gone';
      return network === 'gone' ? { state: 'unknown' } : { state: 'done', reply };
    };
    const isNew = state === 'new';
    const data = voucher('Ofis kirası ve aidat');
    const isDataCopy = state === 'copied';
    const slip = await open(isNew ? fresh('4') : { mod: 'Modify', data, isDataCopy }, { server });
    // New and copied vouchers start without a number, so they need one here.
    if (state !== 'stored') slip.form.setAsUser('fisno', 'MF906');
    await slip.line(slip.form, 'm_kalemler', isNew ? undefined : 0, async line => {
      if (isNew) await fill(line, { _key_muh_hesapkarti: account('770.01'), borc: '100' });
      const share = (index: number | undefined, edits: Values) =>
        slip.line(line, 'm_masrafkalemleri', index, edits);
      for (const [at, oran] of changed.entries()) await share(at, { oran });
      // A stored voucher already has three shares, so only what follows the third is added: 20,
      // 30, 20 and then 30. For a copy nothing is left to add.
      for (const oran of isNew ? percents : percents.slice(3))
        await share(undefined, { _key_muh_masrafmerkezi: centre('MM005'), oran });
    });
    await slip.save();
    expect(slip.problem()).toMatch('yapılmış olabilir');
    network = 'back';
    slip.form.setAsUser('aciklama', 'Kargo');
    await slip.save();
    expect(slip.problem()).toBe('');
    const stored = call('muh_muhasebefisi_getir', { key: voucher('Kargo')._key }).result;
    expect(stored.m_kalemler).toHaveLength(isNew ? 1 : 3);
    const shares: Values[] = stored.m_kalemler[0].m_masrafkalemleri;
    expect(shares.map(({ oran }) => String(Number(oran)))).toEqual(percents);
  },
);

// 1000.01 / 41.2345 is sent as 24.252 dollars, but the server keeps whole cents. The comparison
// that looks for the voucher must allow for that. The single question "Kaydet" shows that the user
// isn't bothered with the lost answer.
test('a voucher whose save got no answer is found, although the server rounds its dollars to cents', async () => {
  const server = (method: string, args: Values): CallOutcome => {
    const reply = call(method, args);
    return method.endsWith('_ekle') ? { state: 'unknown' } : { state: 'done', reply };
  };
  const slip = await open(fresh('4'), { server });
  slip.form.setAsUser('fisno', 'MF907');
  await slip.write({ _key_muh_hesapkarti: account('102.03'), _key_sis_doviz: USD, yerelborc: '1000.01' });
  const sent = (await slip.save())!;
  expect([sent.m_kalemler[0].borc, slip.problem()]).toEqual(['24.252', '']);
  expect(slip.world.questionTitles).toEqual(['Kaydet']);
});

// The two cases limit the comparison from both sides. It must accept dollars that differ by the
// server's rounding, yet notice that a reporting rate of 41.2512 isn't the stored 41.25, although
// both are the same to two decimals.
test.each<[does: string, arrives: boolean, edits: [head: Values, line: Values], problem: string]>([
  // 1000.01 lira are 24.252 dollars.
  ['is found though its dollars are stored in whole cents', true, [{}, { yerelborc: '1000.01' }], ''],
  [
    'isn’t taken for what was there before',
    false,
    [{ raporlamadovizkuru: '41.2512' }, {}],
    'yapılmış olabilir',
  ],
])('a correction whose answer was lost %s', async (_, arrives, [head, line], problem) => {
  const server = (method: string, args: Values): CallOutcome => {
    const isSave = method.endsWith('_guncelle');
    // A correction that doesn't arrive never gets to `call`, so the server keeps the old voucher.
    // The form gets the same unknown outcome either way and has to find out by reading.
    const reply = isSave && !arrives ? {} : call(method, args);
    return isSave ? { state: 'unknown' } : { state: 'done', reply };
  };
  const first = await open(fresh('4'));
  // The currency comes before its rate, so the typed 41.25 is entered after the currency's rule
  // has run and isn't replaced by it.
  await fill(first.form, { fisno: 'MF908', _key_sis_doviz_raporlama: USD, raporlamadovizkuru: '41.25' });
  await first.write({ _key_muh_hesapkarti: account('102.03'), _key_sis_doviz: USD, borc: '10' });
  await first.save();
  const data = one('muh_muhasebefisi_listele', 'fisno', 'MF908');
  const slip = await open({ mod: 'Modify', data }, { server });
  await fill(slip.form, head);
  await slip.write(line, 0);
  await slip.save();
  // `toMatch('')` would accept any text, so an expected empty problem is turned into a pattern
  // that matches nothing but the empty text.
  expect(slip.problem()).toMatch(problem || /^$/);
});

test.each([
  ['that never arrived isn’t called stored', false, 'yapılmış olabilir'],
  ['whose answer was lost is found', true, ''],
])('another cost centre %s', async (_, arrives, problem) => {
  const server = (method: string, args: Values): CallOutcome => {
    const isSave = method.endsWith('_guncelle');
    const reply = isSave && !arrives ? {} : call(method, args);
    return isSave ? { state: 'unknown' } : { state: 'done', reply };
  };
  const slip = await open({ mod: 'Modify', data: voucher('Ofis kirası ve aidat') }, { server });
  await slip.line(slip.form, 'm_kalemler', 0, async line => {
    // With the untouched 30 and 20, the percentages 16.6667 and 33.3333 add up to 100.
    await slip.line(line, 'm_masrafkalemleri', 0, { oran: '16.6667' });
    await slip.line(line, 'm_masrafkalemleri', undefined, {
      _key_muh_masrafmerkezi: centre('MM005'),
      oran: '33.3333',
    });
  });
  await slip.save();
  expect(slip.problem()).toMatch(problem || /^$/);
});

test('if two users change the share of a cost centre, the question names it with both shares', async () => {
  const data = voucher('Ofis kirası ve aidat');
  const texts: string[] = [];
  // Both vouchers are opened while this array is built, before the first pass saves. The second
  // save therefore starts from outdated data and finds 10 on the server against its own 20.
  for (const [slip, oran] of [
    [await open({ mod: 'Modify', data }), '10'],
    [await open({ mod: 'Modify', data }), '20'],
  ] as const) {
    // Keeps the text of the conflict question and answers whatever is asked with the first choice,
    // so that the save can go on.
    slip.world.askUser = askUserWith(async (title, text, choices) => {
      if (title === 'Bu Arada Değişmiş') texts.push(text);
      return choices[0];
    });
    await slip.line(slip.form, 'm_kalemler', 0, line => slip.line(line, 'm_masrafkalemleri', 0, { oran }));
    await slip.save();
  }
  expect(texts).toEqual([
    expect.stringMatching(/\nYönetim · 20,00[\s\S]*\nOran \(%\)\nSizde: 20,00\nSunucuda: 10,00/),
  ]);
});

// Amounts of untouched lines keep the server's spelling with ten decimals, which shows that they
// weren't calculated or formatted again on the way.
test('a line that was not opened is sent as it was read, its cost centres too', async () => {
  const slip = await open({ mod: 'Modify', data: voucher('Ofis kirası ve aidat') });
  slip.form.setAsUser('aciklama', 'Kira');
  const { m_kalemler, turu } = (await slip.save())!;
  expect(turu).toBe('1');
  expect(m_kalemler.map((line: Values) => line.m_masrafkalemleri.length)).toEqual([3, 0, 0]);
  expect(m_kalemler[0]).toMatchObject({ yerelborc: '18000.0000000000', kdvdurumu: 'H' });
});

test('closing lines replace the stored ones, whose keys are sent as removed', async () => {
  data.donem_bitis_tarihi = '2026-12-31';
  const kasa = account('100.01');
  const kart = { turu: '5', fisno: 'MF901', tarih: '2026-12-31', durum: '1', m_kalemler: [line(kasa, '5')] };
  const { key } = call('muh_muhasebefisi_ekle', { kart });
  const props: FormOpenProps = { mod: 'Modify', data: { _key: key, turu: '5' } };
  // A null answer closes the question about the branch. `closingLinesRule` then ends before it
  // fetches anything, and the voucher keeps its one line.
  const back = await open(props, { answers: { Uyarı: null } });
  back.form.emit('press:kapanisfisihazirla');
  await back.form.waitForRules();
  expect(back.form.lines('m_kalemler')).toHaveLength(1);

  const slip = await open(props, { answers: { Uyarı: 'Tüm Şubeler' } });
  // Has to be read before the button is pressed, because the fetched lines then take the place of
  // this one.
  const stored = slip.form.lines('m_kalemler')[0]!._key;
  slip.form.emit('press:kapanisfisihazirla');
  await slip.form.waitForRules();
  const sent = (await slip.save())!;
  expect(slip.problem()).toBe('');
  expect(sent.m_silinecek_kalemler).toEqual([stored]);
  const lines = call('muh_muhasebefisi_getir', { key }).result.m_kalemler;
  expect(lines).toHaveLength(sent.m_kalemler.length);
  expect(lines.length).toBeGreaterThan(5);
});
/**
 * Builds a debit line in the main currency for vouchers that are written straight to the server,
 * hence the same number in both amounts.
 */
const line = ({ _key }: Values, borc: string) => ({ _key_muh_hesapkarti: _key, borc, yerelborc: borc });

test('a cancelled voucher can only be looked at; its copy is a new one without its numbers', async () => {
  const row = voucher('Çift girilmiş');
  const shown = await open({ mod: 'Modify', data: row });
  expect(shown.world.questionTitles).toEqual(['İptal Edilmiş']);
  expect(shown.form.isReadOnly.get()).toBe(true);
  const copy = await open({ mod: 'Modify', isDataCopy: true, data: row });
  expect(copy.form.isReadOnly.get()).toBe(false);
  expect([copy.form.values.fisno, copy.form.values.yevmiyeno]).toEqual([undefined, undefined]);
});

/**
 * These texts are compared as whole array entries, so punctuation and even the double space in
 * `nobody` must agree with what the form says.
 */
const refused = 'Eksik veya Hatalı Giriş!';
const document = 'Belge No , Belge Tarihi ve Belge Türü boş bırakılamaz!';
const nobody = 'Form ba/bs hesaplaması yapılabilmesi için  cari hesap bilgisini girmelisiniz!!';
test.each<[does: string, kind: string, code: string, edits: Values, said: string | null]>([
  ['an account with a debit', '1', '770.01', { borc: '5' }, null],
  ['no amount', '1', '770.01', {}, refused],
  ['a main account', '1', '770', { borc: '5' }, 'Uyarı'],
  ['money that comes into no box', '2', '770.01', { borc: '5' }, 'Uyarı'],
  ['money that comes into a box', '2', '100.01', { borc: '5' }, null],
  ['a document without its day', '1', '770.01', { borc: '5', islemfisno: 'A1' }, document],
  ['a sale to nobody', '1', '600.01', { alacak: '5', mfkturu: 'S' }, nobody],
])('a first line: %s', async (_, kind, code, edits, said) => {
  // Both checks are switched on in every case, so the first five rows also show that they leave
  // lines without document data or a kind alone.
  const wanted = ['belgetarihnoturzorunlulugu', 'formbabsdecarizorunlu'];
  const parameters = Object.fromEntries(wanted.map(name => [`muh.muhasebefisi.${name}`, 'E']));
  const slip = await open(fresh(kind), { parameters });
  await slip.write({ _key_muh_hesapkarti: account(code), ...edits });
  expect(slip.form.lines('m_kalemler')).toHaveLength(said ? 0 : 1);
  // Some refusals arrive as a message and others as the title of a question, so both lists are
  // searched.
  if (said) expect([...slip.world.messages, ...slip.world.questionTitles]).toContain(said);
});

// Without a rate the field is null and unlocked, so the user can type one: 10 × 40 = 400.
test('a currency without a known rate needs a typed one', async () => {
  const slip = await open(fresh('1'), { rates: {} });
  await slip.line(slip.form, 'm_kalemler', undefined, async line => {
    await fill(line, { _key_muh_hesapkarti: account('102.03'), _key_sis_doviz: USD, borc: '10' });
    expect(line.values.dovizkuru).toBeNull();
    expect(line.observableField('muh_muhasebefisi_kalemi.dovizkuru').get().field.readonly).toBe(false);
    await fill(line, { dovizkuru: '40' });
  });
  expect(slip.form.lines('m_kalemler')[0]).toMatchObject({ yerelborc: '400.000' });
});

// The second case uses `$'` and `$&`, which `String.replace` treats as patterns in a replacement
// text. They must come out literally. It also fixes that a placeholder is filled once, and a
// repeated one stays as it is.
test.each<[format: string, values: Values, text: string]>([
  ['[turu] [fisno] [aciklama] [tarih]', { mfkturu: 'A', islemfisno: 123 }, 'A 123   '],
  ['[fisno] $& [fisno]', { islemfisno: "$'1" }, "$'1 $& [fisno]"],
])('a line is described by %s', (format, values, text) => {
  expect(lineForms.describeLine(format, values)).toBe(text);
});

const typedLast = { islemfisno: 'A7', islemtarihi: '2026-03-02' };
test.each<[string, Values, later: Values, string]>([
  ['with what is typed after its kind', typedLast, {}, 'A A7 Yurtiçi Satıcılar 02.03.2026'],
  ['also when it is opened once more for that', {}, typedLast, 'A A7 Yurtiçi Satıcılar 02.03.2026'],
  ['but not where somebody has written', { aciklama: 'Kira' }, typedLast, 'Kira'],
])('a company has its lines described, %s', async (_, edits, later, aciklama) => {
  const setting = 'muh.muhasebefisi.otomatiksatiraciklamasi';
  const parameters = { [setting]: 'E', [`${setting}formati`]: '[turu] [fisno] [aciklama] [tarih]' };
  const slip = await open(fresh('4'), { parameters });
  const own = { _key_muh_hesapkarti: account('100.01'), borc: '5' };
  await slip.write({ ...own, _key_muh_hesapkarti_karsi: account('320.01'), mfkturu: 'A', ...edits });
  // Opens the same line a second time. A description made by the form is built again from the new
  // values, while one that somebody typed stays.
  await slip.write(later, 0);
  expect(slip.form.lines('m_kalemler')).toMatchObject([{ aciklama }]);
});

test.each([
  ['the company’s usual one', '2', '2'],
  ['the first one', undefined, '1'],
])('the copy of a voucher has the status of a new one: %s', async (_, usual, durum) => {
  // The stored status is chosen to differ from the expected one in both cases, so a copy that
  // simply kept it would fail.
  const kart = { ...voucher('Ofis kirası ve aidat'), fisno: 'MF909', durum: usual ? '1' : '2' };
  const { key } = call('muh_muhasebefisi_ekle', { kart });
  const parameters = { 'muh.muhasebefisi.durumontanimli': usual };
  const { form } = await open({ mod: 'Modify', data: { _key: key }, isDataCopy: true }, { parameters });
  expect(form.values.durum).toBe(durum);
});

/**
 * "rate" is no field: it marks the moment when the awaited rate arrives. In all orders the typed
 * 1501.35 lira must stay, and 1501.35 / 41.2345 gives 36.410 dollars. Calculating the lira back
 * from those would give 1501.348145.
 */
const steps = {
  lira: ['yerelborc', '1501.35'],
  usd: ['_key_sis_doviz', USD],
  rate: ['rate', [USD, '41.2345']],
} as const;
test.each<[string, (keyof typeof steps)[], string]>([
  ['lira, then the currency and its rate', ['lira', 'usd', 'rate'], '36.410'],
  ['lira while the rate is on its way', ['usd', 'lira', 'rate'], '36.410'],
  ['lira once it is there', ['usd', 'rate', 'lira'], '36.410'],
])('%s: they stay, and the books balance', async (_, order, borc) => {
  // The voucher is saved to a demo company of its own, while `account` still reads from `demo`, so
  // both must give an account the same key.
  const { callServer: server } = createDemoCompany();
  const { form, line, save, open } = await openWithSlowRates(VoucherForm.def, fresh('1'), {
    server,
    defaults: { currency: TL },
  });
  const dollars = order.map((name): [string, any] => [...steps[name]]);
  await line(
    lineForms.VoucherLineForm.line,
    'm_kalemler',
    undefined,
    ['_key_muh_hesapkarti', account('102.03')],
    ...dollars,
  );
  await line(
    lineForms.VoucherLineForm.line,
    'm_kalemler',
    undefined,
    ['_key_muh_hesapkarti', account('320.01')],
    ['alacak', '1501.35'],
  );
  expect(form.lines('m_kalemler')[0]).toMatchObject({ borc, yerelborc: '1501.35' });
  form.setAsUser('fisno', 'MF901');
  await save();
  expect(open.problem.get()).toBe('');
});

test.each([
  ['2', ['alacak', 'yerelalacak']],
  ['3', ['borc', 'yerelborc']],
])('the first line of cash vouchers has one side only: kind %s can’t have %j', async (kind, names) => {
  const slip = await open(fresh(kind));
  await slip.line(slip.form, 'm_kalemler', undefined, line => {
    // The check runs inside the line's work, before the helper accepts the line, so it sees the
    // locks of a first line that is still empty.
    const isLocked = (name: string) =>
      line.observableField(`muh_muhasebefisi_kalemi.${name}`).get().field.readonly;
    expect(['borc', 'alacak', 'yerelborc', 'yerelalacak'].filter(isLocked)).toEqual(names);
  });
});
