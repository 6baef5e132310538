import type { SerialOrLot } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { defineForm } from '@/framework/form/defineForm';
import { field, isSameFieldValue, valueName } from '@/framework/form/template';
import type { Form } from '@/framework/form/types';

/**
 * Returns what the form updates one after the other, without going back to the list, if it was opened from the menu:
 * 'S' serials, 'L' lots. Undefined if it was opened for one record.
 */
const quickUpdateKind = ({ screenParams }: Pick<Form<SerialOrLot>, 'screenParams'>): 'S' | 'L' | undefined =>
  screenParams.hizliSeriGuncelleme ? 'S' : screenParams.hizliLotGuncelleme ? 'L' : undefined;

/**
 * Returns whether the stored record that is open has been changed and not saved. False for a new one. Which record he
 * has picked doesn't count.
 */
const hasChanges = ({ mode, values, record }: Pick<Form, 'mode' | 'values' | 'record'>): boolean =>
  mode === 'Modify' &&
  Object.keys(values).some(name => name !== '$secilen' && !isSameFieldValue(values[name], record[name]));

const KIND_NAMES = { S: 'Seri Numarası', L: 'Lot Numarası' };

/**
 * Users see and change a serial or lot here. Opened from the menu, the form saves one after the other: the first field
 * picks the next number.
 */
export const SerialOrLotForm = defineForm<SerialOrLot>({
  code: 'Scf2401',
  title: 'Seri Bilgileri',
  template: ['scf2401', 'SHS'],
  api: 'scf_serilot',
  listScreen: form => (form.values.turu === 'L' ? 'Scf2440' : 'Scf2400'),
  saveQuestion: form => (quickUpdateKind(form) ? false : undefined),
  convertRecord: ({ ...record }) => {
    const { _key, numarasi, satiscariunvan } = record;
    return { ...record, $secilen: { _key, numarasi, satiscariunvan } };
  },
  adaptPages(pages, form) {
    const fields = pages[0]?.alanlar ?? [];
    for (const one of fields) if (/^tarih\d?$/.test(valueName(one.fieldname))) one.default = '';
    const kind = quickUpdateKind(form);
    if (!kind) return;
    // Until a number is picked, there is no record to change.
    if (form.mode === 'New')
      for (const one of fields) Object.assign(one, { readonly: true, mandatory: false });
    fields.unshift(
      field('scf_serilot.$secilen', kind === 'S' ? 'Seri No' : 'Lot No', 'lookup', {
        targetscreenid: kind === 'S' ? 'scf2400' : 'scf2440',
        targetresultkey: 'numarasi',
        infofields: ['satiscariunvan'],
        mandatory: true,
        autoFocus: true,
        filter: [],
      }),
    );
  },
  initialValues: form => ({
    turu: quickUpdateKind(form) ?? (form.screenParams.tipi === 'serinumarası' ? 'S' : 'L'),
  }),
  fieldStates: form => {
    const kind = quickUpdateKind(form);
    return { turu: { locked: true, ...(kind && { choices: [[kind, KIND_NAMES[kind]]] }) } };
  },
  rules: [
    {
      on: '$secilen',
      run: (form, app, { row }) =>
        row && {
          recordToLoad: row,
          async askToStay() {
            const text = 'Yaptığınız değişiklikler kaydedilmedi. Diğer numaraya geçilsin mi?';
            const mayLoadNext =
              !hasChanges(form) ||
              (await app.askUser('Değişiklik Kaydedilmedi', text, ['Geç', 'Vazgeç'])) === 'Geç';
            return mayLoadNext ? undefined : { $secilen: form.record.$secilen };
          },
        },
    },
  ],
  async afterSave(_, form, app) {
    const done = form.isCopy ? 'kopyalanmıştır' : form.mode === 'New' ? 'eklenmiştir' : 'değiştirilmiştir';
    const words = ['numaralı', 'Seri-Lot', done].map(word => translate._(word));
    app.showMessage(`<<${form.values.numarasi}>> ${words.join(' ')}`, 'Success');
    return quickUpdateKind(form) ? 'newRecord' : undefined;
  },
});
