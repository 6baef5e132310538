/*
 * Defines the form for a meeting note: its first values, the state of its fields, the rules that
 * run while it is filled in, and the check before saving. The contact, order, offer and service
 * form all depend on the chosen account, so each has a rule that empties it when it doesn't fit a
 * new one.
 */
import { clock, timeOf } from '@/core/days';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { defineForm } from '@/framework/form/define';
import type { Form } from '@/framework/form/types';
import { each, startSalesPerson } from '@/framework/form/vouchers';
import { contactOf, ofAccount } from '../contact';

/** Contacts who speak for the account that the note is about. */
function contacts(f: Form): [string, string, string][] {
  const account = keyOf(f.v._key_scf_carikart);
  return hasKey(account) ? [['yetkili_cari_key_list', 'ANY', keyText(account)]] : [];
}

export const Gts2001 = defineForm({
  code: 'Gts2001',
  lead: ['_key_scf_carikart', 'konu'],
  title: 'Görüşme Notları',
  template: ['gts2001', ''],
  api: 'gts_notlar',
  // A currency handed over by the opener wins; `f.my.currency` is taken only if that is null or
  // undefined.
  first: f => ({
    // Written down right after the talk.
    tarih: f.my.today,
    saat: `${timeOf(clock())}:00`,
    _key_scf_carikart: f.opener.carikartkodu,
    _key_gts_gorev: f.opener.gorevno,
    _key_sis_doviz: f.opener._key_sis_doviz ?? f.my.currency,
    _key_sis_seviyekodu: f.my.authority(121),
    _key_sis_kullanici: f.my.user,
  }),
  look: f => ({
    // Talks are held with people who aren't customers yet, too.
    _key_scf_carikart: { params: true },
    ...(f.opener.isGorevList &&
      each('_key_scf_carikart _key_gts_gorev _key_shy_servisformu', { lock: true })),
    ...(f.opener.fromDagitim && f.mode === 'New' && { _key_scf_carikart: { lock: true } }),
    _key_sis_rehber_karti: { filter: contacts(f) },
  }),
  rules: [
    startSalesPerson(),
    contactOf(contacts),
    ...['scf_siparis', 'scf_teklif', 'shy_servisformu'].map(tag =>
      ofAccount(`_key_${tag}`, `${tag}_listele`, f => {
        // Without an account there is no condition here, and the rule then searches by the
        // record's key alone.
        const account = keyOf(f.v._key_scf_carikart);
        return hasKey(account) ? [['_key_scf_carikart', '=', account]] : [];
      }),
    ),
  ],
  checks: [f => (String(f.v.note ?? '').trim() ? undefined : 'Görüşme notu boş bırakılmamalıdır!')],
});
