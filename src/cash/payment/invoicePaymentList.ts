import type { InvoicePayment } from '@/core/records/cash';
import { defineList } from '@/framework/list/defineList';
import { designAction, viewAction, viewOnTap } from '@/framework/list/standardActions';
import { formOfMovement, movementId } from '@/framework/records/formOfMovement';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * What was paid for one invoice, and what is still open. The opening screen passes the invoice. A tap shows the payment's
 * own slip, which can't be changed there.
 */
export const InvoicePaymentList = defineList<InvoicePayment>({
  code: 'Scf4210',
  title: 'Fatura Ödemeleri',
  method: 'scf_fatura_odeme_listele',
  rights: { list: 'scf.scf2220.00', view: 'scf.scf2220.00' },
  hasOptionsPage: false,
  row: {
    nameField: 'fisno',
    identityOf: movementId,
    valueTexts: {
      tip: {
        FATURA: 'Fatura',
        KASAISLEM: 'Kasa',
        BANKA: 'Banka',
        'CEK-SENET': 'Çek-Senet',
        CARIFIS: 'Cari Fiş',
      },
    },
    design: rowDesign(
      ['fisno #FF6D00 14 left 1', 'fisturu red 12 center 1', '"Tarih:"+tarih black 12 right 1'],
      ['aciklama black 12 left 5', 'tip #1E8CCC 14 center 1', '"Vade:"+vade black 12 right 1'],
      [
        '"Borç:"+borc black 14 bold left 1 para',
        '"Alacak:"+alacak black 14 bold center 1 para',
        '"Kalan:"+kalantutar black 14 bold right 1 para',
      ],
    ),
  },
  record: formOfMovement,
  tapAction: viewOnTap,
  rowMenu: [viewAction, designAction],
});
