import type { Form } from '@/framework/form/types';

/** A voucher's kind (`turu`). `voucherNames` has the names of all kinds. */
export const RECEIPT = '2';
export const PAYMENT = '3';
export const CLOSING = '5';
export const OPENING = '6';
export const RATE_DIFFERENCE = '7';

const BALANCED_KINDS = ['1', RECEIPT, PAYMENT, RATE_DIFFERENCE];

/** Rights to add a voucher, by kind. Nobody can add exchange differences in the app. */
export const addRights: Record<string, string> = {
  1: 'muh.muh1200.02.00',
  2: 'muh.muh1200.02.01',
  3: 'muh.muh1200.02.02',
  4: 'muh.muh1200.02.04',
  5: 'muh.muh1200.02.05',
  6: 'muh.muh1200.02.05',
  8: 'muh.muh1200.02.08',
};

/**
 * Returns the voucher's kind, such as `RECEIPT`: for a new one what the user has chosen in the list. "" if it isn't
 * known.
 */
export const voucherKind = (form: Form): string =>
  String(form.screenParams.fisTurNoSend ?? form.record.turu ?? '');
/** Returns whether the voucher can only be saved if debit and credit are equal. */
export const mustBalance = (form: Form): boolean => BALANCED_KINDS.includes(voucherKind(form));
