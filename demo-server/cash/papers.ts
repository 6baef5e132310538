/** What is printed at the cash desk: receipts, the box's statement, instalments. */
import type { Paper, Report } from '../core.ts';
import { keyOf } from '../json.ts';
import { listing, sheet } from '../reports/listed.ts';
import { amount, byDay, dates, day, period, record, total, wanted, within } from '../reports/reports.ts';

const cashSlip: Report = {
  title: 'Kasa Fişi',
  fields: () => [record('Kasa Fişi', 'scf3100', 'fisno')],
  make(param, ctx) {
    const slip = wanted(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    const [account, box, currency] = ['scf_carikart', 'scf_kasa', 'sis_doviz'].map(name =>
      ctx.db.find(slip[`_key_${name}`]),
    );
    const paid = amount(Number(slip.borc) ? slip.borc : slip.alacak);
    return {
      title: `${slip.turu === 'TAH' ? 'Tahsilat Makbuzu' : 'Kasa Fişi'} ${slip.fisno}`,
      facts: [
        ['Tarih', `${day(slip.tarih)} ${String(slip.saat ?? '').slice(0, 5)}`],
        ['Cari', account ? `${account.carikartkodu} ${account.unvan}` : ''],
        ['Kasa', String(box?.adi ?? '')],
        ['Açıklama', String(slip.aciklama ?? '')],
      ].filter(([, value]) => value) as Paper['facts'],
      columns: [
        ['Açıklama', 40],
        ['Tutar', 16, 'right'],
      ],
      rows: [[slip.turu === 'TAH' ? 'Nakit olarak tahsil edildi' : 'Kasa işlemi', paid]],
      totals: [['Toplam', `${paid} ${currency?.adi ?? ''}`]],
    };
  },
};

const boxStatement: Report = {
  title: 'Kasa Hesap Ekstresi',
  fields: ctx => [record('Kasa', 'scf3000', 'kasakartkodu'), ...dates(ctx)],
  make(param, ctx) {
    const box = wanted(ctx, keyOf(param._key), 'Lütfen kasa seçiniz!');
    const rows = ctx
      .ledger('kasa')
      .filter(row => keyOf(row._key_scf_kasakart) === box._key)
      .filter(within(param))
      .sort(byDay);
    return {
      title: 'Kasa Hesap Ekstresi',
      facts: [['Kasa', `${box.kasakartkodu} ${box.adi}`], period(param)],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 14],
        ['Türü', 24],
        ['Giren', 14, 'right'],
        ['Çıkan', 14, 'right'],
      ],
      rows: rows.map(row => [
        day(row.tarih),
        String(row.fisno ?? ''),
        String(row.turuack ?? ''),
        amount(row.borc),
        amount(row.alacak),
      ]),
      totals: [
        ['Toplam Giren', amount(total(rows, 'borc'))],
        ['Toplam Çıkan', amount(total(rows, 'alacak'))],
        ['Kalan', amount(total(rows, 'borc').minus(total(rows, 'alacak')))],
      ],
    };
  },
};

const instalments = (title: string) =>
  listing(title, 'scf4300', 'numarasi vade turu durum tutar', {
    of: ['scf1100', 'carikartkodu', '_key_scf_carikart'],
  });

export const papers: Record<string, Report> = {
  scf3101a: cashSlip,
  scf3010a: boxStatement,
  scf3010b: boxStatement,
  scf4300a: instalments('Cari Hesap Taksitleri'),
  scf4301a: instalments('Taksit Fişi'),
  scf4311a: sheet('Toplu Taksit Fişi', 'scf4310', 'fisno', 'tarih sube turu tutar yereltutar'),
};
