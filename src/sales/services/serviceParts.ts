import type { ServiceItemRow } from '@/core/records/stock';
import { yesNoOption } from '@/framework/list/commonOptions';

/** Whoever holds it sees what a service was bought and sold for. */
export const MOVEMENTS_RIGHT = 'scf.scf2800.05';

export const serviceParameter = ({
  _key,
  hizmetkartkodu,
}: Pick<ServiceItemRow, '_key' | 'hizmetkartkodu'>) => ({
  hizmetkartkodu: { _key, hizmetkartkodu },
});

/** Whether dispatch notes without an invoice count. */
export const uninvoicedDispatchNotesOption = (initialValue?: 'True' | 'False') =>
  yesNoOption('faturalanmamisirsaliyeleridahilet', 'Faturalanmamış irsaliyeleri dahil et', initialValue);
