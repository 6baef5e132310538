/** Balances and movements follow from the stored documents; nothing here is stored itself. */
import { type CallContext, type Db, decimal, type Row } from './core.ts';
import { keyOf } from './json.ts';

/** "bcs_banka_fisi.m_kalemler": every line is a booking and takes what it lacks from its document. */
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

/** Tells whether a row lies in the period that a call is made in; some ask for all periods. */
export function periodFilter({ params, donem_kodu }: Row, db: Db): (row: Row) => boolean {
  const period = params?.__tumdonemler
    ? undefined
    : db.table('sis_donem').find(row => row.donemkodu === Number(donem_kodu));
  return row => !period || (row.tarih >= period.baslangictarihi && row.tarih <= period.bitistarihi);
}

export const debitMinusCredit = (row: Row) => Number(row.borc) - Number(row.alacak);
/** The two columns in which lists show a balance. */
export const balanceColumns = (balance: number) => ({
  bakiye: decimal(Math.abs(balance).toFixed(2)),
  ba: balance > 0.004 ? '(B)' : balance < -0.004 ? '(A)' : '',
});

/** The records of a table, each with what its bookings add up to. */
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

/** Bookings as lists show them: the last one first, each with the balance after it. `whose` tells balances apart. */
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

/** The bookings of one record, or of all. */
export function movementsOf(table: string, ledger: string, args: Row, ctx: CallContext): Row[] {
  const wanted = keyOf(args.params?._key);
  const recordOf = (row: Row) => row[`_key_${table}`];
  const rows = ctx.ledger(ledger).filter(row => !wanted || recordOf(row) === wanted);
  return withRunningBalance(rows, args, ctx.db, recordOf);
}
