import { hasKey, keyOf } from '@/core/keys';
import type {
  Account,
  AccountCardAddress,
  AccountCardBankAccount,
  AccountContactPerson,
} from '@/core/records/accounts';
import { defineLineForm } from '@/framework/form/defineForm';
import { homeCountry } from '@/framework/form/homeCountry';
import type { NewValues } from '@/framework/form/types';

/** The form of one address of an account. The main address, which is the first, keeps its name. */
export const AccountAddressLineForm = defineLineForm<AccountCardAddress, Account>({
  code: 'Scf1101Adresler',
  fieldStates(form) {
    const isMainAddress = form.mode !== 'New' && form.lineIndex === 0;
    const country = keyOf(form.values._key_sis_ulkeler);
    return {
      adresadi: { locked: isMainAddress },
      // The number that has confirmed the consent to messages can't be changed any more.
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
  prepareBody: (body, form): NewValues<AccountCardAddress> => ({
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
