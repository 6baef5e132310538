/*
 * Runs `finish` against a mocked server to check what closing a slip does when something else
 * happens midway. `closing` loads a slip, then calls `during` from within the mocked answer to one
 * chosen step, so the disturbance falls between two awaits of `finish`. The last test saves the
 * document form by itself and checks the quantities it sends.
 */
import { methods, shelfSlips, shelfSources, shelfStates } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { type Outcome, webservice } from '@/core/webservice';
import { saveInTest } from '@/framework/form/testing';
import { clockOfTests } from '../../../demo-server/testing.ts';
import { finish } from './finish';
import { OpenSlip } from './openSlip';
import { Scf7101CikisFisi } from './Scf7101CikisFisi';

clockOfTests();
/**
 * Jest hoists `jest.mock` above this line: the `mock` prefix lets its factory use the name, and
 * the arrow in `warn` reads it only when called.
 */
const mockWarn = jest.fn();
jest.mock('@/ui/dialogs/dialogs', () => ({
  ask: async () => 'Evet',
  warn: async (text: string) => mockWarn(text),
}));

const done = (result?: unknown): Outcome => ({ state: 'done', reply: { code: 200, result } });

/** A slip of exit for a dispatch note, or for none; `during`: what happens while the server answers this. */
async function closing(belgeturu: string, when: string, during: (open: OpenSlip) => void) {
  const calls: unknown[] = [];
  const row = {
    _key: 1n,
    fisno: 'RF1',
    turu: shelfSlips.exit,
    belgeturu,
    surec: shelfStates.open,
    _key_scf_belgeler: 5n,
  };
  const open = new OpenSlip({ mod: 'Modify', data: row });
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any = {}) => {
    const step = args.islem ?? method;
    calls.push(step);
    // Loading may ask for the same step, so nothing disturbs before 'closing' has been recorded.
    if (calls.includes('closing') && step === when) during(open);
    if (step === methods.rafYeriFisiGetir) return done(row);
    // With no documents listed as made, `convert` goes on without asking whether to make them
    // again.
    return done(step === 'belgesevkkontrol' ? [{ rafyerisevkedildi: 'E' }] : []);
  });
  const opened = jest.spyOn(navigation, 'open').mockResolvedValue(undefined);
  await open.load();
  calls.push('closing');
  const isClosed = await finish(open);
  const { scans } = open.work.get()!;
  // Scans fail or succeed asynchronously; `failed` is only final after this.
  await scans.settled();
  return { isClosed, calls, opened, scans };
}
const reads = (open: OpenSlip) => open.work.get()!.scans.add('barkod', { no: '869', miktar: '1' });
const leaves = (open: OpenSlip) => open.close();

test.each([
  ['goods are read', reads, 1],
  ['its user leaves', leaves, 0],
])('a slip stays open when %s while it is being closed, and no form opens', async (_, during, told) => {
  mockWarn.mockClear();
  // Without documents the check after `isDone` must stop it; with a dispatch note, the one in
  // `convert` after `made`.
  for (const [kind, when] of [
    [shelfSources.none, methods.rafYeriFisiGetir],
    [shelfSources.IRS, 'yazdirilacakbelgeler'],
  ] as const) {
    const { isClosed, calls, opened } = await closing(kind, when, during);
    expect([isClosed, calls.includes('fisikapat')]).toEqual([false, false]);
    expect(opened).not.toHaveBeenCalled();
  }
  // One warning for each of the two slips when goods were read, so 2 * 1; whoever has left gets 2
  // * 0.
  expect(mockWarn).toHaveBeenCalledTimes(2 * told);
});

test('goods that are read in the very moment in which a slip is closed are told so', async () => {
  // `finish` has paused the scans before it sends this step, so the reading waits for the answer.
  const { isClosed, scans } = await closing(shelfSources.none, 'fisikapat', reads);
  expect(isClosed).toBe(true);
  expect(scans.failed).toMatchObject([{ entry: { no: '869' }, reason: 'scf03197' }]);
});

test('what a colleague fetches while the new document is written goes onto it', async () => {
  const parameters = { tur: 'İrsaliye', belgeTuru: shelfSources.SIP, fisKey: 1n, belgeKeys: [5n], made: [] };
  const fetched = [
    { _key_scf_siparis_kalemi: 7n, anamiktar: '3' },
    { _key_scf_siparis_kalemi: 7n, anamiktar: '2' },
  ];
  const replies = { [methods.rafYeriFisiIslem]: fetched, [methods.siparisDonustur]: {} };
  const { body } = await saveInTest(Scf7101CikisFisi.def, { mod: 'New', parameters }, { replies });
  expect(body).toMatchObject({ sipKalDetay: { 7: '5' } });
});
