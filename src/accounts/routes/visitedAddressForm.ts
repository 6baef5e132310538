import { findRowByKey, hasKey, keyOf, keyText } from '@/core/keys';
import type { Account, AccountCardAddress } from '@/core/records/accounts';
import type { CityRow } from '@/core/records/system';
import { rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { defineForm } from '@/framework/form/defineForm';
import { createDoneOutcome } from '@/framework/form/openedRecord';
import { field, page } from '@/framework/form/template';
import type { Form } from '@/framework/form/types';

/** Returns a field in which a record is picked from another list. */
const lookupField = (name: string, title: string, targetscreenid: string, targetresultkey: string) =>
  field(name, title, 'lookup', { targetscreenid, targetresultkey });

/**
 * Fetches the names of the districts in the form's city. `city`: its row, if the user has just picked it. [] if no city
 * is chosen, it has no districts, or without an answer, of which he has been told.
 */
async function fetchDistricts(
  form: Form<AccountCardAddress>,
  app: AppServices,
  city: Partial<CityRow> | undefined,
): Promise<string[]> {
  const key = keyOf(form.values._key_sis_sehirler);
  if (!hasKey(key)) return [];
  let plaka = city?.plaka ?? form.values._key_sis_sehirler?.plaka;
  if (!plaka) {
    const params = { __where: [['_key', '=', key]] };
    const query = { filters: [], sorts: [], params, limit: 500, offset: 0 };
    const rows = rowsOf(await app.callServer<CityRow[]>('sis_sehirler_listele', query));
    plaka = findRowByKey(rows, key)?.plaka;
  }
  if (!plaka) return [];
  const query = { filters: [], sorts: [], params: { ilkodu: keyText(plaka) }, limit: 500, offset: 0 };
  const rows = rowsOf(await app.callServer<{ ilce: string }[]>('sis_ilceler_listele', query));
  return (rows ?? []).map(row => String(row.ilce));
}

/** Lets the user correct the address that he is visiting. */
export const VisitedAddressForm = defineForm<AccountCardAddress>({
  code: 'Dag1100AdresGuncelle',
  title: 'dag00026',
  template: [
    page('Adres', [
      field('adresadi', 'Adres Adı'),
      field('adres1', 'Adres 1'),
      field('adres2', 'Adres 2'),
      lookupField('_key_sis_sehirler', 'Şehir', 'sis3600', 'sehiradi'),
      field('ilce', 'İlçe', 'combo'),
      lookupField('_key_sis_ulkeler', 'Ülke', 'sis3610', 'ulkeadi'),
      field('postakodu', 'Posta Kodu'),
      field('ceptel', 'Cep Tel', 'telefon'),
      field('fax', 'Fax', 'telefon'),
      field('telefon1', 'Telefon 1', 'telefon'),
      field('telefon2', 'Telefon 2', 'telefon'),
      lookupField('_key_dag_bolge', 'Bölge', 'dag1300', 'kodu'),
      field('koordinat', 'Koordinat', 'coordinate', {
        fieldname_x: 'koordinat_latitude',
        fieldname_y: 'koordinat_longitude',
      }),
    ]),
  ],
  api: {
    read: ({ screenParams }) => Promise.resolve(createDoneOutcome(screenParams.cariData)),
    async readLatest({ screenParams: { cariData, _key_scf_carikart: key } }, call) {
      const account = await call('scf_carikart_getir', { key });
      if (account.state !== 'done') return account;
      return createDoneOutcome(findRowByKey((account.reply.result as Account).m_adresler, cariData._key));
    },
    add: 'scf_carikart_adresleri_guncelle',
  },
  saveQuestion: false,
  fieldStates: form => ({
    adresadi: { locked: String(form.record.anaadres) === '1' },
    ilce: {
      // The stored district can be chosen, too, also if the server doesn't name it.
      choices: [...new Set([form.values.ilce, ...(form.values.$ilceler ?? [])].filter(Boolean))].map(name => [
        name,
        name,
      ]),
    },
  }),
  rules: [
    {
      on: 'open',
      run: async (form, app) => ({ set: { $ilceler: await fetchDistricts(form, app, undefined) } }),
    },
    {
      on: '_key_sis_sehirler',
      run(form, app, { row }) {
        const later = fetchDistricts(form, app, row).then($ilceler => {
          if (!$ilceler.length) app.showMessage('Seçili şehir bulunamadı.', 'Warning');
          return { set: { $ilceler } };
        });
        return { set: { ilce: '', $ilceler: [] }, later };
      },
    },
  ],
  // The server replaces the whole address, so fields that the form lacks are sent as they were.
  prepareBody: (body, form) => ({ ...form.record, ...body }),
});
