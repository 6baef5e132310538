import { hasKey } from '@/core/keys';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/define';
import { beginsOnDay } from '@/framework/form/hotelDay';
import { unless } from '@/framework/form/unless';
import { isPlanned } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/define';
import { five, form, report } from '@/framework/list/entries';
import { openedStay } from '../folio/money';
import { grid } from '../grid';
import { openedRoom } from '../rooms/room';

export const Ote1120 = defineList({
  code: 'Ote1120',
  title: 'Misafir Yorumları Listesi',
  method: 'ote_misafiryorum_listele',
  rights: five('ote.ote1120'),
  search: ['misafiradisoyadi', 'yorumtext', 'puan'],
  row: {
    name: 'yorumtext',
    design: grid(
      ['rezno+"-"+odano', '', 'misafiradisoyadi+"/"+puan sayi'],
      [],
      ['tarih+"/"+departmanadi', '', 'yorumtext'],
    ),
  },
  record: form('Ote1121', 'Misafir Yorumu'),
  remove: { method: 'ote_misafiryorum_sil', entity: 'Misafir Yorumu' },
  reports: [report('ote1120a', 'Misafir Yorumları', () => ({}), 'ote.ote1120.00')],
});

export const Ote1121 = defineForm({
  code: 'Ote1121',
  title: 'Misafir Yorumu',
  template: ['ote1121', 'SHS'],
  api: 'ote_misafiryorum',
  first: f => ({
    _key_ote_departman: 0,
    puan: 1,
    ...openedStay(f),
  }),
  look: ({ v }) => ({
    _key_ote_departman: v.$departments && { kind: 'combo', choices: v.$departments },
    puan: { kind: 'combo', choices: [1, 2, 3, 4, 5].map(stars => [stars, '*'.repeat(stars)]) },
  }),
  rules: [
    beginsOnDay('tarih'),
    {
      on: 'open',
      async run(_, io) {
        const rows = resultOf(await io.call('ote_departman_listele'));
        if (!rows) return;
        const choices = rows.map((row: any) => [row._key, `${row.kodu} / ${row.aciklama}`]);
        return { set: { $departments: [[0, 'Belirtilmemiş'], ...choices] } };
      },
    },
  ],
});

export const Ote1700 = defineList({
  code: 'Ote1700',
  title: 'Not Listesi',
  method: 'ote_notlar_listele',
  rights: five('ote.ote1700'),
  search: ['aciklama', 'odano', 'kimden'],
  row: {
    name: 'aciklama',
    design: grid(['durum+"-"+turu', '', 'misafirbilgisi+"/"+odano'], [], ['tarih+"/"+saat', '', 'aciklama']),
  },
  record: form('Ote1701', 'Misafir Notu'),
  remove: { method: 'ote_notlar_sil', entity: 'Not' },
  reports: [report('ote1700a', 'Not Listesi', () => ({}), 'ote.ote1700.00')],
});

export const Ote1701 = defineForm({
  code: 'Ote1701',
  title: 'Misafir Notu',
  template: ['ote1701', 'SHS'],
  api: 'ote_notlar',
  first: f => ({
    ...openedRoom(f),
    ...(hasKey(f.opener.keyNo) && {
      _key_ote_rezervasyonkarti: { _key: f.opener.keyNo, rezno: f.opener.misafiradisoyadi },
    }),
  }),
  rules: [
    unless(beginsOnDay('tarih'), isPlanned),
    {
      on: '_key_ote_rezervasyonkarti',
      run: (_form, _io, { row }) =>
        row && {
          set: {
            _key_ote_oda: hasKey(row._key_ote_oda) ? { _key: row._key_ote_oda, odano: row.odano } : null,
          },
        },
    },
  ],
});
