import type { Observable } from '@/core/observable';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import type { EditContext } from '@/framework/session/editContext';
import type { EditingSession, LineId } from '@/framework/session/editingSession';
import type { DocumentSetup } from './documentSetup';
import type { DeliveryCheck } from './scan/deliveryCheck';
import type { CellQuantities } from './scan/variantGrid';

/** The editing session of a document. */
export type DocumentSession = EditingSession<AnyDocumentHeader, AnyDocumentLine>;

/** Sizes and colours that are being counted for a stock that was scanned. */
export interface PendingVariants {
  line: LineId;
  code: string;
  cells: CellQuantities;
}

export interface DocumentContext extends EditContext {
  session: DocumentSession;
  setup: DocumentSetup;
  title: string;
  pendingVariants: Observable<PendingVariants | undefined>;
  /** What scans of ordered goods do; nothing until somebody has said it. */
  deliveryCheck: Observable<DeliveryCheck | undefined>;
  /** What was entered for its payment. */
  enteredPayments: Observable<unknown>;
}
