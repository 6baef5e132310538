import type { AccountAddressRow } from '@/core/records/accounts';
import { defineList } from '@/framework/list/defineList';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Addresses of all accounts, from which fields of other forms pick one. */
export const AccountAddressList = defineList<AccountAddressRow>({
  code: 'Scf1130',
  title: 'Cari Adres Listesi',
  method: 'scf_carikart_adresleri_listele',
  rights: { list: 'gen.scf.scf1130.00', view: 'gen.scf.scf1130.01' },
  searchFields: ['carikartkodu', 'carikartunvani', 'adresadi'],
  row: {
    nameField: 'adresadi',
    design: rowDesign(
      ['carikartkodu #FF6D00 14 left 1', 'adresadi black 14 right 1'],
      ['adres1 black 14 left 1', 'yok+bakiye black 14 right 1'],
    ),
  },
  tapAction: null,
});
