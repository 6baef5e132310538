import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { toBig } from '@/core/numbers';
import { rowsOf } from '@/core/webservice';
import type { Row } from '@/framework/session/editingSession';
import { confirm } from '@/framework/session/road';
import type { Road } from '../documentRoad';
import { refText } from '../entry';

const isForeign = (line: Row) => !toBig(line.dovizkuru)?.eq(1);

/** After a new date: the header's own rate comes with the date, the lines' rates only when the user wants them. */
export async function askForRates(road: Road): Promise<void> {
  const { session } = road;
  const currencies = new Set(session.lines.filter(isForeign).map(line => refText(line._key_sis_doviz)));
  if (!currencies.size) return;
  if (await confirm(road.io, 'Döviz Kuru Değişikliği!', 'Döviz kurları yeni tarihe göre güncellensin mi?'))
    await updateLineRates(road, currencies);
}

async function ratesOf({ of, io, session }: Road): Promise<Map<string, string>> {
  const args = { _key_sis_doviz: '', tarih: session.document?.tarih };
  const outcome = await io.call(methods.dovizKuru, args);
  const column = `kur${(Number(of.par('sis.doviz.genel')) || 0) + 1}`;
  const rows: Row[] = rowsOf(outcome) ?? [];
  return new Map(
    rows.filter(row => Number(row[column]) > 0).map(row => [keyText(row._key), String(row[column])]),
  );
}

/** Rates of the document's date for every foreign line in one of these currencies. */
async function updateLineRates(road: Road, currencies: Set<string>): Promise<void> {
  const { of, session } = road;
  const rates = await ratesOf(road);
  const decimals = Number(of.par('sis.ondalik.doviz')) || 0;
  const { ids } = session.state;
  for (const id of ids) {
    const line = session.lineOf(id);
    const currency = refText(line?._key_sis_doviz);
    const rate = rates.get(currency);
    if (line && rate && isForeign(line) && currencies.has(currency))
      await session.changeLine(id, 'dovizkuru', toBig(rate)!.toFixed(decimals));
  }
}

/**
 * After a transfer of older documents. The header takes the new rate only when it is in the transferred currency:
 * a document in lira must never get the dollar's rate.
 */
export async function askForTransferredRates(road: Road): Promise<void> {
  const { session, io } = road;
  const doc = session.document;
  const date = String(doc?.tarih ?? '').slice(0, 10);
  const older = session.lines.filter(line => {
    const ordered = String(line._key_scf_siparis_kalemi?.siptarih ?? '').slice(0, 10);
    return ordered && ordered < date && isForeign(line);
  });
  if (!older.length) return;
  if (!(await confirm(io, 'Döviz Kuru Değişikliği!', 'Döviz kurları yeni tarihe göre güncellensin mi?')))
    return;
  const currencies = new Set(older.map(line => refText(line._key_sis_doviz)));
  const own = refText(doc?._key_sis_doviz);
  if (currencies.has(own)) {
    const rate = (await ratesOf(road)).get(own);
    if (rate) await session.change('dovizkuru', rate);
    currencies.delete(own);
  }
  if (currencies.size) await updateLineRates(road, currencies);
}
