/**
 * A code that the user has collected on a screen with many others, and that isn't in a document or stocktake yet. Devices
 * store it, so its fields keep their names.
 */
export interface CollectedCode {
  no: string;
  /** Undefined for a lot that takes what its line still lacks, but no more than it holds. */
  miktar?: string;
  /**
   * Somebody has entered `miktar` for a label that can have a weight or quantity in itself. Before it counts, he is asked
   * whether it is a number of labels.
   */
  mayCountLabels?: true;
  turu?: 'S' | 'L';
  serilot_key?: unknown;
}
