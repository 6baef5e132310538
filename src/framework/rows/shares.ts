/** Room that a text takes on one line, as near as one gets without drawing it. */
export function widthOf(text: string, fontSize: number, bold = false): number {
  let ems = 0;
  for (const letter of text.trim()) {
    if (/[ \u00a0.,:;'|!()\-/ıiIİljtfr]/.test(letter)) ems += 0.32;
    else ems += /[A-ZÇĞÖŞÜ%@mw₺]/.test(letter) ? 0.7 : 0.57;
  }
  return ems * fontSize * (bold ? 1.07 : 1);
}

/**
 * How a line's width is shared out. The design's shares hold as long as every text fits, so that columns stand under
 * each other; a text that would be cut takes what its neighbours leave free. Where there isn't enough for all, the
 * short texts, mostly codes and amounts, stay whole.
 */
export function shareOut(shares: number[], needs: number[], width: number): number[] {
  const total = needs.reduce((sum, need) => sum + need, 0);
  const result = shares.map(() => 0);
  let open = shares.map((_, at) => at);
  let left = width;
  const settle = (at: number, size: number) => {
    result[at] = size;
    left -= size;
    open = open.filter(other => other !== at);
  };
  if (total > width) {
    for (const at of [...open].sort((a, b) => needs[a]! - needs[b]!))
      settle(at, Math.min(needs[at]!, left / open.length));
    return result;
  }
  for (;;) {
    const sum = open.reduce((all, at) => all + shares[at]!, 0);
    const unit = sum ? left / sum : 0;
    const short = open.find(at => needs[at]! > shares[at]! * unit);
    if (short === undefined) {
      for (const at of open) result[at] = shares[at]! * unit;
      return result;
    }
    settle(short, needs[short]!);
  }
}
