import { type CompanyData, type CurrencyRateRow, data } from './data';
import { infoPanel } from './infoPanel';
import { sameKey } from './keys';
import { withMainCurrency } from './mainCurrency';
import { methods } from './methods';
import { translate } from './translate';
import { listArguments, rowsOf, SHORT_TIMEOUT_MS, webservice } from './webservice';

const SILENT = { silent: true, ms: SHORT_TIMEOUT_MS };

export interface BackgroundData {
  /** Whether it can be read from `data`. */
  isLoaded(): boolean;
  /** Waits for it. False when it couldn't be had; the next who asks tries again. */
  ensureLoaded(): Promise<boolean>;
}

/**
 * Something that belongs to the session, but that the menu can do without: it is asked for at the login, and only who
 * needs it waits for it. `whose`: when this changes, it is read again.
 */
function createBackgroundData(ownerId: () => string, load: () => Promise<boolean>): BackgroundData {
  let loadingFor = '';
  let loading = Promise.resolve(false);
  let loadedFor = '';
  return {
    isLoaded: () => loadedFor === ownerId(),
    ensureLoaded() {
      const now = ownerId();
      if (now !== loadingFor) {
        loadingFor = now;
        loading = load().then(done => {
          if (done) loadedFor = now;
          else if (loadingFor === now) loadingFor = '';
          return done;
        });
      }
      return loading;
    },
  };
}

const loginId = () => String(data.loginNumber);
/** Whose data it is: that of one login, company and period. */
export const loginAndPeriodId = () => [data.loginNumber, data.firma_kodu, data.donem_kodu].join('/');

/** Why what belongs to the user himself can't be had: he isn't found among users that he may not list. */
export const MAY_NOT_LIST_USERS = 'Kullanıcı listesini görme yetkiniz yok.';

/** Not one of those who have left. */
export const isActiveUser = ({ durum }: (typeof data.kullaniciList)[number]): boolean => durum !== 'P';

/** Those whom something can be passed on to. Nothing: the user may not list them, and has been told. */
export const ensureUserList = (): typeof data.kullaniciList | undefined =>
  data.kullaniciList.length
    ? data.kullaniciList.filter(isActiveUser)
    : void infoPanel.updatePanel(MAY_NOT_LIST_USERS, 'Warning');

/**
 * Finds the user's own row. The server can write his name with other capitals than he has typed at the login. Who may not list the
 * users goes on without.
 */
export const userRecord = createBackgroundData(loginAndPeriodId, async () => {
  const asked = listArguments({ limit: 0, offset: 0 });
  const outcome = await webservice.call<CompanyData['firmsInfo'][]>('sis_kullanici_listele', asked, SILENT);
  if (outcome.state === 'refused') infoPanel.addToLog(translate._(MAY_NOT_LIST_USERS));
  const rows = outcome.state === 'refused' ? [] : rowsOf(outcome);
  if (!rows) return false;
  const upper = (name: unknown) => String(name ?? '').toLocaleUpperCase('tr');
  data.kullaniciList = rows.filter(Boolean);
  data.kullaniciDict = data.kullaniciList.findLast(row => upper(row.kullaniciadi) === upper(data.user_name));
  data.kullaniciKey = data.kullaniciDict?._key;
  return true;
});

/** The day's rates, which also name the currencies. Who may not see them goes on without. */
export const dailyRates = createBackgroundData(loginAndPeriodId, async () => {
  const mine = loginAndPeriodId();
  data.dovizKurList = [];
  const outcome = await webservice.call<CurrencyRateRow[]>(methods.dovizKurlari, {}, SILENT);
  if (mine !== loginAndPeriodId()) return false;
  if (outcome.state === 'refused') infoPanel.addToLog(translate._('Döviz Kuru Listeleme Yetkiniz Yok'));
  const rates = withMainCurrency(rowsOf(outcome) ?? []);
  data.dovizKurList = rates;
  if (outcome.state === 'unknown') return false;
  if (rates.length > 1) return true;
  // On a day without rates dollars are still dollars: unnamed, they would be taken for the main currency.
  const all = rowsOf(await webservice.call<CurrencyRateRow[]>(methods.dovizListele, {}, SILENT)) ?? [];
  if (mine !== loginAndPeriodId()) return false;
  data.dovizKurList = [...rates, ...all.filter(one => !sameKey(one._key, data.anadovizkey))];
  return true;
});

/** What kind of server it is decides with which payment app money is taken. */
export const serverKind = createBackgroundData(loginId, async () => {
  const rows = rowsOf(await webservice.call<{ sunucuturu?: string }[]>(methods.uyeBilgi, {}, SILENT));
  data.testUser = rows?.[0]?.sunucuturu === 'master';
  return Boolean(rows);
});
