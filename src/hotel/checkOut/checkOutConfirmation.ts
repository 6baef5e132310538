import { data } from '@/core/data';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { type Big, formatInMainCurrency, formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import {
  type ConfirmationRule,
  large,
  type RuleAnswer,
  warning,
} from '@/framework/question/confirmationRules';
import { stayLabel } from '@/hotel/reservations/reservationStates';
import {
  balancesIn,
  type CheckOutMovement,
  COLLECTION,
  changeToGive,
  type OpenCheckOut,
  openBalance,
  PAYMENTS,
  totalOpen,
} from './balances';
import { checkOutWarnings } from './checkOutWarnings';
import { movementsToBook } from './movementsToBook';
import { currencyNames, findChoiceText, isCash, payerName } from './paymentForm';

/**
 * Returns the name of the cash box that a movement's money goes into. "" if it isn't cash, if only the agency's balance
 * is closed, or if the name isn't known.
 */
function cashBoxName(
  form: OpenCheckOut,
  { fisturu, _key_scf_kasa, _key_scf_odeme_plani }: CheckOutMovement,
): string {
  if (fisturu !== COLLECTION || !isCash(form, _key_scf_odeme_plani)) return '';
  const known = [
    form.record.box,
    form.values._key_scf_kasa,
    ...form.lines(PAYMENTS).map(paid => paid._key_scf_kasa),
  ];
  return known.find(box => box?.adi && sameKey(keyOf(box), _key_scf_kasa))?.adi ?? '';
}

/**
 * Returns the amount of a movement, with its worth in the main currency if that is another one: "100,00 USD (4.120,00
 * TL)".
 */
function formatMovementAmount(
  form: OpenCheckOut,
  { _key_sis_doviz, tutar, yereltutar }: CheckOutMovement,
): string {
  const name = findChoiceText(currencyNames(form), _key_sis_doviz);
  const worth = formatInMainCurrency(yereltutar);
  return !name || name === data.anadovizadi ? worth : `${formatNumber(tutar, 2)} ${name} (${worth})`;
}

/**
 * Returns the lines that tell the user what the check-out will book, such as "120,00 TL" with "Ödeme · Merkez Kasa":
 * amount, what for, and the cash box if it is cash. Movements of 0 are left out.
 */
export const describeMovements = (form: OpenCheckOut): RuleAnswer[] =>
  movementsToBook(form)
    .filter(move => !toBigOrZero(move.yereltutar).eq(0))
    .map(move => {
      const isAgencys = move.fisturu === COLLECTION && move.odemeturu === 'A';
      const name = [move.aciklama || 'Ödeme', isAgencys && `(${payerName(form, 'A')})`].filter(Boolean);
      return large(
        formatMovementAmount(form, move),
        [name.join(' '), cashBoxName(form, move)].filter(Boolean).join(' · '),
      );
    });

const AGENCY_MISSING =
  'Misafirin acentesi yok, acente bakiyesi tahsil edilmeden kapanacak. Misafir ödeyecekse önce folyo işleminde ödeme türünü "Ekstra" yapın.';

/** Returns whether something was charged to an agency although the guest has none. Nobody collects that at the desk. */
const owesWithoutAgency = (form: OpenCheckOut): boolean =>
  form.record.agency !== undefined &&
  !hasKey(keyOf(form.record.agency)) &&
  openBalance('A', form.lines(PAYMENTS), balancesIn(form)).gt(0);

/** Returns name and amount: "Kalan bakiye: 120,00 TL". False if the amount is 0 or below. */
const describePositiveAmount = (name: string, sum: Big) =>
  sum.gt(0) && `${translate._(name)}: ${formatInMainCurrency(sum.toFixed())}`;

export const labelOfStay = ({ rezno, misafir, odano }: OpenCheckOut['record']): string =>
  stayLabel({ rezno: rezno!, misafiradisoyadi: misafir!, odano: odano! });

/** What the user reads before the check-out: whose stay it is, all that is booked, and what is unusual. */
export const confirmationRules: readonly ConfirmationRule<OpenCheckOut>[] = [
  ({ record }) => large(labelOfStay(record)),
  describeMovements,
  form => large(changeToGive(form).gt(0) && formatInMainCurrency(changeToGive(form).toFixed()), 'Para üstü'),
  form => warning(describePositiveAmount('Kalan bakiye', totalOpen(form))),
  // A guest who has paid in advance and leaves early gets the rest back.
  form => warning(describePositiveAmount('Misafirin alacağı', toBigOrZero(balancesIn(form).extra).times(-1))),
  // The guest's own money may have been booked on the agency's account. Then he would pay twice.
  form =>
    warning(
      describePositiveAmount(
        'Acentenin alacağı',
        toBigOrZero(balancesIn(form).extra).minus(toBigOrZero(balancesIn(form).total)),
      ),
    ),
  form => owesWithoutAgency(form) && warning(AGENCY_MISSING),
  ...checkOutWarnings,
];
