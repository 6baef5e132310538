import { data, type PeriodRecord } from './data';
import { type Day, showDay, today } from './days';
import { isSet } from './flags';

export type Books = Pick<PeriodRecord, 'baslangictarihi' | 'bitistarihi'>;

const first = ({ baslangictarihi }: Books): Day => baslangictarihi;
const last = ({ bitistarihi }: Books): Day => bitistarihi;

/** The books that are open, or others of the company. */
export const booksOf = (period: unknown = data.donem_kodu): Books =>
  (period !== data.donem_kodu && data.donemler.find(({ donemkodu }) => donemkodu === Number(period))) || {
    baslangictarihi: data.donem_baslangic_tarihi,
    bitistarihi: data.donem_bitis_tarihi,
  };

/** The first day of the books that are open. */
export const firstDay = (): Day => first(booksOf());

/**
 * The day that is booked on: today, kept within the books. In spring accountants still work in last year's. To be asked for
 * when it is needed: what is open can stay so overnight.
 */
export function bookingDay(period?: unknown, now = today()): Day {
  const books = booksOf(period);
  if (last(books) && last(books) < now) return last(books);
  if (now < first(books)) return first(books);
  return now;
}

/** The books that hold today, the company's default before others. */
export function presentBooks(all: readonly PeriodRecord[], now = today()): PeriodRecord | undefined {
  const present = all.filter(one => first(one) <= now && now <= last(one));
  return present.find(({ ontanimli }) => isSet(ontanimli)) ?? present[0];
}

export const isInBooks = (day: Day, period?: unknown): boolean => {
  const books = booksOf(period);
  return !last(books) || (day >= first(books) && day <= last(books));
};

/** They have ended since they were chosen. Who chose them after their end, as accountants do, wants just these. */
export const haveEndedSince = (chosen: Day, books = booksOf(), now = today()): boolean =>
  last(books) < now && chosen <= last(books);

/** Where something was begun that isn't stored yet, and if it is new, on which day. */
export interface Begun {
  period?: number;
  begun?: Day;
}

/** Whether it goes on in these books: they are its own, or its own have ended since it was begun, and these came after. */
export function goesOnIn(period: number, { period: own = period, begun }: Begun): boolean {
  if (own === period) return true;
  const before = booksOf(own);
  return !!begun && last(before) < first(booksOf(period)) && haveEndedSince(begun, before);
}

/** "2026", or its days where that isn't one whole year. */
export function nameOfBooks(books: Books): string {
  const year = first(books).slice(0, 4);
  const isWhole = first(books) === `${year}-01-01` && last(books) === `${year}-12-31`;
  return isWhole ? year : `${showDay(first(books))} - ${showDay(last(books))}`;
}
