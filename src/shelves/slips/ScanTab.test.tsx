/*
 * Tests ScanTab together with a MovementRecorder whose calls go to a demo company in place of a
 * real server. openTab gives each test a company and a slip of its own, and returns what the test
 * needs to scan codes or to draw the tab again. Questions to the user are answered through
 * mockAsk.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { data } from '@/core/data';
import { methods, shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { scanOf } from '@/framework/barcode/testing';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { createLineOrder } from './lineOrder';
import { MovementRecorder } from './movementRecorder';
import { ScanTab } from './ScanTab';

/**
 * The name has to start with "mock": Jest lets the factory of jest.mock use outer variables only
 * if they are named so.
 */
const mockAsk = jest.fn<Promise<string>, [{ text: string }]>();
jest.mock('@/ui/dialogs/dialogs', () => ({
  ...jest.requireActual<object>('@/ui/dialogs/dialogs'),
  // Wrapped in a function because jest.mock is hoisted. The factory can run before mockAsk has its
  // value, which is therefore read only when a question is asked.
  askUser: (question: { text: string }) => mockAsk(question),
}));

Object.assign(data, { firma_kodu: 1, donem_kodu: 2 });
// Also clears the call counts and answers left over, as the tests count questions from zero.
beforeEach(() => mockAsk.mockReset());

/** Shows the tab of a new exit slip for a dispatch note. The server refuses to move 99 of anything. */
async function openTab() {
  const demo = createDemoCompany();
  const document = demo.findRow('scf_irsaliye', 'fisno', 'IR000004');
  // Any shelf will do. It only supplies the warehouse that the slip is made for.
  const [shelf] = demo.fetchResult('scf_rafyeri_listele', { limit: 1 });
  const kart = {
    fisno: 'RF77',
    tarih: '2026-12-15',
    saat: '08:00',
    turu: shelfSlipKinds.exit,
    belgeturu: shelfSlipSources.IRS,
    surec: shelfSlipStates.open,
    _key_scf_belgeler: [document._key],
    _key_sis_depo: shelf._key_sis_depo,
    aciklama: '',
  };
  // The slip is stored first, so the recorder starts with a header that has a key.
  const { key } = (demo.callServer(methods.rafYeriFisiEkle, { kart }) as any).reply;
  const lines = demo.fetchResult('scf_rafyeri_fisi_belge_kalemleri_listele', {
    params: { belgeKeys: [document._key] },
  });
  const recorder = new MovementRecorder(
    { ...kart, _key: key },
    [document._key],
    { decimals: 2, proposesLotQuantity: true },
    {
      // The quantity is compared as text. The reason given here is what the tab later shows as its
      // problem.
      send: async (method, args: any) =>
        args.kart?.miktar === '99'
          ? { state: 'refused', reply: { code: 501 }, reasons: ['Raf dolu.'] }
          : demo.callServer(method, args),
      // Retries follow at once, without slowing the tests.
      waitBeforeRetry: async () => {},
    },
  );
  const levels = createLineOrder();
  const draw = (isHidden = false) => (
    <ScanTab recorder={recorder} lineOrder={levels} isHidden={isHidden} onScan={() => {}} />
  );
  await render(draw());
  /** Scans these codes and waits until they are dealt with. */
  const scan = (...codes: string[]) =>
    act(async () => {
      // All codes are queued before the first wait. ongoingAdd is read only after the queue is
      // through, so it is the add that the last code may have started.
      for (const code of codes) recorder.scans.add('barkod', scanOf(code));
      await recorder.scans.waitUntilSent();
      await recorder.sender.ongoingAdd;
    });
  return { recorder, lines, scan, draw };
}

test('a picked line takes the place of a scanned product only if the user says so', async () => {
  const { recorder, lines, scan } = await openTab();
  const openList = jest.spyOn(navigation, 'openScreen').mockResolvedValue(lines[1]);
  const pendingName = () => recorder.input.pendingMovement.get()?.name;
  // The number before the barcode is the quantity, hence the amount '2' expected below.
  await scan(`2 ${lines[0].barkodlar}`);
  mockAsk.mockResolvedValueOnce('Ürüne Dön');
  await fireEvent.press(screen.getByText('Belge Kalemleri'));
  await waitFor(() => expect(mockAsk).toHaveBeenCalledTimes(1));
  expect(mockAsk.mock.lastCall![0].text).toContain(`${lines[0].stokkartaciklama}: 2`);
  expect(recorder.input.pendingMovement.get()).toMatchObject({
    name: lines[0].stokkartaciklama,
    amount: '2',
  });

  mockAsk.mockResolvedValueOnce('Kaldır');
  await fireEvent.press(screen.getByText('Belge Kalemleri'));
  await waitFor(() => expect(pendingName()).toBe(lines[1].stokkartaciklama));

  // Whoever has tapped the wrong line picks another one without a question.
  for (const line of [lines[0], lines[1]]) {
    // No answer is prepared here. A question would raise the count checked at the end of the test.
    openList.mockResolvedValueOnce(line);
    await fireEvent.press(screen.getByText('Belge Kalemleri'));
    await waitFor(() => expect(pendingName()).toBe(line.stokkartaciklama));
  }

  // The line of the pending product itself: nothing to ask.
  await act(() => recorder.input.setQuantity('1'));
  await fireEvent.press(screen.getByText('Belge Kalemleri'));
  // Two openings with a question, two in the loop and this one make five. The count is awaited
  // because the product's name doesn't change this time.
  await waitFor(() => expect(openList).toHaveBeenCalledTimes(5));
  expect(recorder.input.pendingMovement.get()).toMatchObject({
    name: lines[1].stokkartaciklama,
    amount: '1',
  });
  expect(mockAsk).toHaveBeenCalledTimes(2);
});

test('after a refused correction the product isn’t dropped before the user knows that the slip has lost it', async () => {
  const { recorder, lines, scan } = await openTab();
  const { stokkartaciklama: name, barkodlar: code } = lines[0];
  await scan(`1 ${code}`);
  const shelf = recorder.input.pendingMovement.get()!.held![0]!.kod;
  // The first scan chooses the shelf, the second adds the movement.
  await scan(shelf, shelf);
  // Correcting takes the stored quantity off the slip before the new one is sent, and 99 is
  // refused. So the slip now has neither, which the question below must tell.
  await act(() => recorder.scans.correctQuantity(recorder.scans.lastScan!, '99'));
  await waitFor(() => expect(recorder.input.problem.get()).toBe('Raf dolu.'));

  mockAsk.mockResolvedValueOnce('Ürüne Dön');
  await fireEvent.press(screen.getByLabelText(`${name}: Kaldır`));
  expect(mockAsk.mock.lastCall![0].text).toContain('eski miktar fişten silindi');
  expect(recorder.input.pendingMovement.get()).toMatchObject({ name, amount: '99' });
});

test('the camera closes when another tab is shown', async () => {
  const { draw } = await openTab();
  await fireEvent.press(screen.getByLabelText('Kamerayla oku'));
  expect(screen.getByLabelText('Kamerayı kapat')).toBeTruthy();
  // Draws the same tab again as hidden. queryBy then gives null for the missing button, where
  // getBy would throw.
  await screen.rerender(draw(true));
  expect(screen.queryByLabelText('Kamerayı kapat')).toBeNull();
});
