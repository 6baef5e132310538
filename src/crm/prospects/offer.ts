/*
 * Opens the offer form for a prospect, either empty or as a copy of the latest offer. `giveOffer`
 * first reads the opportunities and that offer, then lets the user choose if there is one, and
 * looks up the sales person last, because the choice decides whose key counts. Each wait can end
 * without a result, and then nothing opens.
 */
import { data } from '@/core/data';
import { formatDay } from '@/core/days';
import { hasKey, type Key } from '@/core/keys';
import type { OpportunityRow, ProspectRow } from '@/core/records/crm';
import type { OfferRow } from '@/core/records/documents';
import { pushScreen } from '@/framework/list/openRecord';
import type { ListContext } from '@/framework/list/types';
import { askUser } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { read, salesPersonOf } from '../read';

const opportunitiesOf = async (account: Key): Promise<OpportunityRow[]> => {
  const filters = [{ field: '_key_scf_carikart', operator: '=', value: account }];
  // Two rows are enough to tell a single opportunity from several.
  const args = { filters, sorts: [], params: {}, limit: 2, offset: 0 };
  return (await read<OpportunityRow[]>('miy_firsat_listele', args)) ?? [];
};

/** Somebody without a sales person takes that of their only opportunity. */
async function salesPerson(own: Key, account: Key) {
  const some = hasKey(own) ? [] : await opportunitiesOf(account);
  // With two opportunities it would be unclear whose sales person to take, so the length is 2,
  // `person` stays undefined, and the result is false and "". The same comes back if `own` is
  // already set.
  const person = some.length === 1 ? await salesPersonOf(some[0]!._key_scf_satiselemani) : undefined;
  return { isSatisElemani: Boolean(person), satisElemaniData: person ?? '' };
}

async function lastOffer(account: Key): Promise<OfferRow | undefined> {
  const { value } = data.yetkiliSubelerJson ?? {};
  const filters = [
    { field: '_key_sis_sube_source', operator: 'IN', value },
    { field: '_key_scf_carikart', operator: '=', value: account },
    { field: 'siparisdurum', operator: '', value: '-' },
  ];
  const sorts = [{ field: 'tarih', sorttype: 'DESC' }];
  const args = { filters, sorts, params: {}, limit: 1, offset: 0 };
  // Sorted by `tarih` descending and limited to one row, so the first is the newest. No reply and
  // an empty list both give undefined.
  return (await read<OfferRow[]>('scf_teklif_listele', args))?.[0];
}

const READING = 'Teklif Yükleniyor';

/** A new offer to somebody who may become a customer, or the last one once more. */
export async function giveOffer(row: ProspectRow, list: ListContext): Promise<void> {
  const account = row._key;
  const one = Number(row.aktiffirsatsayisi) === 1;
  // Both reads run side by side. If the row doesn't count exactly one active opportunity, `[]`
  // takes the place of the first, and `opportunity` below is undefined.
  const reads = Promise.all([one ? opportunitiesOf(account) : [], lastOffer(account)]);
  const found = await waitWithProgress(READING, reads);
  if (!found) return;
  const [[opportunity], last] = found;
  const answer =
    last &&
    (await askUser({
      type: 'Warning',
      title: 'Revize edilsin mi?',
      text: `Son verilen teklif (${last.fisno} - ${formatDay(last.tarih)}) revize edilsin mi?`,
      choices: ['Evet', 'Hayır'],
    }));
  // "Hayır" is an answer too and goes on to an empty offer; only a question left without a choice
  // stops here.
  if (last && !answer) return;
  const offer = { title: 'Teklif', sifType: 'TEK', isPotansiyel: true };
  if (last && answer === 'Evet') {
    const person = await waitWithProgress(READING, salesPerson(last._key_scf_satiselemani, account));
    // `salesPerson` returns an object even when it finds nobody, so a missing value means that the
    // wait gave no result.
    if (!person) return;
    const parameters = { ...offer, sifTur: last.turu, potansiyelData: last, ...person };
    // `isDataCopy` goes along with the mode "Modify", and the last offer is passed twice: as the
    // form's `data` and as `potansiyelData`.
    pushScreen('Scf2201', { title: 'Teklif', mod: 'Modify', isDataCopy: true, data: last, parameters }, list);
    return;
  }
  // Here the prospect's own sales person counts, not the one in the last offer.
  const person = await waitWithProgress(READING, salesPerson(row._key_scf_satiselemani, account));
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
