/** The lists' menus while a colleague works on the same rows, against the demo company. */
import { infoPanel } from '@/core/infoPanel';
import type { Row } from '@/core/keys';
import { shelfSlipStates } from '@/core/methods';
import { webservice } from '@/core/webservice';
import type { ListModel } from '@/framework/list/listModel';
import { connectToScreen, handleRowPress, openRowMenu } from '@/framework/list/rowActions';
import { layers } from '@/ui/dialogs/layers';
import { createLineList } from '@/warehouse/stocktakes/StocktakeLinesTab';
import { logInWithScreens, openListTabs, untilLoaded } from '../demo-server/openLists.ts';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany } from '../demo-server/testing.ts';

/**
 * One demo company serves all tests here. beforeEach puts its data back, while the login and the
 * screens are set up only once.
 */
const demo = createDemoCompany();
/**
 * Names of the methods that the app calls, emptied whenever a menu is answered. What goes to
 * `demo` directly, such as a colleague's changes, isn't recorded.
 */
const calls: string[] = [];
jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
  calls.push(method);
  return demo.callServer(method, args);
});

const screens = registeredScreens(require);
beforeAll(() => logInWithScreens(screens));

/** The titles and texts of all questions, and answers by title. A question without one gets its first choice. */
let asked: string[] = [];
let answers: Record<string, unknown> = {};
/** What is chosen from the menu, and what happens before that at another desk. */
let chosen = '';
let meanwhile: () => unknown = () => {};
/** What happens there while the first question stands. */
let later: (() => unknown) | undefined;
// Plays the user: instead of showing a layer it takes the props of the rendered element and
// answers through their callbacks. The answer waits for a microtask, so that `add` has returned
// before a callback runs. Props with entries are a menu, anything else counts as a question.
jest.spyOn(layers, 'add').mockImplementation(({ title, render }) => {
  const { props } = render() as any;
  void Promise.resolve().then(() => {
    if (props.entries) {
      // The colleague acts after the list was loaded but before the entry is chosen, so the row on
      // the screen is out of date by then. The log is emptied afterwards, so that it starts with
      // what the chosen entry calls.
      meanwhile();
      calls.length = 0;
      return props.onChoose(props.entries.find(({ text }: Row) => text === chosen));
    }
    asked.push([title, props.text].filter(Boolean).join(': '));
    // Cleared after its first run, so that a second question doesn't repeat the colleague's
    // change.
    later?.();
    later = undefined;
    // An answer is looked up by the title up to the first ' · ', without anything before the last
    // ': ' in it. 'TK000030 · Söğütpınarı … · 14,00 TL' is looked up as 'TK000030'.
    return (props.onChoice ?? props.onChoose ?? props.close)(
      answers[title.split(' · ')[0]!.replace(/.*: /, '')] ?? props.choices?.[0],
    );
  });
  return 0;
});

// `chosen`, `meanwhile` and `later` aren't reset here: choose sets all three, and the tests that
// open a menu themselves set the first two.
beforeEach(() => {
  demo.resetData();
  asked = [];
  answers = {};
  infoPanel.updatePanel('');
});

/**
 * Builds a colleague's update in two steps, because the row is known only once the list has been
 * loaded. Only the key and the given values are sent.
 */
const changed = (table: string, values: Row) => (row: Row) =>
  demo.callAsColleague(`${table}_guncelle`, { kart: { _key: row._key, ...values } }, 'demo');
const removed = (table: string) => (row: Row) =>
  demo.callAsColleague(`${table}_sil`, { key: row._key, params: '' }, 'demo');

/**
 * Chooses an entry of a row's menu, after something has happened at another desk. `name`: the screen's, and its title. `over`:
 * happens there while the first question stands.
 */
async function choose(
  name: string,
  column: string,
  text: string,
  happens: (row: Row) => unknown = () => {},
  over: (row: Row) => unknown = () => {},
) {
  // 'Ote1000 Rezervasyon Listesi' gives the screen Ote1000 and the title 'Rezervasyon Listesi'.
  const [screen, ...title] = name.split(' ');
  const [list] = await openListTabs(screen!, screens.get(screen!)!().def, { title: title.join(' ') });
  // 'fisno=TK000030' finds the first row with that fisno. Values are compared as strings, so
  // decimals must be written as the list holds them, like 500.0000000000.
  const [field, value] = column.split('=');
  const row = list!.state.rows.find(one => String(one[field!]) === value)!;
  chosen = text;
  meanwhile = () => happens(row);
  later = () => over(row);
  await openRowMenu(connectToScreen(list!), row);
  // Callers look at the rows and the panel next, so the list has to be done loading.
  await untilLoaded(list!);
  return { row, list: list! };
}

/**
 * Goes on after the question that shows a change. Without it that question gets its first choice,
 * and the price cases below then expect nothing to be sent.
 */
const GO = { 'Bu Arada Değişmiş': 'Devam Et' };
const offer: [string, string] = ['Scf2500', 'fisno=TK000030'];

// Here the change comes before the entry is chosen. The offer was loaded with 14,00; once net is
// 5.5 the first question has to show '14,00 TL → 5,50 TL', and the approval is sent only if GO
// answers it.
test.each<[says: string, steps: Parameters<typeof choose>, answers: Row, asked: string[], sent: string]>([
  [
    'an offer isn’t accepted at a price that nobody has seen',
    [...offer, 'Onay Durumu Değiştir', changed('scf_teklif', { net: '5.5' })],
    { TK000030: 'KABUL' },
    ['14,00 TL → 5,50 TL'],
    '',
  ],
  [
    'who has read the new price accepts it',
    [...offer, 'Onay Durumu Değiştir', changed('scf_teklif', { net: '5.5' })],
    { ...GO, TK000030: 'KABUL' },
    ['14,00 TL → 5,50 TL', 'TK000030 · Söğütpınarı Tekstil San. Tic. A.Ş. · 5,50 TL'],
    'scf_teklif_onayla',
  ],
  [
    'where nothing has changed nothing more is asked',
    [...offer, 'Onay Durumu Değiştir'],
    { TK000030: 'KABUL' },
    ['TK000030 · Söğütpınarı Tekstil San. Tic. A.Ş. · 14,00 TL'],
    'scf_teklif_onayla',
  ],
  [
    'without an answer it goes on with what is known',
    [...offer, 'Sil', () => demo.addFault({ kind: 'silent', method: 'scf_teklif_listele' })],
    {},
    ['14,00 TL'],
    'scf_teklif_sil',
  ],
  ['what a colleague has deleted isn’t there', [...offer, 'Sil', removed('scf_teklif')], {}, [], ''],
  [
    'an accepted offer that was rejected meanwhile isn’t billed',
    ['Scf2500', 'onay=KABUL', 'Faturala', changed('scf_teklif', { onay: 'RET' })],
    {},
    ['Sadece onaylanmış tekliflere işlem yapılabilir!'],
    '',
  ],
  [
    'a guest gets the key of the room that is his by now',
    [
      'Ote1000 Rezervasyon Listesi',
      'rezno=10023',
      'Check-in Yap',
      changed('ote_rezervasyonkarti', {
        odano: '402',
        _key_ote_oda: demo.findRow('ote_oda', 'odano', '402')._key,
      }),
    ],
    GO,
    ['102 - SNG → 402 - SNG', 'Oda 402'],
    'ote_programtarihi_getir,ote_rezervasyonkarti_guncelle,ote_rezervasyonkarti_getir',
  ],
  [
    'a corrected invoice isn’t cancelled for the wrong one',
    ['Scf2220', 'fisno=FT000060', 'İptal Et', changed('scf_fatura', { net: '52.2' })],
    {},
    ['847,50 TL → 52,20 TL'],
    '',
  ],
])('%s', async (_, steps, given, questions, sent) => {
  answers = given;
  await choose(...steps);
  // This also fixes the number and order of the questions: an empty list means that nothing may be
  // asked.
  expect(asked).toEqual(questions.map(text => expect.stringContaining(text)));
  // Calls that only read lists are left out. An empty string then means that the action sent
  // nothing else.
  expect(calls.filter(method => !/_listele$/.test(method)).join()).toBe(sent);
});

const newPrice = changed('scf_teklif', { net: '5.5' });
/**
 * The fault is added when the inner function runs, while the first question stands, so what was
 * fetched before is unaffected.
 */
const isLate = (method: string) => () => demo.addFault({ kind: 'silent', method });
// Here the change comes once the first question is up. That one still shows 14,00, so a second has
// to show the new price before anything is sent. For an offer deleted meanwhile there is no second
// question.
test.each<
  [
    says: string,
    steps: [string, string, string],
    over: (row: Row) => unknown,
    answers: Row,
    asked: string[],
    sent: string,
  ]
>([
  [
    'an offer isn’t accepted at a price that comes up',
    [...offer, 'Onay Durumu Değiştir'],
    newPrice,
    { TK000030: 'KABUL' },
    ['14,00 TL', '14,00 TL → 5,50 TL'],
    '',
  ],
  [
    'who has read the new price accepts it',
    [...offer, 'Onay Durumu Değiştir'],
    newPrice,
    { ...GO, TK000030: 'KABUL' },
    ['14,00 TL', '14,00 TL → 5,50 TL'],
    'scf_teklif_onayla',
  ],
  [
    'an offer isn’t deleted as another one',
    [...offer, 'Sil'],
    newPrice,
    {},
    ['14,00 TL', '14,00 TL → 5,50 TL'],
    '',
  ],
  [
    'what a colleague has deleted isn’t there',
    [...offer, 'Sil'],
    removed('scf_teklif'),
    {},
    ['14,00 TL'],
    '',
  ],
  [
    'a reservation isn’t deleted with what its agency pays for it',
    ['Ote1000 Rezervasyon Listesi', 'rezno=10023', 'Sil'],
    () => agencyPays('10023'),
    {},
    ['10023', 'Acentenin alacağı: 1 500,00 TL'],
    'ote_rezervasyonkarti_sil',
  ],
  [
    'without an answer it goes on with what is known',
    [...offer, 'Sil'],
    isLate('scf_teklif_listele'),
    {},
    ['14,00 TL'],
    'scf_teklif_sil',
  ],
])('while a question stands, %s', async (_, steps, over, given, questions, sent) => {
  answers = given;
  // Undefined leaves `happens` at its default, so nothing changes before the choice.
  await choose(...steps, undefined, over);
  expect(asked).toEqual(questions.map(text => expect.stringContaining(text)));
  // Only approvals and deletions count. The colleague's own scf_teklif_sil isn't in the log, so ''
  // is expected even where the offer was deleted by him.
  expect(calls.filter(method => /_(onayla|sil)$/.test(method)).join()).toBe(sent);
});

test('a bank slip is deleted from one of its lines', async () => {
  const slips = () => demo.fetchResult('bcs_banka_fisi_listele').length;
  const before = slips();
  // The number comes from the list of lines, while the count is taken from the list of slips,
  // which must be shorter by exactly one afterwards.
  const [{ fisno }] = demo.fetchResult('bcs_banka_fisi_listele_ayrintili');
  await choose('Bcs1110', `fisno=${fisno}`, 'Sil');
  expect(slips()).toBe(before - 1);
});

const stay = (rezno: string) => demo.findRow('ote_rezervasyonkarti', 'rezno', rezno);
/**
 * Books a credit of 1500 on the reservation, which the questions show as '1 500,00 TL'. The table
 * above may only call this inside an arrow function, as the constant isn't initialised yet while
 * that table is built.
 */
const agencyPays = (rezno: string) => {
  const { _key, gelistarihi: tarih } = stay(rezno);
  const paid = { turu: 'K', odemeturu: 'A', alacak: '1500', dovizkuru: '1', fisno: 'AC-1', tarih };
  const kart = { ...paid, _key_ote_rezervasyonkarti: _key };
  return demo.callAsColleague('ote_folyoislem_ekle', { kart }, 'onburo');
};
/**
 * Kept as a string: the key is larger than 2^53, and a number would lose its last digits.
 */
const LIRA = '9223365439785136625';
test.each<[what: string, steps: [string, string], before: () => unknown, named: string[]]>([
  [
    'a part of what was paid for an invoice',
    ['Scf3100', 'dovizborc=500.0000000000'],
    () => {
      const box = { _key_scf_kasa: demo.fetchResult('scf_kasakart_listele')[0]._key, kasa: 'K' };
      // Two payments, 500 + 347.5 = 847.5, make up the whole amount of FT000060. The test picks
      // the one of 500 and expects the question to name the invoice with all its payments.
      const m_odemeler = ['500', '347.5'].map(tutar => ({ ...box, tutar, kur: '1', _key_sis_doviz: LIRA }));
      return changed('scf_fatura', { ...box, m_odemeler })(demo.findRow('scf_fatura', 'fisno', 'FT000060'));
    },
    ['Tüm ödemeleriyle fatura: FT000060'],
  ],
  [
    'the payment of a guest who has left',
    ['Scf3100', 'turu=OTAH'],
    () => {
      const _key_scf_kasa = demo.fetchResult('scf_kasakart_listele')[0]._key;
      const paid = { fisturu: 'OTAH', odemeturu: 'E', tutar: '880', yereltutar: '880', dovizkuru: '1' };
      const kart = { _key: stay('10003')._key, __hareketler: [{ ...paid, _key_scf_kasa }] };
      return demo.callAsColleague('ote_cout_yap', { kart }, 'onburo');
    },
    ['880,00', 'Misafir ayrılmış, hesabı kapanmış.'],
  ],
  [
    'a reservation that an agency has paid for',
    ['Ote1000 Rezervasyon Listesi', 'rezno=10023'],
    () => agencyPays('10023'),
    ['Acentenin alacağı: 1 500,00 TL'],
  ],
  ['a deposit that is still held', ['Ote1070', 'fisno=DEP00001'], () => {}, ['Plaj Havlusu 1', '150,00 TL']],
])('who deletes %s reads what goes with it', async (_, steps, before, named) => {
  // Runs before the list is opened, so that the rows already contain what it books.
  before();
  // Declines the deletion, as only the wording of the question is tested.
  answers = { Sil: 'Vazgeç' };
  await choose(...steps, 'Sil');
  // Each text must be in the one and only question, so a second question fails the test too.
  for (const text of named) expect(asked).toEqual([expect.stringContaining(text)]);
});

test('a service form that a colleague has closed leaves the open ones when its step can’t be changed', async () => {
  const [step] = demo
    .fetchResult('shy_servisformu_tipi_sureci_listele')
    .filter((one: Row) => one.aciklama === 'Onarım');
  answers = { 'Süreç Değiştir': String(step._key) };
  // The form is still open when the list loads and is closed before the step is chosen. The panel
  // must say so, and the row must be gone from the list.
  const closed = changed('shy_servisformu', { durum: 'K' });
  const { list, row } = await choose('Shy1000', 'fisno=SRV000010', 'Süreç Değiştir', closed);
  expect(infoPanel.msg).toContain('kapatılmıştır');
  expect(list.state.rows.filter(({ fisno }) => fisno === row.fisno)).toEqual([]);
});

test.each([
  ['Hayır', 'A'],
  ['Evet', 'K'],
])('a step that closes a service form asks first: %s', async (answer, state) => {
  const [step] = demo
    .fetchResult('shy_servisformu_tipi_sureci_listele')
    .filter((one: Row) => one.aciklama === 'Kapandı');
  // Two questions follow each other: the first picks the step by its key, the second, titled
  // 'Uyarı!', confirms the closing.
  answers = { 'Süreç Değiştir': String(step._key), 'Uyarı!': answer };
  const { row } = await choose('Shy1000', 'fisno=SRV000010', 'Süreç Değiştir');
  expect(asked.at(-1)).toMatch(/<<SRV000010>> fiş nolu formu kapatmak istiyor musunuz/);
  // Read from the demo company and not from the list: after 'Hayır' durum must be A, after 'Evet'
  // K.
  expect(demo.fetchResult('shy_servisformu_getir', { key: row._key }).durum).toBe(state);
});

test('who has changed a row reads whose it was, whatever the server says', async () => {
  answers = { TK000030: 'KABUL' };
  await choose(...offer, 'Onay Durumu Değiştir');
  expect(infoPanel.msg).toMatch(/^Söğütpınarı.* · 14,00 TL: Onay durumu değiştirildi$/);
});

const LOST = 'Yanıt gelmedi: yapıldı mı, listeye bakın.';
test.each<[says: string, steps: [string, string, string], method: string, answers: Row, said: string]>([
  [
    'approved',
    [...offer, 'Onay Durumu Değiştir'],
    'scf_teklif_onayla',
    { TK000030: 'KABUL' },
    '14,00 TL: güncellendi',
  ],
  ['deleted', [...offer, 'Sil'], 'scf_teklif_sil', {}, 'TK000030 · '],
  ['an exchange deleted', ['Scf3100', 'turu=KFAL', 'Sil'], 'scf_kasaislemleri_sil', {}, 'DV000001 · '],
  [
    'cancelled',
    ['Scf2220', 'fisno=FT000060', 'İptal Et'],
    'scf_fatura_guncelle',
    { 'İptal Nedeni': 'Yanlış' },
    '847,50 TL: iptal edildi',
  ],
  [
    'an accounting voucher cancelled',
    ['Muh1200', 'fisno=MF000010', 'İptal Et'],
    'muh_muhasebefisi_guncelle',
    {},
    'MF000010: iptal edildi',
  ],
  [
    'checked in',
    ['Ote1000 Rezervasyon Listesi', 'rezno=10023', 'Check-in Yap'],
    'ote_rezervasyonkarti_guncelle',
    {},
    ': giriş yapıldı',
  ],
])('who hears no answer is told whether it was done: %s', async (_, steps, method, given, said) => {
  answers = given;
  // Both rounds work on the same data without a reset, so the row must still be there after the
  // first. After 'silent' the user is sent to the list to look, after 'cut' he must read what was
  // done.
  for (const [kind, told] of [
    ['silent', `${LOST}\n`],
    ['cut', said],
  ] as const) {
    // The fault is added when the menu stands, so the list itself loads undisturbed.
    await choose(...steps, () => demo.addFault({ kind, method }));
    expect(infoPanel.msg).toContain(told);
    // The log starts anew with each menu, so this shows that a call without an answer isn't
    // repeated.
    expect(calls.filter(one => one === method)).toHaveLength(1);
  }
});

test.each<[what: string, list: string, table: string, is: (row: Row) => unknown, said: string]>([
  ['a cancelled dispatch note', 'Scf2210', 'scf_irsaliye', row => row.iptal === 'X', 'scf02334'],
  ['an order with delivery slips', 'Scf2200', 'scf_siparis', row => row.bagliteslimatfisleri, 'scf03647'],
])('%s can’t be ticked where a document takes its lines from it', async (_, name, table, is, said) => {
  // The row is found by its condition and the list then filtered to its key, so rows[0] below is
  // the row meant.
  const [row] = demo.fetchResult(`${table}_listele`, { limit: 1000 }).filter(is);
  const props = {
    isMultiLookup: true,
    listFilter: { field: '_key', operator: '=', value: row._key },
  };
  for (const isTransfer of [true, false]) {
    const [list] = await openListTabs(name, screens.get(name)!().def, { ...props, isTransfer });
    infoPanel.updatePanel('');
    handleRowPress(list!, list!.state.rows[0]!);
    // In a transfer the row stays unticked and the panel gives the reason. Otherwise the same row
    // can be ticked without a message.
    expect([list!.state.selected.length, infoPanel.msg]).toEqual(isTransfer ? [0, said] : [1, '']);
  }
});

test.each([
  ['Scf2350', /Sayılan satır: 4/],
  ['Scf7100', /Yapılan işlem: 100\+/],
  ['Shy1000', /Yapılan işlem: 1/],
  ['Ote1200', /180,00 ₺/],
  ['Per1060', /\d\d\.\d\d\.\d{4} - \d\d\.\d\d/],
  ['Per2000Functional', /\S+ - 20\d\d/],
])('who deletes a record reads what goes with it: %s', async (name, held) => {
  const [list] = await openListTabs(name, screens.get(name)!().def, {});
  const [row] = list!.state.rows;
  answers = { Sil: 'Vazgeç' };
  chosen = 'Sil';
  // Adds an operation to the service form after the list was loaded, so the question can't rely on
  // the row as the list holds it.
  meanwhile = () => {
    const m_yapilanislemler = [{ _key: 0, harcananzaman: '3', harcananzamanturu: 'S', aciklama: 'Onarım' }];
    if (name === 'Shy1000') changed('shy_servisformu', { m_yapilanislemler })(row!);
  };
  await openRowMenu(connectToScreen(list!), row!);
  expect(asked.at(-1)).toMatch(held);
});

test.each<[where: string, open: (removed: (row?: Row) => unknown) => Promise<ListModel[]>, about: RegExp]>([
  [
    'a shelf slip',
    removed =>
      openListTabs('Scf7106', screens.get('Scf7106')!().def, { surec: shelfSlipStates.open, removed }),
    /^Sil: YMK-034: \d+ \S+, \S+/,
  ],
  [
    'a count',
    removed => {
      const [{ _key: key }] = demo.fetchResult('scf_sayimfisi_listele');
      return openListTabs(
        '',
        createLineList({ key, handleDeletedLine: removed, forgetSums: () => removed() } as any, {
          isReadOnly: false,
        }),
        {},
      );
    },
    /^Sil: .+\n.+ \(\S+\s\S+\)/,
  ],
])('goods leave the log of %s only when they are deleted there', async (_, open, about) => {
  // Holds the key of each reported row, or undefined where the callback came without a row.
  const removed: unknown[] = [];
  const [list] = await open(row => removed.push(row?._key));
  const [row] = list!.state.rows;
  chosen = 'Sil';
  meanwhile = () => {};
  for (const isDone of [false, true]) {
    // Replaces the sending with a fixed outcome, so that the same row serves both rounds.
    list!.context.sendRowChange = async () => isDone;
    await openRowMenu(connectToScreen(list!), row!);
  }
  expect(asked[0]).toMatch(about);
  // The failed round reports no row, the successful one the row's key.
  expect(removed).toEqual([undefined, row!._key]);
});
