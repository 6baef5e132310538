export interface BarScales {
  /** Middle of a row's place, and how wide the place is. */
  centre: (row: number) => number;
  band: number;
  /** Height at which a value lies; values grow upwards. */
  y: (value: number) => number;
  /** Round values for lines across the chart. */
  ticks: readonly number[];
  width: number;
  height: number;
}

const GAP = 0.2;
/** Room above the highest bar for its number. */
const HEAD = 30;

const numberOf = (row: object, key: string) => Number((row as Record<string, unknown>)[key]) || 0;

/** 1, 2 or 5 with zeros, so that about five lines fit. */
export function stepOf(range: number): number {
  const rough = range / 5 || 1;
  const power = 10 ** Math.floor(Math.log10(rough));
  return power * ([1, 2, 5].find(one => one * power >= rough) ?? 10);
}

export function scalesOf<R extends object>(
  rows: readonly R[],
  keys: readonly (keyof R & string)[],
  { width, height, grouped, top = 0 }: { width: number; height: number; grouped?: boolean; top?: number },
): BarScales {
  const highs = rows.map(row => {
    const values = keys.map(key => Math.max(0, numberOf(row, key)));
    return grouped ? Math.max(0, ...values) : values.reduce((sum, value) => sum + value, 0);
  });
  const lows = rows.flatMap(row => keys.map(key => numberOf(row, key)));
  const [low, high] = [Math.min(0, ...lows), Math.max(top, ...highs, 0) || 1];
  const band = width / Math.max(1, rows.length);
  const perUnit = (height - HEAD) / (high - low);
  const step = stepOf(high - low);
  const first = Math.ceil(low / step);
  return {
    width,
    height,
    band,
    centre: row => (row + 0.5) * band,
    y: value => height - (value - low) * perUnit,
    ticks: Array.from({ length: Math.floor(high / step) - first + 1 }, (_, at) => (first + at) * step),
  };
}

export interface Bar {
  /** Places in the rows and in the keys. */
  row: number;
  key: number;
  x: number;
  y: number;
  width: number;
  height: number;
}

export function barsOf<R extends object>(
  rows: readonly R[],
  keys: readonly (keyof R & string)[],
  scales: BarScales,
  grouped = false,
): Bar[] {
  const wide = scales.band * (1 - GAP);
  const width = grouped ? wide / keys.length : wide;
  return rows.flatMap((one, row) => {
    let base = 0;
    return keys.map((name, key) => {
      const value = numberOf(one, name);
      const from = grouped ? 0 : base;
      base += value;
      const [y, end] = [scales.y(Math.max(from, from + value)), scales.y(Math.min(from, from + value))];
      const x = scales.centre(row) - wide / 2 + (grouped ? key * width : 0);
      return { row, key, x, y, width, height: end - y };
    });
  });
}
