import { keyOf, sameKey } from '@/core/keys';
import type { FieldState, FieldStates } from '@/framework/form/types';
import type { Row } from '@/framework/session/editingSession';

/** How an item acts on the document's total. */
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

/** What an item does to the total, in words. */
export const footerTypeInWords = ({ kalemturu, turu }: Row): string | undefined =>
  footerTypes[kalemturu]?.find(([key]) => key === turu)?.[1];

const CARD_FIELDS: Record<string, FieldState> = {
  MSRF: { title: 'Masraf Kartları', lookupScreen: 'scf2840', lookupField: 'masrafkodu' },
  INDR: { title: 'İndirim Kartları', lookupScreen: 'scf2820', lookupField: 'indirimkodu' },
};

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

/** What the fields of an item look like for its kind. */
export function footerFieldStates(item: Row, mainCurrency: unknown): FieldStates {
  const types = footerTypes[item.kalemturu] ?? [];
  // A discount that becomes a charge is the first kind of those, also while the server is still being told.
  const turu = types.some(([kind]) => kind === item.turu) ? item.turu : types[0]?.[0];
  const locked = LOCKED_FIELDS[turu] ?? [];
  const lock = (name: string): FieldState => ({ locked: locked.includes(name) });
  const own = sameKey(keyOf(item._key_sis_doviz), mainCurrency);
  return {
    turu: { choices: footerTypes[item.kalemturu] },
    _key_kalemturu: CARD_FIELDS[item.kalemturu],
    _key_sis_doviz: lock('_key_sis_doviz'),
    kdv: lock('kdv'),
    tutar: lock('tutar'),
    dovizkuru: { locked: own || locked.includes('dovizkuru') },
  };
}
