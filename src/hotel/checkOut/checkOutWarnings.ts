import { keyOf } from '@/core/keys';
import { formatInMainCurrency } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type ConfirmationRule, type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { warnIfOtherCurrency } from '@/framework/records/cashBox';
import { describeDeposit } from '@/hotel/folio/depositSlips';
import { balancesIn, closesBalances, type OpenCheckOut, openBalance, PAYMENTS } from './balances';
import { isCash } from './paymentForm';

/** Returns a warning if the guest still owes something: closing the balance books the money as if he had paid it. */
export function warnAboutUnpaidBalance(form: OpenCheckOut): RuleAnswer {
  const open = openBalance('E', form.lines(PAYMENTS), balancesIn(form));
  const text = 'Misafir %s ödemedi: kasaya girmiş sayılacak';
  return open.gt(0) && warning(translate._(text, { r: [formatInMainCurrency(open.toFixed())] }));
}

/**
 * Warnings in the question before a check-out: a closed balance that nobody has paid, deposits that weren't given back,
 * and cash in another currency than its cash box.
 */
export const checkOutWarnings: readonly ConfirmationRule<OpenCheckOut>[] = [
  form => closesBalances(form) && warnAboutUnpaidBalance(form),
  ({ record: { deposits } }) =>
    deposits
      ? deposits.map(row => warning(`${translate._('Bekleyen depozito')}: ${describeDeposit(row)}`))
      : warning('Bekleyen depozito olup olmadığı okunamadı'),
  form =>
    form
      .lines(PAYMENTS)
      .filter(paid => isCash(form, paid._key_scf_odeme_plani))
      .map(paid => warnIfOtherCurrency(keyOf(paid._key_sis_doviz), paid.kasadovizi, paid._key_scf_kasa?.adi)),
];
