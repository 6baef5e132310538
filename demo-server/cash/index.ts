/** Cash boxes, payment plans, and all that cashSlips.ts has. */
import { movementsOf, recordsWithBalances } from '../balances.ts';
import { companyOf } from '../companies.ts';
import { type Area, type CallContext, type Db, decimal, type Row } from '../core.ts';
import { cashReports } from './cashReports.ts';
import { cashSlips } from './cashSlips.ts';

/** Stores three cash boxes, the payment plans, a meal card and a payment device. */
function seedCashBoxesAndPaymentPlans(db: Db) {
  const [main, coast] = db.table('sis_sube');
  const { fixedKeys, paymentPlansForSales } = companyOf(db);
  for (const [kasakartkodu, adi, sube, currency] of [
    ['K01', 'Merkez Kasa', main, db.lira],
    ['K02', 'Sahil Kasa', coast, db.lira],
    ['K03', 'Dolar Kasası', main, db.dollar],
  ] as const)
    db.add('scf_kasakart', {
      _key: fixedKeys[kasakartkodu] ?? 0n,
      kasakartkodu,
      kodu: kasakartkodu,
      adi,
      aciklama: adi,
      _key_sis_sube: sube!._key,
      _key_sis_doviz: currency,
      durum: 'A',
    });
  const mealCard = db.add('scf_yemekceki_tanimi', { kodu: 'MN', aciklama: 'Multinet', durum: 'A' });
  // The salesman's phone is a payment device.
  db.add('pos_tanimi', { kodu: 'P01', aciklama: 'El terminali', posturu: 2008, durum: 'A' });
  for (const [kodu, aciklama, odemetipi, vadegun] of [
    ['03', 'NAKIT', 'N', 0],
    ['01', 'KREDİ KARTI', 'K', 30],
    ['02', 'MULTİNET', 'G', 45],
    ['04', 'AÇIK HESAP', 'A', 60],
    ['05', '30 GÜN TOPTAN', 'A', 30],
  ] as const)
    db.add('scf_odeme_plani', {
      _key: fixedKeys[kodu] ?? 0n,
      kodu,
      aciklama,
      vadegun,
      _key_sis_doviz: db.lira,
      ilksatirodemetipi: odemetipi,
      // Wholesale customers buy at the second price.
      fiyatno: kodu === '05' ? 2 : 1,
      // Offered where a sale is paid.
      elt: paymentPlansForSales.test(aciklama) ? 't' : 'f',
      elt_txt: paymentPlansForSales.test(aciklama) ? 'Evet' : 'Hayır',
      fiyatgrupaciklamalari: '',
      // The restaurant offers cash and open accounts by itself, so it needs only the card plans.
      restorandagoster: odemetipi === 'K' || odemetipi === 'G' ? 't' : 'f',
      durum: 'A',
      m_kalemler: [
        {
          // The meal card's plan names the card.
          odemetipi,
          _key_scf_yemekceki_tanimi: odemetipi === 'G' ? mealCard._key : 0n,
          yuzde: decimal(100),
          gun: vadegun,
        },
      ],
    });
}

/** Returns all cash boxes with their balance. */
const listCashBoxes = (_: Row, ctx: CallContext): Row[] =>
  recordsWithBalances('scf_kasakart', 'kasa', ctx).map(box => ({
    ...box,
    yerelborc: box.toplamborc,
    yerelalacak: box.toplamalacak,
    firmaadi: ctx.db.table('sis_firma')[0]?.firmaadi ?? '',
  }));

/** Returns the movements of one cash box, or of all, between two days. */
function listCashBoxMovements(args: Row, ctx: CallContext): Row[] {
  const { tarihbaslangic = '', tarihbitis = '9999' } = args.params || {};
  return movementsOf('scf_kasakart', 'kasa', args, ctx)
    .filter(row => row.tarih >= tarihbaslangic && row.tarih <= tarihbitis)
    .map(row => {
      const account = ctx.db.find(row._key_scf_carikart);
      return {
        ...row,
        dovizborc: row.dovizborc ?? row.borc,
        dovizalacak: row.dovizalacak ?? row.alacak,
        kbakiye_yerel: row.bakiye,
        faturano: row.belgeno2 ?? '',
        fisaciklamasi: row.aciklama ?? '',
        kasacaribankakodu: account?.carikartkodu ?? '',
        kasacaribanka: account?.unvan ?? '',
        _key_scf_fatura: row._key_scf_fatura ?? 0n,
        bilgi: row.bilgi ?? '',
        _key_kaynak1: row._key_kaynak1 ?? 0n,
        _key_kaynak2: row._key_kaynak2 ?? 0n,
      };
    });
}

export const area: Area = {
  ...cashSlips,
  dependsOn: ['stock', 'bank'],
  lists: {
    scf3010: 'scf_kasakart_hareket',
    scf3110: 'scf_kasaislemleri_toplu',
    scf4210: 'scf_fatura_odeme',
    scf4300: 'scf_taksit',
    scf4310: 'scf_toplu_taksit',
  },
  rights: `
    scf scf3000*:05 scf3100*:02.00.00-01,02.01.00-01,02.02.00-06,02.03.00-07 scf3110:- scf3200*:-
      scf4300* scf4310*
    gen.scf scf3000:01-04
  `,
  reports: cashReports,
  seed(db) {
    seedCashBoxesAndPaymentPlans(db);
    cashSlips.seed(db);
  },
  forms: {
    ...cashSlips.forms,
    scf3001: ['scf_kasakart', { Kasa: '*kasakartkodu# adi _key_sis_sube _key_sis_doviz aciklama durum' }],
  },
  columnTitles: `
    kasakartkodu   Kasa Kart Kodu
    ${cashSlips.columnTitles}
  `,
  computedLists: {
    ...cashSlips.computedLists,
    scf_kasakart_listele: listCashBoxes,
    scf_kasakart_hareket_listele: listCashBoxMovements,
  },
  lookups: `
    scf_kasakart             Kasa                  kasakartkodu adi
  `,
};
