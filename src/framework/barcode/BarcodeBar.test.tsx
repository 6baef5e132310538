/*
 * Renders the bar and checks which kind, number and quantity a code gets on its way into the
 * `ScanQueue`. Input comes either through `press`, which stamps keys with a simulated clock so
 * that speed tells scanner from hand, or as a whole text without times. The sender given to the
 * queue decides what a test can see: one that never answers keeps the codes in `queue.codes`, one
 * that answers records what was sent. Where the bar would ask the server, `webservice.call` is
 * mocked, and `DialogHost` is rendered around the bar where a menu or question must be answered.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { BarcodeBar } from './BarcodeBar';
import { type ScanEntry, ScanQueue } from './scanQueue';

/**
 * A bigint, as the key is beyond 2^53 and a plain number would lose its last digits. The bar gets
 * it as text.
 */
const GS1 = 9223365441119000021n;

/**
 * Simulated time in milliseconds, shared by all tests of the file and moved on by `press`.
 */
let now = 0;
/** Keys with so many milliseconds between them: a scanner needs 10, a hand 200. Each line end is the return key. */
async function press(
  keys: string,
  ms: number,
  findField = () => screen.getByTestId(/^(barkod|lot|seri)-input$/),
) {
  // A pause of one second sets this input apart from the keys of the call before.
  now += 1000;
  for (const key of keys) {
    now += ms;
    // Looked up again for each key: the text grows from the field's current value, and the field's
    // test ID changes with the mode.
    const field = findField();
    if (key === '\n') await fireEvent(field, 'submitEditing', { timeStamp: now });
    else {
      // The time travels with `change`, as `changeText` hands over only the text. So it has to
      // come first.
      await fireEvent(field, 'change', { timeStamp: now });
      await fireEvent.changeText(field, field.props.value + key);
    }
  }
}

test('codes are read by the company’s own definition from the first one on, also before its name is there', async () => {
  // Holds the resolver of the server's answer, so that the test decides when the definitions
  // arrive.
  let answer: (value: any) => void = () => {};
  jest.spyOn(webservice, 'call').mockReturnValue(new Promise(come => (answer = come)));
  const sent: ScanEntry[] = [];
  const queue = new ScanQueue(async (_, entries) => {
    sent.push(...entries);
    return true;
  });
  await render(<BarcodeBar queue={queue} initialMode={String(GS1)} />);
  const read = async (code: string) => {
    await fireEvent.changeText(screen.getByTestId('barkod-input'), code);
    await fireEvent(screen.getByTestId('barkod-input'), 'submitEditing', {});
    await act(() => queue.waitUntilSent());
  };
  // Read while the definitions are still awaited: the bar knows only the key it was given, and
  // that is enough for the entry.
  await read('0108690000000012');
  await act(async () =>
    answer({ state: 'done', reply: { code: 200, result: [{ _key: GS1, kodu: 'GS1' }] } }),
  );
  expect(screen.getByLabelText('Barkod türü: GS1')).toBeTruthy();
  await read('0108690000000029');
  expect(sent.map(({ kareBarkod }) => kareBarkod)).toEqual([String(GS1), String(GS1)]);
});

test.each([
  ['a lot', '123L'],
  ['a serial', '123S'],
])(
  'digits behind a scan are its quantity, also where %s was awaited and other goods are read',
  async (_, awaited) => {
    // Never answers, so the scan stays in the queue, where its quantity can be read.
    const queue = new ScanQueue(async () => new Promise(() => {}));
    const modes = ['123B', awaited];
    const bar = (leads?: string) => <BarcodeBar queue={queue} modes={modes} nextMode={leads} showsLog />;
    queue.nextQuantity.noteTypedBehind();
    await render(bar(awaited));
    await press('8690000000012\n', 10);
    await press('3', 200);
    // Now it is known what that was.
    await screen.rerender(bar());
    await press('6\n', 200);
    expect(queue.codes.get()).toMatchObject([{ entry: { no: '8690000000012' }, meant: '36' }]);
  },
);

test('what is scanned while a mode is refused was meant for that mode, and only that', async () => {
  jest
    .spyOn(webservice, 'call')
    .mockResolvedValue({ state: 'done', reply: { code: 200, result: [] } } as any);
  const queue = new ScanQueue(async () => new Promise(() => {}));
  await render(
    <DialogHost>
      <BarcodeBar queue={queue} refuseMode={key => (key === '123S' ? 'Kaleme dokunun.' : undefined)} />
    </DialogHost>,
  );
  const read = async (code: string) => {
    // While the question is open it hides the field from normal queries, but a hand scanner still
    // writes into it.
    const field = screen.getByTestId(/^(barkod|seri)-input$/, { includeHiddenElements: true });
    await fireEvent.changeText(field, code);
    await fireEvent(field, 'submitEditing', {});
  };
  await fireEvent.press(screen.getByTestId('barkod-turu-degistir'));
  await fireEvent.press(await screen.findByText('Seri'));
  await screen.findByText('Kaleme dokunun.');
  await read('UP7A003');
  // Closing the question ends the refused mode. As it was never stored as the chosen one, the next
  // code is a plain barcode again.
  await fireEvent.press(screen.getByText('Tamam'));
  await read('8690000000012');
  expect(queue.codes.get()).toMatchObject([
    { kind: 'multi_serial', entry: { no: 'UP7A003', turu: 'S' } },
    { kind: 'multi_barcode', entry: { no: '8690000000012' } },
  ]);
});

test.each([
  ['Lot', { kind: 'multi_serial', entry: { turu: 'L' } }],
  ['GS1', { kind: 'multi_barcode', entry: { kareBarkod: String(GS1) } }],
])('%s stays chosen while the user looks at another page of the record', async (mode, code) => {
  jest
    .spyOn(webservice, 'call')
    .mockResolvedValue({ state: 'done', reply: { code: 200, result: [{ _key: GS1, kodu: 'GS1' }] } } as any);
  const queue = new ScanQueue(async () => new Promise(() => {}));
  const page = (
    <DialogHost>
      <BarcodeBar queue={queue} initialMode="123S" />
    </DialogHost>
  );
  const { unmount } = await render(page);
  await fireEvent.press(screen.getByTestId('barkod-turu-degistir'));
  await fireEvent.press(await screen.findByText(mode));
  await screen.findByLabelText(`Barkod türü: ${mode}`);
  // Only the queue outlives the unmounting. Its `chosenMode` has to win over `initialMode`, which
  // would bring back 123S.
  await unmount();
  await render(page);
  await screen.findByLabelText(`Barkod türü: ${mode}`);
  const field = screen.getByTestId(/^(barkod|seri|lot)-input$/);
  await fireEvent.changeText(field, 'PEY-3');
  await fireEvent(field, 'submitEditing', {});
  expect(queue.codes.get()).toMatchObject([code]);
});

// Each row holds the answer, the codes queued after it, and whether saving may go on. A range of
// one serial has the same start and end.
test.each([
  ['Yalnız bu seri', [{ kind: 'serial_interval', entry: { start: 'NB770001', end: 'NB770001' } }], true],
  ['Yok say', [], true],
  ['Diğer seriyi okut', [], false],
])(
  'whoever saves with only one serial of a range is asked about it, also in another mode: %s',
  async (said, codes, isSaved) => {
    jest
      .spyOn(webservice, 'call')
      .mockResolvedValue({ state: 'done', reply: { code: 200, result: [] } } as any);
    const queue = new ScanQueue(async () => new Promise(() => {}));
    await render(
      <DialogHost>
        <BarcodeBar queue={queue} initialMode="123SA" />
      </DialogHost>,
    );
    await fireEvent.changeText(screen.getByLabelText('Seri Aralık İlk'), 'NB770001');
    await fireEvent(screen.getByLabelText('Seri Aralık İlk'), 'submitEditing', {});
    // Changing the mode takes the range fields off the screen, while the half range is still open.
    await fireEvent.press(screen.getByTestId('barkod-turu-degistir'));
    await fireEvent.press(await screen.findByText('Barkod'));
    // Not awaited yet, as it resolves only after the question has been answered below.
    const mayGoOn = appServices.waitForLookups();
    await fireEvent.press(await screen.findByRole('button', { name: `NB770001 ${said}` }));
    expect(await mayGoOn).toBe(isSaved);
    expect(queue.codes.get()).toMatchObject(codes);
    expect(queue.codes.get()).toHaveLength(codes.length);
  },
);

test('a scan that is held up behind its first character begins the next range of serials with all of them', async () => {
  const queue = new ScanQueue(async () => new Promise(() => {}));
  queue.serialRange.change({ start: 'NB770005', end: 'NB770007' });
  await render(<BarcodeBar queue={queue} initialMode="123SA" />);
  const first = () => screen.getByLabelText('Seri Aralık İlk');
  await press('N', 10, first);
  await waitFor(() => expect(first().props.value).toBe('N'));
  // With the second that `press` adds, "B" comes 1000 - 850 + 10 = 160 ms after "N", far slower
  // than a scanner's 10 ms. The keys after it are fast again.
  now -= 850;
  await press('B770031\n', 10, first);
  expect(queue.codes.get()).toMatchObject([{ entry: { start: 'NB770005', end: 'NB770007' } }]);
  // The start has its "N", so the late keys were joined to the first character and didn't replace
  // it.
  expect(queue.serialRange.get()).toMatchObject({ start: 'NB770031', end: '' });
});

test('a number that barcodes don’t have is sent as the lot that the user calls it, in the question or by the mode', async () => {
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args: any) => {
    // The server knows just these two numbers as lots. The barcode 8690000000012 gets an empty
    // list.
    const isLot = method === 'scf_lot_listele' && ['2502', 'PEY-3'].includes(args.filters[0]?.value);
    return { state: 'done', reply: { code: 200, result: isLot ? [{}] : [] } } as any;
  });
  let sent: string[] = [];
  const queue = new ScanQueue(async (kind, [entry]) => {
    sent.push([kind, entry!.turu, entry!.no].join(' '));
    // `true` means stored, a text is the reason for a refusal. So whatever goes out as a barcode
    // fails here.
    return kind === 'multi_serial' || 'Barkod bulunamadı.';
  });
  await render(
    <DialogHost>
      <BarcodeBar queue={queue} />
    </DialogHost>,
  );
  await press('2502\n', 200);
  await fireEvent.press(await screen.findByRole('button', { name: '2502 Seri-Lot' }));
  await waitFor(() => expect(sent).toEqual(['multi_serial L 2502']));

  // At scanner speed no question comes up: both codes go out as barcodes and are refused, ready to
  // be sent again.
  for (const code of ['PEY-3', '8690000000012']) await press(`${code}\n`, 10);
  await act(() => queue.waitUntilSent());
  await fireEvent.press(screen.getByTestId('barkod-turu-degistir'));
  await fireEvent.press(await screen.findByText('Lot'));
  // Emptied so that only the repeated sendings are compared.
  sent = [];
  for (const code of ['PEY-3', '8690000000012']) {
    // Taps are ignored for a moment after the list has changed.
    await act(() => new Promise(resolve => setTimeout(resolve, 350)));
    await fireEvent.press(screen.getByLabelText(`${code}: Tekrar gönder`));
  }
  // Only PEY-3 is a lot on the server, so it alone changes its kind. The two spaces in the other
  // text stand around its empty `turu`.
  await waitFor(() => expect(sent).toEqual(['multi_serial L PEY-3', 'multi_barcode  8690000000012']));
});

test('a code that was refused in the wrong mode keeps its quantity in the right one', async () => {
  const sent: string[] = [];
  const queue = new ScanQueue(async (kind, [entry]) => {
    sent.push([kind, entry!.no, entry!.miktar].join(' '));
    return kind === 'multi_serial' || 'Barkod bulunamadı.';
  });
  // Queued directly with quantity 4 and refused before the bar is there, as if read earlier in
  // barcode mode.
  queue.add('multi_barcode', { no: 'PEY-3', miktar: '4' });
  await queue.waitUntilSent();
  await render(
    <DialogHost>
      <BarcodeBar queue={queue} initialMode="123L" />
    </DialogHost>,
  );
  await press('PEY-3\n', 10);
  await act(() => queue.waitUntilSent());
  // The scan brought no quantity of its own and took over the 4. The queue ends empty, so the
  // refused entry is gone as well.
  expect([sent, queue.codes.get()]).toEqual([['multi_barcode PEY-3 4', 'multi_serial PEY-3 4'], []]);
});
