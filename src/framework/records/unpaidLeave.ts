import { normalizeForSearch } from '@/core/text';
import type { Values } from '@/framework/form/types';

/**
 * Returns whether a leave is approved and unpaid. Companies name their kinds of leave themselves, so the name is
 * searched for the legal term "ücretsiz".
 */
export const isApprovedUnpaidLeave = ({ _key_per_izinkarti: card, onaydurumu }: Values): boolean =>
  onaydurumu === 'O' && normalizeForSearch(String(card?.aciklama ?? '')).includes('ucretsiz');
