import { data, type PeriodRecord } from './data';
import { type Day, formatDay, today } from './days';
import { isYes } from './flags';

/** First and last day of a fiscal period. */
export type FiscalPeriod = Pick<PeriodRecord, 'baslangictarihi' | 'bitistarihi'>;

const firstDayOf = ({ baslangictarihi }: FiscalPeriod): Day => baslangictarihi;
const lastDayOf = ({ bitistarihi }: FiscalPeriod): Day => bitistarihi;

/**
 * Returns the first and last day of a fiscal period of the open company, by its code. Without a code, or with an
 * unknown one, those of the open period.
 */
export const fiscalPeriodOf = (periodCode: unknown = data.donem_kodu): FiscalPeriod =>
  (periodCode !== data.donem_kodu &&
    data.donemler.find(({ donemkodu }) => donemkodu === Number(periodCode))) || {
    baslangictarihi: data.donem_baslangic_tarihi,
    bitistarihi: data.donem_bitis_tarihi,
  };

/** Returns the first day of the open fiscal period. */
export const firstDayOfPeriod = (): Day => firstDayOf(fiscalPeriodOf());

/**
 * Returns the day to book on: today, or the nearest day of the fiscal period if today is outside it; of the open period
 * without a code. Call it when the day is needed and don't keep the result: a form can stay open overnight.
 */
export function bookingDay(periodCode?: unknown, now = today()): Day {
  const fiscalPeriod = fiscalPeriodOf(periodCode);
  if (lastDayOf(fiscalPeriod) && lastDayOf(fiscalPeriod) < now) return lastDayOf(fiscalPeriod);
  if (now < firstDayOf(fiscalPeriod)) return firstDayOf(fiscalPeriod);
  return now;
}

/** Finds the fiscal period that contains today; if several do, the company's default one. Undefined if none does. */
export function findCurrentPeriod(periods: readonly PeriodRecord[], now = today()): PeriodRecord | undefined {
  const current = periods.filter(one => firstDayOf(one) <= now && now <= lastDayOf(one));
  return current.find(({ ontanimli }) => isYes(ontanimli)) ?? current[0];
}

/** Returns whether a day lies in the fiscal period; the open one without a code. True if the period has no end. */
export const isInFiscalPeriod = (day: Day, periodCode?: unknown): boolean => {
  const fiscalPeriod = fiscalPeriodOf(periodCode);
  return !lastDayOf(fiscalPeriod) || (day >= firstDayOf(fiscalPeriod) && day <= lastDayOf(fiscalPeriod));
};

/**
 * Returns whether the fiscal period is over, but wasn't yet on the day `chosen`. False for somebody who chose it after
 * its end, as accountants do.
 */
export const hasPeriodEndedSince = (chosen: Day, fiscalPeriod = fiscalPeriodOf(), now = today()): boolean =>
  lastDayOf(fiscalPeriod) < now && chosen <= lastDayOf(fiscalPeriod);

/** The fiscal period in which unsaved work was begun; for a new record also the day. */
export interface StartOfWork {
  period?: number;
  begun?: Day;
}

/**
 * Returns whether unsaved work may be continued in the fiscal period `periodCode`: it was begun there, or it is a new
 * record whose period has ended since, and this is a later one. False for changes to a record of another period. True
 * if nobody knows where the work was begun.
 */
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

/** Returns "2026" for a period that is a calendar year, else its first and last day. */
export function formatFiscalPeriod(fiscalPeriod: FiscalPeriod): string {
  const year = firstDayOf(fiscalPeriod).slice(0, 4);
  const isWhole = firstDayOf(fiscalPeriod) === `${year}-01-01` && lastDayOf(fiscalPeriod) === `${year}-12-31`;
  return isWhole ? year : `${formatDay(firstDayOf(fiscalPeriod))} - ${formatDay(lastDayOf(fiscalPeriod))}`;
}
