/** Kinds of an order's lines. */
export const PRODUCT = '1';
export const MATERIAL = '2';

export interface Movement {
  /** Kind of the line that it counts on. */
  line: string;
  turu: number;
  text: string;
  short: string;
  icon: string;
  /** Names its material. What is produced has none. */
  column?: string;
}

const movement = (
  line: string,
  turu: number,
  text: string,
  short: string,
  icon: string,
  column?: string,
): Movement => ({ line, turu, text, short, icon, column: column && `_key_scf_stokkart_${column}` });

/** What an operator records, in the order of the buttons. */
export const movements: readonly Movement[] = [
  movement('1', 1, 'Mamül Üretimi', 'Mamül', 'cube-outline'),
  movement('3', 2, 'Fire Çıkışı', 'Fire', 'trash-bin-outline', 'fire'),
  movement('4', 3, 'Yan Ürün Çıkışı', 'Yan Ürün', 'open-outline', 'yan'),
  movement('2', 4, 'Sarf Girişi', 'Sarf', 'download-outline', 'sarf'),
];

export const COLUMNS = movements.flatMap(({ column }) => column ?? []);
