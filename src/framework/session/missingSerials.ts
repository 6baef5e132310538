import type { Row } from '@/core/keys';
import { translate } from '@/core/translate';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { isMissingSerialsOrLots, lineName } from './lineInfo';

/**
 * Returns a warning for each product whose serials or lots weren't all entered, for the question before a save. The
 * user can save all the same.
 */
export const missingSerialWarnings = (lines: readonly Row[]): RuleAnswer =>
  [...new Set(lines.filter(isMissingSerialsOrLots).map(lineName))].map(name =>
    warning(`${name}: ${translate._('seri ya da lot numarası eksik')}`),
  );
