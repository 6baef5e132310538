import { taxpayerCity, taxpayerOffice } from '@/framework/form/taxpayer';
import type { Form, FormPatch, Values } from '@/framework/form/types';

export const isCompany = (form: Form): boolean => form.values.carikayitturu === 'KRLS';

const addressOf = (found: Values): Values => ({
  adres1: found.MahalleSemt ?? '',
  adres2: `${found.CaddeSokak ?? ''} Kapı No:${found.KapiNO ?? ''} ${found.DaireNO ? `Daire No:${found.DaireNO}` : ' '}`,
  ilce: found.IlceAdi ?? '',
  _key_sis_sehirler: taxpayerCity(found),
});

/** Title, tax office and main address. */
export function fillCard(found: Values, form: Form): FormPatch {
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
