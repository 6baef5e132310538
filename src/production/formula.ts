import { type Big, parseNumber, toBig } from '@/core/numbers';
import type { LineDimensions } from '@/core/records/production';

/**
 * Returns the number at the beginning of a text: 12.5 for "12,5 cm". Undefined if the text begins with something else
 * or is empty.
 */
export const leadingNumber = (value: unknown): Big | undefined =>
  toBig(parseNumber(/^\s*[+-]?[\d\s.,]*/.exec(String(value ?? ''))![0]));

const TOKEN = /\s*(\d+(?:\.\d+)?|\.\d+|[A-Za-z]\w*|[-+*/()])/y;

/**
 * Splits a formula into numbers, names and signs: "A1 * 2" gives ['A1', '*', '2']. [] for an empty text, undefined if
 * it has any other character. Doesn't check whether the formula makes sense.
 */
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
 * Computes a formula with numbers, names, + - * / and parentheses. `values`: by names in capital letters, { A1: 2.5 };
 * the formula may have small ones. Undefined if it is empty or wrong, a name has no value, or something is divided by
 * 0.
 */
function evaluateFormula(formula: string, values: Record<string, Big | undefined>): Big | undefined {
  const tokens = parseTokens(formula);
  if (!tokens?.length) return undefined;
  let at = 0;

  /** Reads one number, name or parenthesis, with the sign before it. */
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
  /** Reads what is multiplied or divided. */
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
  /** Reads what is added or subtracted. */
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

/** Ending of a line's fields: planned, real, or done so far. */
export type QuantityKind = 'plan' | 'gercek' | 'kismi';

/**
 * Computes a line's quantity of this kind from its dimensions by the product's formula, such as "A1 * A2": "10" for 2.5
 * and 4. Undefined if there is no formula, or a dimension that it needs is missing.
 */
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
