/** Cost centres. */
import { type Area, decimal } from '../core.ts';

const NAMES = ['Yönetim', 'Satış', 'Depo', 'Dağıtım', 'Otel', 'Atölye'];

export const area: Area = {
  forms: {
    muh1101: [
      'muh_masrafmerkezi',
      { 'Masraf Merkezi': '*kodu# *aciklama butce _key_sis_sube _key_sis_seviyekodu durum' },
    ],
  },
  seed(db) {
    const branches = db.table('sis_sube');
    for (const [i, aciklama] of NAMES.entries())
      db.add('muh_masrafmerkezi', {
        kodu: `MM${String(i + 1).padStart(3, '0')}`,
        aciklama,
        butce: decimal(250000 + i * 50000),
        _key_sis_sube: branches[i % branches.length]._key,
        _key_sis_seviyekodu: 0,
        durum: 'A',
      });
  },
  views: {
    muh_masrafmerkezi_listele: (_, { db }) =>
      db.table('muh_masrafmerkezi').map((row, i) => ({
        ...row,
        hesapsubesi: db.find(row._key_sis_sube)?.subeadi ?? '',
        ba: '(B)',
        borc: decimal((i + 1) * 18350.5),
        alacak: decimal(i * 1200),
        bakiye: decimal((i + 1) * 18350.5 - i * 1200),
      })),
  },
};
