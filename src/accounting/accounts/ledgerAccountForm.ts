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

const AUTHORITY_GROUP = 20;

/** Fields that only accounts of some kinds have, by `hesapcinsi`. */
const FIELDS_BY_KIND: [kinds: string, fields: string][] = [
  ['4 5', '_key_sis_vergidairesi verginumarasi tckimlikno'],
  ['7', 'kdvyuzde kdvdurumu'],
  ['6 9', '_key_muh_kdvhesapkarti birim'],
];

/**
 * Returns the states of the fields that only some accounts have, such as the tax number of customers and suppliers:
 * locked if accounts of this kind (`hesapcinsi`) don't have them, else open. Their values stay.
 */
export function fieldStatesForKind(kind: unknown): FieldStates<LedgerAccount> {
  const states = FIELDS_BY_KIND.map(([kinds, names]) =>
    lockedWhen(names, !kinds.split(' ').includes(String(kind))),
  );
  return Object.assign({}, ...states);
}

/**
 * Returns how the code of a copied account begins: "120." for a copy of 120, "120.01" for one of 120.01. The server
 * adds the next number.
 */
export const prefixForCopy = (code: string): string =>
  code.includes('.') || code.length < 3 ? code : `${code}.`;

/** Changes an account of the ledger. Its name and address can be taken over from the tax office's registry. */
export const LedgerAccountForm = defineForm<LedgerAccount>({
  code: 'Muh1001',
  leadingFields: ['aciklama'],
  title: 'Muhasebe Hesabı Bilgileri',
  template: ['muh1001', 'SHS'],
  api: 'muh_hesapkarti',
  emptiedInCopy: ['hesapkodu'],
  initialValues: form => ({
    _key_sis_ulke: homeCountry(),
    _key_sis_seviyekodu: form.defaults.authorityCode(AUTHORITY_GROUP),
  }),
  fieldStates(form) {
    const statesForKind = fieldStatesForKind(keyOf(form.values.hesapcinsi));
    const country = keyOf(form.values._key_sis_ulke);
    const buttonLabel = statesForKind.verginumarasi?.locked ? undefined : taxpayerButtonLabel(form);
    const numberSeries = {
      templateType: '',
      statu: 2,
      oneki: prefixForCopy(String(form.row.hesapkodu ?? '')),
    };
    return {
      ...statesForKind,
      tckimlikno: { ...statesForKind.tckimlikno, buttonLabel },
      verginumarasi: { ...statesForKind.verginumarasi, buttonLabel },
      hesapkodu: form.isCopy ? { widgetType: 'keyedit', numberSeries } : undefined,
      // Bookings on an account are in its currency, so it can't get another one.
      _key_sis_doviz: { locked: form.mode === 'Modify' && !form.isCopy },
      _key_sis_sehirler: hasKey(country) ? { lookupFilter: [['_key_sis_ulkeler', '=', country]] } : undefined,
    };
  },
  rules: [
    fillFromTaxpayerRegistry<LedgerAccount>(found => ({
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
