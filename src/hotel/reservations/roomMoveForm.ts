/*
 * Declares the form for noting why a guest changed rooms. `changeRoom` opens it after the server
 * has accepted the move, and passes guest, old room and new room as screen parameters.
 */
import { currentTime, formatTime } from '@/core/days';
import type { RoomMove } from '@/core/records/hotel';
import { defineForm } from '@/framework/form/defineForm';
import { statesFor } from '@/framework/form/vouchers';

/** The record of a guest's move from one room to another, with the reason. The move itself is stored already. */
export const RoomMoveForm = defineForm<RoomMove>({
  code: 'Ote1601',
  leadingFields: ['_key_ote_rezervasyonkarti', '_key_ote_oda_yeni'],
  title: 'Oda Değişim Kartı',
  template: ['ote1601', 'SHS'],
  api: 'ote_odadegisim',
  listScreen: 'Ote1000',
  leaveQuestion: 'always',
  // The three parameter names must match those that `changeRoom` passes. A date or time already in
  // `values` wins over today and now.
  initialValues: ({ screenParams, values, defaults }) => ({
    tarih: values.tarih || defaults.today,
    saat: values.saat || formatTime(currentTime()),
    _key_ote_rezervasyonkarti: screenParams.misafirAdiSoyadi,
    _key_ote_oda_eski: screenParams.eskiOdaNo,
    _key_ote_oda_yeni: screenParams.yeniOdaNo,
    aciklama: 'Oda Değişim',
  }),
  // Of the fields filled above only `aciklama` stays open, since the others describe a move
  // already made.
  fieldStates: () => ({
    ...statesFor('tarih saat _key_ote_oda_eski _key_ote_oda_yeni', { locked: true }),
    _key_ote_rezervasyonkarti: { locked: true, lookupField: 'misafiradisoyadi', lookupInfoFields: [] },
  }),
});
