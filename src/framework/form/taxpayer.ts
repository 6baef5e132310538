import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { resultOf } from '@/core/webservice';
import type { FieldRule, Form, FormPatch, Maybe, Values } from './types';

/** The taxpayer registry, asked by the number in a field: a person by national id, a company by tax number. */
const QUERIES = {
  tckimlikno: { sorgu: 'GercekSahisMukellefMerkezBilgiSorgu', tur: 'tckn' },
  verginumarasi: { sorgu: 'TuzelSahisMukellefMerkezBilgiSorgu', tur: 'vkn' },
};
type NumberField = keyof typeof QUERIES;

/** The button beside a number: { verginumarasi: { press: inquiry(f) } }. */
export const taxpayerButtonLabel = (form: Form): string | undefined =>
  form.hasRight('gen.sis.sis9500') ? 'Mükellef Sorgula' : undefined;

/** What that button does. `fill` puts the answer where the form has what belongs to that number. */
export const fillFromTaxpayerRegistry = (
  createPatch: (found: Values, form: Form, numberField: NumberField) => Maybe<FormPatch>,
): FieldRule => ({
  on: ['press:tckimlikno', 'press:verginumarasi'],
  async run(form, app, { field }) {
    const name = field.replace('press:', '') as NumberField;
    const number = () => String(form.values[name] ?? '').trim();
    const numara = number();
    if (!numara) return app.showMessage('Önce sorgulanacak numarayı yazın.');
    const answer = resultOf(await app.callServer(methods.mukellef, { numara, ...QUERIES[name] }));
    // Whose a number was that has been corrected since doesn't belong to the new one.
    if (!answer || number() !== numara) return;
    const found: Values | undefined = answer.__data;
    if (!found?.success)
      return app.showMessage(['Sorgu yapılırken hata oluştu!', `Numarayı kontrol edin: ${numara}`]);
    const hasClosed = found.FaalTerkBilgisi === 'Terk';
    app.showMessage(
      hasClosed ? 'Mükellefin faaliyet durumu: Terk' : 'Mükellef sorgulama işlemi yapılmıştır.',
    );
    return createPatch(found, form, name);
  },
});

/** As the values of lookups. */
export const taxpayerCity = (found: Values): Values => ({
  _key: keyText(found._key_sis_sehir),
  sehiradi: String(found.SehirAdi ?? ''),
});

export function taxpayerOffice(found: Values): Values | undefined {
  const office = keyText(found._key_sis_vergidairesi);
  const name = String(found.VergiDairesi ?? '');
  return office ? { _key: office, kod: name, aciklama: name } : undefined;
}
