/*
 * Tests how a line editor orders its requests and when it lets the user leave. Most tests use
 * `openItem`, which opens a line on a test context and returns the editor, a spy on navigation and
 * the steps sent to the server. The tests then mix changes, saving and leaving, and check those
 * steps, the questions asked and whether the screen was closed.
 */
import { navigation } from '@/core/navigation';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { field, page } from '@/framework/form/template';
import { ChangeQueue } from '@/framework/session/changeQueue';
import { LineEditor } from '@/framework/session/lineEditor';
import { trackLookup } from '@/ui/lookup/lookup';
import { createTestContext } from '../testing';

async function openItem() {
  const pop = jest.spyOn(navigation, 'pop').mockReturnValue();
  // Spying on a method that is already spied on returns the same spy, so calls from earlier tests
  // would be counted too.
  pop.mockClear();
  const lines = [{ _key: 5, _key_prj_proje: 0 }];
  const opened = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } };
  const { context, sent } = await createTestContext(opened, { m_kalemler: lines });
  const item = new LineEditor('item', {
    record: {
      context,
      session: context.session,
      changeQueue: new ChangeQueue(new ScanQueue(async () => true)),
      refreshHeader: () => {},
    },
    edit: context.session.editLine(context.session.state.lineIds[0]!),
    pages: [page('Kalem', [field('scf_fatura_kalemi._key_prj_proje', 'Proje', 'lookup')])],
    isReadOnly: false,
    fieldStates: () => ({}),
  });
  await item.openForEditing();
  // Reduces a request to its new value or, without one, to its operation. Opening, setting project
  // 7 and keeping the line reads as 'push_line', 7, 'pop_n_forget_line'.
  return { item, context, pop, steps: () => sent.map(([, args]) => args.deger ?? args.islem_tipi) };
}

test('a code that is still being looked up is in the line before the line is kept', async () => {
  const { item, steps } = await openItem();
  // The lookup takes 20 ms and isn't awaited, so saving starts while it is still running. Had
  // saving not waited, 7 would be missing or come after the last step.
  const found = new Promise(done => setTimeout(done, 20));
  void trackLookup(found.then(() => item.form.setAsUser('_key_prj_proje', { _key: 7 })));
  await item.saveAndClose();
  expect(steps()).toEqual(['push_line', 7, 'pop_n_forget_line']);
});

test.each([[false], [true]])('leaving a line asks only after a change: %s', async isChanged => {
  const { item, context, pop, steps } = await openItem();
  // 'Vazgeç' declines to leave, so the changed line stays open and nothing is undone. The
  // unchanged one closes without a question.
  const ask = jest.spyOn(context.app, 'askUser').mockResolvedValue('Vazgeç');
  if (isChanged) item.form.setAsUser('_key_prj_proje', { _key: 7 });
  await item.leave();
  expect(ask).toHaveBeenCalledTimes(isChanged ? 1 : 0);
  expect(pop).toHaveBeenCalledTimes(isChanged ? 0 : 1);
  // Leaving doesn't wait for the undo request, so the test gives it a turn of the event loop
  // before it looks at the steps.
  await new Promise(done => setTimeout(done));
  expect(steps().includes('pop_line')).toBe(!isChanged);
});

test('who gives a line up gives up what was still to be sent, too: it isn’t changed after that', async () => {
  const { item, context, steps } = await openItem();
  jest.spyOn(context.app, 'askUser').mockResolvedValue('Tamam');
  // The second waits for the answer to the first.
  for (const _key of [7, 8]) item.form.setAsUser('_key_prj_proje', { _key });
  await item.leave();
  // Gives a change that is still queued the time to be sent; if 8 went out after the undo,
  // 'pop_line' would no longer be last.
  await item.form.waitForRules();
  expect(steps().at(-1)).toBe('pop_line');
});

test('a line that was only looked at is left at once, however long the server takes', async () => {
  const { item, pop } = await openItem();
  // This undo never settles: if `leave` awaited it, the test would run into its timeout.
  jest.spyOn(item.edit, 'undo').mockReturnValue(new Promise(() => {}));
  await item.leave();
  expect(pop).toHaveBeenCalledTimes(1);
});

test('of two serials that are deleted one right after the other those two are gone', async () => {
  const serial = (numarasi: string) => ({ _key: 0, numarasi });
  // Plays the server's list. `line` is a function so that an answer shows the serials as they are
  // at that moment.
  let m_seriler = ['S1', 'S2', 'S3'].map(serial);
  const line = () => ({ _key: 5, m_seriler });
  const delete_line = ({ islem_tipi, detay_index }: any) => {
    if (islem_tipi === 'delete_line') m_seriler = m_seriler.toSpliced(detay_index, 1);
    return { result: line() };
  };
  const opened = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } };
  const answers = { tsifm_kalem_islem: () => ({ result: line() }), tsifm_kalem_detay_islem: delete_line };
  const { context } = await createTestContext(opened, { m_kalemler: [line()] }, { answers });
  const item = new LineEditor('item', {
    record: {
      context,
      session: context.session,
      changeQueue: new ChangeQueue(new ScanQueue(async () => true)),
      refreshHeader: () => {},
    },
    edit: context.session.editLine(context.session.state.lineIds[0]!),
    pages: [],
    isReadOnly: false,
    fieldStates: () => ({}),
  });
  // Both deletions start at once, but the server deletes by position. After S1 goes, S2 moves from
  // index 1 to 0; an index worked out beforehand would delete S3 and leave S2.
  await Promise.all(['S1', 'S2'].map(name => item.changeDetail({ list: 'm_seriler', name })));
  expect(m_seriler).toEqual([serial('S3')]);
});

test('a size without an answer can be sent again; else the line stays open: it would be kept as it was counted before', async () => {
  const { item, context, pop } = await openItem();
  const ask = jest.spyOn(context.app, 'askUser');
  jest.spyOn(item.edit, 'changeDetail').mockResolvedValue({ state: 'unknown' });
  const counted = item.changeDetail({ list: 'm_varyantlar', name: 'M', value: { miktar: '2' } });
  // Saving begins while the count is still unanswered, so it has to wait for that outcome and then
  // hold the line open.
  await Promise.all([counted, item.saveAndClose()]);
  expect(ask.mock.lastCall?.[2]).toContain('Tekrar Dene');
  expect([pop.mock.calls.length, item.problem.get()]).toEqual([
    0,
    expect.stringContaining('yanıt alınamadı'),
  ]);
  // The failed count holds the line open once. Saving again, after the user has seen the problem,
  // closes it.
  await item.saveAndClose();
  expect(pop).toHaveBeenCalledTimes(1);
});
