import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import type { Taxpayer } from '@/core/records/accounts';
import type { Guest } from '@/core/records/hotel';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { homeCountry } from '@/framework/form/homeCountry';
import {
  fillFromTaxpayerRegistry,
  taxpayerButtonLabel,
  taxpayerCity,
  taxpayerOffice,
} from '@/framework/form/taxpayer';
import type { FieldRule, Values } from '@/framework/form/types';
import { lockedWhen, statesFor } from '@/framework/form/vouchers';
import { fetchNamedRecords } from './keySets';

/** Returns the parts with a space between, without those that are empty. */
const joinTexts = (...parts: unknown[]) => parts.filter(Boolean).join(' ').trim();

const withoutEmptyValues = (values: Values): Values =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value));

/**
 * Returns name, father's name and address of a person, as values for the guest's form, from what the taxpayer registry
 * has found by identity number. What the registry doesn't know is left out, so the form keeps what was typed. Only a
 * missing flat number is written as "Daire No:yok".
 */
export const guestFromRegistry = (found: Partial<Taxpayer>): Partial<Guest> =>
  withoutEmptyValues({
    _key_sis_sehirler: hasKey(found._key_sis_sehir) && taxpayerCity(found),
    aciklama: joinTexts(found.Unvan),
    adres1: joinTexts(found.MahalleSemt, found.CaddeSokak),
    adres2: joinTexts(found.KapiNO && `Kapı No:${found.KapiNO}`, `Daire No:${found.DaireNO || 'yok'}`),
    ilce: joinTexts(found.IlceAdi),
    adi: joinTexts(found.Adi),
    soyadi: joinTexts(found.Soyadi),
    babaadi: joinTexts(found.BabaAdi),
  });

/**
 * Returns name, address and tax office for the guest's invoices, as values for his form, from what the taxpayer
 * registry has found by tax number. What the registry doesn't know is left out, so the form keeps what was typed.
 */
export const payerFromRegistry = (found: Partial<Taxpayer>): Partial<Guest> =>
  withoutEmptyValues({
    faturaunvani: joinTexts(found.Unvan),
    faturaadres1: joinTexts(found.MahalleSemt, found.CaddeSokak, found.KapiNO && `No:${found.KapiNO}`),
    faturaadres2: joinTexts(found.IlceAdi, found.SehirAdi),
    _key_sis_vergidairesi: taxpayerOffice(found),
  });

/**
 * Once a new guest has first and last name, asks the server for guests with both and shows a message if there are any.
 * Only if the company wants that; nothing is prevented.
 */
const warnAboutSimilarGuest: FieldRule<Guest> = {
  on: 'soyadi',
  alsoRunsFor: 'form',
  async run(form, app) {
    const isChecked = isYes(form.parameter('ote.misafirkarti.eklemedebenzermisafirkontrolu'));
    if (form.mode !== 'New' || !isChecked || !form.values.adi || !form.values.soyadi) return;
    const filters = (['adi', 'soyadi'] as const).map(field => ({
      field,
      operator: '',
      value: form.values[field],
    }));
    const args = { filters, sorts: [], params: '', limit: 1, offset: 0 };
    const similarGuests = resultOf(await app.callServer('ote_misafirkarti_listele', args));
    if (similarGuests?.length) app.showMessage('Sistemde benzer misafir kartları bulunmaktadır!', 'Warning');
  },
};

/** A guest: who he is, his address on invoices, and whether he is blacklisted. */
export const GuestForm = defineForm<Guest>({
  code: 'Ote1101',
  leadingFields: ['adi', 'soyadi'],
  title: 'Misafir Kartı',
  template: ['ote1101', 'SHS'],
  api: 'ote_misafirkarti',
  // A copy is made for another member of the family.
  emptiedInCopy: ['kodu', 'tckimlikno'],
  initialValues: () => ({ _key_sis_ulkeler: homeCountry() }),
  convertRecord: async (card: Guest, app) => ({
    ...card,
    begendigiodalar: await fetchNamedRecords(card.begendigiodalar, 'odano', key =>
      app.callServer('ote_oda_getir', { key }).then(resultOf),
    ),
    gazetekeys: await fetchNamedRecords(card.gazetekeys, 'aciklama', key =>
      app.callServer('ote_gazete_getir', { key }).then(resultOf),
    ),
  }),
  fieldStates(form) {
    const country = keyOf(form.values._key_sis_ulkeler);
    const [isInvoiceAddressLocked, isBlacklistLocked] = [
      !isYes(form.values.faturaadresikullan, true),
      !isYes(form.values.karaliste, true),
    ];
    return {
      kodu: { locked: !isYes(form.parameter('ote.misafirkartikodu.enabled'), true) || undefined },
      ...lockedWhen(
        'faturaadres1 faturaadres2 faturaunvani _key_sis_vergidairesi verginumarasi',
        isInvoiceAddressLocked,
      ),
      ...lockedWhen('karalistetarihi karalistenedeni', isBlacklistLocked),
      ...statesFor('begendigiodalar gazetekeys', { widgetType: 'mlookup' }),
      tckimlikno: { buttonLabel: taxpayerButtonLabel(form) },
      ...(!isInvoiceAddressLocked && {
        verginumarasi: { locked: false, buttonLabel: taxpayerButtonLabel(form) },
      }),
      _key_sis_sehirler: hasKey(country) ? { lookupFilter: [['_key_sis_ulkeler', '=', country]] } : undefined,
    };
  },
  rules: [
    fillFromTaxpayerRegistry<Guest>((found, _, number) => ({
      set: number === 'tckimlikno' ? guestFromRegistry(found) : payerFromRegistry(found),
    })),
    warnAboutSimilarGuest,
  ],
});
