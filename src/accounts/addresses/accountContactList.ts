import type { AccountContactRow } from '@/core/records/accounts';
import { defineList } from '@/framework/list/defineList';
import { rowDesign } from '@/framework/rows/rowDesign';

/** People to talk to at accounts, from whom fields of other forms pick one. */
export const AccountContactList = defineList<AccountContactRow>({
  code: 'Scf1200',
  title: 'Cari Kart Yetkililer Listesi',
  method: 'scf_carikart_yetkili_listele',
  rights: { list: 'scf.scf1100.00', view: 'scf.scf1100.01' },
  baseRequest: { filters: [['durum', '=', 'A']] },
  searchFields: ['kodu'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      ['kodu #FF6D00 14 left 1', '"Görev:"+gorev #00994C 14 right 1'],
      ['adsoyad black 14 left 6'],
    ),
  },
  tapAction: null,
});
