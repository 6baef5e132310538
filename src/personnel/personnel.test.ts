/*
 * Drives the personnel forms and lists against replies written in the test or against a demo
 * company, and checks what is sent, shown and asked. Most form tests open a form, act as the user
 * and then save; those about colleagues change the stored record between the user's edit and the
 * save. The small helpers form and save supply a template and the usual replies. Where a demo
 * company answers, results are read back from it after the save, so its own computing and storing
 * take part.
 */
import { data } from '@/core/data';
import { formatDay, today } from '@/core/days';
import { navigation } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import { appServices } from '@/framework/appServices';
import { createFormDraft, restoreFormDraft } from '@/framework/form/formDraft';
import { OpenLine } from '@/framework/form/openLine';
import { field, page, valueName } from '@/framework/form/template';
import { openWithSlowRates, saveInTest } from '@/framework/form/testing';
import type { FormDefinition, Values } from '@/framework/form/types';
import type { ListContext, ListDefinition, RequestPart } from '@/framework/list/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { createDemoCompany } from '../../demo-server/testing.ts';
import { ExtraPaySlipForm, ExtraPaySlipList } from './deductions/extraPaySlips';
import { WageGarnishmentForm } from './deductions/wageGarnishmentForm';
import { leaveRequestReports } from './employeeReports';
import { EmployeeForm, EmployeeMonthlyItemForm } from './employees/employeeForm';
import { EmployeeHistoryList } from './employees/employeeHistory';
import { EmployeeRelativeForm } from './employees/relativeForm';
import { EmployeeRelativeList } from './employees/relativeList';
import { countDaysAway } from './leaves/leaveDays';
import { LeaveForm } from './leaves/leaveForm';
import { EarnedLeaveList, LeaveList, YearlyLeaveList } from './leaves/leaveLists';
import { SeverancePayForm } from './severance/severancePayForm';

/**
 * The key is a bigint, and toEqual tells 7n from 7, so a list that turned the key into a number
 * would fail.
 */
const filterOf = (name: string, field = name): RequestPart => ({ filters: [[field, '=', 7n]] });

// The leave chart is restricted by _key itself and not by _key_per_personel, and the years of
// leave take the employee as a parameter instead of a filter.
test.each<[string, { def: ListDefinition<any, any> }, RequestPart]>([
  ['leaves', LeaveList, filterOf('_key_per_personel')],
  ['relatives', EmployeeRelativeList, filterOf('_key_per_personel')],
  ['tracking records', EmployeeHistoryList, filterOf('_key_per_personel')],
  ['the leave chart', EarnedLeaveList, filterOf('_key')],
  ['years of leave', YearlyLeaveList, { params: { _key: 7n } }],
])('%s of one employee are nobody else’s', (_, { def }, part) => {
  // The context holds nothing but the parameters of the screen, hence the casts. A base request
  // that needs more of the list would fail here.
  const base = def.baseRequest as (list: ListContext) => RequestPart;
  expect(
    base({ screenParams: { parameters: { dataScreen: { _key: 7n } } } } as unknown as ListContext),
  ).toEqual(part);
});

// The day back at work isn't counted: from the 1st to the 5th are 4 days. The order of the two
// days doesn't matter, a day and five hours make 2, and without an end there is no count at all.
// From 28 to 30 March only 47 hours may pass where the clocks go forward, which still has to give
// 2.
test.each<[string, string | null, number | undefined]>([
  ['2026-05-01', '2026-05-05', 4],
  ['2026-05-05', '2026-05-01', 4],
  ['2026-05-01', '2026-05-01', 0],
  // The clocks change in between.
  ['2026-03-28', '2026-03-30', 2],
  ['2026-05-01 08:00:00.00', '2026-05-02 13:00:00.00', 2],
  ['2026-05-01', null, undefined],
])('from %s to %s', (from, to, days) => expect(countDaysAway(from, to)).toBe(days));

/**
 * Makes a template of one page with the two lookups for employee and leave, and a plain field for
 * each of the names. These are separated by single spaces, as split would make an empty name of a
 * second one.
 */
const form = (names: string) => [
  page('Kart', [
    field('x._key_per_personel', 'Personel', 'lookup'),
    field('x._key_per_izinkarti', 'İzin', 'lookup'),
    ...names.split(' ').map(name => field(`x.${name}`, name)),
  ]),
];
/**
 * Saves a form after the edits and returns what saveInTest tells about it. The replies of a test
 * come after the template, so they can replace it. The company parameter makes 'B' the state in
 * which new leaves start.
 */
const save = (
  { def }: { def: FormDefinition },
  names: string,
  props: Values,
  edits: Values,
  replies: Values,
) =>
  saveInTest(
    def,
    props,
    {
      replies: { sis_dinamik_ekran_getir: form(names), ...replies },
      parameters: { 'per.personelizin.ontanimlionaydurumu': 'B' },
    },
    edits,
  );

// From 1 to 5 May 2026 are 4 days with the weekend of the 2nd and 3rd included, which is why the
// message speaks of the weekend.
test('a new leave has its days counted and waits for approval as the company wants it', async () => {
  const edits = {
    _key_per_personel: { _key: 5, sicilno: '1002' },
    _key_per_izinkarti: { _key: 7, izinturu: '2' },
    baslangictarihi: '2026-05-01',
    bitistarihi: '2026-05-05',
  };
  const names = 'sicilno baslangictarihi bitistarihi izinligunsayisi onaydurumu';
  // Neither the number of days nor the approval is among the edits: the form has to fill in both,
  // and also has to take sicilno from the chosen employee.
  const { body, app } = await save(LeaveForm, names, { mod: 'New' }, edits, { per_izinler_ekle: 'Eklendi' });
  expect(app.messages[0]).toContain('4 gün. Hafta sonu');
  expect(body).toMatchObject({
    _key_per_personel: 5,
    sicilno: '1002',
    izinligunsayisi: '4.0000',
    onaydurumu: 'B',
  });
});

// From 4 to 13 May are 9 days, and 7 without the weekend. With the end on the 12th the count
// becomes 8 in either case.
test('after another day is chosen the weekend counts again, and the user is told', async () => {
  const week = { baslangictarihi: '2026-05-04', bitistarihi: '2026-05-13' };
  const open = async (izinligunsayisi: string) => {
    const {
      act,
      form: leave,
      app,
    } = await openWithSlowRates(
      LeaveForm.def,
      { mod: 'Modify', data: { _key: 1 } },
      {
        replies: {
          sis_dinamik_ekran_getir: form('baslangictarihi bitistarihi izinligunsayisi'),
          per_izinler_getir: { _key: 1, _key_per_personel: { _key: 5 }, ...week, izinligunsayisi },
        },
      },
    );
    await act(['bitistarihi', '2026-05-12']);
    expect(leave.values.izinligunsayisi).toBe('8.0000');
    return app.messages.join();
  };
  // A stored 7 was corrected by hand, so the user must read that 8 has replaced it. A stored 9 is
  // just what the days give, so nothing of anyone's is lost and no message appears.
  expect(await open('7.0000')).toContain('7 yerine 8');
  expect(await open('9.0000')).toBe('');
});

// The mode is Modify here too; isDataCopy makes it a copy, which is added and not updated. The
// approval 'O' falls back to 'B', while the days and the note are taken along.
test('the copy of an approved leave is not approved', async () => {
  const approved = {
    _key: 1,
    _key_per_personel: { _key: 5 },
    _key_per_izinkarti: { _key: 7 },
    izinligunsayisi: '3',
    onaydurumu: 'O',
    aciklama: 'Yıllık',
  };
  const replies = { per_izinler_getir: approved, per_izinler_ekle: 'Eklendi' };
  const props = { mod: 'Modify', isDataCopy: true, data: { _key: 1 } };
  const { body } = await save(LeaveForm, 'izinligunsayisi onaydurumu aciklama', props, {}, replies);
  expect(body).toMatchObject({ izinligunsayisi: '3', onaydurumu: 'B', aciklama: 'Yıllık' });
});

/**
 * In both versions the count fits the days: 2 from the 4th to the 6th, 10 from the 4th to the
 * 14th. A mixture of the two would show in the body.
 */
const short = { baslangictarihi: '2026-05-04', bitistarihi: '2026-05-06', izinligunsayisi: '2.0000' };
const long = { baslangictarihi: '2026-05-04', bitistarihi: '2026-05-14', izinligunsayisi: '10.0000' };
// Each row has the edits, the answer to the question and the body expected, where undefined means
// that nothing is sent. Who keeps his own start, the 5th, also keeps his own end, the 6th, and so
// 1 day; the colleague's 14th mustn't slip in.
test.each<[string, Values, string, Values | undefined]>([
  ['another start', { baslangictarihi: '2026-05-05' }, 'Sunucudaki Kalsın', undefined],
  [
    'another start',
    { baslangictarihi: '2026-05-05' },
    'Benimki Kalsın',
    { ...short, baslangictarihi: '2026-05-05', izinligunsayisi: '1.0000' },
  ],
  ['an approval', { onaydurumu: 'O' }, 'Sunucudaki Kalsın', undefined],
  ['an approval', { onaydurumu: 'O' }, 'Benimki Kalsın', { ...short, onaydurumu: 'O' }],
  // The rest of what he did is saved, and he reads that this doesn't approve the leave.
  [
    'an approval with a note',
    { onaydurumu: 'O', aciklama: 'Düğün' },
    'Sunucudaki Kalsın',
    { ...long, onaydurumu: 'B', aciklama: 'Düğün' },
  ],
])(
  '%s for a leave that a colleague has made longer: the user is asked, and its values stay together',
  async (...row) => {
    const [, edits, answer, expected] = row;
    const stored = {
      _key: 1,
      _key_per_personel: { _key: 5 },
      _key_per_izinkarti: { _key: 7 },
      onaydurumu: 'B',
    };
    // Read anew through the function below whenever the form asks for the record, so a later
    // assignment acts like a colleague's save.
    let now: Values = { ...stored, ...short };
    const { act, save, app } = await openWithSlowRates(
      LeaveForm.def,
      { mod: 'Modify', data: { _key: 1 } },
      {
        replies: {
          sis_dinamik_ekran_getir: form('baslangictarihi bitistarihi izinligunsayisi onaydurumu aciklama'),
          per_izinler_getir: () => now,
          per_izinler_guncelle: 'Güncellendi',
        },
        answers: { 'Bu Arada Değişmiş': answer },
      },
    );
    await act(...Object.entries(edits));
    // Has to come after the form was opened and edited. Any earlier, the longer leave would be
    // what the user started from, and there would be nothing to ask.
    now = { ...stored, ...long };
    const sent = await save();
    // The question comes in every row, also where the user's values win.
    expect(app.questionTitles).toContain('Bu Arada Değişmiş');
    if (expected) return expect(sent).toMatchObject(expected);
    // Whoever has let his approval go isn't asked whether to save, as if that were one.
    expect([sent, app.questionTitles]).toEqual([undefined, ['Kaydet', 'Bu Arada Değişmiş']]);
  },
);

// The server's hakedilenkidemtutari ends up in the field kidemtazminatitutari. Without an answer,
// the 40000 and 9000 of the employee before must become null, as they would otherwise be stored
// for somebody else.
test.each([
  ['takes over his wage', { maas: '50000', hakedilenkidemtutari: '12345.67' }, '50000', '12345.67'],
  ['keeps nothing of the one before when there is no answer', undefined, null, null],
])('another employee in stored severance pay %s', async (_, computed, maas, kidemtazminatitutari) => {
  const stored = {
    _key: 1,
    _key_per_personel: { _key: 4 },
    maas: '40000',
    kidemhesapla: 'E',
    kidemtazminatitutari: '9000',
  };
  const { body } = await save(
    SeverancePayForm,
    'maas kidemhesapla kidemtazminatitutari',
    { mod: 'Modify', data: { _key: 1 } },
    { _key_per_personel: { _key: 5 } },
    {
      // One method serves two purposes: with key 1 it returns the stored record, with another key
      // what is computed for the employee.
      per_tazminat_hesapla: ({ key }: Values) => (key === 1 ? stored : (computed ?? { state: 'unknown' })),
      per_kidem_ihbar_guncelle: 'Güncellendi',
    },
  );
  // The record keeps its own key, 1, although the employee in it is now 5.
  expect(body).toMatchObject({ _key: 1, _key_per_personel: 5, maas, kidemtazminatitutari });
});

test('a computation that had no answer yet when the app was closed is asked for again', async () => {
  // Until this is true the computation gets a promise that never settles, like a request that was
  // cut off when the app closed.
  let answers = false;
  const around = {
    replies: {
      sis_dinamik_ekran_getir: form('maas'),
      per_tazminat_hesapla: () => (answers ? { maas: '50000' } : new Promise(() => {})),
      per_kidem_ihbar_ekle: 'Eklendi',
    },
  };
  // Two openings of the same form: the first stands for the app before it was closed, the second
  // for the one started afterwards.
  const [before, now] = [
    await openWithSlowRates(SeverancePayForm.def, { mod: 'New' }, around),
    await openWithSlowRates(SeverancePayForm.def, { mod: 'New' }, around),
  ];
  await before.act(['_key_per_personel', { _key: 5 }]);
  // Switched before the draft is restored, because restoring is what has to ask again. The first
  // form never gets its answer.
  answers = true;
  // The way through JSON is that of a stored draft: functions and undefined values don't survive
  // it, so a pending computation has to be recognizable from plain data.
  await restoreFormDraft(now.form, JSON.parse(JSON.stringify(createFormDraft(before.form))));
  expect(await now.save()).toMatchObject({ _key_per_personel: 5, maas: '50000' });
});

// Only the rate 0.759 is in the reply. The two rates for notice pay must be sent as null, and not
// be worked out from the amounts.
test('severance: taxes stand in their fields, and a rate that the server doesn’t say stays empty', async () => {
  const names =
    'kidemhesapla ihbarhesapla ihbargelirvergisi ihbargelirvergisiorani ihbardamgavergisi ihbardamgavergisiorani kidemdamgavergisi kidemdamgavergisiorani';
  const computed = { ihbargelirvergisi: '9765.00', ihbardamgavergisi: '494.11', kidemdamgavergisi: '93.70' };
  const { act, save } = await openWithSlowRates(
    SeverancePayForm.def,
    { mod: 'New' },
    {
      replies: {
        sis_dinamik_ekran_getir: form(names),
        per_tazminat_hesapla: { ...computed, kidemdamgavergisiorani: '0.759' },
        per_kidem_ihbar_ekle: 'Eklendi',
      },
    },
  );
  // Both kinds of pay are switched on before the employee is chosen, so their fields are already
  // in use when the computed amounts arrive.
  await act(['kidemhesapla', 'E'], ['ihbarhesapla', 'E'], ['_key_per_personel', { _key: 5 }]);
  expect(await save()).toMatchObject({
    ...computed,
    kidemdamgavergisiorani: '0.759',
    ihbargelirvergisiorani: null,
    ihbardamgavergisiorani: null,
  });
});

// A day of undefined means that the field isn't touched, while null means that the user empties
// it. Only the first of these keeps the stored day of employee 1007.
test.each<[string, string, string | null | undefined, boolean]>([
  ['who stays after all hasn’t left on the day that was typed meanwhile', '1006', '2026-03-10', false],
  ['who comes back keeps the day on which he left', '1007', undefined, true],
  ['unless that is taken off his card', '1007', null, false],
])('%s', async (_, sicilno, day, hasLeft) => {
  const { findRow, callServer: server } = createDemoCompany();
  const data = findRow('per_personel', 'sicilno', sicilno);
  const { act, save } = await openWithSlowRates(EmployeeForm.def, { mod: 'Modify', data }, { server });
  // The day is typed while durum is 'P', so the change to 'A' afterwards meets a day that the user
  // himself has set.
  if (day !== undefined) await act(['durum', 'P'], ['istenayrilmatarihi', day]);
  // The new gorevi is there to show that the save has reached the server. Otherwise an unchanged
  // leaving day could also mean that nothing was stored.
  await act(['durum', 'A'], ['gorevi', 'Şef']);
  await save();
  const { gorevi, istenayrilmatarihi } = findRow('per_personel', 'sicilno', sicilno);
  // Only whether there is a day counts, so null and an empty text are the same here.
  expect([gorevi, !!istenayrilmatarihi]).toEqual(['Şef', hasLeft]);
});

test('choices that decide about a new employee’s wage and insurance are named unless the user has made them', async () => {
  const { callServer: server, findRow } = createDemoCompany();
  const edits = { adisoyadi: 'Ali Kaya', isebaslamatarihi: '2026-03-02' };
  const { open } = await saveInTest(EmployeeForm.def, { mod: 'New' }, { server }, edits);
  // Leaves out the first text, which is the employee's name, and the first line of what follows,
  // so that only the named choices remain.
  const named = async () => (await recordConfirmationTexts(open)).slice(1).join('\n').split('\n').slice(1);
  expect(await named()).toEqual([
    ...['Ücret Türü: Brüt', 'Ödeme Türü: Aylık', 'Asgari Ücretli: Hayır', 'Sigorta Grubu: Sigorta Yok'],
    ...['Cinsiyet: Kadın', 'Medeni Hali: Bekâr'],
  ]);
  // Choosing 'B' for the wage gives the gross wage that was preset anyway. It is no longer named,
  // since it counts that the user chose it and not that the value differs.
  for (const [name, value] of Object.entries({ sigortagrubu: '2', cinsiyet: 'E', ucretturu: 'B' }))
    open.form!.setAsUser(name, value);
  expect(await named()).toEqual(['Ödeme Türü: Aylık', 'Asgari Ücretli: Hayır', 'Medeni Hali: Bekâr']);

  const data = findRow('per_personel', 'sicilno', '1006');
  // For a stored employee the choices aren't named again: the question consists of his name alone.
  const stored = await saveInTest(EmployeeForm.def, { mod: 'Modify', data }, { server }, { gorevi: 'Şef' });
  expect(await recordConfirmationTexts(stored.open)).toEqual([data.adisoyadi]);
});

test('pay that is switched off isn’t payable; what the rest was computed for stands beside what is typed', async () => {
  const { callServer: server, fetchResult } = createDemoCompany();
  // Asks the server at each call, so it gives the old record before the save and the changed one
  // after it.
  const listed = () => fetchResult('per_kidem_ihbar_listele', { limit: 1 })[0];
  // Taken before anything is edited: the titles must later show these values, and the net notice
  // pay must still be this one.
  const {
    isebaslamatarihi: hired,
    istenayrilmatarihi: day,
    maas,
    ihbartazminattutari,
    netodenenihbartazminattutari: notice,
  } = listed();
  const props = { mod: 'Modify', data: listed() } as const;
  const { act, form, app, save } = await openWithSlowRates(SeverancePayForm.def, props, { server });
  const titles = () =>
    ['isebaslamatarihi', 'istenayrilmatarihi', 'maas', 'ucretsizizingun', 'ihbartazminattutari'].map(
      name => form.observableField(name).get().field.title,
    );
  const plain = [
    ...['İşe Başlama Tarihi', 'İşten Ayrılma Tarihi'],
    ...['Maaş', 'Ücretsiz İzin Günü', 'İhbar Tazminatı Tutarı'],
  ];
  expect(titles()).toEqual(plain);
  // Changes everything from which pay is computed, but doesn't choose an employee, so the amounts
  // in the form still belong to the old values.
  await act(['kidemhesapla', 'H'], ['istenayrilmatarihi', '2027-01-31'], ['maas', '99000']);
  await act(
    ['ucretsizizingun', '300'],
    ['ihbartazminattutari', '150000'],
    ['isebaslamatarihi', '2009-03-02'],
  );
  // In the order of titles(), as the two lists are matched by position. The unpaid days were none,
  // which is shown as 0.
  const before = [
    formatDay(hired),
    formatDay(day),
    formatNumber(maas, 2),
    '0',
    formatNumber(ihbartazminattutari, 2),
  ];
  // A changed field says for which value the amounts hold: a wage of 99000 stands under a title
  // that names the wage from before.
  expect(titles()).toEqual(plain.map((title, at) => `${title} (tutarlar ${before[at]} içindir)`));
  const shown = form.shownFields.map(field => valueName(field.fieldname));
  expect(shown).toContain('ihbartazminattutari');
  expect(shown).not.toContain('kidemtazminatitutari');
  await save();
  expect(app.questionTexts[0]).toContain(`(tutarlar ${formatDay(day)} içindir)`);
  // With severance off, the net total is that of the notice pay alone. It is still the earlier net
  // amount, although 150000 was typed as the gross one.
  expect(listed()).toMatchObject({ kidemtazminatitutari: null, netihbarkidem: notice });
  // The employee again, and the server computes anew.
  await act(['_key_per_personel', form.values._key_per_personel]);
  expect(titles()).toEqual(plain);
});

// Both forms of storing have to count as not computed yet. If zero were taken for an amount,
// switching the pay on would leave the employee with nothing.
test.each([
  ['empty', null],
  ['as nothing, like that of a new record', '0.0000000000'],
])('pay that is switched on later is computed if it was stored %s', async (_, kidemtazminatitutari) => {
  const { callServer: server, fetchResult } = createDemoCompany();
  const listed = () => fetchResult('per_kidem_ihbar_listele', { limit: 1 })[0];
  const before = listed();
  // Opens the form anew for each turn, so the second one knows nothing of the first but what the
  // server has stored.
  const turn = async (kidemhesapla: string) => {
    const { act, save } = await openWithSlowRates(
      SeverancePayForm.def,
      { mod: 'Modify', data: before },
      { server },
    );
    await act(['kidemhesapla', kidemhesapla]);
    await save();
  };
  await turn('H');
  // Makes sure that switching off has changed the total; without this the last expectation would
  // hold even if neither turn did anything.
  expect(listed().netihbarkidem).not.toBe(before.netihbarkidem);
  // Goes past the form straight to the server, to store exactly the empty value or the zero that
  // the row is about.
  fetchResult('per_kidem_ihbar_guncelle', { kart: { _key: before._key, kidemtazminatitutari } });
  await turn('E');
  expect(listed().netihbarkidem).toBe(before.netihbarkidem);
});

// For the stored record the body is only expected to hold the severance amount. The wage has risen
// from 40000 to 50000, and the user must not learn of either.
test.each([
  ['a new one', 'New', { maas: '50000', kidemtazminatitutari: '90000' }],
  ['a stored one, and the wage has risen since', 'Modify', { kidemtazminatitutari: '90000' }],
])('whoever may not see wages stores severance pay without reading any: %s', async (_, mod, sent) => {
  const stored = { _key: 1, _key_per_personel: { _key: 4 }, maas: '40000', kidemhesapla: 'H' };
  const computed = { maas: '50000', hakedilenkidemtutari: '90000' };
  const setup = {
    rights: [],
    replies: {
      sis_dinamik_ekran_getir: form('maas kidemhesapla kidemtazminatitutari'),
      per_tazminat_hesapla: ({ key }: Values) => (key === 1 ? stored : computed),
      per_kidem_ihbar_ekle: 'Eklendi',
      per_kidem_ihbar_guncelle: 'Güncellendi',
    },
  };
  const opened = await openWithSlowRates(SeverancePayForm.def, { mod, data: { _key: 1 } }, setup);
  // The stored record already has employee 4; a new one needs somebody before there is anything to
  // compute.
  if (mod === 'New') await opened.act(['_key_per_personel', { _key: 5 }]);
  await opened.act(['kidemhesapla', 'E']);
  expect(await opened.save()).toMatchObject(sent);
  // Finds 50000 as well as 50 000, so no amount in the thousands may appear in the question, with
  // or without a space between the digits.
  expect(opened.app.questionTexts.join()).not.toMatch(/0 ?000/);
});

// The stored 0.00 is no amount to fall back on, and the server answers that it doesn't know. Left
// at 'E', the record would promise notice pay without a sum.
test('notice pay that can’t be computed is switched off again', async () => {
  const stored = { _key: 1, _key_per_personel: { _key: 4 }, ihbarhesapla: 'H', ihbartazminattutari: '0.00' };
  const { act, form: open } = await openWithSlowRates(
    SeverancePayForm.def,
    { mod: 'Modify', data: { _key: 1 } },
    {
      replies: {
        sis_dinamik_ekran_getir: form('ihbarhesapla ihbartazminattutari'),
        per_tazminat_hesapla: ({ key }: Values) => (key === 1 ? stored : { state: 'unknown' }),
      },
    },
  );
  await act(['ihbarhesapla', 'E']);
  expect(open.values.ihbarhesapla).toBe('H');
});

// The user types 60000 as a gross wage while a colleague stores 42000 net. Whichever is kept,
// amount and kind go together: 60000 net would be a wage that nobody has entered.
test.each([
  ['Benimki Kalsın', { maas: '60000', ucretturu: 'B' }],
  ['Sunucudaki Kalsın', undefined],
])(
  'a gross wage that somebody else has made a net one meanwhile is asked about, and stays whole: %s',
  async (...row) => {
    const [answer, expected] = row;
    const stored = { _key: 1, maas: '50000', ucretturu: 'B', odemeturu: 'A' };
    let now: Values = stored;
    const { act, save, app } = await openWithSlowRates(
      EmployeeForm.def,
      { mod: 'Modify', data: { _key: 1 } },
      {
        replies: {
          sis_dinamik_ekran_getir: form('maas ucretturu odemeturu'),
          per_personel_getir: () => now,
          per_personel_guncelle: 'Güncellendi',
        },
        answers: { 'Bu Arada Değişmiş': answer },
      },
    );
    await act(['maas', '60000']);
    // Assigned after the user's edit, so the form only meets it when it compares with the server
    // while saving.
    now = { ...stored, ucretturu: 'N', maas: '42000' };
    const sent = await save();
    // Two fields differ, amount and kind, but they are one matter and are asked about once.
    expect(app.questionTitles.filter(title => title === 'Bu Arada Değişmiş')).toHaveLength(1);
    if (expected) expect(sent).toMatchObject(expected);
    else expect(sent).toBeUndefined();
  },
);

test('what a colleague changes in severance pay in the meantime stays', async () => {
  const { callServer: server, fetchResult } = createDemoCompany();
  const [data] = fetchResult('per_kidem_ihbar_listele', { limit: 1 });
  const { act, save } = await openWithSlowRates(SeverancePayForm.def, { mod: 'Modify', data }, { server });
  await act(['ihbarhesapla', 'H']);
  // Stored while the form is open with the old wage. The user has touched only the notice pay, so
  // his save must carry the 99000 and not put the old wage back.
  fetchResult('per_kidem_ihbar_guncelle', { kart: { _key: data._key, maas: '99000' } });
  // Only the beginning is compared, since the amount may come with decimals.
  expect(await save()).toMatchObject({ maas: expect.stringMatching(/^99000/), ihbartazminattutari: null });
});

// The number stands twice in these records: within the employee and in a field of its own. The
// second has to follow when another employee is chosen, or 1001 would remain beside employee 5.
test.each([
  ['a garnishment', WageGarnishmentForm],
  ['a relative', EmployeeRelativeForm],
])('%s of another employee has his number', async (_, form) => {
  const stored = { _key: 1, _key_per_personel: { _key: 4, sicilno: '1001' }, sicilno: '1001' };
  const edits = { _key_per_personel: { _key: 5, sicilno: '1002' } };
  // The names of the methods are made from the form's api, so the same test serves both forms. The
  // parameter form hides the helper of that name only in here; save still uses the helper.
  const replies = { [`${form.def.api}_getir`]: stored, [`${form.def.api}_guncelle`]: 'Güncellendi' };
  const { body } = await save(form, 'sicilno', { mod: 'Modify', data: { _key: 1 } }, edits, replies);
  expect(body).toMatchObject({ _key_per_personel: 5, sicilno: '1002' });
});

test('the allowance for a child ends with this year, whenever the fiscal period began', async () => {
  // The period is made to begin in 2025, so an end taken from the year of its start would be
  // 2025-12-31 and give itself away.
  const books = jest.replaceProperty(data, 'donem_baslangic_tarihi', '2025-07-01');
  const child = { _key_per_personel: { _key: 5 }, yakinlikderecesi: '2', agiuygulansin: 'E' };
  const names = 'yakinlikderecesi agiuygulansin agibitistarihi';
  const { body } = await save(EmployeeRelativeForm, names, { mod: 'New' }, child, {
    per_personel_yakini_ekle: {},
  });
  // Put back before the expectation, so that a failing one doesn't leave the changed period to the
  // tests that follow.
  books.restore();
  expect(body).toMatchObject({ agibitistarihi: '2026-12-31' });
});

// The last value is the field that stops the line, or undefined if it is accepted. With kind K an
// item under _key_per_odemekesinti doesn't help, and an amount of 0 is as good as none.
test.each<[string, Values, string | undefined]>([
  ['nothing', {}, '_key_per_kesinti'],
  ['an item of another kind', { _key_per_odemekesinti: { _key: 3 }, tutar: '250' }, '_key_per_kesinti'],
  ['no amount', { _key_per_kesinti: { _key: 3 }, tutar: '0' }, 'tutar'],
  ['both', { _key_per_kesinti: { _key: 3 }, tutar: '250' }, undefined],
])('a fixed deduction with %s', async (_, edits, refused) => {
  // A line is opened from within a card, so an employee form has to be there first, even though it
  // is never saved itself.
  const { form: parentForm, app } = await openWithSlowRates(
    EmployeeForm.def,
    { mod: 'New' },
    { server: createDemoCompany().callServer },
  );
  const opening = { parentForm, linesField: 'm_sabit_odemekesintiler', mod: 'New', title: '' } as const;
  const accepted = jest.fn();
  const open = new OpenLine(EmployeeMonthlyItemForm.line, opening, app, accepted);
  for (const [name, value] of Object.entries({ turu: 'K', ...edits })) open.form.setAsUser(name, value);
  await open.saveAndClose();
  expect(accepted).toHaveBeenCalledTimes(refused ? 0 : 1);
  // That is where the form leads, and what it marks.
  expect(open.form.fieldToReveal.get()).toBe(refused && `per_sabit_odemekesinti.${refused}`);
});

test('a fixed payment whose kind was changed keeps the item of its own kind only', async () => {
  const { form: parentForm, app } = await openWithSlowRates(
    EmployeeForm.def,
    { mod: 'New' },
    { server: createDemoCompany().callServer },
  );
  const opening = { parentForm, linesField: 'm_sabit_odemekesintiler', mod: 'New', title: '' } as const;
  const accepted = jest.fn();
  const open = new OpenLine(EmployeeMonthlyItemForm.line, opening, app, accepted);
  const edits = { turu: 'E', _key_per_odemekesinti: { _key: 3 }, tutar: '250' };
  for (const [name, value] of Object.entries(edits)) open.form.setAsUser(name, value);
  // The kind changes after the item of the old one was entered. In the opposite order there would
  // be nothing left over to remove.
  open.form.setAsUser('turu', 'K');
  open.form.setAsUser('_key_per_kesinti', { _key: 4 });
  await open.saveAndClose();
  // The items of other kinds become 0, not null, and the chosen one is still the whole object,
  // because the line goes back to the card and not to the server.
  expect(accepted.mock.lastCall![0].values).toMatchObject({
    _key_per_odemekesinti: 0,
    _key_per_kesinti: { _key: 4 },
    _key_per_sosyalyardim: 0,
  });
});

test.each<[string, { def: FormDefinition }, Values, string[]]>([
  [
    'an advance',
    ExtraPaySlipForm,
    { turu: 'K', _key_per_kesinti: { _key: 3, aciklama: 'Avans' }, tutar: '1500.75' },
    ['Oğuz Narsöken', 'Avans', 'Tutar: 1 500,75'],
  ],
  [
    'a garnishment',
    WageGarnishmentForm,
    { turu: 'I', toplamtutar: '48000', aylikkesintitutari: '6000' },
    ['Oğuz Narsöken', 'Toplam Tutar: 48 000,00', 'Aylık Kesinti Tutarı: 6 000,00'],
  ],
])('the question before saving %s names employee and amount', async (_, { def }, edits, expected) => {
  const { open, act } = await openWithSlowRates(
    def,
    { mod: 'New' },
    { server: createDemoCompany().callServer },
  );
  const person = { _key: 5, sicilno: '1002', adisoyadi: 'Oğuz Narsöken' };
  // The day comes before the edits of the row, so a row could replace it. The employee is given
  // with his name, which the question has to show.
  await act(...Object.entries({ _key_per_personel: person, tarih: today(), ...edits }));
  // Other texts may be in the question too, and the order is free; these have to be among them.
  expect(await recordConfirmationTexts(open)).toEqual(expect.arrayContaining(expected));
});

describe('an advance for which a timesheet exists', () => {
  const demo = () => {
    const { fetchResult, callServer } = createDemoCompany();
    const sheets: Values[] = fetchResult('per_personel_puantaj_listele');
    // A timesheet belongs to a slip if the employee and the month agree; the first seven
    // characters of a day, such as 2026-05, are its year and month.
    const isIn = (slip: Values) => (sheet: Values) =>
      sheet._key_per_personel === slip._key_per_personel &&
      sheet.duzenlemetarihi.slice(0, 7) === slip.tarih.slice(0, 7);
    // Looks for a deduction that has such a timesheet. With any other slip the form would have no
    // reason to say anything.
    const slip: Values = fetchResult('per_ekodemekesinti_fisleri_listele', { limit: 500 }).find(
      (one: Values) => one.turu === 'K' && sheets.some(isIn(one)),
    );
    const other = fetchResult('per_personel_listele').find(
      (one: Values) => one._key !== slip._key_per_personel,
    );
    return { send: callServer, slip, other, name: slip.personeladisoyadi as string };
  };

  // Amount and employee go into a timesheet, an explanation doesn't. If the slip moves to somebody
  // else, the text must name the one it was taken from, as his timesheet still contains it.
  test.each<[string, (other: Values) => Values, boolean]>([
    ['is corrected', () => ({ tutar: '1810' }), true],
    ['was another one’s', _key_per_personel => ({ _key_per_personel }), true],
    ['is explained', () => ({ islemaciklamasi: 'Elden' }), false],
  ])('%s: the user is told which timesheet to correct, if that is necessary', async (_, edits, isTold) => {
    const { send: server, slip: data, other, name } = demo();
    const { app } = await saveInTest(ExtraPaySlipForm.def, { mod: 'Modify', data }, { server }, edits(other));
    // The form doesn't wait for the timesheets when it closes, so the text may come after the save
    // has ended. This gives the pending replies their turn.
    await new Promise(setImmediate);
    const told = app.questionTexts.filter(text => text.startsWith('Puantajı yapılmış'));
    expect(told).toEqual(isTold ? [expect.stringContaining(`\n${name}, `)] : []);
  });

  test('is changed without a network: the form closes without waiting for the timesheets', async () => {
    const { send, slip: data } = demo();
    // Only the request for the timesheets stays without an answer; everything else is passed on,
    // so that the save itself succeeds.
    const server = (method: string, args: Values) =>
      method === 'per_personel_puantaj_listele' ? (new Promise(() => {}) as any) : send(method, args);
    const { closed } = await saveInTest(
      ExtraPaySlipForm.def,
      { mod: 'Modify', data },
      { server },
      { tutar: '1810' },
    );
    expect(closed).toBeTruthy();
  });

  test('is deleted: the question names the timesheet', async () => {
    const { send, slip, name } = demo();
    // The description is asked of the list directly, without opening a form to which a server
    // could be given, so the common service is replaced.
    jest
      .spyOn(appServices, 'callServer')
      .mockImplementation(async (method, args) => send(method, args as Values) as never);
    expect(await ExtraPaySlipList.def.remove!.describeContents!(slip)).toContain(`\n${name}, `);
  });
});

// The day back at work isn't part of the leave. An end on 1 January leaves January's timesheet
// alone, and an end on 1 December leaves only November. A leave that isn't approved, or is of a
// paid kind, changes no timesheet.
test.each<[string, Values, months: string[]]>([
  ['unpaid', {}, ['Kasım', 'Aralık']],
  ['unpaid up to the first', { bitistarihi: '2026-12-01' }, ['Kasım']],
  ['only asked for', { onaydurumu: 'B' }, []],
  ['paid', { _key_per_izinkarti: { _key: 9, aciklama: 'Mazeret İzni' } }, []],
])('if a leave is %s, the existing timesheets that need a correction are named', async (_, edits, months) => {
  // January has a timesheet as well, so its absence from the text shows that the end was
  // understood rightly, and not that there was nothing to find.
  const sheets = ['2026-11-30', '2026-12-31', '2027-01-31'].map(duzenlemetarihi => ({
    _key_per_personel: 5,
    personeladisoyadi: 'Oğuz Narsöken',
    duzenlemetarihi,
  }));
  const leave = {
    _key_per_personel: { _key: 5 },
    _key_per_izinkarti: { _key: 8, aciklama: 'Ücretsiz İzin' },
    baslangictarihi: '2026-11-27',
    bitistarihi: '2027-01-01',
    izinligunsayisi: '24',
    onaydurumu: 'O',
    ...edits,
  };
  const names = 'baslangictarihi bitistarihi izinligunsayisi onaydurumu';
  const replies = { per_izinler_ekle: 'Eklendi', per_personel_puantaj_listele: sheets };
  const { app } = await save(LeaveForm, names, { mod: 'New' }, leave, replies);
  await new Promise(setImmediate);
  const told = app.questionTexts.filter(text => text.startsWith('Puantajı yapılmış'));
  // All months stand in a single text, a line for each. Without any there must be no text, not
  // even the heading alone.
  expect(told).toEqual(
    months.length
      ? [
          [
            'Puantajı yapılmış, orada da düzeltin:',
            ...months.map(month => `Oğuz Narsöken, ${month} 2026`),
          ].join('\n'),
        ]
      : [],
  );
});

// The last day at home is the one before the return, so an end on the 7th gives the 6th. Over the
// weekend that is Monday the 11th, and the time after the 12th is cut off. For half a day both are
// the 4th, since going back one would put the end before the start.
test.each([
  ['of three days', '2026-05-04', '2026-05-07', '3.0000', '2026-05-06'],
  ['over a weekend', '2026-05-07', '2026-05-12 00:00:00.00', '3.0000', '2026-05-11'],
  ['of half a day', '2026-05-04', '2026-05-04', '0.5000', '2026-05-04'],
])('the request for a leave %s names its last day and the one back at work', (_, from, back, days, last) => {
  // The report is opened by navigating to it. The replacement keeps that from happening and
  // records the parameters it would get.
  const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
  const leave = { baslangictarihi: from, bitistarihi: back, izinligunsayisi: days };
  const row = { _key_per_personel: 5, personeladisoyadi: 'Şirin Ösünbey', ...leave };
  leaveRequestReports[0]!.run(row, { hasRight: () => true } as unknown as ListContext);
  // The row has no _key of its own, so the 5 has to come from _key_per_personel. The days lose
  // their trailing zeros: 3.0000 becomes 3 and 0.5000 becomes 0.5.
  expect((push.mock.lastCall![1] as Values).parameters).toMatchObject({
    personelkodu: { _key: 5, adisoyadi: 'Şirin Ösünbey' },
    izinbaslangictarihi: from,
    izinbitistarihi: last,
    izindonustarihi: back.slice(0, 10),
    gunaraligi: String(Number(days)),
  });
});
