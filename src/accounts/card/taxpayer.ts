import type { Account, AccountCardAddress, Taxpayer } from '@/core/records/accounts';
import { taxpayerCity, taxpayerOffice } from '@/framework/form/taxpayer';
import type { Form, FormPatch, NewValues } from '@/framework/form/types';

export const isCompany = (form: Form<Account>): boolean => form.values.carikayitturu === 'KRLS';

const addressOfTaxpayer = (taxpayer: Partial<Taxpayer>): NewValues<AccountCardAddress> => ({
  adres1: taxpayer.MahalleSemt ?? '',
  adres2: `${taxpayer.CaddeSokak ?? ''} Kapı No:${taxpayer.KapiNO ?? ''} ${taxpayer.DaireNO ? `Daire No:${taxpayer.DaireNO}` : ' '}`,
  ilce: taxpayer.IlceAdi ?? '',
  _key_sis_sehirler: taxpayerCity(taxpayer),
});

/** Title, tax office and main address. */
export function valuesFromTaxpayer(taxpayer: Partial<Taxpayer>, form: Form<Account>): FormPatch<Account> {
  const address = addressOfTaxpayer(taxpayer);
  const taxOffice = taxpayerOffice(taxpayer);
  return {
    set: {
      ...(taxpayer.Unvan && { unvan: taxpayer.Unvan }),
      ...(taxOffice && { _key_sis_vergidairesi: taxOffice }),
    },
    // Into the line as it stands now: a phone number typed a moment ago stays with it.
    lines: {
      m_adresler: form.lines('m_adresler').length
        ? (_, index) => (index === 0 ? address : undefined)
        : [address],
    },
  };
}
