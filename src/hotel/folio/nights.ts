import { addDays, type Day, dateOf } from '@/core/days';

export const departure = (from: Day | undefined, nights: unknown): Day | undefined =>
  from && dateOf(from) && Number(nights) >= 0 ? addDays(from, Math.trunc(Number(nights))) : undefined;
