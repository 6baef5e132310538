import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { describeKindAndDate } from '@/framework/form/formConfirmation';
import type { FormModel } from '@/framework/form/formModel';
import {
  type ConfirmationRule,
  large,
  type RuleAnswer,
  warning,
} from '@/framework/question/confirmationRules';
import type { EditContext } from '@/framework/session/editContext';
import { reducedLineWarnings } from '@/framework/session/lotQuantities';
import { missingSerialWarnings } from '@/framework/session/missingSerials';
import { totalText } from '../row';
import { hasAddedMaterial } from './serviceSession';
import { isMoved, LEAVES, partsLeave } from './warehouse';

/** A service form that is about to be saved: all that a rule of its question can read. */
export interface ServiceToConfirm extends EditContext {
  title: string;
  /** The values as the form shows them. The material is only in the session, as `session.lines`. */
  form: FormModel;
  /** It is stored already, and is being changed. */
  isStored: boolean;
  /** Its fiscal period, if that isn't the present one. */
  period?: number;
  /** Name of the customer, with the branch where he has several. */
  customer: string;
  /** What it comes to without VAT. Undefined if that couldn't be read. */
  total?: string;
  /** Descriptions of scanned codes that still wait for a connection, so that the total lacks them. */
  codesNotInTotal: readonly string[];
}

/** Names the scanned goods that the total lacks. */
const missingInTotal = ({ total, codesNotInTotal }: ServiceToConfirm): RuleAnswer =>
  total !== undefined &&
  codesNotInTotal.length > 0 &&
  warning(`${translate._('Toplamda yok')}: ${codesNotInTotal.join(', ')}`);

/** Names the warehouse that the parts leave if it isn't the user's own, or wasn't that of parts which others have put in. */
function warehouse({ session, form, isStored }: ServiceToConfirm): RuleAnswer {
  const parts = session.lines.filter(({ kalemturu }) => kalemturu === 'MLZM');
  const { name, own } = partsLeave(form.values);
  const isForeign = own && parts.length > 0 && (!isStored || hasAddedMaterial(session));
  const wasThere = isStored && parts.some(({ _key }) => hasKey(_key));
  const moved = wasThere && isMoved(session.documentAtOpen!, form.values);
  return (
    (isForeign || moved) && [
      warning(`${translate._(LEAVES)}: ${name}`),
      moved && warning('Formda önceden olan malzeme de bu depodan çıkar.'),
    ]
  );
}

/** What the question before a service form's save says, in this order. */
export const serviceRules: readonly ConfirmationRule<ServiceToConfirm>[] = [
  ({ isStored, title, form, period }) =>
    !isStored && describeKindAndDate(title, form.values.giristarihi, period),
  ({ customer }) => large(customer),
  ({ total }) => large(totalText(total), 'Toplam (KDV hariç)'),
  missingInTotal,
  warehouse,
  ({ session }) => missingSerialWarnings(session.lines),
  ({ session }) => reducedLineWarnings(session),
];
