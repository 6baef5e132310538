/*
 * Builds the forms for payroll's definition tables from one shared definition, so that an export
 * states just its code, title, server methods and what differs.
 */
import { defineForm } from '@/framework/form/defineForm';
import type { FormDefinition } from '@/framework/form/types';
import { copyRegistrationNumberRule } from '@/framework/records/employee';

/**
 * `more` is spread last, so what it gives replaces the shared value as a whole: `rules: []` drops
 * the registration number rule instead of adding nothing to it. The default template follows from
 * the code: 'Per3401' gives ['per3401', 'SHS'].
 */
const definition = (code: string, title: string, api: string, more: Partial<FormDefinition> = {}) =>
  defineForm({
    code,
    title,
    template: [code.toLowerCase(), 'SHS'],
    api,
    emptiedInCopy: ['kodu'],
    rules: [copyRegistrationNumberRule],
    ...more,
  });

export const Per3401 = definition('Per3401', 'İşten Ayrılma Nedenleri Listesi', 'per_istenayrilmanedenleri');
export const Per3501 = definition('Per3501', 'Ek Kazanç Tanımı', 'per_ekkazanc_kartlari');
export const Per3511 = definition('Per3511', 'Kesinti Tanımı', 'per_kesinti_kalemi');
/** Social aid is described by the same fields as extra earnings. */
export const Per3521 = definition('Per3521', 'Sosyal Yardım Tanımı', 'per_sosyalyardim_kalemi', {
  template: ['per3501', 'SHS'],
});
export const Per3601 = definition('Per3601', 'Eksik Gün Tanımı', 'per_eksikgun_nedenleri', {
  template: ['per3601', 'per'],
  rules: [],
});
export const Per4001 = definition('Per4001', 'İzin Tanımı', 'per_izinkarti', { rules: [] });
export const Per4011 = definition('Per4011', 'İzin Grupları', 'per_izingrubu');
export const Per4101 = definition('Per4101', 'Mesai Günleri', 'per_mesaigunleri');
