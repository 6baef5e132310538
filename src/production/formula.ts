import { type Big, parseNumber, toBig } from '@/core/numbers';
import type { LineDimensions } from '@/core/records/production';

/** "12.5cm" is 12.5, as is "12,5 cm"; nothing where no number begins the text. */
export const leadingNumber = (value: unknown): Big | undefined =>
  toBig(parseNumber(/^\s*[+-]?[\d\s.,]*/.exec(String(value ?? ''))![0]));

const TOKEN = /\s*(\d+(?:\.\d+)?|\.\d+|[A-Za-z]\w*|[-+*/()])/y;

function parseTokens(text: string): string[] | undefined {
  const tokens: string[] = [];
  TOKEN.lastIndex = 0;
  const end = text.trimEnd().length;
  while (TOKEN.lastIndex < end) {
    const found = TOKEN.exec(text);
    if (!found) return undefined;
    tokens.push(found[1]!);
  }
  return tokens;
}

/**
 * What a formula of the server comes to: numbers, names, + - * / and parentheses. Nothing where it says anything else,
 * a name has no value, or it divides by nothing.
 */
function evaluateFormula(formula: string, values: Record<string, Big | undefined>): Big | undefined {
  const tokens = parseTokens(formula);
  if (!tokens?.length) return undefined;
  let at = 0;

  function parseFactor(): Big | undefined {
    const token = tokens![at++];
    if (token === undefined) return undefined;
    if (token === '-') return parseFactor()?.times(-1);
    if (token === '+') return parseFactor();
    if (token === '(') {
      const inner = parseSum();
      return tokens![at++] === ')' ? inner : undefined;
    }
    return /^[A-Za-z]/.test(token) ? values[token.toUpperCase()] : toBig(token);
  }
  function parseProduct(): Big | undefined {
    let left = parseFactor();
    while (tokens![at] === '*' || tokens![at] === '/') {
      const divides = tokens![at++] === '/';
      const right = parseFactor();
      if (!left || !right || (divides && right.eq(0))) return undefined;
      left = divides ? left.div(right) : left.times(right);
    }
    return left;
  }
  function parseSum(): Big | undefined {
    let left = parseProduct();
    while (tokens![at] === '+' || tokens![at] === '-') {
      const minus = tokens![at++] === '-';
      const right = parseProduct();
      if (!left || !right) return undefined;
      left = minus ? left.minus(right) : left.plus(right);
    }
    return left;
  }

  const result = parseSum();
  return at === tokens.length ? result : undefined;
}

/** Numbers of a line's dimensions, as in `ozelalan1_plan`. */
export const DIMENSIONS = [1, 2, 3, 4, 5] as const;
export type Dimension = (typeof DIMENSIONS)[number];

/** Quantities that a line tells apart: planned, realised, partial. */
export type QuantityKind = 'plan' | 'gercek' | 'kismi';

/** The quantity that follows from a line's five dimensions; nothing while one that the formula needs is missing. */
export function quantityFromDimensions(
  formula: unknown,
  line: { [Field in keyof LineDimensions]?: unknown },
  quantityKind: QuantityKind,
): string | undefined {
  if (typeof formula !== 'string' || !formula.trim()) return undefined;
  const values = DIMENSIONS.map(
    n => [`A${n}`, leadingNumber(line[`ozelalan${n}_${quantityKind}` as const])] as const,
  );
  return evaluateFormula(formula, Object.fromEntries(values))?.toFixed();
}
