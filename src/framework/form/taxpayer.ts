import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import type { Taxpayer } from '@/core/records/accounts';
import { resultOf } from '@/core/webservice';
import type { FieldRule, Form, FormPatch, Maybe, Values } from './types';

/**
 * How the taxpayer registry is asked, by the field that has the number: a person's national id or a company's tax
 * number.
 */
const QUERIES = {
  tckimlikno: { sorgu: 'GercekSahisMukellefMerkezBilgiSorgu', tur: 'tckn' },
  verginumarasi: { sorgu: 'TuzelSahisMukellefMerkezBilgiSorgu', tur: 'vkn' },
};
type NumberField = keyof typeof QUERIES;

/**
 * Returns the label for the button beside a tax number, as `buttonLabel` of its field. Undefined if the user has no
 * right to ask the registry.
 */
export const taxpayerButtonLabel = (form: Form): string | undefined =>
  form.hasRight('gen.sis.sis9500') ? 'Mükellef Sorgula' : undefined;

/**
 * Creates a rule for the button beside a tax number: asks the taxpayer registry about the number and tells the user the
 * result. Without a number asks him to type one first. `createPatch` returns what of the answer is set in the form; it
 * isn't called if nothing was found, or if the number has changed meanwhile.
 */
export const fillFromTaxpayerRegistry = <R extends { [F in NumberField]?: string }>(
  createPatch: (found: Partial<Taxpayer>, form: Form<R>, numberField: NumberField) => Maybe<FormPatch<R>>,
): FieldRule<R> => ({
  on: ['press:tckimlikno', 'press:verginumarasi'],
  async run(form, app, { field }) {
    const name = field.replace('press:', '') as NumberField;
    const number = () => String(form.values[name] ?? '').trim();
    const numara = number();
    if (!numara) return app.showMessage('Önce sorgulanacak numarayı yazın.');
    const answer = resultOf(await app.callServer(methods.mukellef, { numara, ...QUERIES[name] }));
    if (!answer || number() !== numara) return;
    const found: Partial<Taxpayer> | undefined = answer.__data;
    if (!found?.success)
      return app.showMessage(['Sorgu yapılırken hata oluştu!', `Numarayı kontrol edin: ${numara}`]);
    const hasClosed = found.FaalTerkBilgisi === 'Terk';
    app.showMessage(
      hasClosed ? 'Mükellefin faaliyet durumu: Terk' : 'Mükellef sorgulama işlemi yapılmıştır.',
    );
    return createPatch(found, form, name);
  },
});

/** Returns the city in a registry answer as a lookup's value. */
export const taxpayerCity = (found: Partial<Taxpayer>): Values => ({
  _key: keyText(found._key_sis_sehir),
  sehiradi: String(found.SehirAdi ?? ''),
});

/** Returns the tax office in a registry answer as a lookup's value. Undefined if it has none. */
export function taxpayerOffice(found: Partial<Taxpayer>): Values | undefined {
  const office = keyText(found._key_sis_vergidairesi);
  const name = String(found.VergiDairesi ?? '');
  return office ? { _key: office, kod: name, aciklama: name } : undefined;
}
