import { Big, toBigOrZero } from '@/core/numbers';

/** Payment types: cash, card, meal card. */
const PAID_AT_ONCE = ['N', 'K', 'G'];

/**
 * Returns whether an invoice with this payment plan is paid later: on account, or in thirty days. Undefined if the plan
 * doesn't say how it is paid.
 */
export const isPaidLater = ({
  ilksatirodemetipi: first,
}: {
  ilksatirodemetipi?: string;
}): boolean | undefined => (first ? !PAID_AT_ONCE.includes(first) : undefined);

interface Instalment {
  odemetipi?: string;
  yuzde?: unknown;
  gun?: unknown;
}

/**
 * Returns the share of the amount that is paid later by the plan's instalments: 0.6 for 40 % in cash today and 60 % in
 * a month. Cards and meal cards count as paid at once, cash only if it is due on the same day.
 */
export const shareDueLater = (instalments: readonly Instalment[]): Big =>
  instalments
    .filter(
      row =>
        !PAID_AT_ONCE.includes(row.odemetipi ?? '') || (row.odemetipi === 'N' && toBigOrZero(row.gun).gt(0)),
    )
    .reduce<Big>((sum, { yuzde }) => sum.plus(toBigOrZero(yuzde)), new Big(0))
    .div(100);
