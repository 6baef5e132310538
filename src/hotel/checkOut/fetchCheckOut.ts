import { type Key, keyOf, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import type { PaymentPlanRow } from '@/core/records/accounts';
import type { DepositSlipRow, FolioMovement, Reservation } from '@/core/records/hotel';
import type { CurrencyRow } from '@/core/records/system';
import {
  type CallArguments,
  type CallOutcome,
  listArguments,
  resultOf,
  rowsOf,
  type ServerCall,
} from '@/core/webservice';
import { createDoneOutcome } from '@/framework/form/openedRecord';
import type { FormTarget } from '@/framework/form/types';
import { fetchUserCashBox } from '@/framework/records/cashBox';
import { type Balances, type CheckOut, parseBalances } from './balances';
import { pendingCheckOuts } from './pendingCheckOuts';

/** Returns an outcome as if the server had refused for this reason. */
const refuse = (text: string): CallOutcome => ({ state: 'refused', reply: { code: 202 }, reasons: [text] });
export const ALREADY_LEFT = 'Bu konaklama için check-out daha önce yapılmış.';
export const MAYBE_NOT_BOOKED = 'Burada girilen tutarlar kasaya işlenmemiş olabilir, kontrol edin.';
const BALANCES_UNREAD = 'Bakiyeler okunamadı. Tekrar deneyin.';

/** Fetches what the guest ("E") or the agency ("A") owes, a row for each currency. */
const fetchAccount = (send: ServerCall, _key: unknown, odemeturu: string) =>
  send('ote_rezervasyonkarti_bakiye_ozet', { params: { tableWhere: [], _key, odemeturu } });

/** Returns the first outcome that isn't "done". */
const findFailure = (answers: readonly CallOutcome[]) => answers.find(answer => answer.state !== 'done');

/**
 * Fetches what guest and agency owe. The outcome's result is { owed, accounts }: the balances, and the server's rows
 * for both ("E", "A"). If one of the three answers is missing, returns that failure, or a refusal with a reason to
 * show.
 */
async function fetchBalances(key: unknown, send: ServerCall): Promise<CallOutcome> {
  const answers = await Promise.all([
    fetchAccount(send, key, 'E'),
    send('ote_rezervasyonkarti_bakiye_ozet', {
      filters: [{ field: '_key', operator: '=', value: key }],
      params: { __acentaekstrabakiyetoplami: 'true' },
    }),
    fetchAccount(send, key, 'A'),
  ]);
  const missing = findFailure(answers);
  if (missing) return missing;
  const [extras, totals, agency] = answers.map(resultOf);
  const owed = parseBalances(extras, totals, agency);
  return owed ? createDoneOutcome({ owed, accounts: { E: extras, A: agency } }) : refuse(BALANCES_UNREAD);
}

/**
 * Fetches all charges to a room, of guest and agency, up to 500, without messages. Payments and refunds aren't among
 * them. Undefined without an answer, or if the user may not see them.
 */
export async function fetchCharges(_key: unknown, send: ServerCall): Promise<FolioMovement[] | undefined> {
  const args = { filters: '', sorts: '', params: { _key }, limit: 500, offset: 0 };
  const rows = resultOf(
    await send<FolioMovement[]>('ote_folyoislem_hareketleri_listele', args, { silent: true }),
  );
  return Array.isArray(rows) ? rows.filter(row => toBigOrZero(row.yerelborc).gt(0)) : undefined;
}

/**
 * Fetches the rows of a list that isn't needed for a check-out, up to 500 unless `query` has another `limit`, without
 * messages. If the user may not see the list, the outcome is "done" with [].
 */
async function fetchListIfAllowed(
  method: string,
  send: ServerCall,
  query?: CallArguments,
): Promise<CallOutcome> {
  const rows = await send(method, listArguments({ limit: 500, offset: 0, ...query }), { silent: true });
  return rows.state === 'refused' && !rows.isLoginLost ? createDoneOutcome([]) : rows;
}

/**
 * Fetches the deposits that a guest has paid and not got back yet, up to 25, without messages. [] also if the user may
 * not see deposits: then he doesn't give them back either.
 */
async function fetchDeposits(key: unknown, send: ServerCall): Promise<DepositSlipRow[] | undefined> {
  const filters = [
    { field: '_key_ote_rezervasyonkarti', operator: '=', value: key },
    { field: 'durum', operator: '=', value: 'B' },
  ];
  const rows: DepositSlipRow[] | undefined = rowsOf(
    await fetchListIfAllowed('ote_depozito_fisi_listele', send, { filters, limit: 25 }),
  );
  return rows?.filter(({ _key_ote_rezervasyonkarti: stay = key }) => sameKey(keyOf(stay), key));
}

/**
 * Fetches the stay with all that it owes, as a `CheckOut`. "refused", with a reason that the form shows, if the guest
 * has left already. Without an answer it fails, too, and the form offers another try; only charges, deposits and the
 * user's cash box may be missing.
 */
export async function fetchCheckOut(
  { key }: Pick<FormTarget, 'key'>,
  send: ServerCall,
): Promise<CallOutcome> {
  const [charges, deposits, box, ...answers] = await Promise.all([
    fetchCharges(key, send),
    fetchDeposits(key, send),
    fetchUserCashBox(send, { silent: true }),
    send('ote_rezervasyonkarti_getir', { key }),
    fetchListIfAllowed('scf_odeme_plani_listele', send),
    fetchListIfAllowed(methods.dovizListele, send),
    fetchBalances(key, send),
  ]);
  const missing = findFailure(answers);
  if (missing) return missing;
  const [stay, plans, currencies, balances] = answers.map(resultOf) as [
    Reservation | undefined,
    PaymentPlanRow[],
    CurrencyRow[],
    { owed: Balances; accounts: CheckOut['accounts'] },
  ];
  if (!stay) return refuse(BALANCES_UNREAD);
  if (stay.durum === 'A')
    return refuse((await pendingCheckOuts.get(key)) ? `${ALREADY_LEFT} ${MAYBE_NOT_BOOKED}` : ALREADY_LEFT);
  const checkOut: Partial<CheckOut> = {
    _key: key as Key,
    rezno: stay.rezno,
    odano: stay._key_ote_oda?.odano ?? '',
    misafir: (stay.m_misafirler ?? []).map(one => `${one.adi} ${one.soyadi}`).join(', '),
    coutnotu: stay.coutnotu,
    agency: stay._key_ote_acenta,
    shown: balances.owed,
    accounts: balances.accounts,
    box,
    charges,
    deposits,
    plans,
    currencies,
  };
  return createDoneOutcome(checkOut);
}
