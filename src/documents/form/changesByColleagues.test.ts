/*
 * Lets two people work on one stored document and checks what happens when the first of them
 * saves. A document is opened and changed in the form, the demo company then changes the same
 * record behind the form's back, and save() has to ask, combine both or refuse. The mocked ask
 * answers by the title of each dialog, so the answers decide which side wins. Afterwards the
 * stored record or the open session is read to see who did. The order matters: a colleague's
 * change made before the opening would merely be part of what the form loads.
 */
import type { Row } from '@/core/keys';
import { savedChanges } from '@/core/savedChanges';
import { grantRights } from '@/core/testing';
import { lineUnits } from '@/framework/session/lineInfo';
import { CHANGED_MEANWHILE, demoCompany, openInCompany, storedOrder, waitForDrafts } from './testing';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
// An app that was killed no longer holds locks on its drafts.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

test('an order whose goods have left since its list was read is not changed without a word', async () => {
  grantRights();
  demoCompany.resetData();
  // Read once, before the dispatch note is made from it. The same object opens the order further
  // down, so it plays the outdated row of a list.
  const data = demoCompany.findRow('scf_siparis', 'fisno', 'SP000030');
  const from = { aktarType: 'SIP', fisTur: 'siparisfisi' };
  const note = await openInCompany({
    mod: 'New',
    data,
    parameters: { sifType: 'IRS', sifTur: '3', ...from },
  });
  note.ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await note.document.session.changeHeader('fisno', 'A-1');
  await note.document.save();

  const { document, ask } = await openInCompany({
    mod: 'Modify',
    data,
    parameters: { sifType: 'SIP', sifTur: '2' },
  });
  await document.session.changeLine(document.session.state.lineIds[0]!, 'miktar', '1');
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  // Counted before the save, because the count has to grow although the question about the other
  // change is answered with 'Vazgeç'.
  const read = savedChanges.count();
  await document.save();
  expect(ask.mock.calls.map(([title]) => title)).toEqual(['Kaydet', CHANGED_MEANWHILE]);
  // Back in the list it reads as it is now.
  expect(savedChanges.count()).toBeGreaterThan(read);
  // From here each question gets 'Tamam', so leaving isn't held up by one, and no draft may
  // remain.
  ask.mockResolvedValue('Tamam');
  await document.leave();
  await waitForDrafts(false);
});

// 50 lira are much for a euro, and far too much for a dollar.
test.each([
  ['Benimki Kalsın', 'EUR', 50],
  ['Sunucudaki Kalsın', 'USD', 41],
])(
  'a rate stays with its currency when a colleague has chosen another one: %s',
  async (answer, adi, rate) => {
    const { props, colleague } = storedOrder();
    const orderIn = (currency: string) =>
      colleague([['tsifm_degistir', { veri_key: '_key_sis_doviz', deger: currency }]]);
    // Set before the opening, so the typed rate belongs to this currency. The second call changes
    // the currency while the form is open.
    orderIn('1837');
    const { document, ask } = await openInCompany(props);
    await document.session.changeHeader('dovizkuru', '50');
    demoCompany.advanceToNextMinute();
    orderIn('1835');
    ask.mockImplementation(async title =>
      title === CHANGED_MEANWHILE
        ? answer
        : title === 'Uyarı!'
          ? 'Devam Et'
          : title === 'Kaydet'
            ? 'Tamam'
            : 'Vazgeç',
    );
    await document.save();
    const [, text] = ask.mock.calls.find(([title]) => title === CHANGED_MEANWHILE)!;
    // He typed only a rate, yet the question names the currencies first: 50 means nothing without
    // the one it was typed for.
    expect(text).toMatch(/Sizde: EUR\nSunucuda: USD\n\nDöviz Kuru\nSizde: 50,0000/);
    const stored = demoCompany.findRow('scf_siparis', 'fisno', 'SP000002');
    // Currency and rate are compared as a pair. With his own answer it is EUR at 50; with the
    // server's, USD at about 41, and the typed 50 must be gone. Rounding leaves the decimals of
    // the stored rate out of it.
    expect([stored.dovizturu, Math.round(Number(stored.dovizkuru))]).toEqual([adi, rate]);
    ask.mockResolvedValue('Tamam');
    await document.leave();
  },
);

// A box costs what its pieces cost. The call that sets the price gets no answer at first.
test.each([
  ['price', 'Benimki Kalsın', 'birimfiyati', '28', '1', ['Adet', 4, 28]],
  ['price', 'Sunucudaki Kalsın', 'birimfiyati', '28', '1', ['Koli', 1, 372]],
  ['quantity', 'Benimki Kalsın', 'miktar', '12', '4', ['Adet', 12, 31]],
  ['quantity', 'Sunucudaki Kalsın', 'miktar', '12', '4', ['Koli', 4, 372]],
])(
  'a %s stays with its unit when a colleague has made boxes of the pieces: %s',
  async (_, answer, field, mine, theirs, expected) => {
    const { data, props, colleague } = storedOrder();
    const { document, ask } = await openInCompany(props);
    const { session } = document;
    // This index serves for the session's lines, for the colleague's kalem_index and for the
    // stored rows, so all three must keep the same order.
    const at = session.lines.findIndex(line => lineUnits(line).units.length > 1);
    const id = session.state.lineIds[at]!;
    await session.changeLine(id, field, mine);

    demoCompany.advanceToNextMinute();
    const box = lineUnits(session.lines[at]!).units.find(([, name]) => name === 'Koli')![0];
    colleague([
      ['tsifm_kalem_degistir', { kalem_index: at, veri_key: '_key_scf_kalem_birimleri', deger: box }],
      ['tsifm_kalem_degistir', { kalem_index: at, veri_key: 'miktar', deger: theirs }],
    ]);

    ask.mockImplementation(async title => {
      if (title !== CHANGED_MEANWHILE) return { 'Uyarı!': 'Devam Et', Kaydet: 'Tamam' }[title] ?? 'Vazgeç';
      // Added only when the question is asked, so that it strikes the price call after the answer
      // and not the price that the user typed before.
      demoCompany.addFault({ kind: 'silent', method: 'tsifm_kalem_degistir', field: 'birimfiyati' });
      return answer;
    });
    await document.save();
    const questions = ask.mock.calls.filter(([title]) => title === CHANGED_MEANWHILE).map(([, text]) => text);
    expect(questions).toEqual([expect.stringMatching(/Sizde: Adet\nSunucuda: Koli/)]);
    const stored = demoCompany.fetchResult('scf_siparis_listele_ayrintili', { limit: 1000 });
    const line = stored.filter((row: Row) => row._key_scf_siparis === data._key)[at];
    // 372 is 12 times 31, the price of a box against that of a piece. In the first case he changed
    // only the price, but his answer also brings back 4 pieces, since the colleague's 1 counts
    // boxes.
    expect([line.sipbirimi, Number(line.miktar), Number(line.birimfiyati)]).toEqual(expected);
    ask.mockResolvedValue('Tamam');
    await document.leave();
  },
);

test.each<[string, string[], string, number]>([
  ['comes to the sum of both', ['2', '3'], 'Defter Çizgili 60 Yaprak: 3 → 6', 6],
  ['is only his if the other one takes his own out again', [], 'Defter Çizgili 60 Yaprak: 0 → 3', 3],
])('what two people add of the same goods to one slip %s', async (_, typed, change, sum) => {
  const { props, colleague } = storedOrder();
  const { document, ask } = await openInCompany(props);
  const { session } = document;
  const rows = [{ no: '2000042000011', miktar: '1' }];
  await session.scanCodes('multi_barcode', rows);
  const id = session.state.lineIds.at(-1)!;
  // Each entry replaces the quantity: the scanned 1 becomes 2, then 3. With the colleague's 3 that
  // makes 6. Where the line is deleted instead, his share is 0 and 3 remain.
  for (const many of typed) await session.changeLine(id, 'miktar', many);
  if (!typed.length) await session.deleteLine(id);

  demoCompany.advanceToNextMinute();
  const codes = { islem_tipi: 'multi_barcode', barkod_seri_bilgisi: [{ ...rows[0], miktar: '3' }] };
  colleague([['tsifm_barkod_islem', { kalem_index: null, params: {}, ...codes }]]);

  ask.mockImplementation(async title => (title === 'Uyarı!' ? 'Devam Et' : 'Tamam'));
  await document.save();
  expect(ask.mock.calls.find(([title]) => title === 'Uyarı!')![1]).toContain(change);
  expect(Number(session.lines.at(-1)!.miktar)).toBe(sum);
});

test.each([
  ['cancelled', { iptal: 'X' }],
  ['booked', { muhasebelesme: 'M' }],
])('an invoice that a colleague has %s meanwhile stays as it is', async (_, state) => {
  // The invoice must be in neither of the tested states beforehand, or the colleague's call would
  // change nothing.
  const filters = Object.entries({ turu: '3', iptal: '-', muhasebelesme: '-', kilitli: 'f' }).map(
    ([field, value]) => ({ field, operator: '=', value }),
  );
  const [data] = demoCompany.fetchResult('scf_fatura_listele', { filters });
  const now = () => demoCompany.findRow('scf_fatura', '_key', data._key);
  const { document } = await openInCompany({
    mod: 'Modify',
    data,
    parameters: { sifType: 'FAT', sifTur: '3' },
  });
  await document.session.changeHeader('aciklama', 'Sonradan');
  demoCompany.callAsColleague('scf_fatura_guncelle', { kart: { _key: data._key, ...state } });
  // Makes sure that the colleague's change has arrived; otherwise the save could fail for some
  // other reason.
  expect(now()).toMatchObject(state);
  await document.save();
  // Matches a text of at least one character: some problem has to be shown, whatever its wording.
  expect(document.problem.get()).toMatch(/./);
  expect(now().aciklama).not.toBe('Sonradan');
  await document.leave();
});
