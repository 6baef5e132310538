import type { ServiceItemRow } from '@/core/records/stock';
import { yesNoOption } from '@/framework/list/commonOptions';

/** The right to see what a service was bought and sold for. */
export const MOVEMENTS_RIGHT = 'scf.scf2800.05';

/** Returns the report's parameter for the service in this row. */
export const serviceParameter = ({
  _key,
  hizmetkartkodu,
}: Pick<ServiceItemRow, '_key' | 'hizmetkartkodu'>) => ({
  hizmetkartkodu: { _key, hizmetkartkodu },
});

/**
 * Returns the list option whether dispatch notes without an invoice are counted. Without `initialValue` nothing is sent
 * until the user chooses.
 */
export const uninvoicedDispatchNotesOption = (initialValue?: 'True' | 'False') =>
  yesNoOption('faturalanmamisirsaliyeleridahilet', 'Faturalanmamış irsaliyeleri dahil et', initialValue);
