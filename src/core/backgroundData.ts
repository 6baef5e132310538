import { type CurrencyRateRow, data, findUserByName } from './data';
import { infoPanel } from './infoPanel';
import { sameKey } from './keys';
import { withMainCurrency } from './mainCurrency';
import { methods } from './methods';
import type { UserRow } from './records/system';
import { translate } from './translate';
import { listArguments, rowsOf, SHORT_TIMEOUT_MS, webservice } from './webservice';

const SILENT = { silent: true, ms: SHORT_TIMEOUT_MS };

/** Data that is loaded after the login without anybody waiting for it. */
export interface BackgroundData {
  /** Returns whether it has been loaded for the present login and can be read from `data`. */
  isLoaded(): boolean;
  /**
   * Loads it if that hasn't been done, and waits. False if it couldn't be loaded, which the user isn't told; the next
   * call tries again.
   */
  ensureLoaded(): Promise<boolean>;
}

/**
 * Creates data that is loaded at the first `ensureLoaded`, once for all callers, and again when `ownerId` returns
 * something else. `load` writes it to `data` and returns whether it succeeded; if not, the next `ensureLoaded` calls it
 * again.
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

/** Returns a text that changes with every logout. */
const loginId = () => String(data.loginNumber);
/** Returns a text that changes when the user logs out or opens another company or fiscal period. */
export const loginAndPeriodId = () => [data.loginNumber, data.firma_kodu, data.donem_kodu].join('/');

/** Shown where the user has to be found among users that he may not read. */
export const MAY_NOT_LIST_USERS = 'Kullanıcı listesini görme yetkiniz yok.';

/** Returns whether a user still works there. */
export const isActiveUser = ({ durum }: (typeof data.kullaniciList)[number]): boolean => durum !== 'P';

/** Returns the active users. If the user may not read them, shows that and returns undefined. */
export const ensureUserList = (): typeof data.kullaniciList | undefined =>
  data.kullaniciList.length
    ? data.kullaniciList.filter(isActiveUser)
    : void infoPanel.updatePanel(MAY_NOT_LIST_USERS, 'Warning');

/**
 * Loads the list of users and finds the user's own record in it. Counts as loaded without them if he may not read users.
 */
export const userRecord = createBackgroundData(loginAndPeriodId, async () => {
  const asked = listArguments({ limit: 0, offset: 0 });
  const outcome = await webservice.call<UserRow[]>('sis_kullanici_listele', asked, SILENT);
  if (outcome.state === 'refused') infoPanel.addToLog(translate._(MAY_NOT_LIST_USERS));
  const rows = outcome.state === 'refused' ? [] : rowsOf(outcome);
  if (!rows) return false;
  data.kullaniciList = rows.filter(Boolean);
  data.kullaniciDict = findUserByName(data.user_name);
  data.kullaniciKey = data.kullaniciDict?._key;
  return true;
});

/**
 * Loads today's currency rates. Currencies without a rate today are added without one. Counts as loaded without them if
 * the user may not read rates.
 */
export const dailyRates = createBackgroundData(loginAndPeriodId, async () => {
  const wantedFor = loginAndPeriodId();
  data.dovizKurList = [];
  const outcome = await webservice.call<CurrencyRateRow[]>(methods.dovizKurlari, {}, SILENT);
  if (wantedFor !== loginAndPeriodId()) return false;
  if (outcome.state === 'refused') infoPanel.addToLog(translate._('Döviz Kuru Listeleme Yetkiniz Yok'));
  const rates = withMainCurrency(rowsOf(outcome) ?? []);
  data.dovizKurList = rates;
  if (outcome.state === 'unknown') return false;
  if (rates.length > 1) return true;
  // On a day without rates other currencies still need their names, or they would be taken for the main one.
  const all = rowsOf(await webservice.call<CurrencyRateRow[]>(methods.dovizListele, {}, SILENT)) ?? [];
  if (wantedFor !== loginAndPeriodId()) return false;
  data.dovizKurList = [...rates, ...all.filter(one => !sameKey(one._key, data.anadovizkey))];
  return true;
});

/** Loads whether this is a master server, which decides about the payment app. */
export const serverKind = createBackgroundData(loginId, async () => {
  const rows = rowsOf(await webservice.call<{ sunucuturu?: string }[]>(methods.uyeBilgi, {}, SILENT));
  data.testUser = rows?.[0]?.sunucuturu === 'master';
  return Boolean(rows);
});
