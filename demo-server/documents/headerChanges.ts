/** Changes of a document's header, with the questions that they raise. */
import type { CallContext, Reply, Row } from '../core.ts';
import { refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { parameterValue } from '../system/parameters.ts';
import { applyPlanPrices, planHasPrices } from './documentLines.ts';
import { isPurchase } from './kinds.ts';
import {
  documentForReply,
  findSession,
  type Session,
  setHeaderField,
  updateTotals,
  warehouseOf,
} from './openDocuments.ts';

const isYes = (answer: unknown) => answer === true || answer === 'true' || answer === 1;

/** Fields whose change the lines can follow. */
const fieldsCopiedToLines = new Set(['_key_scf_odeme_plani', '_key_scf_satiselemani']);

/** Returns the question that the user must answer before the change is stored. Undefined if there is none. */
function questionBeforeChange(
  session: Session,
  name: string,
  value: unknown,
  ctx: CallContext,
): Row | undefined {
  const { doc, kind } = session;
  const newWarehouse =
    name === kind.warehouseField
      ? keyOf(value)
      : name === kind.branchField && ctx.db.find(warehouseOf(session))?._key_sis_sube !== keyOf(value)
        ? 1n
        : 0n;
  if (newWarehouse && doc.m_kalemler.some((line: Row) => line[kind.warehouseField] !== newWarehouse))
    return { kalemdepo: 'Kalemlerin depoları da değişecek. Devam edilsin mi?' };
  return undefined;
}

/** Returns what the user has to know or decide after the change was stored; [] if nothing. */
function questionsAfterChange(
  { doc, kind, stored, turu }: Session,
  name: string,
  params: Row,
  ctx: CallContext,
): Row[] {
  const account = ctx.db.find(doc._key_scf_carikart);
  if (name === '_key_scf_carikart' && account) {
    const notes: Row[] = account.uyarinotu ? [{ 'info.carinot': account.uyarinotu }] : [];
    const plan = doc._key_scf_odeme_plani;
    if (doc.m_kalemler.length && planHasPrices(ctx.db, plan)) notes.push({ indirim_odeme_plani: plan });
    return notes;
  }
  const defaultRate = Number(parameterValue(ctx.db, 'scf.sif.stopaj.oran'));
  const canWithhold = kind.type === 'SIP' || (kind.type === 'FAT' && isPurchase(kind, turu));
  if (name === 'stopajyuzde' && !stored && !('stopaj_uygula' in params) && defaultRate && canWithhold)
    return [{ stopaj_uygula: `Ön tanımlı stopaj oranı %${defaultRate}. Uygulansın mı?` }];
  return [];
}

/**
 * Answers `tsifm_degistir`: changes a header field, or many fields of a document that the app rebuilds. A change with
 * an unanswered question isn't stored: the reply has the question in `s_warnings`.
 */
export function changeHeader(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { doc } = session;
  const params: Row = args.params && typeof args.params === 'object' ? args.params : {};
  const isHeaderField = (name: string) => name !== '_key' && !name.startsWith('m_');
  const pairs: Row[] = args.veriler?.length
    ? args.veriler.filter((pair: Row) => isHeaderField(pair.veri_key))
    : [{ veri_key: args.veri_key, deger: args.deger }];
  for (const { veri_key } of pairs)
    if (!(veri_key in doc) || !isHeaderField(veri_key)) {
      ctx.reportUnknown(`field ${session.kind.table}.${veri_key}`);
      throw refusal(`Bilinmeyen alan: ${veri_key}`);
    }

  // Many values come only when the app rebuilds a document. Nothing is asked then, and the account must come first, as it changes others.
  if (args.veriler?.length) {
    const rank = (pair: Row) => (pair.veri_key === '_key_scf_carikart' ? 0 : 1);
    for (const { veri_key, deger } of pairs.toSorted((a, b) => rank(a) - rank(b)))
      setHeaderField(session, veri_key, deger, ctx);
    updateTotals(session);
    return { result: documentForReply(session, ctx) };
  }

  const [{ veri_key: name, deger }] = pairs as [Row];
  const question = questionBeforeChange(session, name, deger, ctx);
  if (question) {
    const answer = params[Object.keys(question)[0]!];
    if (answer === undefined) return { result: documentForReply(session, ctx), s_warnings: [question] };
    if (!isYes(answer)) return { result: documentForReply(session, ctx) };
  }
  setHeaderField(
    session,
    name,
    name === 'stopajyuzde' && isYes(params.stopaj_uygula)
      ? parameterValue(ctx.db, 'scf.sif.stopaj.oran')
      : deger,
    ctx,
  );

  if (fieldsCopiedToLines.has(name)) {
    const scope = params.update_kalemler;
    for (const line of doc.m_kalemler)
      if (scope === 'tsifm_all' || (scope === 'tsifm_empty' && !line[name])) line[name] = doc[name];
    const takesPlanPrices =
      isYes(params.indirim_odeme_plani) || (scope === 'tsifm_all' && isYes(params.mobilindirimPrm));
    if (name === '_key_scf_odeme_plani' && takesPlanPrices) applyPlanPrices(session, ctx);
  }
  updateTotals(session);
  const notes = questionsAfterChange(session, name, params, ctx);
  return { result: documentForReply(session, ctx), ...(notes.length && { s_warnings: notes }) };
}
