import { formatNumber, toBigOrZero } from '@/core/numbers';
import type { ReservationRow, VirtualRoomSlip, VirtualRoomSlipRow } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { defineForm } from '@/framework/form/defineForm';
import type { Form } from '@/framework/form/types';
import { defineList } from '@/framework/list/defineList';
import { recordForm, standardRights } from '@/framework/list/standardActions';
import { currencyTextOf } from '@/framework/records/amountCurrency';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';
import { linkDaysAndNights, nightsBetween } from './nights';
import {
  addTotalField,
  createTotalParts,
  mainCurrencyValues,
  rateFieldState,
  stayOfOpeningScreen,
} from './slipValues';

const title = 'Sanal Oda Fişi';

/** Charges for days on which a stay has no room of the hotel, such as a day guest's. */
export const VirtualRoomSlipList = defineList<VirtualRoomSlipRow>({
  code: 'Ote1080',
  title: 'Sanal Oda Fişi Listesi',
  method: 'ote_sanalodafisi_listele',
  rights: standardRights('ote.ote1080'),
  searchFields: ['rezmisafiradi', 'aciklama', 'fisno'],
  row: {
    nameField: 'fisno',
    design: hotelRowDesign(
      ['rezodano+"-"+fisno', '', 'rezmisafiradi'],
      [],
      ['baslangictarihi+"/"+bitistarihi', '', 'toplamtutar+dovizadi+dovizkuru'],
    ),
  },
  record: recordForm('Ote1081', title),
  remove: { method: 'ote_sanalodafisi_sil', entityName: title },
});

const { rate, linkedFields, ...lira } = createTotalParts('gunluktutar');

/**
 * Returns a line for the question before a save, so that the price for a day isn't taken for the total: "3 gün × 100,00
 * TL = 300,00 TL". False for a single day, or if the days are missing.
 */
function describeTotal({ values }: Form<VirtualRoomSlip>): string | false {
  const days = Number(values.geceleme);
  const [one, all] = [1, days].map(count => {
    const sum = toBigOrZero(values.gunluktutar).times(count).toFixed();
    return `${formatNumber(sum, 2)} ${currencyTextOf('ote_sanalodafisi.gunluktutar', values)}`;
  });
  return days > 1 && `${days} ${translate._('gün')} × ${one} = ${all}`;
}

/** A charge by the day to a stay without a room of the hotel. */
export const VirtualRoomSlipForm = defineForm<VirtualRoomSlip>({
  ...lira,
  code: 'Ote1081',
  leadingFields: ['_key_ote_rezervasyonkarti', 'gunluktutar'],
  title,
  template: ['ote1081', 'SHS'],
  api: 'ote_sanalodafisi',
  emptiedInCopy: ['fisno'],
  adaptPages: addTotalField('ote_sanalodafisi'),
  initialValues(form) {
    const { baslangictarihi, bitistarihi } = form.screenParams;
    const geceleme = nightsBetween(baslangictarihi, bitistarihi);
    const stay = geceleme !== null && { baslangictarihi, bitistarihi, geceleme };
    return { ...mainCurrencyValues(form), ...stayOfOpeningScreen(form), ...stay };
  },
  fieldStates: rateFieldState,
  confirmationRules: [describeTotal],
  linkedFields: [...linkedFields, linkDaysAndNights('baslangictarihi', 'bitistarihi')],
  rules: [
    rate,
    {
      // The form began with the days of the stay. They change with it, unless the user has typed others.
      on: '_key_ote_rezervasyonkarti',
      run(form, _, { row }: { row?: Partial<ReservationRow> }) {
        const followsStay =
          form.screenParams.baslangictarihi &&
          !form.lastSetByUser('baslangictarihi', 'bitistarihi', 'geceleme');
        const { gelistarihi: baslangictarihi = null, ayrilistarihi: bitistarihi = null } = row ?? {};
        return followsStay ? { set: { baslangictarihi, bitistarihi } } : undefined;
      },
    },
  ],
});
