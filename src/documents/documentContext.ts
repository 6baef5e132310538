import type { Observable } from '@/core/observable';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import type { EditContext } from '@/framework/session/editContext';
import type { EditingSession, LineId } from '@/framework/session/editingSession';
import type { DocumentSetup } from './documentSetup';
import type { DeliveryCheck } from './scan/deliveryCheck';
import type { CellQuantities } from './scan/variantGrid';

/** The editing session of a document. */
export type DocumentSession = EditingSession<AnyDocumentHeader, AnyDocumentLine>;

/**
 * Quantities of a scanned product's variants, such as sizes and colours, that the user is entering. They aren't in the
 * document yet. Stored in drafts.
 */
export interface PendingVariants {
  /** The line that the scan has added, until the variants take its place. */
  line: LineId;
  /** The scanned code. */
  code: string;
  cells: CellQuantities;
}

/**
 * What every function that reads or changes an open document is given. Changes go to the server's editing session; only
 * a save stores them.
 */
export interface DocumentContext extends EditContext {
  session: DocumentSession;
  setup: DocumentSetup;
  /** Kind of document in words: "Fatura - Toptan Satış". */
  title: string;
  /** Undefined unless a page for variants is open. */
  pendingVariants: Observable<PendingVariants | undefined>;
  /** Whether scans of ordered goods check a delivery or add to the document. Undefined until the user has decided. */
  deliveryCheck: Observable<DeliveryCheck | undefined>;
  /** How the user wants an invoice to be paid, from an earlier try to save it. Undefined if nothing was entered. */
  enteredPayments: Observable<unknown>;
}
