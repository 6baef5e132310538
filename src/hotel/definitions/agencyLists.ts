import type { AgencyContractRow, AgencyRow, GuestCardRow } from '@/core/records/hotel';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction, reportAction } from '@/framework/list/standardActions';
import { hotelRowDesign, viewRights } from '@/hotel/hotelRowDesign';

/** The cards with which guests who are staying charge things to their rooms. Only to be picked. */
export const GuestCardList = defineList<GuestCardRow>({
  code: 'Ote1060',
  title: 'Pos Kartları',
  method: 'ote_poskarti_listele',
  rights: viewRights('ote1060'),
  baseRequest: {
    filters: [
      ['rezdurumu', '=', 'K'],
      ['durum', '=', 'A'],
    ],
  },
  searchFields: ['kartno'],
  row: {
    nameField: 'kartno',
    design: hotelRowDesign(['kartno', '', '"Oda No:"+odano'], ['misafiradisoyadi']),
  },
  tapAction: null,
});

/** Returns the agency's account as a parameter for reports, under both names by which reports ask for it. */
const accountParameters = (row: AgencyRow) => {
  const linked = { _key: row._key_scf_carikart, carikartkodu: row.baglicarikodu };
  return { baglicarikodu: linked, carikartkodu: linked };
};

/** Travel agencies, with reports about their accounts. */
export const AgencyList = defineList<AgencyRow>({
  code: 'Ote2000',
  title: 'Acente Listesi',
  method: 'ote_acente_listele',
  rights: viewRights('ote2000'),
  searchFields: ['adi', 'kodu'],
  options: [statusOption('Aktif-Pasif')],
  row: {
    nameField: 'adi',
    design: hotelRowDesign(['kodu', '', 'kontratdovizadi'], [], ['adi', '', 'odemesekli+doviz1']),
  },
  tapAction: null,
  rowMenu: [designAction],
  reports: row =>
    row._key_scf_carikart
      ? [
          reportAction('scf1110a', 'Cari Hesap Ekstresi', accountParameters, 'ote.ote2000.00'),
          reportAction('scf1111a', 'Cari Hesap Mutabakat Formu', accountParameters, 'scf.scf1100.05'),
          reportAction('ote2020a', 'Acente Kredi Kapatma Fişleri', accountParameters, 'ote.ote1200.00'),
        ]
      : [],
});

/** Contracts with travel agencies: their days, currency and number. Only to be looked at and printed. */
export const AgencyContractList = defineList<AgencyContractRow>({
  code: 'Ote2100',
  title: 'Acente Kontratları',
  method: 'ote_acente_kontrat_listele',
  rights: viewRights('ote2100'),
  searchFields: ['acentaadi', 'kontratno', 'aciklama'],
  options: [statusOption('Aktif-Pasif')],
  row: {
    nameField: 'kontratno',
    design: hotelRowDesign(
      ['acentaadi+"-"+acentakodu', '', 'kontratno+"/"+dovizadi'],
      [],
      ['baslangictarihi+"/"+bitistarihi', '', 'aciklama'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
  reports: [
    reportAction(
      'ote2101a',
      'Acenta Kontratı',
      ({ _key, kontratno }) => ({ kontratno: { _key, kontratno } }),
      'ote.ote2100.00',
    ),
  ],
});
