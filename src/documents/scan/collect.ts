import { navigation } from '@/core/navigation';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { OpenDocument } from '../page/openDocument';
import type { BulkRow } from './bulk';
import type { BatchKind } from './scan';

/** Lets the user collect codes and sends them at once. A batch that didn't get through comes back to be sent again. */
export async function collect(
  document: OpenDocument,
  title: string,
  parameters: Row,
  line?: LineId,
): Promise<void> {
  let rows: BulkRow[] | undefined;
  for (;;) {
    const answer = await navigation.open<{ kind: BatchKind; rows: BulkRow[] }>('Scf2201TopluKalemEkle', {
      title,
      parameters,
      rows,
    });
    if (!answer?.rows.length) return;
    if ((await document.enter(answer.kind, answer.rows, line)) === true) return;
    rows = answer.rows;
  }
}
