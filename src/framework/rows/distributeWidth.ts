/**
 * Returns a width for each text, in the given order. The shortest ones get all that they need, the others equal parts
 * of the rest.
 */
function shareShortestFirst(needs: number[], width: number): number[] {
  const result = needs.map(() => 0);
  let left = width;
  const order = needs.map((_, at) => at).sort((a, b) => needs[a]! - needs[b]!);
  for (const [i, at] of order.entries()) {
    result[at] = Math.min(needs[at]!, left / (order.length - i));
    left -= result[at]!;
  }
  return result;
}

/**
 * Returns the width of each cell in a line. The `shares` of the design hold if every text fits. Else a long text takes
 * what its neighbours don't need. If there isn't enough for all, each gets at least `minimums`, its longest word, and
 * short texts stay whole.
 */
export function distributeWidth(
  shares: readonly number[],
  needs: number[],
  width: number,
  minimums: number[],
): number[] {
  const total = needs.reduce((sum, need) => sum + need, 0);
  const result = shares.map(() => 0);
  let open = shares.map((_, at) => at);
  let left = width;
  const fix = (at: number, size: number) => {
    result[at] = size;
    left -= size;
    open = open.filter(other => other !== at);
  };
  if (total > width) {
    const words = shareShortestFirst(minimums, width);
    const free = width - words.reduce((sum, size) => sum + size, 0);
    const more = shareShortestFirst(
      needs.map((need, at) => Math.max(0, need - words[at]!)),
      free,
    );
    return words.map((size, at) => size + more[at]!);
  }
  for (;;) {
    const sum = open.reduce((all, at) => all + shares[at]!, 0);
    const unit = sum ? left / sum : 0;
    const short = open.find(at => needs[at]! > shares[at]! * unit);
    if (short === undefined) {
      for (const at of open) result[at] = shares[at]! * unit;
      return result;
    }
    fix(short, needs[short]!);
  }
}
