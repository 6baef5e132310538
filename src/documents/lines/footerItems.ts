import { keyOf, sameKey } from '@/core/keys';
import type { FooterItem } from '@/core/records/documents';
import type { FieldState, FieldStates } from '@/framework/form/types';

/** How discounts (INDR) and costs (MSRF) can change the total, as key and text. */
export const footerTypes: Record<string, [key: string, text: string][]> = {
  MSRF: [
    ['TEK', 'G.Toplama Ekle'],
    ['TEY', 'Toplama Ekle (%)'],
  ],
  INDR: [
    ['TDY', 'Toplamdan % düş'],
    ['TD', 'Toplamdan düş'],
    ['TE', 'Toplamı eşitle'],
    ['NDY', 'G.Toplamdan % düş'],
    ['NT', 'G.Toplamdan düş'],
    ['NE', 'G.Toplamı eşitle'],
  ],
};

/** Returns how a discount or cost changes the total: "Toplamdan % düş". Undefined for an unknown type. */
export const footerTypeInWords = ({ kalemturu, turu }: Partial<FooterItem>): string | undefined =>
  footerTypes[kalemturu ?? '']?.find(([key]) => key === turu)?.[1];

/** The field that links to the card of a cost or discount. */
const CARD_FIELDS: Record<string, FieldState> = {
  MSRF: { title: 'Masraf Kartları', lookupScreen: 'scf2840', lookupField: 'masrafkodu' },
  INDR: { title: 'İndirim Kartları', lookupScreen: 'scf2820', lookupField: 'indirimkodu' },
};

/** Fields that can't be changed, by the item's type. */
const LOCKED_FIELDS: Record<string, string[]> = {
  TDY: ['_key_sis_doviz', 'dovizkuru', 'kdv', 'tutar'],
  NDY: ['_key_sis_doviz', 'dovizkuru', 'kdv', 'tutar'],
  TD: ['kdv', 'tutar'],
  TE: ['kdv', 'tutar'],
  NT: ['kdv', 'tutar'],
  NE: ['kdv', 'tutar'],
  TEK: ['tutar'],
  TEY: ['_key_sis_doviz', 'dovizkuru', 'tutar'],
};

/**
 * Returns which fields of a discount or cost are locked, and what can be chosen in them, by its type. Its amount in
 * `tutar` is always locked, as the server computes it. Doesn't check the user's rights.
 */
export function footerFieldStates(item: Partial<FooterItem>, mainCurrency: unknown): FieldStates<FooterItem> {
  const types = footerTypes[item.kalemturu ?? ''] ?? [];
  // When the user turns a discount into a cost, its type is the first one of those.
  const turu = types.some(([kind]) => kind === item.turu) ? item.turu : types[0]?.[0];
  const locked = LOCKED_FIELDS[turu ?? ''] ?? [];
  const lock = (name: string): FieldState => ({ locked: locked.includes(name) });
  const own = sameKey(keyOf(item._key_sis_doviz), mainCurrency);
  return {
    turu: { choices: footerTypes[item.kalemturu ?? ''] },
    _key_kalemturu: CARD_FIELDS[item.kalemturu ?? ''],
    _key_sis_doviz: lock('_key_sis_doviz'),
    kdv: lock('kdv'),
    tutar: lock('tutar'),
    dovizkuru: { locked: own || locked.includes('dovizkuru') },
  };
}
