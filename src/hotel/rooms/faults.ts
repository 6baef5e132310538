import { data } from '@/core/data';
import { defineForm } from '@/framework/form/define';
import { valueName } from '@/framework/form/template';
import type { FormDef } from '@/framework/form/types';
import { closed } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/define';
import { add, five, form, report } from '@/framework/list/entries';
import { launch } from '@/framework/list/open';
import { ALL, type Choice, type Ctx, type Row } from '@/framework/list/types';
import { grid } from '../grid';
import { openedRoom, reportedAnew, reportedNow } from './room';

const title = 'Arıza-Bakım Formu';
const STATES: Choice[] = [
  ['B', 'Bekliyor'],
  ['Ç', 'Çözüldü'],
  ['X', 'Çözülemiyor'],
];
const ofFault = ({ _key, fisno, adi }: Row) => ({ fisno: { _key, fisno }, adi: { _key, adi } });

/** What waits to be mended. A room opens it for itself and shows all that ever broke there. */
export const Ote3200 = defineList<Row>({
  code: 'Ote3200',
  title: 'Arıza Bakım Formu Listesi',
  method: 'ote_arizaformu_listele',
  rights: five('ote.ote3200'),
  base: ({ opening: { props } }) =>
    props.filterOdaNo ? { filters: [['odano', '=', props.filterOdaNo]] } : {},
  search: ['fisno'],
  options: [
    {
      key: 'durum',
      title: 'Bekliyor/Çözüldü/Çözülemiyor',
      choices: (c: Ctx): Choice[] => [
        ...(c.opening.props.filterOdaNo ? ([[ALL, 'Hepsi']] as Choice[]) : []),
        ...STATES,
      ],
      start: (c: Ctx) => (c.opening.props.filterOdaNo ? ALL : 'B'),
      part: (state: unknown) =>
        state === ALL ? {} : { filters: [['durum', state === 'Ç' ? '' : '=', state]] },
      untilFiltered: true,
    },
  ],
  row: {
    name: 'fisno',
    design: grid(['fisno', '', 'odano'], [], ['arizaaciklama', '', 'durum']),
    words: { durum: Object.fromEntries(STATES) },
  },
  record: form('Ote3201', title),
  add: [
    add('ariza', title, {}),
    {
      key: 'toplu',
      text: 'Toplu Arıza Formu',
      right: 'add',
      screen: 'Ote3201Toplu',
      run: (_, c) =>
        launch(
          'Ote3201Toplu',
          { mod: 'New', title: 'Toplu Arıza Formu', parameters: c.opening.newParameters },
          c,
        ),
    },
  ],
  remove: { method: 'ote_arizaformu_sil', entity: 'Arıza Bakım Formu' },
  reports: [
    report('ote3201a', 'Arıza Formu', ofFault, 'ote.ote3200.01'),
    report('ote3200a', 'Arıza Formları Listesi', ofFault, 'ote.ote3200.01'),
  ],
});

const fault = {
  title,
  template: ['ote3201', 'SHS'],
} satisfies Partial<FormDef>;

export const Ote3201 = defineForm({
  ...fault,
  code: 'Ote3201',
  lead: ['_key_ote_oda', 'arizaaciklama'],
  api: 'ote_arizaformu',
  clears: ['fisno', 'cozumtarihi', 'cozumsaati', 'cozenpersonel'],
  first: f => ({ bildiren: data.user_name, ...reportedNow(f, 'tarih', 'saat'), ...openedRoom(f) }),
  look: ({ v }) => closed('cozumtarihi cozumsaati cozenpersonel', v.durum !== 'Ç'),
  // What broke again waits to be mended again.
  rules: [reportedAnew('tarih', 'saat', () => ({ bildiren: data.user_name, durum: 'B' }))],
});

/** The same fault in many rooms: one form, a record for each. */
export const Ote3201Toplu = defineForm({
  ...fault,
  code: 'Ote3201Toplu',
  list: 'Ote3200',
  api: {
    get: 'ote_arizaformu_getir',
    add: (body, _, send) =>
      send('ote_toplu_arizaformu_ekle', { kart: { ...body, odakeys: body._key_ote_oda } }),
    change: 'ote_arizaformu_guncelle',
    copy: 'ote_arizaformu_ekle',
  },
  pages(pages, f) {
    // A stored form is about one room.
    if (f.mode === 'New')
      for (const field of pages[0]?.alanlar ?? [])
        if (valueName(field.fieldname) === '_key_ote_oda') field.widgettype = 'mlookup';
  },
  first: f => {
    const { _key_ote_oda: room } = openedRoom(f);
    return { ...reportedNow(f, 'tarih', 'saat'), ...(room && { _key_ote_oda: [room] }) };
  },
});
