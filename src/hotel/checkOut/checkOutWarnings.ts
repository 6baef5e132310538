import { keyOf, sameKey } from '@/core/keys';
import { formatInMainCurrency } from '@/core/numbers';
import type { DepositSlipRow } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { listArguments, type ServerCall } from '@/core/webservice';
import { type ConfirmationRule, type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { warnIfOtherCurrency } from '@/framework/records/cashBox';
import { describeDeposit } from '@/hotel/folio/depositSlips';
import { balancesIn, closesBalances, type OpenCheckOut, openBalance, PAYMENTS } from './balances';
import { isCash } from './paymentForm';

/**
 * Fetches the deposits that a guest has paid and not got back yet, up to 25, without messages. [] also if the user may
 * not see deposits.
 */
export async function fetchDeposits(key: unknown, send: ServerCall): Promise<DepositSlipRow[] | undefined> {
  const filters = [
    { field: '_key_ote_rezervasyonkarti', operator: '=', value: key },
    { field: 'durum', operator: '=', value: 'B' },
  ];
  const query = listArguments({ filters, sorts: [], params: {}, limit: 25, offset: 0 });
  const answer = await send<DepositSlipRow[]>('ote_depozito_fisi_listele', query, { silent: true });
  // A user who may not see deposits doesn't give them back either.
  if (answer.state !== 'done') return answer.state === 'refused' ? [] : undefined;
  const rows = answer.reply.result ?? [];
  return rows.filter(({ _key_ote_rezervasyonkarti: stay = key }) => sameKey(keyOf(stay), key));
}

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
