/*
 * Tests the task form through its rules, save checks and copies, plus the opening of a linked
 * document and the copy of an opportunity. Some tests feed `OpenForm` with fixed replies, which
 * allows exact keys and call counts; others run on the demo company's server, where a stored
 * record can be changed first and then copied. The rules for a task's type fetch that type
 * asynchronously, so `waitForRules` has to finish before values are compared. Spies on
 * `navigation` and `Date.now` act on shared objects and can outlast a case.
 */
import { navigation } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { OpportunityForm } from '@/crm/prospects/opportunities';
import { OpenForm } from '@/framework/form/openForm';
import { field, page } from '@/framework/form/template';
import { createTestServices, openWithSlowRates, saveInTest } from '@/framework/form/testing';
import type { Form } from '@/framework/form/types';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { viewDocument } from './linkedDocuments';
import { TaskForm } from './taskForm';

// With no rights, `closeWithoutTypeRight` asks one question and then returns `closeForm`, hence
// one title and one call of `close`.
test('whoever may not see task types is told so, and the form closes', async () => {
  const app = createTestServices({ rights: [], replies: { sis_dinamik_ekran_getir: [page('Genel', [])] } });
  const close = jest.fn();
  const open = new OpenForm(TaskForm.def, { mod: 'New' }, app, close);
  await open.load();
  await open.form?.waitForRules();
  expect([app.questionTitles, close.mock.calls.length]).toEqual([['Yetki Hatası'], 1]);
});

// Step 12 has `notgir`, so picking it sets `$note` to 'asked' and the first save opens the note
// form. The added line changes `m_notlar`, whose rule clears `$note`; the second save therefore
// goes straight to the server.
test('a step that needs a note asks for it only once, also when the save has to be tried again', async () => {
  const note = jest.fn(() => ({ values: { note: 'Görüşüldü' }, names: ['note'] }));
  const app = createTestServices({
    replies: {
      sis_dinamik_ekran_getir: [
        page('Genel', [
          field('gts_gorev._key_gts_gorev_tipi', 'Görev Tipi', 'lookup'),
          field('gts_gorev._key_gts_gorev_surec', 'Süreç', 'combo'),
        ]),
        {
          ...page('Notlar', [field('gts_gorusme_notu.note', 'Not', 'text')]),
          pagetype: 'Liste',
          tagname: 'm_notlar',
        },
      ],
      gts_gorev_getir: { _key: 1, _key_gts_gorev_tipi: 5, _key_gts_gorev_surec: 11, m_notlar: [] },
      gts_gorev_tipi_getir: { m_surecler: [{ _key: 11 }, { _key: 12, notgir: 't' }] },
    },
    screens: { Gts1001Notlar: note },
  });
  const open = new OpenForm(TaskForm.def, { mod: 'Modify', data: { _key: 1 } }, app, () => {});
  await open.load();
  await open.form!.waitForRules();
  // The opening rule must have filled `$steps` by now, or step 12 wouldn't be found and no note
  // would be asked for. The text '12' matches the number 12 because `findStep` compares keys as
  // texts.
  open.form!.setAsUser('_key_gts_gorev_surec', '12');
  await open.form!.waitForRules();
  // The server refuses both times.
  await open.save();
  await open.save();
  expect(app.calls.filter(call => call.method === 'gts_gorev_guncelle')).toHaveLength(2);
  expect(note).toHaveBeenCalledTimes(1);
});

test('a step that is picked while another type is being read becomes the step of that name in the new type', async () => {
  // Both types have steps of the same names but with other keys, and the department is ten times
  // the step's key. Type 20 gives 20 'Bekliyor' and 21 'Başlandı', so 11 'Başlandı' of type 10 has
  // to become 21, with department 210.
  const steps = (key: number) => [
    { _key: key, aciklama: 'Bekliyor', _key_sis_departman: key * 10 },
    { _key: key + 1, aciklama: 'Başlandı', _key_sis_departman: (key + 1) * 10 },
  ];
  const names = ['_key_gts_gorev_tipi', '_key_gts_gorev_surec', '_key_sis_departman', 'planlamadurumu'];
  const app = createTestServices({
    replies: {
      sis_dinamik_ekran_getir: [
        page(
          'Genel',
          names.map(name => field(`gts_gorev.${name}`, name, 'combo')),
        ),
      ],
      // The form sends the key as text. Without `Number`, `key + 1` would make '101' of '10'
      // instead of 11.
      gts_gorev_tipi_getir: ({ key }: any) => ({ planlamadurumu: 'H', m_surecler: steps(Number(key)) }),
    },
  });
  const open = new OpenForm(TaskForm.def, { mod: 'New' }, app, () => {});
  await open.load();
  const form = open.form!;
  form.setAsUser('_key_gts_gorev_tipi', '10');
  await form.waitForRules();
  expect(form.values).toMatchObject({
    _key_gts_gorev_surec: 10,
    _key_sis_departman: 100,
    planlamadurumu: 'H',
  });
  // Nothing is awaited between these three, so step 11 is still one of type 10. 'E' is set after
  // the type and therefore wins over the 'H' that the type brings.
  form.setAsUser('_key_gts_gorev_tipi', '20');
  form.setAsUser('_key_gts_gorev_surec', 11);
  form.setAsUser('planlamadurumu', 'E');
  await form.waitForRules();
  expect(form.values).toMatchObject({
    _key_gts_gorev_surec: 21,
    _key_sis_departman: 210,
    planlamadurumu: 'E',
  });
});

test('a task whose new type can’t be read isn’t stored with a step of the one before', async () => {
  const { findRow, callServer: server, addFault } = createDemoCompany();
  const { form, act, save, app } = await openWithSlowRates(TaskForm.def, { mod: 'New' }, { server });
  await act(
    ['_key_gts_gorev_tipi', findRow('gts_gorev_tipi', 'kodu', 'SAT')],
    ['note', 'Not'],
    ['gorevno', 'G-1'],
  );
  // The first type must have filled in a step, otherwise the test couldn't show that a failed
  // reading empties it.
  expect(form.values._key_gts_gorev_surec).toBeTruthy();
  addFault({ kind: 'silent', method: 'gts_gorev_tipi_getir', times: 0 });
  await act(['_key_gts_gorev_tipi', findRow('gts_gorev_tipi', 'kodu', 'SRV')]);
  expect(await save()).toBeUndefined();
  expect(app.messages).toContain('Görev tipi okunamadı. Tipi yeniden seçin.');
});

test.each([
  ['stay if the type names nobody', [], [7]],
  ['are replaced by those whom the type names', [8], [8]],
])('after a change of type, users who were picked %s', async (_, named, left) => {
  const app = createTestServices({
    replies: {
      sis_dinamik_ekran_getir: [page('Genel', [field('gts_gorev.ilgilikullanicikeys', 'Kim', 'mlookup')])],
      gts_gorev_tipi_getir: ({ key }: any) => ({
        m_surecler: [
          { _key: 1, ilgilikullanicikeys: key === '10' ? [{ _key: 6 }] : named.map(_key => ({ _key })) },
        ],
      }),
    },
  });
  const open = new OpenForm(TaskForm.def, { mod: 'New' }, app, () => {});
  await open.load();
  const form = open.form!;
  form.setAsUser('_key_gts_gorev_tipi', '10');
  await form.waitForRules();
  expect(form.values.ilgilikullanicikeys).toEqual([{ _key: 6 }]);
  // The users are picked before the type changes, so only an empty list in the new type lets them
  // stay: [] leaves user 7, [8] replaces him.
  form.setAsUser('ilgilikullanicikeys', [{ _key: 7 }]);
  form.setAsUser('_key_gts_gorev_tipi', '20');
  await form.waitForRules();
  expect(form.values.ilgilikullanicikeys).toEqual(left.map(_key => ({ _key })));
});

test.each([
  ['scf.scf2220.01', 1],
  ['gts.gts1000.01', 0],
])('a task’s invoice opens with the right %s: %d times', async (right, times) => {
  grantRights(key => key === right);
  jest.spyOn(navigation, 'isRegistered').mockReturnValue(true);
  // Spying again on a method that is still spied on returns the same mock. Its count is cleared,
  // or the push of the first case would be counted in the second, which expects none.
  const push = jest.spyOn(navigation, 'push').mockClear().mockImplementation();
  const value = { belgeturu: '4', _key_belge: { _key: 7, turu: '3', fisno: 'FT1' } };
  await viewDocument({} as Form, createTestServices(), { field: 'belge_incele', value, by: 'user' });
  expect(push).toHaveBeenCalledTimes(times);
});

test('a copy of a finished task is 0 % done, and the question before saving shows its step', async () => {
  const { findRow, fetchResult, callServer: server } = createDemoCompany();
  const { _key } = findRow('gts_gorev', 'gorevno', 'GRV00004');
  const { m_surecler } = fetchResult('gts_gorev_tipi_getir', {
    key: fetchResult('gts_gorev_getir', { key: _key })._key_gts_gorev_tipi._key,
  });
  const end = m_surecler.find((step: { aciklama: string }) => step.aciklama === 'Tamamlandı')._key;
  server('gts_gorev_guncelle', { kart: { _key, _key_gts_gorev_surec: end, tamamlanmayuzdesi: '100' } });
  const copy = { mod: 'Modify', isDataCopy: true, data: { _key } };
  const { body, app } = await saveInTest(TaskForm.def, copy, { server }, { gorevno: 'GRV-9' });
  // An emptied value counts as 0 here, but a field missing from the body gives NaN and fails.
  expect(Number(body?.tamamlanmayuzdesi)).toBe(0);
  expect(app.questionTexts.join()).toContain('Tamamlandı');
});

test('the question before saving a copy of a closed opportunity says that it is closed', async () => {
  const { findRow, callServer: server } = createDemoCompany();
  const data = findRow('miy_firsat', 'kodu', 'FRS0001');
  server('miy_firsat_guncelle', { kart: { _key: data._key, durum: 'K' } });
  const copy = { mod: 'Modify', isDataCopy: true, data };
  const { app } = await saveInTest(OpportunityForm.def, copy, { server }, { kodu: 'FRS-9' });
  expect(app.questionTexts.join()).toContain('Kapalı');
});

// A new start time is copied to the end, and so is the start date as long as the user hasn't set
// an end date. So 22:30 to 22:30 on the same day gives 0 hours; with the end left on the next day
// it would be 24.
test.each<[string, [string, string][], string]>([
  ['tomorrow', [['planlamatarihi1', '2026-05-02']], '1'],
  [
    'tomorrow morning',
    [
      ['planlamatarihi1', '2026-05-02'],
      ['planlamasaati1', '09:00:00'],
    ],
    '0',
  ],
  ['earlier the same evening', [['planlamasaati1', '22:30:00']], '0'],
])('a task that is entered late in the evening for %s lasts an hour at most', async (_, steps, hours) => {
  // The clock is fixed before the form opens, because the initial plan is made from the current
  // time.
  const clock = jest.spyOn(Date, 'now').mockReturnValue(Date.parse('2026-05-01T22:40:00'));
  const { form, act } = await openWithSlowRates(
    TaskForm.def,
    { mod: 'New' },
    { server: createDemoCompany().callServer },
  );
  await act(...steps);
  // Restored before the comparison, so that a failing one doesn't leave the clock fixed for later
  // cases.
  clock.mockRestore();
  expect(form.values.tahminisuresaat).toBe(hours);
});
