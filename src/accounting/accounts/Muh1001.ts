import { hasKey, keyOf } from '@/core/keys';
import type { LedgerAccount } from '@/core/records/accounting';
import { defineForm } from '@/framework/form/defineForm';
import { homeCountry } from '@/framework/form/homeCountry';
import {
  fillFromTaxpayerRegistry,
  taxpayerButtonLabel,
  taxpayerCity,
  taxpayerOffice,
} from '@/framework/form/taxpayer';
import type { FieldStates } from '@/framework/form/types';
import { lockedWhen } from '@/framework/form/vouchers';

/** Group of the authority codes for accounts. */
const AUTHORITY = 20;

/** Fields that only accounts of some kinds have, by `hesapcinsi`. */
const OWN: [kinds: string, fields: string][] = [
  ['4 5', '_key_sis_vergidairesi verginumarasi tckimlikno'],
  ['7', 'kdvyuzde kdvdurumu'],
  ['6 9', '_key_muh_kdvhesapkarti birim'],
];

export function ownFields(kind: unknown): FieldStates<LedgerAccount> {
  const looks = OWN.map(([kinds, names]) => lockedWhen(names, !kinds.split(' ').includes(String(kind))));
  return Object.assign({}, ...looks);
}

/** A copy takes the next code under its source: 120 is followed by 120.01. */
export const prefixOf = (code: string): string => (code.includes('.') || code.length < 3 ? code : `${code}.`);

export const Muh1001 = defineForm<LedgerAccount>({
  code: 'Muh1001',
  leadingFields: ['aciklama'],
  title: 'Muhasebe Hesabı Bilgileri',
  template: ['muh1001', 'SHS'],
  api: 'muh_hesapkarti',
  emptiedInCopy: ['hesapkodu'],
  initialValues: form => ({
    _key_sis_ulke: homeCountry(),
    _key_sis_seviyekodu: form.defaults.authorityCode(AUTHORITY),
  }),
  fieldStates(form) {
    const own = ownFields(keyOf(form.values.hesapcinsi));
    const country = keyOf(form.values._key_sis_ulke);
    const asked = own.verginumarasi?.locked ? undefined : taxpayerButtonLabel(form);
    const numberSeries = { templateType: '', statu: 2, oneki: prefixOf(String(form.row.hesapkodu ?? '')) };
    return {
      ...own,
      tckimlikno: { ...own.tckimlikno, buttonLabel: asked },
      verginumarasi: { ...own.verginumarasi, buttonLabel: asked },
      hesapkodu: form.isCopy ? { widgetType: 'keyedit', numberSeries } : undefined,
      // What is booked on an account is in its currency.
      _key_sis_doviz: { locked: form.mode === 'Modify' && !form.isCopy },
      _key_sis_sehirler: hasKey(country) ? { lookupFilter: [['_key_sis_ulkeler', '=', country]] } : undefined,
    };
  },
  rules: [
    fillFromTaxpayerRegistry(found => ({
      set: {
        aciklama: found.Unvan,
        adres1: `${found.MahalleSemt ?? ''} ${found.CaddeSokak ?? ''}`.trim(),
        adres2: `Kapı No:${found.KapiNO ?? ''} ${found.IlceAdi ?? ''}`.trim(),
        _key_sis_sehirler: taxpayerCity(found),
        ...(taxpayerOffice(found) && { _key_sis_vergidairesi: taxpayerOffice(found) }),
      },
    })),
  ],
});
