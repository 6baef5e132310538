/*
 * Describes the form that creates a stocktake: its page, its first values, the checks on saving
 * and the body that is sent. `template` asks the server for the upper operation types, while the
 * warehouses come from data that is already at hand. On saving, `saveChecks` tell the user what he
 * has left empty, `prepareBody` turns the values into the request for `api.add`, and `afterSave`
 * shows the number of the new stocktake.
 */
import { data, warehouseNameWithBranch } from '@/core/data';
import { hasKey, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import type { Stocktake } from '@/core/records/stock';
import type { OperationTypeRow } from '@/core/records/system';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { field, page } from '@/framework/form/template';
import type { NewValues } from '@/framework/form/types';

const TABLE = 'scf_sayimfisi';

/** Users begin a stocktake here, for one warehouse and day. To count they open it in the list afterwards. */
export const NewStocktakeForm = defineForm<Stocktake>({
  code: 'Scf2361SayimFisiEkle',
  title: 'Sayım Fişi Ekle',
  listScreen: 'Scf2350',
  saveQuestion: false,
  async template(_, app) {
    const rows = resultOf(await app.callServer<OperationTypeRow[]>(methods.ustIslem)) ?? [];
    // The order of the server's rows is reversed. Without rows the page leaves this field out
    // altogether, and `prepareBody` allows for a value that is undefined.
    const upperOperations = rows.map(row => [keyText(row._key), row.aciklama]).reverse();
    const warehouses = data.depoListIslem.map(row => [row._key, warehouseNameWithBranch(row)]);
    /** Returns a field of the form in which the user selects one of the choices, each [value, label]. */
    const createChoiceField = (name: keyof Stocktake, title: string, choices: unknown[][], more = {}) =>
      field(`${TABLE}.${name}`, title, 'combo', { widgetinit: choices as any, ...more });
    return [
      page('Genel', [
        field(`${TABLE}.fisno`, 'Fiş No', 'keyedit', { mandatory: true, statu: 2, templateType: '' }),
        createChoiceField('_key_sis_depo', 'Depo', warehouses, { mandatory: true }),
        field(`${TABLE}.tarih`, 'Tarih', 'date', { mandatory: true }),
        createChoiceField('farkmiktarturu', 'Fiili/Gerçek', [
          ['fiili_stok', 'Fiili Stok'],
          ['gercek_stok', 'Gerçek Stok'],
        ]),
        field(`${TABLE}.aciklama`, 'Açıklama', 'text', { mandatory: true }),
        ...(upperOperations.length
          ? [
              createChoiceField('_key_sis_ust_islem_turu', 'Üst İşlem Türü', [
                ['-1', ''],
                ...upperOperations,
                ['0', 'Tanımlanmamış'],
              ]),
            ]
          : []),
      ]),
    ];
  },
  api: { add: 'scf_sayimfisi_ekle' },
  async afterSave(_, form, app) {
    const text = translate._('fiş numaralı depo sayım fişi eklenmiştir.');
    app.showMessage(`<<${form.values.fisno}>> ${text}`, 'Success');
    return undefined;
  },
  initialValues: form => ({ tarih: form.defaults.bookingDay }),
  saveChecks: [
    form => (form.values.fisno ? undefined : 'Fiş numarası girmelisiniz!'),
    form => (form.values.aciklama ? undefined : 'Açıklama girmelisiniz!'),
    'requiredFields',
  ],
  // The blank choice '-1' exists only in the form, so it is sent as 0, as is a value that holds no
  // key; a chosen key goes out unchanged. If the value is undefined, the property is left out of
  // the body. `durum` stands behind the spread, so a value from the form can't replace it.
  prepareBody: ({ _key_sis_ust_islem_turu: upperOperation, ...kart }: NewValues<Stocktake>) => ({
    ...kart,
    durum: 1,
    ...(upperOperation !== undefined && {
      _key_sis_ust_islem_turu: hasKey(upperOperation) && !sameKey(upperOperation, '-1') ? upperOperation : 0,
    }),
  }),
});
