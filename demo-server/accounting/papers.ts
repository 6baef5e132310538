/** What the accountant prints: a voucher, an account's movements, the trial balance, a cost centre's. */
import type { CallContext, Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { amount, day, record, total, wanted } from '../reports/reports.ts';
import { accountMovements, centreMovements, kinds, listAccounts } from './vouchers.ts';

const sides: [string, number, 'right'][] = [
  ['Borç', 14, 'right'],
  ['Alacak', 14, 'right'],
];
const totals = (rows: Row[], names = ['borc', 'alacak']): [string, string][] => [
  ['Toplam Borç', amount(total(rows, names[0]!))],
  ['Toplam Alacak', amount(total(rows, names[1]!))],
];

const voucher: Report = {
  title: 'Muhasebe Fişi',
  parameterFields: () => [record('Muhasebe Fişi', 'muh1200', 'fisno')],
  createContent(param, ctx) {
    const slip = wanted(ctx, keyOf(param._key), 'Lütfen muhasebe fişi seçiniz!');
    return {
      title: `${kinds[slip.turu]} ${slip.fisno}`,
      details: [
        ['Tarih', day(slip.tarih)],
        ['Yevmiye No', String(slip.yevmiyeno)],
        ['Açıklama', String(slip.aciklama ?? '')],
      ],
      columns: [['Hesap', 10], ['Adı', 28], ['Açıklama', 24], ...sides],
      rows: slip.m_kalemler.map((line: Row) => {
        const account = ctx.db.find(line._key_muh_hesapkarti);
        const texts = [account?.hesapkodu, account?.aciklama, line.aciklama];
        return [...texts.map(text => String(text ?? '')), amount(line.yerelborc), amount(line.yerelalacak)];
      }),
      totals: totals(slip.m_kalemler, ['yerelborc', 'yerelalacak']),
    };
  },
};

const statement = (
  title: string,
  field: Row,
  none: string,
  [code, name]: [string, string],
  movements: (args: Row, ctx: CallContext) => Row[],
): Report => ({
  title,
  parameterFields: () => [field],
  createContent(param, ctx) {
    const of = wanted(ctx, keyOf(param._key), none);
    const rows = movements({ params: { _key: of._key, __tumdonemler: true } }, ctx).reverse();
    return {
      title,
      details: [[name, `${of[code]} ${of.aciklama}`]],
      columns: [['Tarih', 10], ['Fiş No', 12], ['Açıklama', 26], ...sides, ['Bakiye', 14, 'right']],
      rows: rows.map(row => [
        day(row.tarih),
        String(row.fisno),
        String(row.aciklama),
        ...['borc', 'alacak', 'kbakiye_yerel'].map(column => amount(row[column])),
      ]),
      totals: totals(rows),
    };
  },
});

const trialBalance: Report = {
  title: 'Mizan Raporu',
  parameterFields: () => [record('Muhasebe Hesabı', 'muh1000', 'hesapkodu')],
  createContent(param, ctx) {
    const of = ctx.db.find(keyOf(param._key));
    const rows = listAccounts({}, ctx).filter(row => !of || row.hesapkodu.startsWith(of.hesapkodu));
    const leaves = rows.filter(row => row.anahesap !== 'E');
    return {
      title: 'Mizan Raporu',
      details: [['Hesap', of ? `${of.hesapkodu} ${of.aciklama}` : 'Tümü']],
      columns: [['Hesap', 10], ['Adı', 34], ...sides, ['Bakiye', 14, 'right']],
      rows: rows.map(row => [
        row.hesapkodu,
        row.aciklama,
        ...['borc', 'alacak', 'bakiye'].map(column => amount(row[column])),
      ]),
      totals: totals(leaves),
    };
  },
};

export const papers: Record<string, Report> = {
  muh1201a: voucher,
  muh1010a: statement(
    'Muavin Defteri',
    record('Muhasebe Hesabı', 'muh1000', 'hesapkodu'),
    'Lütfen Hesap Kart Kodunu Seçiniz!',
    ['hesapkodu', 'Hesap'],
    accountMovements,
  ),
  muh1030a: trialBalance,
  muh1110a: statement(
    'Masraf Merkezi Ekstresi',
    record('Masraf Merkezi', 'muh1100', 'kodu'),
    'Lütfen Masraf Merkezi Kodunu Giriniz!',
    ['kodu', 'Masraf Merkezi'],
    centreMovements,
  ),
};
