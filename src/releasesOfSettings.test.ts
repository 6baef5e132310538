/** What the releases have left of their users' settings, on devices and on the server. `testReleases` tells how it works. */
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react-native';
import { createElement } from 'react';
import { VisitScreen } from '@/accounts/routes/VisitScreen';
import { data, type OptionName, options } from '@/core/data';
import { alerts } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { rememberChoice, rememberedChoice } from '@/core/login/chosenCompany';
import { loadLanguage } from '@/core/login/language';
import { login } from '@/core/login/login';
import { rememberedLogin } from '@/core/login/rememberedLogin';
import { navigation } from '@/core/navigation';
import { registerScreens } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { ProspectList } from '@/crm/prospects/prospectList';
import {
  call,
  demoCompany,
  goOffline,
  type ReleaseCase,
  testReleases,
} from '@/framework/drafts/testReleases';
import { DesignedRow } from '@/framework/rows/DesignedRow';
import { saveListDesign } from '@/framework/rows/storedDesign';
import { HotelChartScreen } from '@/hotel/charts/HotelChartScreen';
import { LastDesign } from '@/labels/lastDesign';
import { storage } from '@/platform/storage';
import { NetworkPrintScreen } from '@/reports/printers/NetworkPrintScreen';
import { printerSettings } from '@/reports/printers/printerSettings';
import { calendarChoice, startReminders } from '@/shell/calendar';
import { showNewReleaseNotes } from '@/shell/login/releases';
import { useMenu } from '@/shell/menu/useMenu';
import { loadOptions, toggleOption } from '@/shell/options';
import { BrandList } from '@/stock/brands/brandList';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { openListTabs } from '../demo-server/openLists.ts';

// A killed app holds no locks. Here it lives on, so nothing may be locked.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));
// Everything else of the module stays real; just the question whether there is a network is
// answered with yes.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  isHasNetwork: async () => true,
}));
// The background work would go on through all tests.
jest.mock('@/shell/menu/backgroundWork', () => ({ startBackgroundWork: () => {} }));

/** Answers one call otherwise than the demo company. */
const answering = (method: string, result: unknown) =>
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (name, args) =>
      name === method ? { state: 'done', reply: { code: 200, result: result as any } } : call(name, args),
    );

/**
 * The key is 2^53 + 1, which a JavaScript number can't hold: it would turn into 9007199254740992.
 * The remembered choice must give back exactly this bigint.
 */
const PERIOD = {
  _key: 9007199254740993n,
  donemkodu: 2,
  baslangictarihi: '2026-01-01',
  bitistarihi: '2026-12-31',
  ontanimli: 't',
};

/**
 * The places in `prms` count. The first is the screen, the fourth the `mod`, the sixth the title
 * and the last the parameters, as the call expected in the favourite's case shows.
 */
const MENU = [
  {
    caption: 'Stok',
    icon: 'ico_stok',
    submenu: [
      { caption: 'Markalar', prms: ['Scf2190', '', '', 'New', 'list', 'Marka Listesi', { tur: 'X' }] },
    ],
  },
];
/**
 * Shows the menu with this one section of its own, and returns the hook's result once it is ready.
 * Read `result.current` anew after every action, since the hook replaces it with each render.
 */
async function menu() {
  registerScreens({ Scf2190: async () => BrandList });
  data.menu = MENU;
  const { result } = await renderHook(() => useMenu('x'));
  await waitFor(() => expect(result.current.state).toBe('ready'));
  return result;
}

/** One kind of document of each group, never the group's first. */
const KINDS: [group: string, kind: string][] = [
  ['Fatura', 'Toptan Satış'],
  ['İrsaliye', 'Toptan Satış'],
  ['Çek Senet Bordrosu', 'Çek Kendi'],
  ['Kasadan Fatura', 'Toptan Satış Faturası (Kasadan)'],
];
/**
 * Opens the visit page for one customer. Both halves of the case call it, so the second one sees a
 * page that has been built anew.
 */
async function customer() {
  // The row found first serves for its key alone. The addresses come from the full card, which is
  // fetched with that key.
  const [{ _key, m_adresler }] = [demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003')].map(
    ({ _key }) => demoCompany.fetchResult('scf_carikart_getir', { key: _key }),
  );
  const rotaCariData = {
    _key_dag_rota: 1,
    _key_scf_carikart: { _key },
    _key_scf_carikart_adresleri: m_adresler[0],
  };
  const screens = ['Scf2201', 'Bcs2101'].map(name => [name, async () => BrandList]);
  registerScreens(Object.fromEntries(screens));
  const page = createElement(VisitScreen, { componentId: 'x', rotaCariData } as never);
  // The page stands inside the host of the dialogs, because a kind of document is chosen in a
  // dialog.
  await render(createElement(DialogHost, null, page));
}

/** Starts the reminders, and waits until they have been looked up once. */
async function reminded() {
  const entry = { tarih: '2026-12-15', baslangic: 510, sure: 60, metin: 'Toplantı' };
  const reminder = { hatirlatmatipi1: 1, hatirlatmazamani1: 0, hatirlatmazamanicinsi1: 0 };
  // The entry belongs to the user who is logged in. Calls with another name still go to the demo
  // company.
  answering('sis_takvim_girdi_hatirla', [
    { ...entry, ...reminder, _key: 1, _key_sis_kullanicilar: [data.kullaniciKey] },
  ]);
  // Set before the reminders start and taken back after the wait, so that the flag doesn't stay on
  // for the cases that follow.
  data.loginInfo = true;
  startReminders();
  // Real time passes here. Jest stops a test after five seconds by default, so this case needs a
  // longer limit.
  await new Promise(resolve => setTimeout(resolve, 6000));
  data.loginInfo = false;
}

const things: ReleaseCase[] = [
  [
    'a login with its company',
    async () => {
      // The login must not reach a real server. Its web service call is answered by the next line,
      // and a plain `fetch` gets an empty object.
      global.fetch = jest.fn(async () => ({})) as never;
      answering('login', {});
      // `login` isn't told a language, yet 'en' is expected in what is remembered. It has to be
      // stored beforehand.
      await storage.set('lang', 'en');
      await login({
        uye_kodu: 'demo',
        user_name: 'demo',
        password: 'demo',
        remember: true,
        disconnect: true,
      });
      // This day comes back as `chosenOn`, so it must be set before the choice is remembered. Of
      // the company only its number is expected again, not its name.
      data.periodChosen = '2026-12-14';
      await rememberChoice({ firmakodu: 7, firmaadi: 'Ege' }, PERIOD);
    },
    async () => [await rememberedLogin(), await rememberedChoice()],
    [
      expect.objectContaining({
        uye_kodu: 'demo',
        user_name: 'demo',
        lang: 'en',
        remember: true,
        disconnect: true,
      }),
      { firmakodu: 7, periodKey: PERIOD._key, chosenOn: '2026-12-14' },
    ],
  ],
  [
    'a dictionary',
    async () => {
      // The language is chosen first, because `loadLanguage` takes no argument that would tell it
      // which one to load.
      data.lang = 'en';
      answering('sis_ceviri_getir', { Kaydet: 'Save', Vazgeç: 'Cancel' });
      await loadLanguage();
    },
    async () => {
      data.lang = 'en';
      // The words are dropped from memory and the app goes offline, so that 'Save' and 'Cancel'
      // can come from the device alone.
      translate.setLangDictionary({});
      goOffline();
      await loadLanguage();
      const words = ['Kaydet', 'Vazgeç'].map(word => translate._(word));
      // Dictionary and language are shared by all cases of this file. They are put back after the
      // words have been read, or later cases would look for Turkish labels and find English ones.
      translate.setLangDictionary({});
      data.lang = 'tr';
      return words;
    },
    ['Save', 'Cancel'],
  ],
  [
    'a favourite of the menu',
    async () => {
      const result = await menu();
      // The first section isn't the one from `MENU`; 'Stok' comes second.
      const [, stock] = result.current.sections;
      await act(() => result.current.open(stock!));
      // The sections are read again here. Now that 'Stok' is open, the first of them is its entry
      // 'Markalar', which becomes the favourite.
      await act(() => result.current.toggleFavourite(result.current.sections[0]!));
    },
    async () => {
      // Opening the favourite must not really navigate. The spy also keeps the arguments, which
      // are compared below.
      const push = jest.spyOn(navigation, 'push').mockReturnValue(undefined as never);
      const result = await menu();
      // Both are taken before anything is opened. The first section now holds the favourite in its
      // submenu, and the second is 'Stok' again, whose opening changes the list.
      const [{ submenu }, stock] = result.current.sections as [any, any];
      await act(() => result.current.open(submenu[0]));
      await act(() => result.current.open(stock));
      // The star beside the menu's own entry is lit, too.
      const isLit = result.current.isFavourite(result.current.sections[0]!);
      // Just the screen's name and its props are compared; further arguments of `push` are cut
      // off.
      return [submenu[0].caption, submenu[0].icon, push.mock.lastCall?.slice(0, 2), isLit];
    },
    [
      'Markalar',
      'ico_stok',
      ['Scf2190', expect.objectContaining({ mod: 'New', title: 'Marka Listesi', parameters: { tur: 'X' } })],
      true,
    ],
  ],
  [
    'all switches on',
    async () => {
      for (const name of Object.keys(options) as OptionName[]) {
        // Switched off first, so that the toggle surely switches it on, whatever its default is.
        data[name] = false;
        toggleOption(name);
      }
    },
    async () => {
      // Loads what is stored into `data`. The count is compared with a fixed 7, so exactly seven
      // switches must come back on.
      await loadOptions();
      return (Object.keys(options) as OptionName[]).filter(name => data[name]).length;
    },
    7,
  ],
  [
    'the choice of a list',
    async () => {
      // The list is opened in both halves, and the second one gets a new list. The choice can
      // therefore only come from what was stored, and it comes back as the text 'True', not as a
      // boolean.
      const [list] = await openListTabs('Miy1000', ProspectList.def, {});
      list!.options.setValues({ _carilerigoster: 'True' });
    },
    async () => {
      const [list] = await openListTabs('Miy1000', ProspectList.def, {});
      return list!.options.readValues()._carilerigoster;
    },
    'True',
  ],
  [
    'the printers',
    async () => {
      // These settings are written directly, while the address of the network printer goes the
      // user's way, through the screen.
      await printerSettings.write({
        device: { id: '00:11:22', name: 'Kemer' },
        kind: 'zebra',
        packet: 256,
        pause: 1500,
      });
      await render(createElement(NetworkPrintScreen, { componentId: 'x', text: '' }));
      await fireEvent.changeText(screen.getByLabelText('Yazıcı Adresi'), '10.0.0.7:9100');
      // Nothing here saves the address by itself. Typing it and pressing the button is all that
      // happens before the screen is opened anew.
      await fireEvent.press(screen.getByRole('button', { name: 'Yazdır' }));
    },
    async () => {
      await render(createElement(NetworkPrintScreen, { componentId: 'x', text: '' }));
      const { device, kind, packet, pause } = await printerSettings.read();
      // `findByDisplayValue` waits for the address and rejects if it doesn't appear. A lost
      // address therefore fails the case at this line, and never gives false.
      const hasAddress = !!(await screen.findByDisplayValue('10.0.0.7:9100'));
      return [device?.id, device?.name, kind, packet, pause, hasAddress];
    },
    ['00:11:22', 'Kemer', 'zebra', 256, 1500, true],
  ],
  [
    'the kinds of documents on a route',
    async () => {
      await customer();
      for (const [group, kind] of KINDS) {
        // The name is matched from its start, because it goes on with the kind already chosen, as
        // in 'Fatura Türü Seçimi: Toptan Satış'. Without the ^ the pattern for 'Fatura' would also
        // match the button of 'Kasadan Fatura'.
        await fireEvent.press(
          await screen.findByRole('button', { name: new RegExp(`^${group} Türü Seçimi`) }),
        );
        await fireEvent.press(await screen.findByText(kind));
      }
    },
    async () => {
      await customer();
      // `queryByLabelText` below doesn't wait, so this waits first until a remembered kind is on
      // the page. 'Çek Kendi' occurs once among the four kinds, while 'Toptan Satış' is the kind
      // of two groups.
      await screen.findByText('Çek Kendi');
      return KINDS.map(([group, kind]) => !!screen.queryByLabelText(`${group} Türü Seçimi: ${kind}`));
    },
    [true, true, true, true],
  ],
  [
    'the release whose news were read',
    () => showNewReleaseNotes(),
    async () => {
      // `isolateModules` returns nothing, so the function is carried out of it in this variable.
      let later = showNewReleaseNotes;
      jest.isolateModules(() => {
        // `doMock` isn't hoisted as `jest.mock` is. It holds for the `require` below, which loads
        // the module afresh and thereby sees the higher version.
        jest.doMock('@/core/appinfo', () => ({ appinfo: { VERSION: '99.1.0' } }));
        // A fresh registry would also load a storage of its own. It is given the one that the
        // first half has used, so that both look at the same stored values.
        jest.doMock('@/platform/storage', () => ({ storage }));
        later = require('@/shell/login/releases').showNewReleaseNotes;
      });
      // The news are a part of the app that is loaded when it is needed. Tests can't do that, so this fails at it.
      return later().then(
        () => 'shows nothing',
        error => String(error),
      );
    },
    expect.stringContaining('import'),
  ],
  [
    'the calendars that are seen, and when it was last reminded',
    async () => {
      await calendarChoice.get();
      // Only '5' is set, yet the calendars are expected back as the text '0,5'.
      await calendarChoice.set(['5']);
      await reminded();
    },
    async () => {
      const calendars = await calendarChoice.get();
      // An alert left over from the first half would pass for a new one, so the list is emptied
      // before the reminders start again.
      alerts.set([]);
      // The clock stands at nine in the morning of the entry's own day. This holds for `Date.now`
      // alone: `new Date()` without arguments doesn't call it, and timers go on, so the wait in
      // `reminded` still ends.
      jest.spyOn(Date, 'now').mockReturnValue(Date.parse('2026-12-15T09:00:00+03:00'));
      await reminded();
      return [calendars, alerts.get().some(({ subject }) => String(subject).includes('Toplantı'))];
    },
    ['0,5', true],
  ],
];

testReleases(things);

/** What the server keeps of a user. He has it on every device, also on one with another release. */
describe('on the server', () => {
  // Each test starts from the untouched demo company, so preferences stored by one aren't found by
  // the next.
  beforeEach(() => {
    demoCompany.resetData();
    demoCompany.setLoggedInUser();
    // No two tests share a login number.
    data.loginNumber++;
    data.firma_kodu = 1;
  });
  // Writes the preference as the user who is logged in. The state is checked at once, so a refused
  // call shows up here and not as a puzzling result later.
  const store = (tercihkodu: string, tercih: unknown) => {
    const kart = { _key_sis_kullanici: data.kullaniciKey, tercihkodu, tercih };
    expect(demoCompany.callServer('sis_kullanici_tercihi_ekle', { kart }).state).toBe('done');
  };
  // Looks for the code alone, not for the user. That suffices because the data are reset before
  // each test.
  const stored = (tercihkodu: string) =>
    demoCompany.findRow('sis_kullanici_tercihi', 'tercihkodu', tercihkodu).tercih;

  test('a row that somebody has laid out', async () => {
    // This text is compared letter for letter at the end. So the order of the keys must survive
    // loading and saving, and so must the difference between the size '18', a text, and 12, a
    // number.
    const design = toJson({
      rowSize: '1',
      columnSize: '2',
      items: [
        {
          style: {
            color: '#9C4100',
            fontSize: '18',
            fontWeight: 'bold',
            fontStyle: 'italic',
            textAlign: 'right',
            flex: 3,
          },
          field: {
            labelOne: 'yaziekle',
            labelTwo: 'marka',
            labelThree: 'yaziekle',
            fieldOne: 'Marka: ',
            fieldTwo: '',
            fieldThree: ' (!)',
          },
          numeric: { numericPickerOne: 'para', numericPickerTwo: 'para', numericPickerThree: 'para' },
        },
        {
          style: { color: 'black', fontSize: 12, fontWeight: 'normal', textAlign: 'left', flex: 1 },
          field: {
            labelOne: 'fiyat',
            labelTwo: 'kur',
            labelThree: 'adet',
            fieldOne: '',
            fieldTwo: '',
            fieldThree: '',
          },
          numeric: { numericPickerOne: 'para', numericPickerTwo: 'dövizkuru', numericPickerThree: 'miktar' },
        },
      ],
    });
    // The user's key is part of the code, beside that of the row itself. The design is stored as
    // base64 of its JSON.
    const code = `mobil.Scf2190${data.kullaniciKey}.liste`;
    store(code, Buffer.from(design).toString('base64'));
    const [list] = await openListTabs('Scf2190', BrandList.def, {});
    // The values are texts. Their types say that they are numeric, and the design chooses the
    // format of each.
    const row = { marka: 'Kuzey', fiyat: '1234.5', kur: '41.2498', adet: '3' };
    const types = { fiyat: 'numeric', kur: 'numeric', adet: 'numeric' };
    await render(createElement(DesignedRow, { design: list!.state.design, row, types }));
    const look = { color: '#9C4100', fontWeight: 'bold', fontStyle: 'italic', textAlign: 'right' } as const;
    // The parts with 'yaziekle' show the design's own text, and 'marka' shows the row's value:
    // 'Marka: ' + 'Kuzey' + ' (!)'.
    expect(screen.getByText('Marka: Kuzey (!)')).toHaveStyle(look);
    // Two decimals for 'para', four for 'dövizkuru' and two for 'miktar'. The pattern begins after
    // the thousand, so how that is separated isn't checked.
    expect(screen.getByText(/234,50\s+41,2498\s+3,00/)).toBeTruthy();

    // The design is saved without a change, so the server must hold the same text as before.
    await saveListDesign('Scf2190', list!.state.design);
    expect(Buffer.from(stored(code), 'base64').toString()).toBe(design);
  });

  test('the label that was printed last', async () => {
    // Any design will do, so the first one's key is taken from the demo company.
    const [{ _key }] = demoCompany.fetchResult('etk_etiket_tasarim_listele', { limit: 1 });
    const code = 'etk1202.secilitasarim.1';
    store(code, { tasarim: _key });
    // A new instance has nothing in memory yet, so the design must come from the stored
    // preference.
    const remembered = new LastDesign();
    expect(await remembered.fetch()).toMatchObject({ _key });
    remembered.save({ _key: 5 } as never);
    // `save` isn't awaited, so the stored value is asked for repeatedly until it has changed.
    await waitFor(() => expect(stored(code)).toEqual({ tasarim: 5 }));
  });

  test('the currency that a hotel’s income is compared in', async () => {
    const { _key } = demoCompany.findRow('sis_doviz', 'adi', 'USD');
    store('1.ote1900.secilikdovizi', { karsilastirmadovizi: _key });
    await render(createElement(HotelChartScreen, { componentId: 'x' }));
    // `objectContaining` leaves the other arguments open, but the filters themselves must be
    // exactly these two. One more filter would fail the test.
    const filters = { gg_gelirkarislastirmadovizkey: _key, karsilastirmalidovizadi: 'USD' };
    const asked = expect.objectContaining({ selectedFilters: filters });
    // One matching call among all that the screen makes is enough. The wait is needed because the
    // preference has to be read before it can be part of a request.
    await waitFor(() => expect(webservice.call).toHaveBeenCalledWith(expect.anything(), asked));
  });
});
