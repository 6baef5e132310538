import { goodsDirection, movesStock } from '@/core/documentKinds';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { SerialRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import type { DocumentContext } from '@/documents/documentContext';
import { hasRef, listFilter } from '@/documents/documentSetup';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { detailName, lineName, productOrServiceOf } from '@/framework/session/lineInfo';
import { serialOrLotQuery, trackedLineOf } from './codeCollection';

/** Returns the line's serial numbers; [] for goods with lots, and for those that have left by a dispatch note. */
const leavingSerials = (line: AnyDocumentLine): string[] =>
  productOrServiceOf(line).takip === 'S' && !hasRef(line._key_scf_irsaliye_kalemi)
    ? (line.m_seriler ?? []).map(detailName)
    : [];

/**
 * Returns a warning for the question before a save for each line with serials that "Seri Listesi" wouldn't offer for
 * it: they were sold before, or are in another warehouse. Asks the server, and warns if there is no answer within 3
 * seconds. Nothing if goods come in, or if the user may not see the serials. Serials that a stored document had already
 * don't count: they have left with it. The user can save all the same.
 */
export async function absentSerialWarnings(context: DocumentContext): Promise<RuleAnswer> {
  const { setup, session, app } = context;
  if (!movesStock(setup.type) || goodsDirection(setup.type, setup.turu) !== 'out') return undefined;
  const gone = new Set((session.documentAtOpen?.m_kalemler ?? []).flatMap(leavingSerials));
  const added = session.lines
    .map(line => ({ line, serials: leavingSerials(line).filter(no => !gone.has(no)) }))
    .filter(({ serials }) => serials.length);
  const warnings = added.map(async ({ line, serials }) => {
    const { filters, params } = serialOrLotQuery('Seri', trackedLineOf(context, line));
    const query = listArguments({
      filters: [...filters, listFilter('numarasi', 'IN', serials.join())],
      ...(params && { params }),
      limit: serials.length,
    });
    const read = await app.callServer<SerialRow[]>('scf_seri_listele', query, { silent: true, ms: 3000 });
    if (read.state === 'refused') return undefined;
    const present = rowsOf(read)?.map(({ numarasi }) => numarasi);
    const r = [lineName(line), serials.filter(no => !present?.includes(no)).join(', ')];
    if (!present) return warning(translate._('%s: %s depoda mı, okunamadı, kontrol edin', { r }));
    return r[1] && warning(translate._('%s: %s bu depoda görünmüyor', { r }));
  });
  return Promise.all(warnings);
}
