/** Changes of a document's header, with the questions they raise. */
import type { CallContext, Reply, Row } from '../core.ts';
import { refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { parameter } from '../system/parameters.ts';
import { applyPlan, planHasPrices } from './documentLines.ts';
import { isPurchase } from './kinds.ts';
import { change, findSession, type Session, showDocument, total, warehouseOf } from './openDocuments.ts';

const said = (answer: unknown) => answer === true || answer === 'true' || answer === 1;

/** Columns that a header change may carry down to the lines. */
const spread = new Set(['_key_scf_odeme_plani', '_key_scf_satiselemani']);

/** A question that must be answered before the change is stored. */
function questionFor(session: Session, name: string, value: unknown, ctx: CallContext): Row | undefined {
  const { doc, kind } = session;
  // 0n means that there is nothing to ask. A new branch names no warehouse yet, so 1n merely makes
  // the comparison below run. If the branch is the one that the current warehouse already belongs
  // to, the lines can stay and the result is 0n.
  const to =
    name === kind.warehouse
      ? keyOf(value)
      : name === kind.branch && ctx.db.find(warehouseOf(session))?._key_sis_sube !== keyOf(value)
        ? 1n
        : 0n;
  if (to && doc.m_kalemler.some((line: Row) => line[kind.warehouse] !== to))
    return { kalemdepo: 'Kalemlerin depoları da değişecek. Devam edilsin mi?' };
  return undefined;
}

/** What the user should know or decide once the change is stored. */
function afterwards(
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
  // Withholding is offered for orders and for purchase invoices that weren't stored before. A
  // default rate of 0 raises no question, and neither does a call that already carries an answer,
  // whether yes or no.
  const usual = Number(parameter(ctx.db, 'scf.sif.stopaj.oran'));
  const withheld = kind.type === 'SIP' || (kind.type === 'FAT' && isPurchase(kind, turu));
  if (name === 'stopajyuzde' && !stored && !('stopaj_uygula' in params) && usual && withheld)
    return [{ stopaj_uygula: `Ön tanımlı stopaj oranı %${usual}. Uygulansın mı?` }];
  return [];
}

export function changeHeader(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { doc } = session;
  const params: Row = args.params && typeof args.params === 'object' ? args.params : {};
  const own = (name: string) => name !== '_key' && !name.startsWith('m_');
  // A list silently loses _key and the m_ tables, since a rebuilt document has its own. A single
  // change to one of them is refused below instead.
  const pairs: Row[] = args.veriler?.length
    ? args.veriler.filter((pair: Row) => own(pair.veri_key))
    : [{ veri_key: args.veri_key, deger: args.deger }];
  // All names are checked before the first value is stored, so a refusal leaves the document
  // unchanged.
  for (const { veri_key } of pairs)
    if (!(veri_key in doc) || !own(veri_key)) {
      ctx.reportUnknown(`field ${session.kind.table}.${veri_key}`);
      throw refusal(`Bilinmeyen alan: ${veri_key}`);
    }

  // A whole list of values is a document that is being rebuilt: nothing to ask, and the account must come first.
  if (args.veriler?.length) {
    // Sorting is stable: the account moves to the front and the others keep their order. Sent
    // values such as a payment plan are therefore stored after those that the account brings.
    const first = (pair: Row) => (pair.veri_key === '_key_scf_carikart' ? 0 : 1);
    for (const { veri_key, deger } of pairs.toSorted((a, b) => first(a) - first(b)))
      change(session, veri_key, deger, ctx);
    total(session);
    return { result: showDocument(session, ctx) };
  }

  const [{ veri_key: name, deger }] = pairs as [Row];
  const question = questionFor(session, name, deger, ctx);
  if (question) {
    const answer = params[Object.keys(question)[0]!];
    // Without an answer nothing is stored. The app repeats the call with the question's key in
    // params; "no" ends with the old document and no warning.
    if (answer === undefined) return { result: showDocument(session, ctx), s_warnings: [question] };
    if (!said(answer)) return { result: showDocument(session, ctx) };
  }
  // A yes to the withholding question comes with a second call, in which the default rate replaces
  // the value that was sent.
  change(
    session,
    name,
    name === 'stopajyuzde' && said(params.stopaj_uygula) ? parameter(ctx.db, 'scf.sif.stopaj.oran') : deger,
    ctx,
  );

  if (spread.has(name)) {
    const scope = params.update_kalemler;
    // Runs after the change, because the lines copy the new value from the header. "tsifm_all"
    // overwrites each line, "tsifm_empty" fills those without a value, and anything else leaves
    // them alone.
    for (const line of doc.m_kalemler)
      if (scope === 'tsifm_all' || (scope === 'tsifm_empty' && !line[name])) line[name] = doc[name];
    const prices =
      said(params.indirim_odeme_plani) || (scope === 'tsifm_all' && said(params.mobilindirimPrm));
    if (name === '_key_scf_odeme_plani' && prices) applyPlan(session, ctx);
  }
  total(session);
  const notes = afterwards(session, name, params, ctx);
  return { result: showDocument(session, ctx), ...(notes.length && { s_warnings: notes }) };
}
