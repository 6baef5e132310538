/** Cash boxes and payment plans: what a document needs before it can be paid. */
import { movementsOf, withBalances } from '../balances.ts';
import { type Area, type Ctx, type Db, decimal, type Row, TL_KEY } from '../core.ts';

/**
 * Sets up cash boxes and payment plans, books sample slips on the boxes, and answers the list of
 * boxes and the movements of one. `seedMoney` must run before `seedSlips`, which goes through the
 * boxes it finds in the table. It also needs two branches in `sis_sube`, whose keys the boxes
 * take. Both views get their amounts from the balance functions and only add or rename fields for
 * the client.
 */
function seedMoney(db: Db) {
  const [main, coast] = db.table('sis_sube');
  // The hotel's check-out names the first box and four plans by their keys.
  for (const [_key, kasakartkodu, adi, sube, currency] of [
    [4142n, 'K01', 'Merkez Kasa', main, TL_KEY],
    [0n, 'K02', 'Sahil Kasa', coast, TL_KEY],
    [0n, 'K03', 'Dolar Kasası', main, 1835n],
  ] as const)
    db.add('scf_kasakart', {
      _key,
      kasakartkodu,
      kodu: kasakartkodu,
      adi,
      aciklama: adi,
      _key_sis_sube: sube._key,
      _key_sis_doviz: currency,
      durum: 'A',
    });
  // The single line in `m_kalemler` repeats the plan's payment type and days for 100 percent. Plan
  // 01, for example, has one line of type K due after 30 days.
  for (const [_key, kodu, aciklama, odemetipi, vadegun] of [
    [3840n, '03', 'NAKIT', 'N', 0],
    [3829n, '01', 'KREDİ KARTI', 'K', 30],
    [3835n, '02', 'MULTİNET', 'Y', 45],
    [3843n, '04', 'AÇIK HESAP', 'A', 60],
    [0n, '05', '30 GÜN TOPTAN', 'A', 30],
  ] as const)
    db.add('scf_odeme_plani', {
      _key,
      kodu,
      aciklama,
      vadegun,
      _key_sis_doviz: TL_KEY,
      ilksatirodemetipi: odemetipi,
      // Wholesale customers buy at the second price.
      fiyatno: kodu === '05' ? 2 : 1,
      elt_txt: '',
      restorandagoster: 'E',
      durum: 'A',
      m_kalemler: [{ odemetipi, yuzde: decimal(100), gun: vadegun }],
    });
}

/** Money that was there at the beginning, and what was spent on services: both touch nothing but the box. */
function seedSlips(db: Db) {
  // An amount stands on one side only: an opening (`ACBO`) in `borc`, anything else in `alacak`.
  // Branch and currency come from the box, so a slip can't differ from it.
  const slip = (box: Row, n: number, turu: string, day: number, amount: number, aciklama: string) =>
    db.add('scf_kasaislemleri', {
      fisno: `KS${String(n).padStart(6, '0')}`,
      belgeno: turu === 'ACBO' ? '' : String(4100 + n),
      turu,
      tarih: db.day(day),
      saat: '09:30:00',
      _key_scf_kasakart: box._key,
      _key_sis_sube: box._key_sis_sube,
      _key_sis_doviz: box._key_sis_doviz,
      borc: decimal(turu === 'ACBO' ? amount : 0),
      alacak: decimal(turu === 'ACBO' ? 0 : amount),
      aciklama,
      kilitli: 'f',
      _key_scf_fatura: 0n,
      _key_scf_kasaislemleri_toplu: 0n,
    });
  const costs = ['Kargo ücreti', 'Çay ve şeker', 'Şoför harcırahı', 'Kırtasiye', 'Otopark'];
  // Runs on across the boxes to keep slip numbers unique. A box takes six, so the second one
  // begins at KS000007.
  let n = 0;
  for (const box of db.table('scf_kasakart')) {
    slip(box, ++n, 'ACBO', -120, 25000, 'Açılış');
    // Expenses run from 185.5 sixty days ago to 745.5 sixteen days ago. They add up to 2327.5,
    // well below the opening amount, which is booked earlier.
    for (const [i, cost] of costs.entries()) slip(box, ++n, 'HZMT', -60 + 11 * i, 185.5 + 140 * i, cost);
  }
}

/**
 * The company name is that of the first row in `sis_firma`, or empty if there is none.
 */
const boxes = (_: Row, ctx: Ctx): Row[] =>
  withBalances('scf_kasakart', 'kasa', ctx).map(box => ({
    ...box,
    yerelborc: box.toplamborc,
    yerelalacak: box.toplamalacak,
    firmaadi: ctx.db.table('sis_firma')[0]?.firmaadi ?? '',
  }));

/**
 * Both dates are included and compared as text; the defaults leave the period open. The filter
 * runs after `movementsOf`, so dropping rows doesn't change the balance on those that remain.
 */
function boxMovements(args: Row, ctx: Ctx): Row[] {
  const { tarihbaslangic = '', tarihbitis = '9999' } = args.params || {};
  return movementsOf('scf_kasakart', 'kasa', args, ctx)
    .filter(row => row.tarih >= tarihbaslangic && row.tarih <= tarihbitis)
    .map(row => {
      // The slips from `seedSlips` name no account; without one, its code and name are answered as
      // empty texts.
      const account = ctx.db.find(row._key_scf_carikart);
      return {
        ...row,
        dovizborc: row.borc,
        dovizalacak: row.alacak,
        kbakiye_yerel: row.bakiye,
        faturano: row.belgeno2 ?? '',
        fisaciklamasi: row.aciklama ?? '',
        kasacaribankakodu: account?.carikartkodu ?? '',
        kasacaribanka: account?.unvan ?? '',
        _key_scf_fatura: row._key_scf_fatura ?? 0n,
      };
    });
}

/**
 * The ledger's name `kasa` is also what both views pass to the balance functions, so it has to
 * change in all these places together. Form `scf3001` gives the list `scf3000`, whose method is
 * the `scf_kasakart_listele` under `views`.
 */
export const area: Area = {
  after: ['stock'],
  seed(db) {
    seedMoney(db);
    seedSlips(db);
  },
  forms: {
    scf3001: ['scf_kasakart', { Kasa: '*kasakartkodu# adi _key_sis_sube _key_sis_doviz aciklama durum' }],
  },
  words: `
    kasakartkodu   Kasa Kart Kodu
  `,
  ledgers: { kasa: 'scf_kasaislemleri' },
  views: { scf_kasakart_listele: boxes, scf_kasakart_hareket_listele: boxMovements },
  records: `
    scf_kasakart             Kasa                  kasakartkodu adi
  `,
};
