import { firstDayOfPeriod } from '@/core/fiscalPeriod';
import { fetchHotelDay } from '@/core/hotelDay';
import { infoPanel, showWhileWaiting } from '@/core/infoPanel';
import { keyText, sameKey } from '@/core/keys';
import { folioKinds } from '@/core/methods';
import type { ReservationRow } from '@/core/records/hotel';
import type { Right } from '@/core/rights';
import { appServices } from '@/framework/appServices';
import { fetchRows } from '@/framework/list/listService';
import { openRecord, pushScreen } from '@/framework/list/openRecord';
import type { ListAction, ListContext, Params, RecordForm } from '@/framework/list/types';
import { recordForms } from '@/framework/records/recordForms';
import { shownKind, stayLabel } from './reservationStates';

/**
 * An entry in the menu of a stay. `states`: in which lists it is shown, "R" expected guests, "K" guests who are here,
 * "A" those who have left.
 */
type StayAction = ListAction<ReservationRow> & { states: string };

/**
 * Returns the stay's number, guest, room and days under the names by which forms read them from `screenParams`: {
 * keyNo, rezNo, odaKey, baslangictarihi, … }.
 */
const parametersOfStay = (row: ReservationRow): Params => ({
  keyNo: row._key,
  rezNo: row.rezno,
  rezLookupBilgi: row.rezno,
  misafiradisoyadi: row.misafiradisoyadi,
  odaKey: row._key_ote_oda,
  odaNo: row.odano,
  baslangictarihi: row.gelistarihi,
  bitistarihi: row.ayrilistarihi,
});

/** Returns a menu entry that opens the form `screen` for a new record about the stay, such as a note. */
const newRecordOfStay = (
  states: string,
  key: string,
  text: string,
  right: Right,
  screen: string,
  moreParameters: (row: ReservationRow) => Params = () => ({}),
): StayAction => ({
  states,
  key,
  text,
  right,
  screen,
  run: (row, list) =>
    pushScreen(
      screen,
      { title: text, mod: 'New', parameters: { ...parametersOfStay(row), ...moreParameters(row) } },
      list,
    ),
});

/**
 * Returns a menu entry that opens the form for a charge, a refund or a credit of the stay. With a `type` it is a sale
 * that is paid at once.
 */
const newFolioEntry = (
  key: string,
  text: string,
  right: Right,
  selectedMenuItem: string,
  type?: string,
): StayAction => newRecordOfStay('RK', key, text, right, 'Ote1201', () => ({ selectedMenuItem, type }));

/**
 * Returns a menu entry that opens the form for a new cash slip of the stay, which finds out itself what is owed.
 * `fisTuru`: kind of slip, "OTAH" for money from the guest, "OODM" for money to him.
 */
const newCashSlipOfStay = (key: string, text: string, right: Right, fisTuru: string): StayAction => ({
  states: 'RK',
  key,
  text,
  right,
  screen: 'Scf3101',
  run: ({ _key, rezno, misafiradisoyadi }, list) =>
    pushScreen(
      'Scf3101',
      {
        title: text,
        mod: 'New',
        data: { _key, rezlookupbilgi: rezno, misafiradisoyadi },
        parameters: { fisTuru },
      },
      list,
    ),
});

/**
 * Returns a menu entry that opens the form (`record`) for a new slip that isn't about the stay, such as an exchange of
 * currencies.
 */
const newSlip = (
  key: string,
  text: string,
  right: Right,
  record: RecordForm,
  moreParameters?: (row: ReservationRow) => Params,
): StayAction => ({
  states: 'RK',
  key,
  text,
  right,
  screen: record.screen,
  run: (row, list) => openRecord({ ...record, title: text }, 'New', undefined, list, moreParameters?.(row)),
});

/**
 * Fetches the other stays of guests who are here, and opens the screen where charges of this stay can be moved to one
 * of them. Doesn't wait for it. Shows a message instead if there is no other stay, or something couldn't be read.
 */
async function openFolioTransfer(row: ReservationRow, list: ListContext): Promise<void> {
  const living = [{ field: 'durum', operator: '=' as const, value: 'K' }];
  const stays = await fetchRows('ote_rezervasyonkarti_listele', {
    filters: living,
    sorts: [],
    params: {},
    limit: 500,
    offset: 0,
  });
  if (!stays) return infoPanel.updatePanel('Hedef folyolar okunamadı.', 'Warning');
  const hedefFolyo = stays
    .filter(other => !sameKey(other._key, row._key))
    .sort((a, b) => String(a.odano).localeCompare(String(b.odano), 'tr', { numeric: true }))
    .map(other => [keyText(other._key), stayLabel({ ...other, rezno: '' })]);
  if (!hedefFolyo.length) return infoPanel.updatePanel('Aktarılacak başka folyo yok.', 'Warning');
  const programtarihi = await showWhileWaiting(fetchHotelDay(appServices.callServer));
  if (!programtarihi) return infoPanel.updatePanel('Program tarihi okunamadı.', 'Warning');
  // A stay can have charges from before the fiscal period, which can't be moved.
  const baslangic = [row.gelistarihi, firstDayOfPeriod()].filter(Boolean).sort()[0];
  const { _key, odano } = row;
  pushScreen('Ote1200Transfer', { _key, odano, hedefFolyo, programtarihi, baslangic }, list);
}

const stayActions: StayAction[] = [
  newRecordOfStay('RK', 'konaklama_notekle', 'Not Ekle', 'ote.ote1700.02', 'Ote1701'),
  newRecordOfStay('K', 'konaklama_arizaformu', 'Arıza Formu Aç', 'ote.ote3200.02', 'Ote3201'),
  newRecordOfStay('K', 'konaklama_kayipesya', 'Kayıp Eşya Formu Aç', 'ote.ote3100.02', 'Ote3101'),
  newRecordOfStay('K', 'konaklama_yorumsikayet', 'Yorum-Şikayet Ekle', 'ote.ote1120.02', 'Ote1121'),
  newRecordOfStay('K', 'konaklama_depozitofisi', 'Depozito Fişi Ekle', 'ote.ote1070.02', 'Ote1071'),
  newRecordOfStay('KA', 'konaklama_sanalodafisi', 'Sanal Oda Fişi Ekle', 'ote.ote1080.02', 'Ote1081'),
  newFolioEntry('folyo_islem', 'Folyo İşlemi', 'ote.ote1200.02.01', folioKinds.charge),
  newFolioEntry('folyo_iade', 'Folyo İade', 'ote.ote1200.02.02', folioKinds.refund),
  newFolioEntry('kredi_kapatma', 'Kredi Kapatma', 'ote.ote1200.02.03', folioKinds.credit),
  newCashSlipOfStay('odadan_tahsilat', 'Odadan Tahsilat (Kasa)', 'ote.ote1210.01.01', 'OTAH'),
  newCashSlipOfStay('odaya_odeme', 'Odaya Ödeme (Kasa)', 'ote.ote1210.01.02', 'OODM'),
  newFolioEntry('pesin_satis', 'Peşin Satış (Kasa)', 'ote.ote1210.01.01', folioKinds.charge, 'pesin_satis'),
  newSlip('doviz_bozdurma', 'Döviz Bozdurma (Kasa)', 'scf.scf3200.02', recordForms.exchange),
  newSlip('kasa_avansi', 'Kasa Avansı (Virman Borç)', 'scf.scf3100.02.02.02', recordForms.cashSlip, () => ({
    fisTuru: 'VRBO',
  })),
  newSlip(
    'kasa_teslimi',
    'Kasa Avansı (Virman Alacak)',
    'scf.scf3100.02.02.03',
    recordForms.cashSlip,
    () => ({
      fisTuru: 'VRAL',
    }),
  ),
  newSlip('gelen_havale', 'Gelen Havale (Banka)', 'bcs.bcs1100.02.02', recordForms.bankSlip, row => ({
    fisTur: 'GEHVL',
    // Not a value of the form, because the draft would then belong to this stay alone.
    folyo: { adi: stayLabel(row) },
  })),
  {
    states: 'RK',
    key: 'folyo_transfer',
    text: 'Folyo Transfer',
    right: 'ote.ote1200.07',
    screen: 'Ote1200Transfer',
    run: openFolioTransfer,
  },
];

/** Returns the menu entries for the stays that the list shows now. [] if it mixes several states. */
export const stayActionsOf = (list: ListContext): ListAction<ReservationRow>[] =>
  stayActions.filter(({ states }) => states.includes(shownKind(list).state ?? '-'));
