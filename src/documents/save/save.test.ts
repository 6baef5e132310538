import type { Row } from '@/framework/session/editingSession';
import { type Answers, testRoad } from '../testing';
import { hasArrived, type SaveScreen, saveDocument } from './save';

const approval = { title: 'Kaydet', subject: 'Onaylıyor musunuz?' };
const approve = 'Kaydet: Onaylıyor musunuz?';
const line = (more: Row = {}): Row => ({ _key_kalemturu: { _key: 1 }, ...more });
const account = { _key_scf_carikart: { _key: 8 } };
const stored = { msg: 'Kaydedildi.', result: { _key: 500 } };

interface Case {
  kind?: [type: string, turu: string];
  cash?: boolean;
  doc?: Row;
  missing?: string[];
  says?: Row;
  opens?: Row;
  par?: Row;
  answers?: Answers;
}
async function save({ kind = ['FAT', '3'], cash, doc = {}, missing = [], says, opens, par, answers }: Case) {
  const io = await testRoad(
    { mod: 'New', parameters: { sifType: kind[0], sifTur: kind[1], isKasaFisi: cash } },
    { m_kalemler: [line()], ...doc },
    {
      answers: { tsifm_islem: stored, ...answers },
      says: { Kaydet: 'Tamam', 'Cari Kart': 'Tamam', ...says },
      opens,
      par: {
        'mob.yazdirma.fatura': 'H',
        'mob.yazdirma.irsaliye': 'H',
        'mob.yazdirma.malzemefisi': 'H',
        ...par,
      },
    },
  );
  const kept: unknown[] = [];
  const screen: SaveScreen = {
    approval,
    missing: () => missing,
    stopped: () => {},
    terminalWantsScenario: async () => false,
    sending: async () => {},
    unsure: () => void io.told.push('listeler yenilenir'),
    stored: async key => void kept.push(key),
  };
  const closes = await saveDocument(io.road, screen);
  const saves = io.sent.filter(([method]) => method === 'tsifm_islem').map(([, args]) => args.params);
  return { ...io, screen, closes, saves, stored: kept, again: () => saveDocument(io.road, screen) };
}

const variants = (miktar: string) => ({
  varyantlistok: 1,
  anamiktar: '5.000',
  m_varyantlar: [{ miktar: '2' }, { miktar }],
});
const within = {
  _key_sis_sube_source: 1,
  _key_sis_depo_source: 2,
  _key_sis_sube_dest: 1,
  _key_sis_depo_dest: 2,
};
const plan = { _key_scf_odeme_plani: { _key: 3 } };

// What is asked and said, in its order, and what goes out with the save; no save at all where none is listed.
test.each<[string, Case, string[], unknown[]]>([
  [
    'no lines, before missing fields',
    { doc: { m_kalemler: [] }, missing: ['Tarih'] },
    [approve, 'Kalemler: Fatura boş olarak kaydedilemez!'],
    [],
  ],
  ['missing fields', { missing: ['Fiş No', 'Tarih'] }, [approve, 'Fiş No,Tarih alanlarını doldurunuz!'], []],
  [
    'variants that don’t add up',
    { doc: { m_kalemler: [line(variants('3')), line(variants('1')), line(variants('0'))] } },
    [approve, 'Uyarı: Varyant miktarı ile satır miktarı uyuşmuyor 2 .satır'],
    [],
  ],
  [
    'goods that stay where they are',
    { kind: ['IRS', '3'], doc: within },
    [approve, 'Depolar Aynı!: Aynı depolar arası irsaliye kesilemez.'],
    [],
  ],
  [
    'goods that leave for nowhere',
    { kind: ['MAL', '1'], doc: { _key_sis_depo_dest: 0 } },
    [approve, 'Uyarı!: Karşı Depo seçilmelidir.'],
    [],
  ],
  [
    'another warehouse of the branch',
    { kind: ['IRS', '3'], doc: { ...account, ...within, _key_sis_depo_dest: 4 } },
    [approve, 'Kaydedildi.'],
    [''],
  ],
  ['an ordinary invoice is confirmed twice', { doc: account }, [approve, approve, 'Kaydedildi.'], ['']],
  [
    'a plan without account',
    { doc: plan },
    [approve, 'Ödeme Planı girilmiş ise mutlaka Cari Hesap seçilmelidir!'],
    [],
  ],
  [
    'no account, declined',
    { says: { 'Cari Kart': 'Vazgeç' } },
    [approve, approve, 'Cari Kart: Faturascf02135'],
    [],
  ],
  ['a material slip has none', { kind: ['MAL', '3'] }, [approve, 'Kaydedildi.'], ['']],
  [
    'payments of a plan',
    { doc: { ...account, ...plan }, opens: { Scf4200: { _odemeler: [1] } } },
    [approve, '> Scf4200', 'Kaydedildi.'],
    [{ _odemeler: [1] }],
  ],
  [
    'payments left',
    { doc: { ...account, ...plan }, opens: { Scf4200: undefined } },
    [approve, '> Scf4200'],
    [],
  ],
  [
    'a cash sale is paid at once',
    {
      cash: true,
      doc: account,
      opens: { Scf4200: { _odemeler: [1] } },
      par: { 'mob.yazdirma.kasadanfatura': 'H' },
    },
    [approve, '> Scf4200', 'Kaydedildi.'],
    [{ _odemeler: [1] }],
  ],
  [
    'the e-archive integrator is asked about',
    {
      doc: { ...account, ...plan, efaturasenaryosu: '2' },
      opens: { Scf4200: { _odemeler: [1] } },
      says: { Seçim: 'Hayır' },
      par: { 'efa.earsiv.entegratoregonderim': 'S' },
    },
    [approve, '> Scf4200', 'Seçim: E-arşiv faturası entegratöre iletilsin mi?', 'Kaydedildi.'],
    [{ _odemeler: [1], __earsiventegratoreilet: 'False' }],
  ],
  [
    'two errors: the second',
    { doc: account, answers: { tsifm_islem: { code: 202, errors: ['Aşıldı', 'Kalem çok'] } } },
    [approve, approve, 'Hata!: Kalem çok'],
    [''],
  ],
  [
    'one error',
    { doc: account, answers: { tsifm_islem: { code: 202, errors: ['Risk'] } } },
    [approve, approve, 'Risk'],
    [''],
  ],
])('save: %s', async (_name, of, told, saves) => {
  const done = await save(of);
  expect(done.told).toEqual(told);
  expect(done.saves).toEqual(saves);
  const isStored = told.at(-1) === 'Kaydedildi.';
  expect(done.closes).toBe(isStored);
  expect(done.stored).toEqual(isStored ? [500] : []);
});

test('the server’s question is answered before anything else happens, and the save goes out again', async () => {
  const asking: Answers = {
    tsifm_islem: ({ params }) =>
      params.earsivrapor
        ? stored
        : { code: 202, errors: [], s_warnings: [{ earsivrapor: 'Rapor gönderilmiş.' }] },
  };
  const yes = await save({ doc: account, answers: asking, says: { 'Uyarı!': 'Tamam' } });
  expect(yes.saves).toEqual(['', { earsivrapor: [{ earsivrapor: 'earsivrapor' }] }]);
  expect(yes.closes).toBe(true);
  const no = await save({ doc: account, answers: asking });
  expect([no.closes, no.saves, no.stored]).toEqual([false, [''], []]);
});

test.each<[string, (typeof stored & Row) | Row | 'unknown']>([
  ['done', stored],
  ['refused', { code: 400, msg: 'Oturum yok' }],
  ['lost', 'unknown'],
])('a question that comes with the success is answered, and stored is stored: then %s', async (_, then) => {
  let sent = 0;
  const { saves, ...of } = await save({
    doc: account,
    answers: {
      tsifm_islem: () => (sent++ ? then : { ...stored, s_warnings: [{ earsivrapor: 'Rapor gönderilmiş.' }] }),
    },
    says: { 'Uyarı!': 'Tamam' },
  });
  expect(saves).toEqual(['', { earsivrapor: [{ earsivrapor: 'earsivrapor' }] }]);
  expect([of.closes, of.stored]).toEqual([true, [500]]);
});

test('a notice beside a refusal does not hide the refusal', async () => {
  const answer = { code: 202, errors: ['Risk'], s_warnings: [{ 'info.limit': 'Limit doluyor.' }] };
  const { told, closes } = await save({ doc: account, answers: { tsifm_islem: answer } });
  expect([closes, ...told.slice(-2)]).toEqual([false, 'Uyarı!: Limit doluyor.', 'Risk']);
});

test('payments of a refused save don’t go out with the next one', async () => {
  const { road, again, sent } = await save({
    doc: { ...account, ...plan },
    opens: { Scf4200: { _odemeler: [1] } },
    answers: {
      tsifm_islem: { code: 202, errors: ['Risk'] },
      tsifm_degistir: { result: { _key_scf_odeme_plani: 0 } },
    },
  });
  await road.session.change('_key_scf_odeme_plani', 0);
  await again();
  expect(sent.at(-1)![1].params).toBe('');
});

test('without an answer nothing is called saved, and nothing is saved twice', async () => {
  // Lost on the way there: the session still stands, so the document can be saved again.
  const lost = await save({ doc: account, answers: { tsifm_islem: 'unknown' } });
  expect([lost.closes, lost.stored, lost.told.at(-1)]).toEqual([
    false,
    [],
    expect.stringContaining('kesin değil'),
  ]);
});

// The session is gone with the document that was stored from it, or with a login: only the list knows.
test.each<[string, Answers[string], Row, boolean, unknown[], RegExp]>([
  [
    'stands in the list',
    { result: [{ _key: 500, fisno: 'F1', __carikartkodu: 'C8' }] },
    {},
    true,
    [500],
    /belge kaydedilmiş/,
  ],
  [
    'is another one’s',
    { result: [{ _key: 9, fisno: 'F1', __carikartkodu: 'C9' }] },
    {},
    false,
    [],
    /Yeniden kaydedilsin mi/,
  ],
  ['can’t be read', 'unknown', {}, false, [], /önce listede aranır/],
])('a save without an answer, and the document %s', async (_name, list, says, closes, kept, said) => {
  let opened = 0;
  const doc = {
    _key: 1,
    fisno: 'F1',
    m_kalemler: [line()],
    _key_scf_carikart: { _key: 8, carikartkodu: 'C8' },
  };
  for (const answer of ['unknown', { code: 400, msg: 'Oturum yok' }] as const) {
    opened = 0;
    const done = await save({
      says,
      answers: {
        tsifm_getir: () => (opened++ ? { code: 400, msg: 'Oturum yok' } : { result: doc }),
        tsifm_islem: answer,
        scf_fatura_listele: list,
      },
    });
    expect([done.closes, done.stored, done.saves]).toEqual([closes, kept, ['']]);
    expect(done.told).toContain('listeler yenilenir');
    expect(done.told.at(-1)).toMatch(said);
  }
});

const listed = (more: Row) => ({
  result: [{ _key: 500, fisno: 'F1', __carikartkodu: 'C8', net: '10', ...more }],
});
const onlyOn = (day: string) => (args: Row) =>
  args.filters[1].value === day ? listed({ _cdate: `${day} 18:05:00` }) : { result: [] };
test.each<[string, Answers[string], boolean, string[]]>([
  ['arrived', listed({}), true, []],
  ['arrived the day before', onlyOn('2026-03-04'), true, []],
  ['another one like it did', listed({ net: '70' }), false, [approve, approve, 'Kaydedildi.']],
  ['didn’t arrive', { result: [] }, false, [approve, approve, 'Kaydedildi.']],
  ['can’t be looked for yet', 'unknown', false, [expect.stringContaining('önce listede aranır')]],
])('the app was closed while a document was saved, and it %s', async (_name, list, arrived, then) => {
  const { road, screen, told, again } = await save({
    doc: {
      fisno: 'F1',
      tarih: '2026-03-05',
      net: '10.00',
      _key_scf_carikart: { _key: 8, carikartkodu: 'C8' },
    },
    missing: ['Tarih'],
    answers: { scf_fatura_listele: list },
  });
  Object.assign(road, { unheard: '2026-03-04', opened: { stamp: '', at: '2026-03-04 18:00:00' } });
  screen.missing = () => [];
  expect(await hasArrived(road, screen)).toBe(arrived);
  told.length = 0;
  if (!arrived) await again();
  expect(told.filter(text => text !== 'listeler yenilenir')).toEqual(then);
});
