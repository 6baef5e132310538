import type { Row } from '@/core/keys';
import { translate } from '@/core/translate';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { isMissingSerialsOrLots, lineName } from './lineInfo';

/** Goods that are known by their numbers, and leave without them: nobody finds them, or their warranty, by those later. */
export const missingSerialWarnings = (lines: readonly Row[]): RuleAnswer =>
  [...new Set(lines.filter(isMissingSerialsOrLots).map(lineName))].map(name =>
    warning(`${name}: ${translate._('seri ya da lot numarası eksik')}`),
  );
