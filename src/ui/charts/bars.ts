export interface BarScales {
  /** Returns the x of the middle of a row's bars. */
  centreOf: (row: number) => number;
  /** Width for each row, gaps included. */
  bandWidth: number;
  /** Returns the y of a value. */
  yOf: (value: number) => number;
  /** Round values at which lines cross the chart. */
  ticks: readonly number[];
  width: number;
  height: number;
}

/** How much of a row's width stays empty. */
const GAP_SHARE = 0.2;
/** Room above the highest bar for its number. */
const TOP_SPACE = 30;

/** Returns a field's value, 0 if it isn't a number. */
const numberOf = (row: object, key: string) => Number((row as Record<string, unknown>)[key]) || 0;

/** Returns the distance between lines across the chart: 1, 2 or 5 with zeros, so that about five lines fit. */
export function tickStep(range: number): number {
  const rough = range / 5 || 1;
  const power = 10 ** Math.floor(Math.log10(rough));
  return power * ([1, 2, 5].find(one => one * power >= rough) ?? 10);
}

/**
 * Returns where rows and values are in a chart of this size, in pixels. Bars are stacked, or side by side if `grouped`.
 * The scale reaches from 0, or the lowest negative value, to the highest bar, and at least to `top`.
 */
export function computeScales<R extends object>(
  rows: readonly R[],
  valueFields: readonly (keyof R & string)[],
  { width, height, grouped, top = 0 }: { width: number; height: number; grouped?: boolean; top?: number },
): BarScales {
  const highs = rows.map(row => {
    const values = valueFields.map(key => Math.max(0, numberOf(row, key)));
    return grouped ? Math.max(0, ...values) : values.reduce((sum, value) => sum + value, 0);
  });
  const lows = rows.flatMap(row => valueFields.map(key => numberOf(row, key)));
  const [low, high] = [Math.min(0, ...lows), Math.max(top, ...highs, 0) || 1];
  const bandWidth = width / Math.max(1, rows.length);
  const perUnit = (height - TOP_SPACE) / (high - low);
  const step = tickStep(high - low);
  const first = Math.ceil(low / step);
  return {
    width,
    height,
    bandWidth,
    centreOf: row => (row + 0.5) * bandWidth,
    yOf: value => height - (value - low) * perUnit,
    ticks: Array.from({ length: Math.floor(high / step) - first + 1 }, (_, at) => (first + at) * step),
  };
}

export interface Bar {
  rowIndex: number;
  /** Index in `valueFields`. */
  fieldIndex: number;
  x: number;
  y: number;
  width: number;
  height: number;
}

/**
 * Returns the rectangles of all bars, one for each row and field, also where the value is 0. Stacked from below, or
 * side by side if `grouped`.
 */
export function computeBars<R extends object>(
  rows: readonly R[],
  valueFields: readonly (keyof R & string)[],
  scales: BarScales,
  grouped = false,
): Bar[] {
  const wide = scales.bandWidth * (1 - GAP_SHARE);
  const width = grouped ? wide / valueFields.length : wide;
  return rows.flatMap((one, rowIndex) => {
    let base = 0;
    return valueFields.map((name, fieldIndex) => {
      const value = numberOf(one, name);
      const from = grouped ? 0 : base;
      base += value;
      const [y, end] = [scales.yOf(Math.max(from, from + value)), scales.yOf(Math.min(from, from + value))];
      const x = scales.centreOf(rowIndex) - wide / 2 + (grouped ? fieldIndex * width : 0);
      return { rowIndex, fieldIndex, x, y, width, height: end - y };
    });
  });
}
