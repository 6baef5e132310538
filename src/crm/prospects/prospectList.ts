/*
 * Sets up the list of prospects, from which the next steps with a prospect start: opportunities,
 * tasks, meeting notes, offers and reports. Rows come from miy_potansiyel_listele, but pictures,
 * files and removal work on scf_carikart, so a prospect is handled there as an account. Most row
 * actions pass the prospect on through two small helpers that give its key, code and name in the
 * shape the target takes. Adding has a right of its own, while viewing, changing and removing use
 * those of scf.scf1100.
 */
import { colors } from '@/core/colors';
import type { ProspectRow } from '@/core/records/crm';
import { branchOption, yesNoOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  defaultMenu,
  filesAction,
  photosAction,
  recordForm,
  reportAction,
  screenAction,
} from '@/framework/list/standardActions';
import { newTaskAction } from '@/framework/records/menuActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { openNewOffer } from './newOffer';
import { newOpportunityAction } from './newOpportunityAction';

const { TEXTORANGE, TEXTDARK } = colors;
/**
 * Cuts the row down to the three fields that identify an account, so the rest of the row doesn't
 * travel along. newOpportunityAction gets this object as it is; tasks, notes and reports get it
 * wrapped under carikartkodu.
 */
const accountOfProspect = ({ _key, carikartkodu, unvan }: ProspectRow) => ({ _key, carikartkodu, unvan });
/** Returns the prospect as forms and reports take an account. */
const accountParameter = (row: ProspectRow) => ({ carikartkodu: accountOfProspect(row) });

/** People and companies that may become customers. Offers, tasks and opportunities are made for them here. */
export const ProspectList = defineList<ProspectRow>({
  code: 'Miy1000',
  title: 'Potansiyel Müşteri Listesi',
  method: 'miy_potansiyel_listele',
  rights: {
    list: 'scf.scf1100.00',
    view: 'scf.scf1100.01',
    add: 'miy.miy1000.02',
    change: 'scf.scf1100.03',
    remove: 'scf.scf1100.04',
  },
  searchFields: ['unvan', 'tckimlikno', 'verginumarasi', 'carikartkodu'],
  options: [
    { ...yesNoOption('_carilerigoster', 'Carileri Göster', 'False'), isRemembered: true },
    branchOption('_key_sis_sube', { includesNone: true }),
    {
      key: 'durum',
      title: 'Durum',
      choices: [
        ['A', 'Aktif'],
        ['P', 'Pasif'],
      ],
      initialValue: 'A',
    },
  ],
  row: {
    nameField: 'unvan',
    photoKind: 'scf_carikart',
    valueTexts: { carikayitturu: { KRLS: 'Kuruluş', SHS: 'Şahıs' } },
    design: rowDesign(
      [
        `caripotansiyelturu ${TEXTORANGE} 12 left 4`,
        `ilgili ${TEXTDARK} 10 center 4`,
        `carikayitturu ${TEXTDARK} 12 right 4`,
      ],
      [`carikartkodu+unvan ${TEXTDARK} 12 left 8`],
      ['ilgili black 12 left 3', 'telefon1 black 10 center 3', 'ilce+"/"+sehir black 10 right 6'],
    ),
  },
  // Without a row a new prospect is being added. Just the title depends on that: form Scf1101 and
  // template miy1001 are the same in both cases.
  record: row =>
    recordForm('Scf1101', row ? 'Potansiyel Kart Bilgileri' : 'Yeni Potansiyel Müşteri Ekle', {
      template: 'miy1001',
    }),
  rowMenu: defaultMenu(
    newOpportunityAction(accountOfProspect),
    newTaskAction(accountParameter),
    screenAction(
      'Gts2001',
      'Görüşme Notu Ekle',
      row => ({ mod: 'New', title: 'Görüşme Notu Ekleme', parameters: accountParameter(row) }),
      { key: 'gorusme_notu', right: 'gts.gts2000.02' },
    ),
    {
      key: 'teklif_ver',
      text: 'Teklif Ver',
      right: 'scf.scf2500.00.02',
      screen: 'Scf2201',
      run: openNewOffer,
    },
    screenAction(
      'Scf2500',
      'Bağlı Teklifler',
      row => ({
        filterScreenParameter: [{ field: '_key_scf_carikart', operator: '=', value: row._key }],
        newParameters: { cariData: row },
      }),
      { key: 'bagli_teklifler', right: 'scf.scf2500.00' },
    ),
    photosAction('scf_carikart', 'Müşteri Resimleri'),
    filesAction('scf_carikart'),
  ),
  reports: [
    reportAction('miy9000a', 'Aktivite Raporu', accountParameter, 'miy.miy9000'),
    reportAction('miy9001a', 'Teklif Performans Raporu', accountParameter, 'miy.miy9001'),
  ],
  remove: { method: 'scf_carikart_sil', entityName: 'Potansiyel Müşteri' },
});
