import type { AgencyContractRow, AgencyRow, GuestCardRow } from '@/core/records/hotel';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction, reportAction } from '@/framework/list/standardActions';
import { hotelRowDesign, viewRights } from '@/hotel/hotelRowDesign';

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

/** An agency owes and pays through its current account. Some reports ask for it by a name of its own. */
const accountParameters = (row: AgencyRow) => {
  const linked = { _key: row._key_scf_carikart, carikartkodu: row.baglicarikodu };
  return { baglicarikodu: linked, carikartkodu: linked };
};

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
