import { data } from '@/core/data';
import { today } from '@/core/days';
import { sameKey } from '@/core/keys';
import { navigation, route } from '@/core/navigation';
import { booksOf, haveEndedSince, nameOfBooks, presentBooks } from '@/core/period';
import { loadCompanies, rememberChoice, rememberedChoice } from '@/core/session';
import { translate } from '@/core/translate';
import { ask } from '@/ui/dialogs/dialogs';

const QUESTION = '%s dönemi bitti. %s dönemine geçilsin mi?';
let asking = false;

/**
 * Nobody goes on in books that are over without knowing it. Asked in the menu only, so never over open work, and once: a no
 * is a choice, too.
 */
export async function askForBooks(): Promise<void> {
  if (asking || !haveEndedSince(data.periodChosen)) return;
  asking = true;
  await offerPresent().finally(() => {
    asking = false;
  });
}

async function offerPresent(): Promise<void> {
  const login = data.loginSerial;
  // The office may have made the new ones only now.
  const companies = await loadCompanies(true);
  const company = companies?.find(({ firmakodu }) => firmakodu === data.firma_kodu);
  const next = presentBooks(company?.donemler ?? []);
  if (!company || !next || login !== data.loginSerial || route.get() !== 'Sis2100') return;
  const text = translate._(QUESTION, { r: [nameOfBooks(booksOf()), nameOfBooks(next)] });
  const answer = await ask({ type: 'Info', title: 'Dönem', text, choices: ['Evet', 'Hayır'] });
  if (answer === 'Evet') return navigation.push('Sis2101', { goesOn: true });
  if (answer !== 'Hayır') return;
  data.periodChosen = today();
  const period = company.donemler.find(({ donemkodu }) => donemkodu === data.donem_kodu);
  const remembered = await rememberedChoice();
  if (period && remembered && sameKey(remembered.periodKey, period._key))
    await rememberChoice(company, period).catch(() => {});
}
