import type { Leave } from '@/core/records/personnel';
import { normalizeForSearch } from '@/core/text';
import type { FormValues } from '@/framework/form/types';

/**
 * Returns whether a leave is approved and unpaid. Companies name their kinds of leave themselves, so the name is
 * searched for the legal term "ücretsiz".
 */
export const isApprovedUnpaidLeave = ({
  _key_per_izinkarti: card,
  onaydurumu,
}: Pick<FormValues<Leave>, '_key_per_izinkarti' | 'onaydurumu'>): boolean =>
  onaydurumu === 'O' && normalizeForSearch(String(card?.aciklama ?? '')).includes('ucretsiz');
