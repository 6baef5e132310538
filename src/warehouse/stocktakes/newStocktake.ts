import { data, warehouseNameWithBranch } from '@/core/data';
import { hasKey, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { field, page } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';

const TABLE = 'scf_sayimfisi';

/** Opens a new count. Its lines are entered afterwards, out of the list. */
export const NewStocktakeForm = defineForm({
  code: 'Scf2361SayimFisiEkle',
  title: 'Sayım Fişi Ekle',
  listScreen: 'Scf2350',
  saveQuestion: false,
  async template(_, app) {
    const rows: Values[] = resultOf(await app.callServer(methods.ustIslem)) ?? [];
    const operations = rows.map(row => [keyText(row._key), row.aciklama]).reverse();
    const depots = data.depoListIslem.map(row => [row._key, warehouseNameWithBranch(row)]);
    const combo = (name: string, title: string, choices: unknown[][], more = {}) =>
      field(`${TABLE}.${name}`, title, 'combo', { widgetinit: choices as any, ...more });
    return [
      page('Genel', [
        field(`${TABLE}.fisno`, 'Fiş No', 'keyedit', { mandatory: true, statu: 2, templateType: '' }),
        combo('_key_sis_depo', 'Depo', depots, { mandatory: true }),
        field(`${TABLE}.tarih`, 'Tarih', 'date', { mandatory: true }),
        combo('farkmiktarturu', 'Fiili/Gerçek', [
          ['fiili_stok', 'Fiili Stok'],
          ['gercek_stok', 'Gerçek Stok'],
        ]),
        field(`${TABLE}.aciklama`, 'Açıklama', 'text', { mandatory: true }),
        ...(operations.length
          ? [
              combo('_key_sis_ust_islem_turu', 'Üst İşlem Türü', [
                ['-1', ''],
                ...operations,
                ['0', 'Tanımlanmamış'],
              ]),
            ]
          : []),
      ]),
    ];
  },
  api: { add: 'scf_sayimfisi_ekle' },
  async afterSave(_, form, app) {
    const said = translate._('fiş numaralı depo sayım fişi eklenmiştir.');
    app.showMessage(`<<${form.values.fisno}>> ${said}`, 'Success');
    return undefined;
  },
  initialValues: form => ({ tarih: form.defaults.bookingDay }),
  saveChecks: [
    form => (form.values.fisno ? undefined : 'Fiş numarası girmelisiniz!'),
    form => (form.values.aciklama ? undefined : 'Açıklama girmelisiniz!'),
    'requiredFields',
  ],
  prepareBody: ({ _key_sis_ust_islem_turu: operation, ...kart }) => ({
    ...kart,
    durum: 1,
    ...(operation !== undefined && {
      _key_sis_ust_islem_turu: hasKey(operation) && operation !== '-1' ? operation : 0,
    }),
  }),
});
