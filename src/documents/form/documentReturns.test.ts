/*
 * Runs return invoices against the demo company, from the choice of sold lines to the checks on
 * what goes back. `openScreen` is mocked in place of the list of sold lines: a row it gives back,
 * with `selectedBirim` and `selectedMiktar` added, counts as the user's selection, and
 * `returns.selectLines` turns it into lines of the session. Two tests open a second document with
 * the same parameters while the first is still open, so that it goes on from the first one's
 * draft. The mocked locks let it take that draft over, and `waitForDrafts(true)` has to come
 * before it.
 */
import { keyOf, type Row } from '@/core/keys';
import { appServices } from '@/framework/appServices';
import { detailName, lineName } from '@/framework/session/lineInfo';
import { createLineEditor } from '../lines/lineEditor';
import { demoCompany, openInCompany, waitForDrafts } from './testing';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
// An app that was killed no longer holds locks on its drafts.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

test('goods that are scanned after their sale was picked are named before they are paid back twice', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '8' } });
  const sold = demoCompany
    .fetchResult('scf_fatura_listele_ayrintili')
    .find((row: any) => row.stokkartkodu?.startsWith('KRT') && Number(row.iadekalanmiktar) > 0);
  await document.session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
  jest
    .spyOn(appServices, 'openScreen')
    .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: '1' }]);
  await document.returns.selectLines();
  // The code is read from the card of the goods that were sold, so the scan further down adds the
  // same goods a second time.
  const { barkod } = demoCompany.fetchResult('scf_stokkart_getir', { key: keyOf(sold._key_kalemturu) })
    .m_birimler[0].m_barkodlar[0];
  // Saves once and returns the texts of all questions asked on the way, joined. Each is answered
  // with 'Vazgeç', and the calls are cleared first, so a warning from an earlier save can't be
  // found again.
  const asked = async () => {
    ask.mockClear().mockResolvedValue('Vazgeç');
    await document.save();
    return ask.mock.calls.map(([, text]) => text).join();
  };
  // The picked line alone gives no warning. Without this check, the one below might have nothing
  // to do with the scan.
  expect(await asked()).not.toContain('İki kez');
  await document.session.scanCodes('multi_barcode', [{ no: barkod, miktar: '1' }]);
  expect(await asked()).toContain(`İki kez iade ediliyor olabilir: ${lineName(document.session.lines[0]!)}`);
  // `asked` left 'Vazgeç' as the answer, which would also refuse whatever `leave` asks.
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('of what goes back no more than was sold is taken, also after the app was closed', async () => {
  const parameters = { sifType: 'FAT', sifTur: '8' };
  const sold = demoCompany
    .fetchResult('scf_fatura_listele_ayrintili')
    .find((row: any) => row.turu === '3' && Number(row.iadekalanmiktar) > 0);
  const { document } = await openInCompany({ mod: 'New', parameters });
  await document.session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
  jest
    .spyOn(appServices, 'openScreen')
    .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: '1' }]);
  await document.returns.selectLines();
  // The first document isn't left, as when the app is killed. Its draft must be there before the
  // next one opens, or that one starts empty.
  await waitForDrafts(true);

  const { document: again } = await openInCompany({ mod: 'New', parameters });
  const [line] = again.session.lines;
  // Nothing is selected in this second document, so the limit can only have come back with the
  // draft. A quantity of 1 passes and 9999 is refused, which shows that the check knows the sold
  // quantity and doesn't refuse everything.
  expect(again.returns.findProblem({ ...line, miktar: '1', anamiktar: '1' })).toBeUndefined();
  expect(again.returns.findProblem({ ...line, miktar: '9999', anamiktar: '9999' })).toMatch(/en fazla/);
  await again.leave();
});

test('how much of what was sold goes back is there again after the app was closed in its list, and comes in', async () => {
  const parameters = { sifType: 'FAT', sifTur: '8' };
  const sold = demoCompany
    .fetchResult('scf_fatura_listele_ayrintili')
    .find((row: any) => row.turu === '3' && Number(row.iadekalanmiktar) > 1);
  const row = { ...sold, selectedBirim: 'satir', selectedMiktar: '1' };
  const { document } = await openInCompany({ mod: 'New', parameters });
  await document.session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
  // The list notes its selection in `rows` but its promise never resolves: it is still open when
  // the app is closed.
  const list = jest.spyOn(appServices, 'openScreen').mockImplementation((_, { rows }: Row = {}) => {
    rows?.set([row]);
    return new Promise(() => {});
  });
  // Not awaited, since `selectLines` waits for the list and would hang here for good.
  void document.returns.selectLines();
  await waitForDrafts(true);

  // The reopened list returns what `rows` holds by then, not the `row` above. The line thus comes
  // in only if the selection was kept with the draft.
  list.mockClear().mockImplementation(async (_, { rows }: Row = {}) => rows.get());
  const { document: again } = await openInCompany({ mod: 'New', parameters });
  await again.session.observableState.until(({ lineIds }) => lineIds.length > 0);
  // No timestamp is later than infinity, so this waits for all changes queued so far. A line added
  // twice would show by then.
  await again.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
  expect(list.mock.calls.map(([screen]) => screen)).toEqual(['Scf2290']);
  expect(again.session.lines.map(({ miktar }) => Number(miktar))).toEqual([1]);
  await again.leave();
});

test('goods that come back at the dollar rate of their sale bring it into the header that is shown', async () => {
  const dollar = demoCompany.findRow('sis_doviz', 'adi', 'USD')._key;
  const account = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003')._key;
  // Opens a new invoice in dollars for the account. The fields are changed one after another in
  // the order given, with the rate last, so that the given rate is the one that stands.
  const inDollars = async (sifTur: string, rate: string) => {
    const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur } });
    for (const [name, value] of Object.entries({
      _key_scf_carikart: account,
      _key_sis_doviz: dollar,
      dovizkuru: rate,
    }))
      await document.session.changeHeader(name, value);
    return { document, ask };
  };
  const { document: sale } = await inDollars('3', '40');
  const key = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'GDA-019')._key;
  await sale.session.addLines([{ kalem_turu: 'MLZM', key, miktar: '1', _key_sis_doviz: dollar }]);
  const { reply }: any = await sale.session.save({ earsivrapor: true });
  await sale.leave();
  // The list is read only after the sale is stored, and the sale is found by the key that saving
  // returned. Both keys are made strings, so a number and a string with the same digits match.
  const sold = demoCompany
    .fetchResult('scf_fatura_listele_ayrintili')
    .find((row: Row) => String(row._key_scf_fatura) === String(reply.key));

  const { document, ask } = await inDollars('8', '43');
  // Fills the form with the return's own rate of 43 first. The 40 expected below then shows that
  // `addSelected` refreshed the form, not only the session.
  document.refreshHeader();
  jest
    .spyOn(appServices, 'openScreen')
    .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: '1' }]);
  ask.mockResolvedValue('İlk Belgedeki');
  await document.returns.selectLines();
  expect(Number(document.form!.values.dovizkuru)).toBe(40);
  await document.leave();
});

test('more of a size than was sold is refused also by who presses on before the answer', async () => {
  const parameters = { sifType: 'FAT', sifTur: '8' };
  const sold = demoCompany
    .fetchResult('scf_fatura_listele_ayrintili')
    .find((row: any) => row.turu === '3' && row.varyantlistok && Number(row.iadekalanmiktar) > 0);
  const { document } = await openInCompany({ mod: 'New', parameters });
  const { session } = document;
  await session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
  jest
    .spyOn(appServices, 'openScreen')
    .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: sold.miktar }]);
  await document.returns.selectLines();
  const item = createLineEditor('line', document, session.state.lineIds[0]!, {});
  await item.openForEditing();
  const name = detailName(session.lines[0]!.m_varyantlar[0]!);
  // Not awaited: the line is saved while the change of the size to 99 is still under way, and has
  // to be refused all the same.
  const counted = item.changeDetail({ list: 'm_varyantlar', name, value: { miktar: '99' } });
  await item.saveAndClose();
  expect(item.problem.get()).toMatch(/en fazla/);
  // The change is waited for before leaving, so that it doesn't run on into a document that is
  // gone.
  await counted;
  await document.leave();
});
