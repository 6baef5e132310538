import { Big, toBigOrZero } from '@/core/numbers';

/** In cash, by card, by meal card. */
const PAID_AT_ONCE = ['N', 'K', 'G'];

/** Whether a plan's money is still to come: on account, or in thirty days. Undefined where the plan doesn't say how it is paid. */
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

/** Which part of a plan's money is still to come, by its rows. A card is charged now, whenever its bank pays. */
export const shareDueLater = (instalments: readonly Instalment[]): Big =>
  instalments
    .filter(
      row =>
        !PAID_AT_ONCE.includes(row.odemetipi ?? '') || (row.odemetipi === 'N' && toBigOrZero(row.gun).gt(0)),
    )
    .reduce<Big>((sum, { yuzde }) => sum.plus(toBigOrZero(yuzde)), new Big(0))
    .div(100);
