import { type Db, decimal, type Row } from '../core.ts';
import { rateOf } from '../system/company.ts';

/**
 * Returns a booking of a cash box or bank as the customer's or supplier's account has it: debit and credit change
 * sides, and the amount is in the account's own currency if the slip names one (`borc_cari`, `alacak_cari`).
 */
export function accountBookingOf(row: Row, db: Db): Row {
  const own = db.find(row._key_sis_doviz_cari);
  const side = (name: string) => {
    const theirs = own ? Number(row[`${name}_cari`] || 0) : 0;
    const rate =
      own?._key === row._key_sis_doviz ? Number(row.dovizkuru) : Number(rateOf(db, own?._key, row.tarih));
    return theirs
      ? { doviz: decimal(theirs), local: decimal((theirs * rate).toFixed(2)) }
      : { doviz: row[`doviz${name}`], local: row[name] };
  };
  const [borc, alacak] = [side('alacak'), side('borc')];
  return {
    ...row,
    _key_sis_doviz: own?._key ?? row._key_sis_doviz,
    borc: borc.local,
    alacak: alacak.local,
    dovizborc: borc.doviz,
    dovizalacak: alacak.doviz,
  };
}
