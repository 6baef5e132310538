import { type Company, type CurrencyRateRow, data } from './data';
import { infoPanel } from './info';
import { sameKey } from './keys';
import { methods } from './methods';
import { withMainCurrency } from './rates';
import { translate } from './translate';
import { listArgs, rowsOf, SHORT_LIMIT, webservice } from './webservice';

const quietly = { silent: true, ms: SHORT_LIMIT };

export interface Behind {
  /** Whether it can be read from `data`. */
  there(): boolean;
  /** Waits for it. False when it couldn't be had; the next who asks tries again. */
  read(): Promise<boolean>;
}

/**
 * Something that belongs to the session, but that the menu can do without: it is asked for at the login, and only who
 * needs it waits for it. `whose`: when this changes, it is read again.
 */
function behind(whose: () => string, ask: () => Promise<boolean>): Behind {
  let owner = '';
  let reading = Promise.resolve(false);
  let has = '';
  return {
    there: () => has === whose(),
    read() {
      const now = whose();
      if (now !== owner) {
        owner = now;
        reading = ask().then(done => {
          if (done) has = now;
          else if (owner === now) owner = '';
          return done;
        });
      }
      return reading;
    },
  };
}

const ofLogin = () => String(data.loginSerial);
/** Whose data it is: that of one login, company and period. */
export const ofPeriod = () => [data.loginSerial, data.firma_kodu, data.donem_kodu].join('/');

/** Why what belongs to the user himself can't be had: he isn't found among users that he may not list. */
export const NO_USERS = 'Kullanıcı listesini görme yetkiniz yok.';

/** Not one of those who have left. */
export const isActive = ({ durum }: (typeof data.kullaniciList)[number]): boolean => durum !== 'P';

/** Those whom something can be passed on to. Nothing: the user may not list them, and has been told. */
export const listedUsers = (): typeof data.kullaniciList | undefined =>
  data.kullaniciList.length
    ? data.kullaniciList.filter(isActive)
    : void infoPanel.updatePanel(NO_USERS, 'Warning');

/**
 * Finds the user's own row. The server can write his name with other capitals than he has typed at the login. Who may not list the
 * users goes on without.
 */
export const ownUser = behind(ofPeriod, async () => {
  const asked = listArgs({ limit: 0, offset: 0 });
  const outcome = await webservice.call<Company['firmsInfo'][]>('sis_kullanici_listele', asked, quietly);
  if (outcome.state === 'refused') infoPanel.note(translate._(NO_USERS));
  const rows = outcome.state === 'refused' ? [] : rowsOf(outcome);
  if (!rows) return false;
  const upper = (name: unknown) => String(name ?? '').toLocaleUpperCase('tr');
  data.kullaniciList = rows.filter(Boolean);
  data.kullaniciDict = data.kullaniciList.findLast(row => upper(row.kullaniciadi) === upper(data.user_name));
  data.kullaniciKey = data.kullaniciDict?._key;
  return true;
});

/** The day's rates, which also name the currencies. Who may not see them goes on without. */
export const dailyRates = behind(ofPeriod, async () => {
  const mine = ofPeriod();
  data.dovizKurList = [];
  const outcome = await webservice.call<CurrencyRateRow[]>(methods.dovizKurlari, {}, quietly);
  if (mine !== ofPeriod()) return false;
  if (outcome.state === 'refused') infoPanel.note(translate._('Döviz Kuru Listeleme Yetkiniz Yok'));
  const rates = withMainCurrency(rowsOf(outcome) ?? []);
  data.dovizKurList = rates;
  if (outcome.state === 'unknown') return false;
  if (rates.length > 1) return true;
  // On a day without rates dollars are still dollars: unnamed, they would be taken for the main currency.
  const all = rowsOf(await webservice.call<CurrencyRateRow[]>(methods.dovizListele, {}, quietly)) ?? [];
  if (mine !== ofPeriod()) return false;
  data.dovizKurList = [...rates, ...all.filter(one => !sameKey(one._key, data.anadovizkey))];
  return true;
});

/** What kind of server it is decides with which payment app money is taken. */
export const serverKind = behind(ofLogin, async () => {
  const rows = rowsOf(await webservice.call<{ sunucuturu?: string }[]>(methods.uyeBilgi, {}, quietly));
  data.testUser = rows?.[0]?.sunucuturu === 'master';
  return Boolean(rows);
});
