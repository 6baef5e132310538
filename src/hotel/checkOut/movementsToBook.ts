import { data } from '@/core/data';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { FormValues } from '@/framework/form/types';
import {
  balancesIn,
  type CheckOutMovement,
  type CheckOutPayment,
  changeToGive,
  closesBalances,
  createMovements,
  type OpenCheckOut,
  PAYERS,
  PAYMENTS,
  paymentsOf,
} from './balances';
import { currencyNames, isCash, userCashBoxKey } from './paymentForm';

/**
 * Returns copies of the payments as they are booked, less the change: 100 in notes for 80 owed is booked as 80. For
 * guest and agency each, the change is subtracted from the last payment in cash and in the main currency that is larger
 * than it. If there is none, such as for foreign notes, the whole payment is booked.
 */
function paymentsWithoutChange(form: OpenCheckOut): FormValues<CheckOutPayment>[] {
  const payments = [...form.lines(PAYMENTS)];
  for (const payer of PAYERS) {
    const change = changeToGive(form, [payer]);
    const notes = paymentsOf(payer, payments).findLast(
      ({ _key_sis_doviz, _key_scf_odeme_plani, tutar }) =>
        sameKey(keyOf(_key_sis_doviz), data.anadovizkey) &&
        isCash(form, _key_scf_odeme_plani) &&
        toBigOrZero(tutar).gt(change),
    );
    if (!notes || change.eq(0)) continue;
    const kept = toBigOrZero(notes.tutar).minus(change).toFixed(2);
    payments[payments.indexOf(notes)] = { ...notes, tutar: kept, yereltutar: kept };
  }
  return payments;
}

/** Returns all that the check-out will book: the payments without change, and what closes the rest of the balances. */
export function movementsToBook(form: OpenCheckOut): CheckOutMovement[] {
  const payments = paymentsWithoutChange(form);
  const [agencyCurrency = ''] =
    currencyNames(form).find(([, name]) => name === balancesIn(form).agency.name) ?? [];
  // The user's own cash box comes first, then that of the last payment, then the chosen one.
  const boxes = [userCashBoxKey(), payments.at(-1)?._key_scf_kasa, form.values._key_scf_kasa].map(keyOf);
  return createMovements(payments, balancesIn(form), {
    agencyCurrency,
    closesGuestBalance: closesBalances(form),
    _key_scf_kasa: boxes.find(hasKey) ?? 0,
  });
}
