import { normalizeForSearch } from '@/core/text';
import type { Values } from '@/framework/form/types';

/** A leave that was agreed on and that nobody is paid for. Companies name their kinds of leave themselves: this one is the law's word. */
export const isApprovedUnpaidLeave = ({ _key_per_izinkarti: card, onaydurumu }: Values): boolean =>
  onaydurumu === 'O' && normalizeForSearch(String(card?.aciklama ?? '')).includes('ucretsiz');
