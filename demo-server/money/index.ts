/** Cash boxes and payment plans: what a document needs before it can be paid. */
import { type Area, type Db, decimal, TL_KEY } from '../core.ts';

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

export const area: Area = {
  after: ['stock'],
  seed: seedMoney,
  balances: { scf_kasakart: 'kasa' },
  records: `
    scf_kasakart             Kasa                  kasakartkodu adi
  `,
};
