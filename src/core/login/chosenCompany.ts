import { storage } from '@/platform/storage';
import { data, type PeriodRecord } from '../data';
import type { Day } from '../days';
import { parseStored, toJson } from '../json';
import { sameKey } from '../keys';
import { isSameCode } from '../spelling';
import {
  type CompanyRow,
  fetchCompanies,
  fetchCompanySettings,
  formatPeriod,
  openCompany,
} from './companies';
import { loadLanguage } from './language';

/** A company and fiscal period, and the day on which the user has chosen them. */
export interface RememberedChoice {
  firmakodu: unknown;
  periodKey: unknown;
  chosenOn: Day;
}

/** Returns the company and fiscal period that are open now. Undefined after a login, before one is chosen. */
export const openChoice = (): RememberedChoice | undefined =>
  data.loginInfo
    ? {
        firmakodu: data.firma_kodu,
        periodKey: data.donemler.find(({ donemkodu }) => donemkodu === data.donem_kodu)?._key,
        chosenOn: data.periodChosen,
      }
    : undefined;

const CHOICE_STORAGE_NAMES = [
  'firmaadi',
  'firmalist',
  'donemadi',
  'donemlist',
  'rememberFirmaDonemCheck',
  'dataUserName',
  'kullaniciKodu',
  'donemsecimi',
];

/** Stores company and fiscal period on the device, to be opened at this user's next login to the same server. */
export async function rememberChoice(
  company: { firmakodu: unknown; firmaadi: string },
  period: PeriodRecord,
): Promise<void> {
  const values = [
    company.firmaadi,
    toJson({ firmakodu: company.firmakodu, firmaadi: company.firmaadi }),
    formatPeriod(period),
    toJson(period),
    'true',
    data.user_name,
    data.uye_kodu,
    data.periodChosen,
  ];
  await Promise.all(CHOICE_STORAGE_NAMES.map((key, i) => storage.set(key, String(values[i]))));
}

/** Deletes the company and fiscal period stored for the next login. */
export async function forgetChoice(): Promise<void> {
  await Promise.all(CHOICE_STORAGE_NAMES.map(key => storage.set(key, '')));
}

/**
 * Reads from the device which company and fiscal period are opened at the next login. Undefined if there are none, or
 * if they belong to another user or server.
 */
export async function rememberedChoice(): Promise<RememberedChoice | undefined> {
  const [, company, , period, check, user, member, on] = await Promise.all(
    CHOICE_STORAGE_NAMES.map(storage.get),
  );
  if (!check || !isSameCode(user, data.user_name) || !isSameCode(member, data.uye_kodu)) return undefined;
  const firmakodu = parseStored<CompanyRow>(company)?.firmakodu;
  const periodKey = parseStored<PeriodRecord>(period)?._key;
  return firmakodu === undefined || periodKey === undefined
    ? undefined
    : { firmakodu, periodKey, chosenOn: on ?? '' };
}

/**
 * Opens a company and fiscal period that the user has chosen before, and loads the translations. Returns "open" if that
 * succeeded, "gone" if he can't choose them any more, "failed" if something couldn't be read or he has given up. The
 * caller tells him so.
 */
export async function openChosenCompany(
  { firmakodu, periodKey, chosenOn }: RememberedChoice,
  isGivenUp: () => boolean,
): Promise<'open' | 'gone' | 'failed'> {
  // Fetched together with the companies, and used only if the company is still among them.
  const companySettings = fetchCompanySettings(firmakodu, { silent: true });
  const language = loadLanguage();
  const rows = await fetchCompanies();
  if (!rows || isGivenUp()) return 'failed';
  const company = rows.find(row => row.firmakodu === firmakodu);
  const period = company?.donemler.find(({ _key }) => sameKey(_key, periodKey));
  if (!company || !period) return 'gone';
  const failure = await openCompany(company, period, isGivenUp, chosenOn, companySettings);
  if (failure !== undefined) return 'failed';
  await language;
  return 'open';
}
