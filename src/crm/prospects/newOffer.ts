import { data } from '@/core/data';
import { formatDay } from '@/core/days';
import { hasKey, type Key } from '@/core/keys';
import type { Salesperson } from '@/core/records/accounts';
import type { OpportunityRow, ProspectRow } from '@/core/records/crm';
import type { OfferRow } from '@/core/records/documents';
import { fetchResult, fetchSalesperson } from '@/crm/requests';
import { pushScreen } from '@/framework/list/openRecord';
import type { ListContext } from '@/framework/list/types';
import { askUser } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';

/**
 * Fetches an account's opportunities, but only two: enough to know whether it has just one. [] also after a failure.
 */
const fetchOpportunities = async (accountKey: Key): Promise<OpportunityRow[]> => {
  const filters = [{ field: '_key_scf_carikart', operator: '=', value: accountKey }];
  const args = { filters, sorts: [], params: {}, limit: 2, offset: 0 };
  return (await fetchResult<OpportunityRow[]>('miy_firsat_listele', args)) ?? [];
};

/** Parameters of the offer's form. */
interface SalespersonParameters {
  /** Whether `satisElemaniData` is a salesperson. */
  isSatisElemani: boolean;
  satisElemaniData: Salesperson | '';
}
/**
 * Returns the salesperson to enter in an offer that has none (`salespersonKey` is empty): that of the account's only
 * opportunity. If the offer has one, or the account has no or several opportunities, returns none: `isSatisElemani` is
 * false and `satisElemaniData` "".
 */
async function fetchSalespersonParameters(
  salespersonKey: Key,
  accountKey: Key,
): Promise<SalespersonParameters> {
  const opportunities = hasKey(salespersonKey) ? [] : await fetchOpportunities(accountKey);
  const person =
    opportunities.length === 1 ? await fetchSalesperson(opportunities[0]!._key_scf_satiselemani) : undefined;
  return { isSatisElemani: Boolean(person), satisElemaniData: person ?? '' };
}

/**
 * Fetches the newest offer to an account by date, in the branches that the user may see. Undefined also if there is
 * none.
 */
async function fetchLastOffer(accountKey: Key): Promise<OfferRow | undefined> {
  const { value } = data.yetkiliSubelerJson ?? {};
  const filters = [
    { field: '_key_sis_sube_source', operator: 'IN', value },
    { field: '_key_scf_carikart', operator: '=', value: accountKey },
    { field: 'siparisdurum', operator: '', value: '-' },
  ];
  const sorts = [{ field: 'tarih', sorttype: 'DESC' }];
  const args = { filters, sorts, params: {}, limit: 1, offset: 0 };
  return (await fetchResult<OfferRow[]>('scf_teklif_listele', args))?.[0];
}

const LOADING_TEXT = 'Teklif Yükleniyor';

/**
 * Opens the form for an offer to a prospect, and doesn't wait for it. If he has had one before, asks whether to revise
 * the newest: then the form begins with its values. Nothing opens if the user cancels the loading or leaves the
 * question.
 */
export async function openNewOffer(row: ProspectRow, list: ListContext): Promise<void> {
  const account = row._key;
  const hasOneOpportunity = Number(row.aktiffirsatsayisi) === 1;
  const reads = Promise.all([hasOneOpportunity ? fetchOpportunities(account) : [], fetchLastOffer(account)]);
  const found = await waitWithProgress(LOADING_TEXT, reads);
  if (!found) return;
  const [[opportunity], latestOffer] = found;
  const answer =
    latestOffer &&
    (await askUser({
      type: 'Warning',
      title: 'Revize edilsin mi?',
      text: `Son verilen teklif (${latestOffer.fisno} - ${formatDay(latestOffer.tarih)}) revize edilsin mi?`,
      choices: ['Evet', 'Hayır'],
    }));
  if (latestOffer && !answer) return;
  const offer = { title: 'Teklif', sifType: 'TEK', isPotansiyel: true };
  if (latestOffer && answer === 'Evet') {
    const person = await waitWithProgress(
      LOADING_TEXT,
      fetchSalespersonParameters(latestOffer._key_scf_satiselemani, account),
    );
    if (!person) return;
    const parameters = { ...offer, sifTur: latestOffer.turu, potansiyelData: latestOffer, ...person };
    pushScreen(
      'Scf2201',
      { title: 'Teklif', mod: 'Modify', isDataCopy: true, data: latestOffer, parameters },
      list,
    );
    return;
  }
  const person = await waitWithProgress(
    LOADING_TEXT,
    fetchSalespersonParameters(row._key_scf_satiselemani, account),
  );
  if (!person) return;
  const parameters = {
    ...offer,
    sifTur: '1',
    potansiyelData: row,
    potansiyelFirsatData: opportunity,
    ...person,
  };
  pushScreen('Scf2201', { title: 'Teklif', mod: 'New', parameters }, list);
}
