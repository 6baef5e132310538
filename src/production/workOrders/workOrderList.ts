import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, keyText } from '@/core/keys';
import type { WorkOrderRow, WorkStationRow } from '@/core/records/production';
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { defineList } from '@/framework/list/defineList';
import { fetchRows } from '@/framework/list/listService';
import {
  designAction,
  reportAction,
  screenAction,
  showPhotos,
  standardRights,
} from '@/framework/list/standardActions';
import {
  type Choice,
  type ListAction,
  type ListContext,
  type ListOption,
  NO_RESTRICTION,
} from '@/framework/list/types';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { stateOption } from '@/production/orderStates';
import { askUser } from '@/ui/dialogs/dialogs';
import { pickDay } from '@/ui/fields/dayAndTimePickers';
import { type CurrentOperator, withOperatorCode } from './withOperatorCode';

/** Returns the key of the user's own station, "" if he has none. */
const userStation = () => keyText(data.ontanimli__key_ure_is_istasyonu);
/** Returns whether the user may see the work orders of all stations: without a station of his own he always may. */
const maySeeAllStations = () => !userStation() || hasRight('ure.ure1100.07');

/** Limits the list to one station, at first the user's own. He can't choose another one without the right to. */
const stationOption: ListOption = {
  key: '_key_ure_is_istasyonu',
  title: 'İş İstasyonu',
  limitsAccess: true,
  initialValue: () => userStation() || NO_RESTRICTION,
  isLocked: () => !maySeeAllStations(),
  async fetchChoices() {
    const rows = await fetchRows<WorkStationRow>('ure_is_istasyonu_listele', { limit: 500, offset: 0 });
    const stations = (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
    return maySeeAllStations() ? [[NO_RESTRICTION, 'Tüm İstasyonlar'], ...stations] : stations;
  },
};

/** Returns what limits a list to the records of this work order. */
const filterByWorkOrder = (row: WorkOrderRow) => ({
  listFilter: [{ field: '_key_ure_is_emri', value: row._key, operator: '=' }],
});

/** Asks the user, then lets the server compute the work order's costs again. */
const repriceAction: ListAction<WorkOrderRow> = {
  key: 'maliyetlendir',
  text: 'Yeniden Fiyatlandır',
  right: 'change',
  async run(row, list) {
    const question = {
      type: 'Warning',
      title: 'İş Emri',
      text: 'ure00014',
      choices: ['Evet', 'Hayır'],
    } as const;
    if ((await askUser(question)) === 'Evet')
      await list.sendRowChange(row, 'ure_is_emri_yeniden_fiyatlandir', { kart: { _key: row._key } });
  },
};

/**
 * Lets the user pick another delivery date and sends it. If the work order isn't linked to a delivery, only tells him
 * so.
 */
const deliveryDateAction: ListAction<WorkOrderRow> = {
  key: 'teslimatTarihi',
  text: 'Teslimat Tarihi',
  right: 'change',
  async run(row, list) {
    const _key = row.teslimattarihi_baglanti_key;
    if (!hasKey(_key)) return infoPanel.updatePanel('Bu iş emrinin teslimat bağlantısı yok.', 'Warning');
    const teslimattarihi = await pickDay('Teslimat Tarihi', row.teslimattarihi);
    if (teslimattarihi)
      await list.sendRowChange(row, 'ure_teslimat_tarihi_degistir', { kart: { _key, teslimattarihi } });
  },
};

/** Returns the operator who has given his code before the list was shown. */
const currentOperator = ({ screenParams }: ListContext): CurrentOperator =>
  screenParams.props as unknown as CurrentOperator;
/**
 * Returns the translated title after the operator's name, "Ümit · İş Emirleri": everybody at a shared device sees for
 * whom movements are recorded.
 */
const titleWithOperator = (title: string, list: ListContext) =>
  [currentOperator(list).operatorAdi, translate._(title)].filter(Boolean).join(' · ');

const listScreen = defineList<WorkOrderRow>({
  code: 'Ure3100',
  title: c => titleWithOperator('İş Emirleri', c),
  toolbar: [
    {
      key: 'operator',
      text: 'Operatörü Değiştir',
      icon: 'people',
      run: (_, c) => currentOperator(c).changeOperator(),
    },
  ],
  method: 'ure_is_emri_listele',
  rights: { ...standardRights('ure.ure3100'), add: undefined, remove: undefined },
  searchFields: ['firmaadi', 'aciklama'],
  options: [stateOption, stationOption],
  row: {
    nameField: 'isemrikodu',
    design: rowDesign(
      [
        'isemrikodu #FF6D00 14 left 4',
        '"İlg.Kul:"+kullaniciadi #1E8CCC 10 center 4',
        'baslangictarihi_plan 12 bold right 3',
      ],
      ['aciklama 14 left 8', 'yok', 'baslangicsaati_plan 11 right 2'],
    ),
  },
  record: (_, c) => ({
    ...recordForms.workOrder,
    title: titleWithOperator(recordForms.workOrder.title, c),
    parameters: () => ({ operatorKodu: currentOperator(c).operatorKodu }),
  }),
  rowMenu: [
    screenAction<WorkOrderRow>('Ure3110', 'Operatör Hareketleri', filterByWorkOrder, {
      key: 'operatorHareketleri',
    }),
    screenAction<WorkOrderRow>(
      'Scf2700',
      'Bağlı Malzeme Fişleri',
      row => ({ ...filterByWorkOrder(row), parameters: { sifTur: row.turu, sifType: 'MAL' } }),
      { key: 'bagliMalzemeFisi', right: 'scf.scf2700.00' },
    ),
    deliveryDateAction,
    repriceAction,
    {
      key: 'image_manager',
      text: 'Stok Resimleri',
      run: (row, c) => showPhotos('scf_stokkart', { _key: row.stokkey, stokkartkodu: row.stokkodu }, c),
    },
    designAction,
  ],
  reports: [
    reportAction(
      'ure3101a',
      'İş Emri',
      ({ _key, isemrikodu }) => ({ isemrikodu: { _key, isemrikodu } }),
      'ure.ure3100.01',
    ),
  ],
});

/** Lists the work orders of a station, once an operator has given his code. */
export const WorkOrderList = {
  ...withOperatorCode(listScreen),
  functional: withOperatorCode(listScreen.functional),
};
