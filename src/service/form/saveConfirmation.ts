import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import { type Big, toBigOrZero } from '@/core/numbers';
import type { ServiceFormLine, ServiceFormRow } from '@/core/records/service';
import type { Decimal } from '@/core/records/values';
import { translate } from '@/core/translate';
import { describeKindAndDate } from '@/framework/form/formConfirmation';
import type { FormModel } from '@/framework/form/formModel';
import { valueName } from '@/framework/form/template';
import type { FormValues } from '@/framework/form/types';
import {
  type ConfirmationRule,
  large,
  type RuleAnswer,
  warning,
} from '@/framework/question/confirmationRules';
import { callWithRetry, type EditContext, showRefusal } from '@/framework/session/editContext';
import type { LineId } from '@/framework/session/editingSession';
import { lineName, lineUnits, quantityWithUnit } from '@/framework/session/lineInfo';
import { reducedLineWarnings, uncheckedLotWarnings } from '@/framework/session/lotQuantities';
import { missingSerialWarnings } from '@/framework/session/missingSerials';
import type { ServiceFormValues } from '../fields';
import { describeEndedWarranty, formatTotal, UNDER_WARRANTY } from '../serviceFormRow';
import { hasWarehouseChanged, PARTS_LEAVE_FROM, partsWarehouse } from './partsWarehouse';
import { hasAddedMaterial, type ServiceSession } from './serviceSession';

/** A service form that is about to be saved, with all that the rules of the question before a save need. */
export interface ServiceFormToConfirm extends EditContext {
  session: ServiceSession;
  title: string;
  /** The values as the form shows them. The material is only in the session, as `session.lines`. */
  form: FormModel;
  /** It is stored already, and is being changed. */
  isStored: boolean;
  /** Its fiscal period, if that isn't the present one. */
  period?: number;
  /** The form that it is copied from, as it was listed. Undefined if it isn't a copy. */
  source?: Partial<ServiceFormRow>;
  /** Name of the customer, and of his address unless it is the main one. */
  customer: string;
  /** What it comes to without VAT, in the main currency. Undefined if that couldn't be read. */
  total?: Decimal;
  /** Descriptions of scanned codes that still wait for a connection, so that the total lacks them. */
  codesNotInTotal: readonly string[];
  /** Its step closes it. */
  closes: boolean;
}

/** Whether a line is a part, which leaves the stock, and no work. */
const isPart = ({ kalemturu }: ServiceFormLine): boolean => kalemturu === 'MLZM';

const codesMissingInTotal = ({ total, codesNotInTotal }: ServiceFormToConfirm): RuleAnswer =>
  total !== undefined &&
  codesNotInTotal.length > 0 &&
  warning(`${translate._('Toplamda yok')}: ${codesNotInTotal.join(', ')}`);

/** A line that a copy has from its source. */
interface CopiedLine {
  id: LineId;
  /** The line as it is now. */
  line: ServiceFormLine;
  /** How much of it is from the source: the rest was scanned since. */
  quantity: Big;
}

/**
 * Returns the lines that a copy still has from its source, [] if the form is no copy. Leaves out lines in which the
 * user has typed something, such as a price: those are his own.
 */
function copiedLines({ session, source }: ServiceFormToConfirm): CopiedLine[] {
  if (!source) return [];
  const { steps } = session.editLogWithUnanswered;
  // The serial numbers of a copied line are emptied when it is opened.
  const isTyped = (id: LineId) =>
    steps.some(({ line, detail, fields }) => line === id && (detail || String(fields.deger ?? '')));
  return [...session.linesById()].flatMap(([id, line]) => {
    const atOpen = session.findLineAtOpen(id);
    return atOpen && !isTyped(id) ? { id, line, quantity: toBigOrZero(atOpen.miktar) } : [];
  });
}

/**
 * Returns a warning that a copy still has parts of its source, which would leave the stock and be charged once more:
 * names and quantities, without what the user has scanned or edited since. Its button removes just these quantities;
 * there is no button if the lines are locked. Returns false if there are no such parts.
 */
function copiedPartsWarning(service: ServiceFormToConfirm): RuleAnswer {
  const { session, app, form } = service;
  const parts = copiedLines(service).filter(({ line }) => isPart(line));
  const names = parts.map(
    ({ line, quantity }) => `${quantityWithUnit(quantity, lineUnits(line).unitName)} ${lineName(line)}`,
  );
  const apply = async () => {
    for (const { id, quantity } of parts) {
      const remove = () => session.addQuantity(id, quantity.times(-1));
      const outcome = await callWithRetry(service, remove, session.wasCarriedOut);
      showRefusal(app, outcome);
      if (outcome.state !== 'done') return;
    }
  };
  const removal = form.linesLocked ? undefined : { text: 'Malzemeyi Çıkar', apply };
  return parts.length > 0 && warning(`${translate._('Kopyalandı')}: ${names.join(', ')}`, removal);
}

const valuesOf = ({ form }: Pick<ServiceFormToConfirm, 'form'>): FormValues<ServiceFormValues> => form.values;

/**
 * Returns a text that says from which day a copy has its prices. Nothing (undefined or false) if it has no copied
 * lines, or its source is of the same day.
 */
function copiedPricesNote(service: ServiceFormToConfirm): RuleAnswer {
  const day = service.source?.giristarihi;
  const isOld = day && day !== valuesOf(service).giristarihi && copiedLines(service).length > 0;
  return isOld && translate._('Fiyatlar %s tarihli belgeden kopyalandı', { r: [formatDay(day)] });
}

/**
 * Returns a text that says that the repair is under warranty, so that the customer pays nothing. If the warranty had
 * ended before the device came in, returns a warning with a button that removes the mark in the form, unless that field
 * is locked or hidden. Undefined if the form isn't marked as under warranty.
 */
function warrantyNote({ form }: ServiceFormToConfirm): RuleAnswer {
  if (!isYes(valuesOf({ form }).garantikapsaminda)) return undefined;
  const apply = () => {
    form.setAsUser('garantikapsaminda', 'f');
    return form.waitForRules();
  };
  const ended = describeEndedWarranty(form.values);
  if (!ended) return translate._(UNDER_WARRANTY);
  const field = form.shownFields.find(({ fieldname }) => valueName(fieldname) === 'garantikapsaminda');
  return warning(ended, field && !field.readonly ? { text: 'Garantiyi Kaldır', apply } : undefined);
}

/**
 * Returns a warning that names the warehouse that the parts leave, if it isn't the user's own and he has added parts,
 * or if stored parts now leave another one than before. False or undefined without parts, or if neither is the case.
 */
function warehouseWarning({ session, form, isStored }: ServiceFormToConfirm): RuleAnswer {
  const parts = session.lines.filter(isPart);
  const { name, userWarehouse } = partsWarehouse(form.values);
  const isNotUsers = userWarehouse && parts.length > 0 && (!isStored || hasAddedMaterial(session));
  const hasStoredParts = isStored && parts.some(({ _key }) => hasKey(_key));
  const areStoredPartsMoved = hasStoredParts && hasWarehouseChanged(session.documentAtOpen!, form.values);
  return (
    (isNotUsers || areStoredPartsMoved) && [
      warning(`${translate._(PARTS_LEAVE_FROM)}: ${name}`),
      areStoredPartsMoved && warning('Formda önceden olan malzeme de bu depodan çıkar.'),
    ]
  );
}

/** What the question before a service form's save shows, in this order. */
export const serviceConfirmationRules: readonly ConfirmationRule<ServiceFormToConfirm>[] = [
  ({ isStored, title, form, period }) =>
    !isStored && describeKindAndDate(title, valuesOf({ form }).giristarihi, period),
  ({ customer }) => large(customer),
  ({ total }) => large(formatTotal(total), 'Toplam (KDV hariç)'),
  codesMissingInTotal,
  ({ closes }) => closes && warning('Form kapanacak, sonra değiştirilemez'),
  warrantyNote,
  copiedPricesNote,
  copiedPartsWarning,
  warehouseWarning,
  ({ session }) => missingSerialWarnings(session.lines),
  ({ session }) => reducedLineWarnings(session),
  uncheckedLotWarnings,
];
