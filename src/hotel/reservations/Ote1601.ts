/*
 * Defines the form that records a room change: it starts with what its opener passes for the guest
 * and the two rooms, and locks these together with the date and time.
 */
import { clock, timeOf } from '@/core/days';
import { defineForm } from '@/framework/form/define';
import { each } from '@/framework/form/vouchers';

/** Why a guest moved. The move itself has been made by then. */
export const Ote1601 = defineForm({
  code: 'Ote1601',
  lead: ['_key_ote_rezervasyonkarti', '_key_ote_oda_yeni'],
  title: 'Oda Değişim Kartı',
  template: ['ote1601', 'SHS'],
  api: 'ote_odadegisim',
  list: 'Ote1000',
  leave: 'asks',
  // A date or time that the values already hold is kept; an empty one gets today or the present
  // time.
  first: ({ opener, v, my }) => ({
    tarih: v.tarih || my.today,
    saat: v.saat || timeOf(clock()),
    _key_ote_rezervasyonkarti: opener.misafirAdiSoyadi,
    _key_ote_oda_eski: opener.eskiOdaNo,
    _key_ote_oda_yeni: opener.yeniOdaNo,
    aciklama: 'Oda Değişim',
  }),
  look: () => ({
    ...each('tarih saat _key_ote_oda_eski _key_ote_oda_yeni', { lock: true }),
    _key_ote_rezervasyonkarti: { lock: true, code: 'misafiradisoyadi', info: [] },
  }),
});
