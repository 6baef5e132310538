import { useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { isDesktopWidth } from '@/ui/page/columns';
import { columnWidths } from './DesignedRow';
import type { RowDesign, RowDesignCell } from './rowDesign';

const ROWS_MEASURED = 50;

interface TableRows<Row> {
  design: RowDesign;
  rows: readonly Row[];
  textOf: (item: RowDesignCell, row: Row) => string;
  /** See `columnTitles`. */
  titles: readonly string[];
  hasPicture?: boolean;
  /** Width that a row needs beside its columns. */
  widthTaken: number;
}

/**
 * Returns the width of each column of the table that wide windows show, undefined in narrow ones. Measures only the
 * first 50 rows, so that the widths stay when more rows are loaded.
 */
export function useTableColumns<Row extends Record<string, any>>({
  design,
  rows,
  textOf,
  titles,
  hasPicture = false,
  widthTaken,
}: TableRows<Row>): readonly number[] | undefined {
  const { width } = useWindowDimensions();
  const [shownWidths, setShownWidths] = useState<readonly number[]>();
  const columns = isDesktopWidth(width)
    ? columnWidths(design, rows.slice(0, ROWS_MEASURED), textOf, width - widthTaken, hasPicture, titles)
    : undefined;
  // Returns the same array while the widths don't change, so that the rows aren't drawn again.
  if (String(columns) === String(shownWidths)) return shownWidths;
  setShownWidths(columns);
  return columns;
}
