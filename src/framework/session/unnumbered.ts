import type { Row } from '@/core/keys';
import { translate } from '@/core/translate';
import { type Said, unusual } from '../question/rules';
import { cardName, isUnnumbered } from './lineCard';

/** Goods that are known by their numbers, and leave without them: nobody finds them, or their warranty, by those later. */
export const unnumbered = (lines: readonly Row[]): Said =>
  [...new Set(lines.filter(isUnnumbered).map(cardName))].map(name =>
    unusual(`${name}: ${translate._('seri ya da lot numarası eksik')}`),
  );
