import { colors } from '@/core/colors';
import type { CustomerSourceRow, OpportunityTypeRow, TaskTypeRow } from '@/core/records/crm';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Returns a row's design with two lines: these two fields. */
const twoLineDesign = (code: string, text: string) =>
  rowDesign(
    [`${code} ${colors.LISTTEMPLATEDETAILRIGHTTEXT} 12 left 1`],
    [`${text} ${colors.TEXTDARK} 14 left 1`],
  );
/** Settings of lists from which other forms pick a record: a tap opens nothing. */
const onlyPicked = { tapAction: null, rowMenu: [designAction] };

/** Types of tasks that are in use. */
export const TaskTypeList = defineList<TaskTypeRow>({
  ...onlyPicked,
  code: 'Gts1900',
  title: 'Görev Tipleri Listesi',
  method: 'gts_gorev_tipi_listele',
  rights: { list: 'gts.gts1900.00', view: 'gts.gts1900.01' },
  baseRequest: { filters: [['durum', '=', 'A']] },
  searchFields: ['kodu', 'aciklama'],
  row: { nameField: 'kodu', design: twoLineDesign('kodu', 'aciklama') },
});

export const OpportunityTypeList = defineList<OpportunityTypeRow>({
  ...onlyPicked,
  code: 'Miy1200',
  title: 'Fırsat Tipi Listesi',
  method: 'miy_firsat_tipi_listele',
  rights: { list: 'miy.miy1200.00', view: 'miy.miy1200.01' },
  searchFields: ['aciklama', 'ekleyenkullaniciadi', '_date'],
  row: { nameField: 'kodu', design: twoLineDesign('kodu', 'aciklama') },
});

/** Where customers come from, such as a fair. */
export const CustomerSourceList = defineList<CustomerSourceRow>({
  ...onlyPicked,
  code: 'Crm1120',
  title: 'Müşteri Kaynak Listeleme',
  method: 'crm_musteri_kaynak_listele',
  rights: { list: 'crm.crm1120.00', view: 'crm.crm1120.01' },
  baseRequest: { filters: [['durum', '=', 'A']] },
  searchFields: ['kullaniciadi', 'musterikaynak', '_cdate'],
  row: { nameField: 'musterikaynak', design: twoLineDesign('musterikaynak', 'note') },
});
