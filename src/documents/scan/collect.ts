import { Cell } from '@/core/cell';
import { navigation } from '@/core/navigation';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { OpenDocument } from '../page/openDocument';
import type { BulkRow } from './bulk';
import type { BatchKind } from './scan';

/** Codes that are being collected for a document, or for one of its lines, before all of them go out at once. */
export interface Collection {
  title: string;
  parameters: Row;
  line?: LineId;
  rows: Cell<BulkRow[]>;
}

/** Lets the user collect codes and sends them at once. A batch that didn't get through comes back to be sent again. */
export async function collect(
  document: OpenDocument,
  title: string,
  parameters: Row,
  line?: LineId,
  before: BulkRow[] = [],
): Promise<void> {
  const rows = new Cell(before);
  document.collect({ title, parameters, line, rows });
  for (;;) {
    const answer = await navigation.open<{ kind: BatchKind; rows: BulkRow[] }>('Scf2201TopluKalemEkle', {
      title,
      parameters,
      rows,
    });
    if (!answer?.rows.length) break;
    if ((await document.enter(answer.kind, answer.rows, line)) === true) break;
  }
  // All screens are closed at once when the login is lost: then the codes are offered again with their document.
  if (navigation.isOpen(document.props.componentId)) document.collect(undefined);
}
