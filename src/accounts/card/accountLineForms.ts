import { hasKey, keyOf } from '@/core/keys';
import type {
  Account,
  AccountCardAddress,
  AccountCardBankAccount,
  AccountContactPerson,
} from '@/core/records/accounts';
import { defineLineForm } from '@/framework/form/defineForm';
import { homeCountry } from '@/framework/form/homeCountry';

export const AccountAddressLineForm = defineLineForm<AccountCardAddress, Account>({
  code: 'Scf1101Adresler',
  fieldStates(form) {
    const isMainAddress = form.mode !== 'New' && form.lineIndex === 0;
    const country = keyOf(form.values._key_sis_ulkeler);
    return {
      adresadi: { locked: isMainAddress },
      // A number that has confirmed the consent stays the one that did.
      ceptel: isMainAddress && form.parentForm?.values.$iys ? { locked: true } : undefined,
      _key_sis_sehirler: hasKey(country) ? { lookupFilter: [['_key_sis_ulkeler', '=', country]] } : undefined,
    };
  },
  rules: [
    {
      on: 'open',
      run(form) {
        const home = homeCountry();
        if (home && !hasKey(keyOf(form.values._key_sis_ulkeler))) return { set: { _key_sis_ulkeler: home } };
      },
    },
  ],
  saveChecks: [],
  prepareBody: (body, form) => ({
    ...body,
    anaadres: form.mode !== 'New' && form.lineIndex === 0 ? '1' : '0',
  }),
});

export const AccountContactLineForm = defineLineForm<AccountContactPerson, Account>({
  code: 'Scf1101Yetkililer',
  saveChecks: [],
});

export const AccountBankLineForm = defineLineForm<AccountCardBankAccount, Account>({
  code: 'Scf1101Bankalar',
  title: 'Banka Hesabı',
  saveChecks: [],
});
