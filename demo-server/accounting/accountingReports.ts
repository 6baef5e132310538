/** Accounting's reports: a voucher, the statements of a ledger account and a cost centre, the trial balance. */
import type { CallContext, Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { formatAmount, formatDay, recordField, requireRecord, sumField } from '../reports/reportParts.ts';
import { listAccountMovements, listAccounts, listCostCentreMovements, voucherKinds } from './vouchers.ts';

const debitAndCreditColumns: [string, number, 'right'][] = [
  ['Borç', 14, 'right'],
  ['Alacak', 14, 'right'],
];
/** Returns the totals of debit and credit; `fields` names the fields that have them. */
const debitAndCreditTotals = (rows: Row[], fields = ['borc', 'alacak']): [string, string][] => [
  ['Toplam Borç', formatAmount(sumField(rows, fields[0]!))],
  ['Toplam Alacak', formatAmount(sumField(rows, fields[1]!))],
];

const voucherReport: Report = {
  title: 'Muhasebe Fişi',
  parameterFields: () => [recordField('Muhasebe Fişi', 'muh1200', 'fisno')],
  createContent(param, ctx) {
    const slip = requireRecord(ctx, keyOf(param._key), 'Lütfen muhasebe fişi seçiniz!');
    return {
      title: `${voucherKinds[slip.turu]} ${slip.fisno}`,
      details: [
        ['Tarih', formatDay(slip.tarih)],
        ['Yevmiye No', String(slip.yevmiyeno)],
        ['Açıklama', String(slip.aciklama ?? '')],
      ],
      columns: [['Hesap', 10], ['Adı', 28], ['Açıklama', 24], ...debitAndCreditColumns],
      rows: slip.m_kalemler.map((line: Row) => {
        const account = ctx.db.find(line._key_muh_hesapkarti);
        const texts = [account?.hesapkodu, account?.aciklama, line.aciklama];
        return [
          ...texts.map(text => String(text ?? '')),
          formatAmount(line.yerelborc),
          formatAmount(line.yerelalacak),
        ];
      }),
      totals: debitAndCreditTotals(slip.m_kalemler, ['yerelborc', 'yerelalacak']),
    };
  },
};

/**
 * Creates the report about the movements of one record, with a running balance. `code` and `name`: the field with the
 * record's code, and its title.
 */
const createStatement = (
  title: string,
  chosenField: Row,
  refusalText: string,
  [code, name]: [string, string],
  movements: (args: Row, ctx: CallContext) => Row[],
): Report => ({
  title,
  parameterFields: () => [chosenField],
  createContent(param, ctx) {
    const of = requireRecord(ctx, keyOf(param._key), refusalText);
    const rows = movements({ params: { _key: of._key, __tumdonemler: true } }, ctx).reverse();
    return {
      title,
      details: [[name, `${of[code]} ${of.aciklama}`]],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 12],
        ['Açıklama', 26],
        ...debitAndCreditColumns,
        ['Bakiye', 14, 'right'],
      ],
      rows: rows.map(row => [
        formatDay(row.tarih),
        String(row.fisno),
        String(row.aciklama),
        ...['borc', 'alacak', 'kbakiye_yerel'].map(column => formatAmount(row[column])),
      ]),
      totals: debitAndCreditTotals(rows),
    };
  },
});

const trialBalanceReport: Report = {
  title: 'Mizan Raporu',
  parameterFields: () => [recordField('Muhasebe Hesabı', 'muh1000', 'hesapkodu')],
  createContent(param, ctx) {
    const of = ctx.db.find(keyOf(param._key));
    const rows = listAccounts({}, ctx).filter(row => !of || row.hesapkodu.startsWith(of.hesapkodu));
    const leaves = rows.filter(row => row.anahesap !== 'E');
    return {
      title: 'Mizan Raporu',
      details: [['Hesap', of ? `${of.hesapkodu} ${of.aciklama}` : 'Tümü']],
      columns: [['Hesap', 10], ['Adı', 34], ...debitAndCreditColumns, ['Bakiye', 14, 'right']],
      rows: rows.map(row => [
        row.hesapkodu,
        row.aciklama,
        ...['borc', 'alacak', 'bakiye'].map(column => formatAmount(row[column])),
      ]),
      totals: debitAndCreditTotals(leaves),
    };
  },
};

export const accountingReports: Record<string, Report> = {
  muh1201a: voucherReport,
  muh1010a: createStatement(
    'Muavin Defteri',
    recordField('Muhasebe Hesabı', 'muh1000', 'hesapkodu'),
    'Lütfen Hesap Kart Kodunu Seçiniz!',
    ['hesapkodu', 'Hesap'],
    listAccountMovements,
  ),
  muh1030a: trialBalanceReport,
  muh1110a: createStatement(
    'Masraf Merkezi Ekstresi',
    recordField('Masraf Merkezi', 'muh1100', 'kodu'),
    'Lütfen Masraf Merkezi Kodunu Giriniz!',
    ['kodu', 'Masraf Merkezi'],
    listCostCentreMovements,
  ),
};
