/*
 * Checks how the unsaved changes of an invoice are kept on the device, offered again, and compared
 * with what came back. One helper edits an invoice against scripted server answers, writes its
 * edit log to the storage and hands back the draft, still held; another plays a later opening of
 * the same kind of document and returns what was offered. The two meet in the global login data
 * and the device's storage, which is emptied before each test. A held draft isn't offered, so
 * tests release it in between. The last test needs no storage and compares totals directly.
 */
import { data } from '@/core/data';
import { methods } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';
import { offerDrafts } from '@/framework/drafts/offerDrafts';
import type { Row } from '@/framework/session/editingSession';
import { fromDraftEntries, toDraftEntries } from '@/framework/session/editLog';
import { storage } from '@/platform/storage';
import { OpenDocument } from '../form/openDocument';
import { createTestContext } from '../testing';
import {
  comparedTotalsOf,
  type DocumentDraft,
  describeDifferences,
  describeDocument,
  draftKind,
} from './documentDraft';

const invoice = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } };
const QUESTION = 'Kaydedilmemiş veriler getirilsin mi?';
const line = (card: number, miktar: string, tutari = '10'): Row => ({
  _key_kalemturu: { _key: card },
  miktar,
  tutari,
});

/**
 * Replaces the global login, so a test can switch user or server between two offers. The period 2
 * set here is also the one that the drafts are saved with.
 */
const login = (user: string, password = 'gizli', server = 'deneme') => {
  Object.assign(data, { session_id: '1', firma_kodu: 1, donem_kodu: 2 });
  data.datalogin = { uye_kodu: server, user_name: user, password, twoFactorCode: undefined };
};
/**
 * Joins the raw text of all entries, so one search covers everything that lies on the device.
 */
const stored = async () => (await Promise.all((await storage.keys()).map(storage.get))).join('\n');

/** An invoice with an account and as many codes as wanted, left by a killed app. */
async function leaveDraft(codes: number) {
  const { context } = await createTestContext(
    invoice,
    {},
    {
      answers: {
        tsifm_degistir: { result: { _key_scf_carikart: { _key: 8, unvan: 'Dağserpen Turizm' } } },
        // The scanned code becomes the card's key, so codes 1 to n give n different goods instead
        // of one line that repeats.
        tsifm_barkod_islem: ({ barkod_seri_bilgisi: [row] }) => ({ result: [line(Number(row.no), '1')] }),
      },
    },
  );
  const draft = Draft.start<DocumentDraft>(draftKind(context.setup));
  await context.session.changeHeader('_key_scf_carikart', 8);
  for (let no = 1; no <= codes; no++)
    await context.session.scanCodes('multi_barcode', [{ no: `${no}`, miktar: '1' }]);
  const { session } = context;
  // Reads the session anew at every call: a test can change the document and save again through
  // the same draft.
  const keep = () =>
    draft.save(() => ({
      head: {
        period: 2,
        totals: comparedTotalsOf(session.document!),
        about: describeDocument(session.document!),
        waiting: [],
      },
      list: toDraftEntries(session.editLog),
    }));
  keep();
  // Saving doesn't wait for the storage. Without this, a test could look before the text is there.
  await draft.waitUntilWritten();
  return { draft, session, keep };
}
/**
 * Without an `answer` the question is closed unanswered. `fiscalPeriod` defaults to the period in
 * the draft's head; another one makes the draft not match.
 */
const offer = async (answer?: string, fiscalPeriod = 2) => {
  const { context, told } = await createTestContext(invoice, {}, { says: { 'Uyarı!': answer! } });
  return {
    found: await offerDrafts<DocumentDraft>(context.app, draftKind(context.setup), { fiscalPeriod }),
    told,
  };
};

beforeEach(async () => {
  login('ayşe');
  for (const name of await storage.keys()) await storage.remove(name);
});

test('a copy is offered to its own user on its own server only, can’t be read by others, and is gone once given up', async () => {
  const { draft, session } = await leaveDraft(200);
  // The document is still open, perhaps in another tab.
  expect((await offer('Tamam')).found).toBeUndefined();
  draft.release();
  expect(await stored()).not.toMatch(/Dağserpen|ayşe|carikart/);
  // The first login differs in the user name alone, the second in the server alone, so each
  // condition is proved by itself.
  for (const other of [() => login('ali'), () => login('ayşe', 'gizli', 'gerçek')]) {
    other();
    expect((await offer('Tamam')).found).toBeUndefined();
  }
  login('ayşe');
  const lastYear = 1;
  expect((await offer('Tamam', lastYear)).found).toBeUndefined();
  const { found, told } = await offer('Tamam');
  // The question mark is escaped because it would otherwise make the letter before it optional. As
  // `.` doesn't match a line break, the account has to be named on the line right after the
  // question.
  expect(told[0]).toMatch(new RegExp(`${QUESTION.replace('?', '\\?')}\n.*Dağserpen`));
  if (!found || found === 'left') throw new Error('nothing offered');
  expect(found.state).toBe('whole');
  // The live log goes through JSON too, so that values which JSON itself changes don't count as
  // differences.
  expect(fromDraftEntries(found.list)).toEqual(JSON.parse(JSON.stringify(session.editLog)));
  // Accepting has taken the draft over; it has to be let go before it can be offered again.
  found.draft.release();
  // The back key is no answer.
  expect((await offer()).found).toBe('left');
  expect((await offer('Vazgeç')).found).toBeUndefined();
  expect(await storage.keys()).toEqual([]);
});

test('what can’t be built up again on a bad connection is offered the next time, too', async () => {
  (await leaveDraft(1)).draft.release();
  jest.spyOn(navigation, 'pop').mockReturnValue();
  const opens = [methods.tsifmGetir, 'sis_dinamik_ekran_getir'];
  // The two calls that open the form succeed and all others stay without an answer, so the
  // document opens but the kept steps can't be repeated.
  jest.spyOn(webservice, 'call').mockImplementation(async method => {
    if (!opens.includes(method)) return { state: 'unknown' };
    const result: any = method === 'sis_dinamik_ekran_getir' ? [] : { _key: 1 };
    return { state: 'done', reply: { code: 200, result } };
  });
  const ask = jest.spyOn(appServices, 'askUser');
  // Accepts the draft, then declines the second question, which comes up when the steps fail.
  ask.mockImplementation(async (_, text) => (text.startsWith(QUESTION) ? 'Tamam' : 'Vazgeç'));
  await new OpenDocument({ ...invoice, componentId: 'invoice' }, () => ({})).load();
  expect(ask).toHaveBeenCalledTimes(2);
  expect((await offer()).found).toBe('left');
  jest.restoreAllMocks();
});

test('a device without room says so at once, and later what is missing', async () => {
  const { draft, session, keep } = await leaveDraft(10);
  const states: boolean[] = [];
  draft.onStorageChange = isKept => states.push(isKept);
  // Taken before the spy is set, or the mock would call itself.
  const { set } = storage;
  // Only what is no longer than before still finds its place.
  const full = jest.spyOn(storage, 'set').mockImplementation(async (name, text) => {
    // A name that isn't stored yet counts as length 0, so no new entry with any text fits.
    if (text.length > ((await storage.get(name))?.length ?? 0)) throw new Error('QuotaExceededError');
    await set(name, text);
  });
  await session.changeHeader('aciklama', 'Öğleden sonra');
  keep();
  await draft.waitUntilWritten();
  expect(states).toEqual([false]);
  draft.release();
  const { found, told } = await offer('Tamam');
  expect(told[0]).toContain('son girilenler saklanamamış');
  if (!found || found === 'left') throw new Error('nothing offered');
  // Of the account, ten scans and the later note, two steps can still be read.
  expect([found.state, fromDraftEntries(found.list).steps.length]).toEqual(['cut', 2]);
  full.mockRestore();
});

test('what came back differently is named, with the old and the new total', async () => {
  const { context } = await createTestContext(invoice, {});
  // Quantities add up to 2 + 1 = 3 and amounts to 500 + 38.32 = 538.32, the old values expected
  // below.
  const before = comparedTotalsOf({ m_kalemler: [line(1, '2', '500'), line(2, '1', '38.32')] });
  const now = comparedTotalsOf({ m_kalemler: [line(1, '2', '726.74')] });
  const change = { method: 'tsifm_degistir', fields: { veri_key: 'note2' }, takes: 'document' as const };
  expect(
    describeDifferences(
      context.setup,
      { refusedSteps: [change], missingLineNames: ['Silgi'], conflicts: [] },
      before,
      now,
      () => 'Not 2',
    ),
  ).toEqual([
    'Getirilemeyen alanlar: Not 2',
    'Eksik kalemler: Silgi',
    'Kalem sayısı: 2 → 1',
    'Miktar: 3 → 2',
    'Kalemler toplamı: 538,32 → 726,74',
  ]);
  // Totals without lines, so nothing but the discount can differ.
  const discount = (oran: string, tutar: string) => comparedTotalsOf({ m_altlar: [{ oran, tutar }] });
  const since = (then: typeof now) =>
    describeDifferences(
      context.setup,
      { refusedSteps: [], missingLineNames: [], conflicts: [] },
      discount('10', '52.50'),
      then,
      String,
    );
  // The rate is what is compared: 10 to 5 is told, while the same 10 with 24.60 instead of 52.50
  // is not.
  expect(since(discount('5', '26.25'))).toEqual(['Alt kalemler: 10,00 → 5,00']);
  // Read before the last goods were in.
  expect(since(discount('10', '24.60'))).toEqual([]);
});
