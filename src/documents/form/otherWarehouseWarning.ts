import { data, withDistinctNames } from '@/core/data';
import { findRowByKey, hasKey, keyOf, sameKey } from '@/core/keys';
import type { AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { isProductLine } from '@/documents/scan/deliveryCheck';
import type { FormModel } from '@/framework/form/formModel';
import { branchOrWarehouseName, choicesOf, valueName } from '@/framework/form/template';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import type { LineId } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { branchField, hasRef, keyTextOf, sameRef, warehouseField } from '../documentSetup';

/**
 * Returns whether a line has products of an order or offer that leave with this document. What came from a dispatch
 * note has left already.
 */
const isOrdered = (line: AnyDocumentLine): boolean =>
  isProductLine(line) &&
  !hasRef(line._key_scf_irsaliye_kalemi) &&
  (hasRef(line._key_scf_siparis_kalemi) || hasRef(line._key_scf_teklif_kalemi));

/**
 * Returns a warning for the question before a save if ordered products would leave another warehouse than the user's
 * own, as an order brings its warehouse along. A button enters his own, if he can choose it. Undefined if he has chosen
 * the warehouse himself or has none, and for other types than invoices and dispatch notes.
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
  // Without a warehouse of his own, the user's documents begin with any.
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
    // Set it even if the header has it already, so that the lines follow.
    form.setAsUser(name, keyOf(own), {});
    return form.waitForRules();
  };
  return warning(
    translate._('Depo: %s, sizinki %s', { r: [theirs.join(', '), his!] }),
    isFree ? { text: 'Kendi Depom', apply } : undefined,
  );
}
