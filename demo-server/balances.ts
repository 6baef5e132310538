/** Balances and movements. They are computed from the stored documents and never stored themselves. */
import { type CallContext, type Db, decimal, type Row } from './core.ts';
import { keyOf } from './json.ts';

/**
 * Returns the bookings that a table's documents make, without cancelled ones. `source` is a table, or a table and its
 * lines ("bcs_banka_fisi.m_kalemler"): then each line is a booking, and takes the columns that it lacks from its
 * document.
 */
export function bookingsFrom(db: Db, source: string): Row[] {
  const [table, lines] = source.split('.');
  return db
    .table(table!)
    .filter(document => document.iptal !== 'X')
    .flatMap(document =>
      (lines ? (document[lines] ?? []) : [document]).map((line: Row) => ({
        ...document,
        ...line,
        aciklama: line.aciklama || document.aciklama || '',
        [`_key_${table}`]: document._key,
        borc: line.yerelborc ?? line.borc ?? decimal(0),
        alacak: line.yerelalacak ?? line.alacak ?? decimal(0),
      })),
    );
}

/**
 * Returns a filter for rows of the fiscal period that a call names. It accepts all rows if the call asks for all
 * periods, or if there is no such period.
 */
export function periodFilter({ params, donem_kodu }: Row, db: Db): (row: Row) => boolean {
  const period = params?.__tumdonemler
    ? undefined
    : db.table('sis_donem').find(row => row.donemkodu === Number(donem_kodu));
  return row => !period || (row.tarih >= period.baslangictarihi && row.tarih <= period.bitistarihi);
}

/** Returns what a booking adds to a balance: positive if the account owes more. */
export const debitMinusCredit = (row: Row) => Number(row.borc) - Number(row.alacak);
/**
 * Returns the two columns in which lists show a balance: its amount, always positive, and "(B)" for debit, "(A)" for
 * credit or "" for none.
 */
export const balanceColumns = (balance: number) => ({
  bakiye: decimal(Math.abs(balance).toFixed(2)),
  ba: balance > 0.004 ? '(B)' : balance < -0.004 ? '(A)' : '',
});

/** Returns the records of a table, each with its balance and the sums of its bookings in a ledger. */
export function recordsWithBalances(table: string, ledger: string, ctx: CallContext): Row[] {
  const byRecord = Map.groupBy(ctx.ledger(ledger), row => row[`_key_${table}`]);
  return ctx.db.table(table).map(record => {
    const rows = byRecord.get(record._key) ?? [];
    const sum = (name: string) =>
      decimal(rows.reduce((total, row) => total + Number(row[name]), 0).toFixed(2));
    return {
      ...record,
      toplamborc: sum('borc'),
      toplamalacak: sum('alacak'),
      ...balanceColumns(rows.reduce((total, row) => total + debitMinusCredit(row), 0)),
    };
  });
}

/**
 * Returns the bookings of the call's fiscal period, the last one first, each with the balance after it. Earlier periods
 * count in the balance. `ownerOf`: bookings with different results are added up separately.
 */
export function withRunningBalance(
  rows: Row[],
  args: Row,
  db: Db,
  ownerOf: (row: Row) => unknown = () => undefined,
  columnsOf: (balance: number) => Row = balanceColumns,
): Row[] {
  const sums = new Map<unknown, number>();
  return rows
    .sort((a, b) => `${a.tarih} ${a.saat ?? ''}`.localeCompare(`${b.tarih} ${b.saat ?? ''}`))
    .map((row): Row => {
      const balance = (sums.get(ownerOf(row)) ?? 0) + debitMinusCredit(row);
      sums.set(ownerOf(row), balance);
      return { ...row, ...columnsOf(balance) };
    })
    .filter(periodFilter(args, db))
    .reverse();
}

/**
 * Returns the bookings of the record that `args.params._key` names, or of all records, as `withRunningBalance` does.
 */
export function movementsOf(table: string, ledger: string, args: Row, ctx: CallContext): Row[] {
  const wanted = keyOf(args.params?._key);
  const recordOf = (row: Row) => row[`_key_${table}`];
  const rows = ctx.ledger(ledger).filter(row => !wanted || recordOf(row) === wanted);
  return withRunningBalance(rows, args, ctx.db, recordOf);
}
