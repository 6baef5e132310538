import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import type { Row } from '@/framework/session/editingSession';
import { documentSession } from '../documentSession';
import { OpenDocument } from '../form/openDocument';
import { type Answers, createTestContext } from '../testing';
import { prepareSave } from './save';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

const approve = expect.stringMatching(
  /^Kaydet: Kaydetme işlemini onaylıyor musunuz\?\n(Fatura|İrsaliye|Malzeme Fişi) - /,
);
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
/** Saves a document that stands open with all that `doc` says. */
async function save({ kind = ['FAT', '3'], cash, doc = {}, missing = [], says, opens, par, answers }: Case) {
  const parameters = { sifType: kind[0], sifTur: kind[1], isKasaFisi: cash, isCallbackActive: true };
  const props = { componentId: 'x', mod: 'New', parameters };
  const empty = { widgettype: 'text', show: true, mandatory: true };
  const alanlar = missing.map((title, at) => ({ ...empty, fieldname: `bos.bos${at}`, title }));
  const { context, call, told, sent } = await createTestContext(
    props,
    { m_kalemler: [line()], ...doc },
    {
      answers: {
        sis_dinamik_ekran_getir: { result: [{ pagename: 'Üst', pagetype: 'Normal', alanlar }] },
        sis_sistem_zamani_getir: { result: '2026-03-05 18:00:00' },
        tsifm_islem: stored,
        ...answers,
      },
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
  const pop = jest.spyOn(navigation, 'pop').mockReturnValue().mockClear();
  const answer = jest.spyOn(navigation, 'closeWithAnswer').mockReturnValue().mockClear();
  const document = new OpenDocument(props, () => ({}), context.app, call);
  await document.load();
  await document.save();
  return {
    document,
    told,
    sent,
    closes: () => pop.mock.calls.length > 0,
    stored: () => answer.mock.calls.map(([, of]: any) => of.key),
    saves: () => sent.filter(([, args]) => args.islem_tipi === 'tsifm_save').map(([, args]) => args.params),
  };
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

beforeEach(() => {
  const depolar = [2, 4].map(_key => ({ _key, depoadi: `Depo ${_key}` }));
  data.subeler = [{ _key: 1, subeadi: 'Merkez', depolar }];
});

// What is asked and said, in its order, and what goes out with the save; no save at all where none is listed.
test.each<[string, Case, string[], unknown[]]>([
  [
    'no lines, before missing fields',
    { doc: { m_kalemler: [] }, missing: ['Tarih'] },
    ['Kalemler: Fatura - Toptan Satış boş olarak kaydedilemez!'],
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
    'a size of which less than nothing goes out',
    {
      doc: {
        m_kalemler: [
          line({ ...variants('-1'), anamiktar: '1', _key_kalemturu: { _key: 1, aciklama: 'Kazak' } }),
        ],
      },
    },
    [approve, 'Uyarı!: Kazak: miktar sıfırın altında olamaz.'],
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
    'goods that would move to where they are',
    { kind: ['MAL', '1'], doc: { _key_sis_depo: { _key: 8 }, _key_sis_depo_dest: { _key: 8 } } },
    [approve, 'Depolar Aynı!: Ürünler bulundukları depoya aktarılamaz.'],
    [],
  ],
  [
    'goods for a branch and for the warehouse of another one',
    { kind: ['IRS', '3'], doc: { _key_sis_sube_dest: 9, _key_sis_depo_dest: { _key: 4 } } },
    [approve, 'Uyarı!: Karşı Depo, seçilen Karşı Şubede değil.'],
    [],
  ],
  [
    'goods for a branch and for a warehouse of another one, where he doesn’t work',
    { kind: ['MAL', '1'], doc: { _key_sis_sube_dest: 9, _key_sis_depo_dest: { _key: 7, _key_sis_sube: 3 } } },
    [approve, 'Uyarı!: Karşı Depo, seçilen Karşı Şubede değil.'],
    [],
  ],
  [
    'another warehouse of the branch',
    { kind: ['IRS', '3'], doc: { ...account, ...within, _key_sis_depo_dest: 4 } },
    [approve, 'Kaydedildi.'],
    [''],
  ],
  ['an ordinary invoice is confirmed once', { doc: account }, [approve, 'Kaydedildi.'], ['']],
  [
    'a plan without account',
    { doc: plan },
    [approve, 'Ödeme Planı girilmiş ise mutlaka Cari Hesap seçilmelidir!'],
    [],
  ],
  ['no account: the first question has said so', {}, [approve, 'Kaydedildi.'], ['']],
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
    [approve, 'Hata!: Kalem çok'],
    [''],
  ],
  [
    'one error',
    { doc: account, answers: { tsifm_islem: { code: 202, errors: ['Risk'] } } },
    [approve, 'Risk'],
    [''],
  ],
])('save: %s', async (_name, of, told, saves) => {
  const done = await save(of);
  expect(done.told).toEqual(told);
  expect(done.saves()).toEqual(saves);
  const isStored = told.at(-1) === 'Kaydedildi.';
  expect(done.closes()).toBe(isStored);
  expect(done.stored()).toEqual(isStored ? [500] : []);
});

test('the server’s question is answered before anything else happens, and the save goes out again', async () => {
  const asking: Answers = {
    tsifm_islem: ({ params }) =>
      params.earsivrapor
        ? stored
        : { code: 202, errors: [], s_warnings: [{ earsivrapor: 'Rapor gönderilmiş.' }] },
  };
  const yes = await save({ doc: account, answers: asking, says: { 'Uyarı!': 'Tamam' } });
  expect(yes.saves()).toEqual(['', { earsivrapor: [{ earsivrapor: 'earsivrapor' }] }]);
  expect(yes.closes()).toBe(true);
  const no = await save({ doc: account, answers: asking });
  expect([no.closes(), no.saves(), no.stored()]).toEqual([false, [''], []]);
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
  expect(saves()).toEqual(['', { earsivrapor: [{ earsivrapor: 'earsivrapor' }] }]);
  expect([of.closes(), of.stored()]).toEqual([true, [500]]);
});

test('a notice beside a refusal does not hide the refusal', async () => {
  const answer = { code: 202, errors: ['Risk'], s_warnings: [{ 'info.limit': 'Limit doluyor.' }] };
  const { told, closes } = await save({ doc: account, answers: { tsifm_islem: answer } });
  expect([closes(), ...told.slice(-2)]).toEqual([false, 'Uyarı!: Limit doluyor.', 'Risk']);
});

const device = { result: { posturu: 2008 } };
test.each([
  ['sells', '3', device, 0],
  ['sells, and nobody knows whether there is such a device', '3', 'unknown' as const, 0],
  ['buys', '1', device, 1],
])(
  'a payment device asks for one of its e-invoice scenarios where the company %s',
  async (_, turu, pos_tanimi_getir, count) => {
    Object.assign(data, { ontanimli_sube_key: 1, ontanimli__key_pos_pos_tanimi: 5 });
    const { saves } = await save({
      kind: ['FAT', turu],
      cash: true,
      doc: { ...account, efaturasenaryosu: '-1' },
      opens: { Scf4200: { _odemeler: [1] } },
      answers: { pos_tanimi_getir },
    });
    Object.assign(data, { ontanimli_sube_key: 0, ontanimli__key_pos_pos_tanimi: 0 });
    expect(saves()).toHaveLength(count);
  },
);

test('payments of a refused save don’t go out with the next one', async () => {
  const doc = { ...account, ...plan };
  const { document, saves } = await save({
    doc,
    opens: { Scf4200: { _odemeler: [1] } },
    answers: {
      tsifm_islem: { code: 202, errors: ['Risk'] },
      tsifm_degistir: { result: { _key_scf_odeme_plani: 0 } },
      tsifm_getir: () => ({ result: { _key: 1, m_kalemler: [line()], m_altlar: [], ...doc } }),
    },
  });
  Object.assign(doc, { _key_scf_odeme_plani: 0 });
  await document.session.changeHeader('_key_scf_odeme_plani', 0);
  await document.save();
  expect(saves().at(-1)).toBe('');
});

const INVOICE = { tip: 'FATURA', borc: '85.5' };
const PAID = { tip: 'KASAISLEM', alacak: '85.5', _key_scf_fatura: 500 };
test.each<[string, mod: string, plan: Row, payments: Row[] | 'unknown', asks: boolean]>([
  ['was paid', 'Modify', plan, [INVOICE, PAID], true],
  ['was paid, and saved without its plan since', 'Modify', {}, [INVOICE, PAID], true],
  ['was left for later', 'Modify', plan, [INVOICE], false],
  ['was perhaps paid since, by a slip of its own', 'Modify', {}, [INVOICE, { alacak: '85.5' }], false],
  ['was paid by its plan, as far as is known', 'Modify', plan, [INVOICE, { alacak: '85.5' }], true],
  ['was perhaps paid by its plan', 'Modify', plan, 'unknown', true],
  ['is new', 'New', plan, [], false],
])('an invoice without a payment plan that %s: %s', async (_, mod, planAtOpen, payments, asks) => {
  const { context, told } = await createTestContext(
    { mod, data: { _key: 500 }, parameters: { sifType: 'FAT', sifTur: '3' } },
    { m_kalemler: [line()], ...account, ...planAtOpen },
    {
      answers: {
        [documentSession.changeHeaderMethod]: { result: { _key_scf_odeme_plani: 0 } },
        scf_fatura_odeme_listele: payments === 'unknown' ? payments : { result: payments },
      },
      opens: { Scf4200: {} },
    },
  );
  await context.session.changeHeader('_key_scf_odeme_plani', 0);
  const yes = async () => true;
  const checks = { saveConfirmation: {}, confirmSave: yes, checkFields: yes, confirmLatestState: yes };
  expect(await prepareSave(context, checks)).toEqual({});
  expect(told).toEqual(asks ? ['> Scf4200'] : []);
});

let last = 500;
const mine = { _user: 7 };
const other = { _key_scf_carikart: { _key: 9 }, m_kalemler: [line({ _key_kalemturu: { _key: 2 } })] };
// The session is gone with the document that was stored from it, or with a login: only the list knows.
test.each<[string, Row | undefined, boolean, RegExp]>([
  ['stands in the list', mine, true, /belge kaydedilmiş: .*Köşe Bakkalı/],
  ['is another one’s', { ...mine, ...other }, false, /önce sunucuda aranır|yeniden açılamadı/],
  ['is a colleague’s', { _user: 8 }, false, /önce sunucuda aranır|yeniden açılamadı/],
  ['is perhaps the one in the list', {}, false, /önce sunucuda aranır/],
  ['can’t be read', undefined, false, /önce sunucuda aranır/],
])('a save without an answer, and the document %s', async (_name, listed, closes, said) => {
  Object.assign(data, { kullaniciKey: 7, session_id: 's' });
  const gone = { code: 400, msg: 'Oturum yok' };
  for (const answer of ['unknown', gone] as const) {
    const doc = { turu: '3', m_kalemler: [line()], _key_scf_carikart: { _key: 8, unvan: 'Köşe Bakkalı' } };
    const row = { ...doc, ...listed, _key: ++last, _cdate: '2026-03-05 18:00:00' };
    /** The test's road has opened it once, the document a second time. */
    let opened = 0;
    const { document, ...done } = await save({
      answers: {
        tsifm_getir: ({ key }) =>
          key === row._key ? { result: row } : opened++ > 1 ? gone : { result: { ...doc, _key: 1 } },
        tsifm_islem: answer,
        scf_fatura_listele: listed ? { result: [row] } : 'unknown',
      },
    });
    expect([done.closes(), done.stored(), done.saves()]).toEqual([closes, closes ? [row._key] : [], ['']]);
    expect(document.problem.get() || done.told.at(-1)).toMatch(said);
  }
});

test('what a colleague has made of a transfer meanwhile is checked as well', async () => {
  const { context, told } = await createTestContext(
    { mod: 'Modify', parameters: { sifType: 'MAL', sifTur: '1' } },
    { m_kalemler: [line()], _key_sis_depo: 2, _key_sis_depo_dest: 4 },
    { answers: { [documentSession.changeHeaderMethod]: { result: { _key_sis_depo: 4 } } } },
  );
  const yes = async () => true;
  const confirmLatestState = async () => {
    context.session.sessionNumber++;
    await context.session.changeHeader('_key_sis_depo', 4);
    return true;
  };
  expect(
    await prepareSave(context, {
      saveConfirmation: {},
      confirmSave: yes,
      checkFields: yes,
      confirmLatestState,
    }),
  ).toBeUndefined();
  expect(told).toEqual(['Depolar Aynı!: Ürünler bulundukları depoya aktarılamaz.']);
});
