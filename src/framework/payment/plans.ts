/** In cash, by card, by meal card. */
const AT_ONCE = ['N', 'K', 'G'];

/** Whether a plan's money is still to come: on account, or in thirty days. Undefined where the plan doesn't say how it is paid. */
export const isPaidLater = ({
  ilksatirodemetipi: first,
}: {
  ilksatirodemetipi?: string;
}): boolean | undefined => (first ? !AT_ONCE.includes(first) : undefined);
