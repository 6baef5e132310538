import type { OnlineBankMovement } from '@/core/records/bank';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** The server's code for the list, under which the user's row design and filters are stored, too. */
const STORAGE_CODE = 'bcs5030';

/** Movements at one online bank or on one of its accounts, as the bank has reported them. The opening screen says which. */
export const OnlineMovementList = defineList<OnlineBankMovement>({
  code: 'Bcs5000Hareketler',
  title: 'Hesap Hareketleri',
  method: 'bcs_ebanka_hareket_listele',
  fieldListCode: STORAGE_CODE,
  storageName: STORAGE_CODE,
  filterStorageName: STORAGE_CODE,
  rights: { list: 'ote.ote1060.00', view: 'ote.ote1060.01' },
  searchFields: ['ebankaadi', 'bankasubeismi'],
  row: {
    nameField: 'aciklama',
    design: rowDesign(
      [
        'ebankaadi+bankasubeismi #FF6D00 14 left 1',
        'islemturu_txt #00994C 14 right 1',
        '"Ent:"+entdurum #1E8CCC 14 right 1',
      ],
      ['tarih+saat black 14 left 1', 'yok', '"Tutar:"+tutar+bankahesapdovizadi black 14 right 1'],
      ['aciklama black 14 left 1'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});
