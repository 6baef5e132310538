import { useEffect, useState } from 'react';
import { data } from '@/core/data';
import { type Day, today } from '@/core/days';
import {
  findCurrentPeriod,
  fiscalPeriodOf,
  formatFiscalPeriod,
  hasPeriodEndedSince,
} from '@/core/fiscalPeriod';
import { fetchHotelDay } from '@/core/hotelDay';
import { sameKey } from '@/core/keys';
import { rememberChoice, rememberedChoice } from '@/core/login/chosenCompany';
import { fetchCompanies } from '@/core/login/companies';
import { findLeaveQuestion, navigation, route } from '@/core/navigation';
import { translate } from '@/core/translate';
import { type CallArguments, webservice } from '@/core/webservice';
import { askUser } from '@/ui/dialogs/dialogs';

const QUESTION = '%s dönemi bitti. %s dönemine geçilsin mi?';
const MENU_SCREEN = 'Sis2100';
/** The screen where the user chooses the fiscal period. */
const COMPANY_SCREEN = 'Sis2101';

/** Returns whether the open fiscal period has ended since the user chose it. */
const hasPeriodEnded = (): boolean => data.loginInfo && hasPeriodEndedSince(data.periodChosen);

/**
 * Asks the user, if he is at the main menu, whether to change to the current fiscal period, because the open one has
 * ended. Does nothing if it hasn't, or if he has said no before.
 */
export async function offerCurrentPeriod(): Promise<void> {
  if (!hasPeriodEnded()) return;
  await refreshPeriods();
  if (route.get() === MENU_SCREEN) await askOnce();
}

/**
 * Returns whether the screen called `name` can be drawn. If the fiscal period has ended, asks the user whether to
 * change it, and returns false until he has answered. For users who stay on a screen and never see the main menu.
 */
export function usePeriodQuestion(name: string): boolean {
  const [isWaiting, setWaits] = useState(
    () =>
      ![MENU_SCREEN, COMPANY_SCREEN].includes(name) && hasPeriodEnded() && !!findCurrentPeriod(data.donemler),
  );
  useEffect(() => {
    if (isWaiting) void askOnce().finally(() => setWaits(false));
    else if (hasPeriodEnded()) void refreshPeriods();
  }, []);
  return !isWaiting;
}

/**
 * Fetches the company's fiscal periods again and puts them into `data.donemler`, as the new one may have been created
 * since the login. The chosen period stays. Without an answer nothing changes, and the user isn't told.
 */
async function refreshPeriods(): Promise<void> {
  const login = data.loginNumber;
  const companies = await fetchCompanies({ silent: true });
  const company = companies?.find(({ firmakodu }) => firmakodu === data.firma_kodu);
  if (company && login === data.loginNumber) data.donemler = company.donemler;
}

let runningQuestion: Promise<void> | undefined;
/**
 * Asks the user whether to change to the current fiscal period, and waits until he has answered and, after a yes, has
 * closed the screen for it. If he is being asked already, only waits for that.
 */
function askOnce(): Promise<void> {
  runningQuestion ??= askToChangePeriod().finally(() => {
    runningQuestion = undefined;
  });
  return runningQuestion;
}

/** How long a screen waits for the hotel's day. */
const HOTEL_DAY_TIMEOUT_MS = 4000;

/**
 * Returns whether the hotel's working day is still this one: the last day of a fiscal period lasts until the night
 * audit. False if the company is no hotel, undefined if the server doesn't answer, which the user isn't told. `company`
 * names another company than the open one.
 */
export async function isHotelStillOn(
  lastDay: Day,
  company: CallArguments = {},
): Promise<boolean | undefined> {
  const day = await fetchHotelDay(webservice.call, company, { silent: true, ms: HOTEL_DAY_TIMEOUT_MS });
  return day === undefined ? undefined : day === lastDay;
}

/**
 * Asks whether to change to the current fiscal period, and after a yes opens the screen that does it. After a no the
 * user isn't asked about this period again; if he leaves the question, he is. Doesn't ask while there are unsaved
 * changes, or before the hotel's night audit.
 */
async function askToChangePeriod(): Promise<void> {
  const next = findCurrentPeriod(data.donemler);
  // Changing the period closes all screens.
  if (!next || !hasPeriodEnded() || (await findLeaveQuestion())) return;
  // A no holds for good, so don't ask before it is sure that the day has ended. The next screen asks again.
  if ((await isHotelStillOn(data.donem_bitis_tarihi)) !== false) return;
  const text = translate._(QUESTION, { r: [formatFiscalPeriod(fiscalPeriodOf()), formatFiscalPeriod(next)] });
  const answer = await askUser({ type: 'Info', title: 'Dönem', text, choices: ['Evet', 'Hayır'] });
  if (answer === 'Evet') await navigation.openScreen(COMPANY_SCREEN, { goesOn: true });
  if (answer !== 'Hayır') return;
  data.periodChosen = today();
  const remembered = await rememberedChoice();
  const period = data.donemler.find(({ donemkodu }) => donemkodu === data.donem_kodu);
  if (period && remembered && sameKey(remembered.periodKey, period._key))
    await rememberChoice({ firmakodu: data.firma_kodu, firmaadi: data.firma_adi }, period).catch(() => {});
}
