import { defineForm } from '@/framework/form/defineForm';
import type { FormDefinition } from '@/framework/form/types';
import { copyRegistrationNumberRule } from '@/framework/records/employee';

/**
 * Returns the definition of the form for one of the tables that payroll is set up with, such as the kinds of
 * deductions. `api`: how the server's methods for it begin. A copy begins without a code. `more` replaces any of what
 * these forms have in common.
 */
const defineDefinitionForm = (code: string, title: string, api: string, more: Partial<FormDefinition> = {}) =>
  defineForm({
    code,
    title,
    template: [code.toLowerCase(), 'SHS'],
    api,
    emptiedInCopy: ['kodu'],
    rules: [copyRegistrationNumberRule],
    ...more,
  });

export const LeavingReasonForm = defineDefinitionForm(
  'Per3401',
  'İşten Ayrılma Nedenleri Listesi',
  'per_istenayrilmanedenleri',
);
export const ExtraEarningForm = defineDefinitionForm('Per3501', 'Ek Kazanç Tanımı', 'per_ekkazanc_kartlari');
export const DeductionForm = defineDefinitionForm('Per3511', 'Kesinti Tanımı', 'per_kesinti_kalemi');
/** Social aid is described by the same fields as extra earnings. */
export const SocialBenefitForm = defineDefinitionForm(
  'Per3521',
  'Sosyal Yardım Tanımı',
  'per_sosyalyardim_kalemi',
  {
    template: ['per3501', 'SHS'],
  },
);
export const MissingDaysReasonForm = defineDefinitionForm(
  'Per3601',
  'Eksik Gün Tanımı',
  'per_eksikgun_nedenleri',
  {
    template: ['per3601', 'per'],
    rules: [],
  },
);
export const LeaveKindForm = defineDefinitionForm('Per4001', 'İzin Tanımı', 'per_izinkarti', { rules: [] });
export const LeaveGroupForm = defineDefinitionForm('Per4011', 'İzin Grupları', 'per_izingrubu');
export const WorkingDaysForm = defineDefinitionForm('Per4101', 'Mesai Günleri', 'per_mesaigunleri');
