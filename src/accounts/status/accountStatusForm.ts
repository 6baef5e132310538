/*
 * Defines a view-only form for the status of one account. The key comes from the opener's screen
 * or else from the row, and the status read with it is completed with the account's own record.
 * The field states then hide amounts by right and supply the branch names.
 */
import { data } from '@/core/data';
import type { Account, AccountStatus } from '@/core/records/accounts';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import type { FormDefinition } from '@/framework/form/types';
import { ACCOUNT_AMOUNTS_RIGHT } from '@/framework/records/amountRights';

const READ_METHOD = 'scf_carikart_hesapdurumu_getir';
const definition: FormDefinition<AccountStatus> = {
  code: 'Scf1140',
  title: 'Cari Hesap Durumu',
  template: ['scf1140', 'SHS'],
  api: { read: READ_METHOD, add: READ_METHOD, change: READ_METHOD },
  viewOnly: true,
  recordKey: (row, opener) => opener.dataScreen?._key ?? row._key,
  async convertRecord(record: AccountStatus, app) {
    // The whole account takes the place of the bare key; if the call yields none, the key stays.
    const account = resultOf(await app.callServer<Account>('scf_carikart_getir', { key: record._key }));
    return { ...record, ...(account && { _key: account }) };
  },
  fieldStates: form => {
    const alwaysShown = new Set<string>([
      '_key',
      '_key_sis_sube',
      'sonhareket',
    ] satisfies (keyof AccountStatus)[]);
    // Hides whatever isn't listed above, so a new column of the record stays hidden from users
    // without the right until somebody lists it.
    const hidden = form.hasRight(ACCOUNT_AMOUNTS_RIGHT)
      ? []
      : Object.keys(form.record).filter(name => !alwaysShown.has(name));
    return {
      ...Object.fromEntries(hidden.map(name => [name, { shown: false }])),
      _key_sis_sube: { choices: data.subeler.map(one => [one._key, one.subeadi]) },
    };
  },
};
/**
 * Shows an account's debits, credits, balances and credit limit. Users without the right to amounts see only its branch
 * and the day of the last booking.
 */
export const AccountStatusForm = defineForm(definition);
