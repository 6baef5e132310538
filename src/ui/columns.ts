/** Tablets and phones on their side show rows and fields in two columns, each as wide as an upright phone. */
export const columnsOf = (width: number): number => (width >= 760 ? 2 : 1);

export const columnWidth = (width: number): number => width / columnsOf(width);
