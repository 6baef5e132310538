import { data, withDistinctNames } from '@/core/data';
import { findRowByKey, hasKey, keyOf, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { isProductLine } from '@/documents/scan/deliveryCheck';
import type { FormModel } from '@/framework/form/formModel';
import { branchOrWarehouseName, choicesOf, valueName } from '@/framework/form/template';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { branchField, hasRef, keyTextOf, sameRef, warehouseField } from '../documentSetup';

/** Ordered goods that this document moves: what came by a dispatch note has moved already. */
const isOrdered = (line: Row): boolean =>
  isProductLine(line) &&
  !hasRef(line._key_scf_irsaliye_kalemi) &&
  (hasRef(line._key_scf_siparis_kalemi) || hasRef(line._key_scf_teklif_kalemi));

/**
 * An order brings the warehouse along that the office has given it. The driver's goods are in his van, and would leave the cold
 * store. Where he has chosen one himself, that one is his.
 */
export function otherWarehouseWarning({
  setup,
  session,
  form,
}: DocumentContext & { form: FormModel }): RuleAnswer {
  const { document: doc, documentAtOpen, findLineAtOpen, editLogWithUnanswered } = session;
  const name = warehouseField(setup);
  if (!['FAT', 'IRS'].includes(setup.type) || hasRef(doc?._key_sis_depo_dest)) return undefined;
  const chosen = (id?: LineId) =>
    editLogWithUnanswered.steps.findLast(
      ({ line, fields }) => line === id && [name, branchField(setup)].includes(fields.veri_key),
    )?.fields;
  const head = chosen();
  // Who has none of his own begins just anywhere.
  const begun = hasKey(data.ontanimli__key_sis_depo) ? documentAtOpen?.[name] : undefined;
  const own = head ? (head.veri_key === name ? head.deger : doc?.[name]) : begun;
  const others = new Map(
    [...session.linesById()]
      .filter(([id, line]) => isOrdered(line) && !findLineAtOpen(id) && !chosen(id))
      .flatMap(([, { [name]: its }]) => (hasRef(its) && !sameRef(its, own) ? [[keyTextOf(its), its]] : [])),
  );
  if (!hasRef(own) || !others.size) return undefined;

  const named = [own, ...others.values()].map(
    one =>
      [
        keyOf(one),
        findRowByKey(data.depolar, keyOf(one))?.depoadi ?? branchOrWarehouseName(one) ?? '-',
      ] as const,
  );
  const [his, ...theirs] = withDistinctNames(named).map(([, text]) => text);
  const field = form.shownFields.find(({ fieldname }) => valueName(fieldname) === name);
  const isFree = field && !field.readonly && choicesOf(field).some(([key]) => sameKey(key, keyOf(own)));
  const apply = () => {
    // Also where the document itself is still there, and only its goods aren't.
    form.setAsUser(name, keyOf(own), {});
    return form.waitForRules();
  };
  return warning(
    translate._('Depo: %s, sizinki %s', { r: [theirs.join(', '), his!] }),
    isFree ? { text: 'Kendi Depom', apply } : undefined,
  );
}
