import type { Account, AccountCardAddress, Taxpayer } from '@/core/records/accounts';
import { taxpayerCity, taxpayerOffice } from '@/framework/form/taxpayer';
import type { Form, FormPatch, NewValues } from '@/framework/form/types';

/** Returns whether the account is an organisation and not a person. */
export const isCompany = (form: Form<Account>): boolean => form.values.carikayitturu === 'KRLS';

/**
 * Returns the address that the registry of taxpayers has: the quarter as first line, "Gül Sok. Kapı No:12 Daire No:3"
 * as second, district and city. What the registry lacks is empty.
 */
const addressOfTaxpayer = (taxpayer: Partial<Taxpayer>): NewValues<AccountCardAddress> => ({
  adres1: taxpayer.MahalleSemt ?? '',
  adres2: `${taxpayer.CaddeSokak ?? ''} Kapı No:${taxpayer.KapiNO ?? ''} ${taxpayer.DaireNO ? `Daire No:${taxpayer.DaireNO}` : ' '}`,
  ilce: taxpayer.IlceAdi ?? '',
  _key_sis_sehirler: taxpayerCity(taxpayer),
});

/**
 * Returns the changes that put name, tax office and address from the registry into the form. Name and tax office stay
 * if the registry has none. The address replaces that of the main address, whose phone numbers stay; without any
 * address it becomes the first.
 */
export function valuesFromTaxpayer(taxpayer: Partial<Taxpayer>, form: Form<Account>): FormPatch<Account> {
  const address = addressOfTaxpayer(taxpayer);
  const taxOffice = taxpayerOffice(taxpayer);
  return {
    set: {
      ...(taxpayer.Unvan && { unvan: taxpayer.Unvan }),
      ...(taxOffice && { _key_sis_vergidairesi: taxOffice }),
    },
    // A function, so that a phone number stays that the user has typed a moment ago.
    lines: {
      m_adresler: form.lines('m_adresler').length
        ? (_, index) => (index === 0 ? address : undefined)
        : [address],
    },
  };
}
