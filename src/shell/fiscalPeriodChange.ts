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
import { fetchCompanies, rememberChoice, rememberedChoice } from '@/core/login';
import { findLeaveQuestion, navigation, route } from '@/core/navigation';
import { translate } from '@/core/translate';
import { type CallArguments, webservice } from '@/core/webservice';
import { askUser } from '@/ui/dialogs/dialogs';

const QUESTION = '%s dönemi bitti. %s dönemine geçilsin mi?';
const MENU = 'Sis2100';
/** Where he chooses them. */
const CHOICE = 'Sis2101';

const areOver = (): boolean => data.loginInfo && hasPeriodEndedSince(data.periodChosen);

/** Nobody goes on in books that are over without knowing it. He is asked once: a no is a choice, too. */
export async function askForBooks(): Promise<void> {
  if (!areOver()) return;
  await readBooks();
  if (route.get() === MENU) await offerPresent();
}

/**
 * Who never comes back to the menu, as at a reception, is asked when he opens a screen, before anything stands there. False as
 * long as it waits for that.
 */
export function useBooks(name: string): boolean {
  const [waits, setWaits] = useState(
    () => ![MENU, CHOICE].includes(name) && areOver() && !!findCurrentPeriod(data.donemler),
  );
  useEffect(() => {
    if (waits) void offerPresent().finally(() => setWaits(false));
    else if (areOver()) void readBooks();
  }, []);
  return !waits;
}

/** The office may have made the new ones only now. */
async function readBooks(): Promise<void> {
  const login = data.loginNumber;
  const companies = await fetchCompanies(true);
  const company = companies?.find(({ firmakodu }) => firmakodu === data.firma_kodu);
  if (company && login === data.loginNumber) data.donemler = company.donemler;
}

let offering: Promise<void> | undefined;
function offerPresent(): Promise<void> {
  offering ??= offer().finally(() => {
    offering = undefined;
  });
  return offering;
}

/** How long a screen waits for the hotel's day. */
const SHORT_MS = 4000;

/**
 * In a hotel New Year's Eve ends with the night's audit: until then all is booked on it. Undefined when nobody knows.
 * @param company whose day it is, as long as none is open
 */
export async function isLastNight(last: Day, company: CallArguments = {}): Promise<boolean | undefined> {
  const day = await fetchHotelDay(webservice.call, company, { silent: true, ms: SHORT_MS });
  return day === undefined ? undefined : day === last;
}

async function offer(): Promise<void> {
  const next = findCurrentPeriod(data.donemler);
  // Nothing that was typed is closed for this.
  if (!next || !areOver() || (await findLeaveQuestion())) return;
  // Who is asked too early says no, and that holds for good. So without an answer the next screen asks.
  if ((await isLastNight(data.donem_bitis_tarihi)) !== false) return;
  const text = translate._(QUESTION, { r: [formatFiscalPeriod(fiscalPeriodOf()), formatFiscalPeriod(next)] });
  const answer = await askUser({ type: 'Info', title: 'Dönem', text, choices: ['Evet', 'Hayır'] });
  if (answer === 'Evet') await navigation.openScreen(CHOICE, { goesOn: true });
  if (answer !== 'Hayır') return;
  data.periodChosen = today();
  const remembered = await rememberedChoice();
  const period = data.donemler.find(({ donemkodu }) => donemkodu === data.donem_kodu);
  if (period && remembered && sameKey(remembered.periodKey, period._key))
    await rememberChoice({ firmakodu: data.firma_kodu, firmaadi: data.firma_adi }, period).catch(() => {});
}
