/*
 * Declares lists of import and export papers, of depreciation and of service bookings. None of
 * them has a record form or a remove entry: a tap does nothing, and the row menu holds just
 * `designAction`. The import and export list is the one that depends on how it was opened:
 * `isExport` reads the third element of the first filter, and both the storage name and the title
 * follow from its answer.
 */
import { colors } from '@/core/colors';
import type { DepreciationRow, ImportExportRow, ServiceBookingRow } from '@/core/records/system';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import type { ListParams } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Imports and exports come from one list, which is opened with 1 or 2. */
const isExport = ({ requestPart }: ListParams): boolean => Number(requestPart.filters?.[0]?.[2]) === 2;

/** Papers of imports or exports. Only to look at. */
export const ImportExportList = defineList<ImportExportRow>({
  code: 'Ith1000',
  // Gives imports and exports different storage names, so what is kept under one does not mix with
  // the other. A first filter ending in 2 or '2' gives Ith10002, since `Number` accepts both. With
  // no filter, `Number(undefined)` is NaN and the name is Ith10001, that of imports.
  storageName: opening => (isExport(opening) ? 'Ith10002' : 'Ith10001'),
  // Gets the list, not the opening parameters, and so has to hand `screenParams` to `isExport`. As
  // both functions use the same test, the title and storage name agree.
  title: list => (isExport(list.screenParams) ? 'İhracat Kart Tanımları' : 'İthalat Kart Tanımları'),
  method: 'ith_kart_listele',
  rights: { list: 'ith.ith1000.00', view: 'ith.ith1000.01' },
  hasOptionsPage: false,
  row: {
    nameField: 'kodu',
    design: rowDesign(
      [`kodu ${colors.LISTTEMPLATEDETAILRIGHTTEXT} 12 left 8`, `gcgbtarihi ${colors.TEXTDARK} 12 right 1`],
      [`carihesap_unvan ${colors.TEXTDARK} 14 left 8`, 'aciklama black 11 right 4'],
      ['baglifaturalar black 10 left 8'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});

/** What the company's assets have lost in value. Only to look at. */
export const DepreciationList = defineList<DepreciationRow>({
  code: 'Dmr1100',
  title: 'Amortisman ve Değerleme Tablosu',
  method: 'dmr_amortisman_listele',
  rights: { list: 'dmr.dmr1100.00', view: 'dmr.dmr1100.01' },
  searchFields: ['tarih', 'yontem'],
  row: {
    nameField: 'demirbaskodu',
    design: rowDesign(
      ['demirbaskodu #FF6D00 14 left 1', 'demirbasadi #FF6D00 14 left 1'],
      ['amortismanzamani black 14 left 1 bold', `tarih ${colors.TEXTSUCCESS} 14 right 1`],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});

/** Requests for a service at a certain time. Only to look at. */
export const ServiceBookingList = defineList<ServiceBookingRow>({
  code: 'Rez1100',
  title: 'Hizmet Rezervasyon Talepleri',
  method: 'rez_rezervasyonfisi_listele',
  rights: { list: 'rez.rez1100.00', view: 'rez.rez1100.01' },
  searchFields: ['tarih', 'fisno'],
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['fisno #FF6D00 14 left 1', 'carikodu #FF6D00 14 left 1'],
      ['kisisayisi black 14 left 1 bold sayi', `kayittarihi ${colors.TEXTSUCCESS} 14 right 1`],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});
