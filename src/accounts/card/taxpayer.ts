import type { Account, AccountCardAddress, Taxpayer } from '@/core/records/accounts';
import { taxpayerCity, taxpayerOffice } from '@/framework/form/taxpayer';
import type { Form, FormPatch, NewValues } from '@/framework/form/types';

export const isCompany = (form: Form<Account>): boolean => form.values.carikayitturu === 'KRLS';

const addressOf = (found: Partial<Taxpayer>): NewValues<AccountCardAddress> => ({
  adres1: found.MahalleSemt ?? '',
  adres2: `${found.CaddeSokak ?? ''} Kapı No:${found.KapiNO ?? ''} ${found.DaireNO ? `Daire No:${found.DaireNO}` : ' '}`,
  ilce: found.IlceAdi ?? '',
  _key_sis_sehirler: taxpayerCity(found),
});

/** Title, tax office and main address. */
export function fillCard(found: Partial<Taxpayer>, form: Form<Account>): FormPatch<Account> {
  const address = addressOf(found);
  const office = taxpayerOffice(found);
  return {
    set: { ...(found.Unvan && { unvan: found.Unvan }), ...(office && { _key_sis_vergidairesi: office }) },
    // Into the line as it stands now: a phone number typed a moment ago stays with it.
    lines: {
      m_adresler: form.lines('m_adresler').length
        ? (_, index) => (index === 0 ? address : undefined)
        : [address],
    },
  };
}
