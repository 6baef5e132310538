import type { ProspectRow } from '@/core/records/crm';
import { fetchSalesperson } from '@/crm/requests';
import { pushScreen } from '@/framework/list/openRecord';
import type { ListAction, Params } from '@/framework/list/types';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';

/**
 * Returns a menu entry that opens the form for a new opportunity, and doesn't wait for it. Account and salesperson are
 * filled in from the row; the salesperson stays empty if he can't be read. `accountOfRow` returns the account's key,
 * code and name.
 */
export const newOpportunityAction = <R extends Pick<ProspectRow, '_key_scf_satiselemani'>>(
  accountOfRow: (row: R) => Params,
): ListAction<R> => ({
  key: 'firsat_ekle',
  text: 'Fırsat Ekle',
  right: 'miy.miy1100.02',
  screen: 'Miy1101',
  async run(row, list) {
    const salesperson = fetchSalesperson(row._key_scf_satiselemani).then(found => found ?? {});
    const _key_scf_satiselemani = await waitWithProgress('Fırsat Yükleniyor', salesperson);
    if (!_key_scf_satiselemani) return;
    const parameters = { _key_scf_carikart: accountOfRow(row), _key_scf_satiselemani };
    pushScreen('Miy1101', { mod: 'New', title: 'Fırsat Ekleme', parameters }, list);
  },
});
