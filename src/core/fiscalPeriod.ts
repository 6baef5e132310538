import { data, type PeriodRecord } from './data';
import { type Day, formatDay, today } from './days';
import { isYes } from './flags';

export type FiscalPeriod = Pick<PeriodRecord, 'baslangictarihi' | 'bitistarihi'>;

const firstDayOf = ({ baslangictarihi }: FiscalPeriod): Day => baslangictarihi;
const lastDayOf = ({ bitistarihi }: FiscalPeriod): Day => bitistarihi;

/** The books that are open, or others of the company. */
export const fiscalPeriodOf = (periodCode: unknown = data.donem_kodu): FiscalPeriod =>
  (periodCode !== data.donem_kodu &&
    data.donemler.find(({ donemkodu }) => donemkodu === Number(periodCode))) || {
    baslangictarihi: data.donem_baslangic_tarihi,
    bitistarihi: data.donem_bitis_tarihi,
  };

/** The first day of the books that are open. */
export const firstDayOfPeriod = (): Day => firstDayOf(fiscalPeriodOf());

/**
 * The day that is booked on: today, kept within the books. In spring accountants still work in last year's. To be asked for
 * when it is needed: what is open can stay so overnight.
 */
export function bookingDay(periodCode?: unknown, now = today()): Day {
  const fiscalPeriod = fiscalPeriodOf(periodCode);
  if (lastDayOf(fiscalPeriod) && lastDayOf(fiscalPeriod) < now) return lastDayOf(fiscalPeriod);
  if (now < firstDayOf(fiscalPeriod)) return firstDayOf(fiscalPeriod);
  return now;
}

/** The books that hold today, the company's default before others. */
export function findCurrentPeriod(periods: readonly PeriodRecord[], now = today()): PeriodRecord | undefined {
  const current = periods.filter(one => firstDayOf(one) <= now && now <= lastDayOf(one));
  return current.find(({ ontanimli }) => isYes(ontanimli)) ?? current[0];
}

export const isInFiscalPeriod = (day: Day, periodCode?: unknown): boolean => {
  const fiscalPeriod = fiscalPeriodOf(periodCode);
  return !lastDayOf(fiscalPeriod) || (day >= firstDayOf(fiscalPeriod) && day <= lastDayOf(fiscalPeriod));
};

/** They have ended since they were chosen. Who chose them after their end, as accountants do, wants just these. */
export const hasPeriodEndedSince = (chosen: Day, fiscalPeriod = fiscalPeriodOf(), now = today()): boolean =>
  lastDayOf(fiscalPeriod) < now && chosen <= lastDayOf(fiscalPeriod);

/** Where something was begun that isn't stored yet, and if it is new, on which day. */
export interface StartOfWork {
  period?: number;
  begun?: Day;
}

/** Whether it goes on in these books: they are its own, or its own have ended since it was begun, and these came after. */
export function canContinueInPeriod(
  periodCode: number,
  { period: startPeriodCode = periodCode, begun }: StartOfWork,
): boolean {
  if (startPeriodCode === periodCode) return true;
  const startPeriod = fiscalPeriodOf(startPeriodCode);
  return (
    !!begun &&
    lastDayOf(startPeriod) < firstDayOf(fiscalPeriodOf(periodCode)) &&
    hasPeriodEndedSince(begun, startPeriod)
  );
}

/** "2026", or its days where that isn't one whole year. */
export function formatFiscalPeriod(fiscalPeriod: FiscalPeriod): string {
  const year = firstDayOf(fiscalPeriod).slice(0, 4);
  const isWhole = firstDayOf(fiscalPeriod) === `${year}-01-01` && lastDayOf(fiscalPeriod) === `${year}-12-31`;
  return isWhole ? year : `${formatDay(firstDayOf(fiscalPeriod))} - ${formatDay(lastDayOf(fiscalPeriod))}`;
}
