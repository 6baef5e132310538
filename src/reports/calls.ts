/*
 * Builds the request bodies for running reports, keeping their parameters and mailing them.
 * Nothing is sent here: each function only puts its arguments under the names that the server's
 * method takes, and the caller passes the result on.
 */
import { WebServiceBody, type WsRequestBody } from '@/core/bodies';
import type { ListFilterEntry } from '@/core/data';
import type { Key } from '@/core/keys';

/**
 * Taken off its object, so `body` is called without a `this`; the other helpers are called on
 * `WebServiceBody`.
 */
const { body } = WebServiceBody;

export interface Attachment {
  base64data: string;
  mime: string;
  name: string;
}

/** "pdf": a document; "nuv": text for character printers. */
export type Format = 'pdf' | 'nuv';

export const RprWebServiceBody = {
  getRaporEkrani: (report_code: string): WsRequestBody =>
    body('rpr_dinamik_raporparametreleri_getir', { report_code, _fromMobile: true }),
  getRaporSonuc: (report_code: string, tasarim_key: unknown, format_type: Format, param: unknown) =>
    body('rpr_raporsonuc_getir', { report_code, tasarim_key, param, format_type }),
  getKayitliEpostAdresleri: () => body('sis_eposta_kayitliepostaadresleri'),
  // The server gets a list of attachments in every case: one entry if there is an attachment,
  // otherwise an empty list.
  sendMailAndGetResult: ({
    attachment,
    ...mail
  }: {
    sender: string;
    cc: string;
    bcc: string;
    subject: string;
    body: string;
    attachment?: Attachment;
  }) => body('sis_eposta_gonder', { ...mail, attachments: attachment ? [attachment] : [] }),
  /** `tercih` null reads the saved sets, a whole map of them replaces what is stored. */
  saveLoadRaporParametresi: (report: string, tercih: unknown = null) =>
    body('rpr_rapor_parametresi_kaydet_yukle', {
      params: { type: tercih ? 'save' : 'load', report: `rpr2101.${report}`, tercih },
    }),
  ozelRaporListele: (filters: ListFilterEntry[]) =>
    WebServiceBody.getDataList('rpr_ozelrapor_listele', { filters, params: {}, limit: 0, offset: 0 }),
  mailSablonuGetir: (key: Key, params: unknown) =>
    WebServiceBody.getDataWithKeyParams(key, 'msj_mailsablonu_getir', params),
};
