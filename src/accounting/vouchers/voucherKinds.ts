import type { Form } from '@/framework/form/types';

/** What a voucher's `turu` says. Their names: `voucherNames`. */
export const RECEIPT = '2';
export const PAYMENT = '3';
export const CLOSING = '5';
export const OPENING = '6';
export const RATE_DIFFERENCE = '7';

/** The other kinds may have one side only. */
const BALANCED_KINDS = ['1', RECEIPT, PAYMENT, RATE_DIFFERENCE];

/** Right to add one. Rate differences are computed at the desk. */
export const addRights: Record<string, string> = {
  1: 'muh.muh1200.02.00',
  2: 'muh.muh1200.02.01',
  3: 'muh.muh1200.02.02',
  4: 'muh.muh1200.02.04',
  5: 'muh.muh1200.02.05',
  6: 'muh.muh1200.02.05',
  8: 'muh.muh1200.02.08',
};

export const voucherKind = (form: Form): string =>
  String(form.screenParams.fisTurNoSend ?? form.record.turu ?? '');
export const mustBalance = (form: Form): boolean => BALANCED_KINDS.includes(voucherKind(form));
