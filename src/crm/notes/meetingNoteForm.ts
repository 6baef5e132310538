/*
 * Defines the meeting note form, from the values it starts with to the check that stops a note
 * without text. Its screen parameters both fill fields and decide which of them are locked.
 * `contactFilter` serves twice, so that the contact lookup and the rule that empties an unfitting
 * contact agree on who belongs to the account.
 */
import { currentTime, formatTime } from '@/core/days';
import { hasKey, keyOf, keyText } from '@/core/keys';
import type { MeetingNote } from '@/core/records/crm';
import { emptyContactOfOtherAccount, emptyIfOfOtherAccount } from '@/crm/otherAccount';
import { defineForm } from '@/framework/form/defineForm';
import type { Form } from '@/framework/form/types';
import { presetSalesperson, statesFor } from '@/framework/form/vouchers';

/** Returns the condition for contact persons of the account in the form; [] while no account is chosen. */
function contactFilter(form: Form<Pick<MeetingNote, '_key_scf_carikart'>>): [string, string, string][] {
  // Read from the form at each call, so the condition follows the account chosen at that moment.
  const account = keyOf(form.values._key_scf_carikart);
  return hasKey(account) ? [['yetkili_cari_key_list', 'ANY', keyText(account)]] : [];
}

export const MeetingNoteForm = defineForm<MeetingNote>({
  code: 'Gts2001',
  leadingFields: ['_key_scf_carikart', 'konu'],
  title: 'Görüşme Notları',
  template: ['gts2001', ''],
  api: 'gts_notlar',
  // `gorevno` and `carikartkodu` are the names under which callers pass the task and the account;
  // here they go into the key fields.
  initialValues: form => ({
    // Notes are mostly written right after the meeting.
    tarih: form.defaults.today,
    saat: `${formatTime(currentTime())}:00`,
    _key_scf_carikart: form.screenParams.carikartkodu,
    _key_gts_gorev: form.screenParams.gorevno,
    _key_sis_doviz: form.screenParams._key_sis_doviz ?? form.defaults.currency,
    _key_sis_seviyekodu: form.defaults.authorityCode(121),
    _key_sis_kullanici: form.defaults.user,
  }),
  // The order of the spreads matters, since a later entry replaces an earlier one for the same
  // field as a whole. A new note with `fromDagitim` thus has `locked` for the account, but no
  // `lookupParams`. A false condition spreads nothing.
  fieldStates: form => ({
    // Prospects can be chosen, too.
    _key_scf_carikart: { lookupParams: true },
    ...(form.screenParams.isGorevList &&
      statesFor('_key_scf_carikart _key_gts_gorev _key_shy_servisformu', { locked: true })),
    ...(form.screenParams.fromDagitim && form.mode === 'New' && { _key_scf_carikart: { locked: true } }),
    _key_sis_rehber_karti: { lookupFilter: contactFilter(form) },
  }),
  rules: [
    presetSalesperson(),
    emptyContactOfOtherAccount(contactFilter),
    ...['scf_siparis', 'scf_teklif', 'shy_servisformu'].map(tag =>
      emptyIfOfOtherAccount(`_key_${tag}`, `${tag}_listele`, form => {
        // These three records carry the account's key in a field of their own, so a plain "=" is
        // enough, unlike the "ANY" for contacts.
        const account = keyOf(form.values._key_scf_carikart);
        return hasKey(account) ? [['_key_scf_carikart', '=', account]] : [];
      }),
    ),
  ],
  saveChecks: [
    form => (String(form.values.note ?? '').trim() ? undefined : 'Görüşme notu boş bırakılmamalıdır!'),
  ],
});
