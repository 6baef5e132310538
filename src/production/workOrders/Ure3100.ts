import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, keyText } from '@/core/keys';
import type { WorkOrderRow, WorkStationRow } from '@/core/records/production';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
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
import { askUser } from '@/ui/dialogs/dialogs';
import { pickDay } from '@/ui/fields/dayAndTimePickers';
import { stateOption } from '../states';
import { type AtWork, gated } from './Gate';

const ownStation = () => keyText(data.ontanimli__key_ure_is_istasyonu);
/** Who belongs to one station sees the others only with this right. */
const seesAll = () => !ownStation() || zxcommon.getAuth('ure.ure1100.07');

const station: ListOption = {
  key: '_key_ure_is_istasyonu',
  title: 'İş İstasyonu',
  limitsAccess: true,
  initialValue: () => ownStation() || NO_RESTRICTION,
  isLocked: () => !seesAll(),
  async fetchChoices() {
    const rows = await fetchRows<WorkStationRow>('ure_is_istasyonu_listele', { limit: 500, offset: 0 });
    const stations = (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
    return seesAll() ? [[NO_RESTRICTION, 'Tüm İstasyonlar'], ...stations] : stations;
  },
};

const ofWork = (row: WorkOrderRow) => ({
  listFilter: [{ field: '_key_ure_is_emri', value: row._key, operator: '=' }],
});

const reprice: ListAction<WorkOrderRow> = {
  key: 'maliyetlendir',
  text: 'Yeniden Fiyatlandır',
  right: 'change',
  async run(row, c) {
    const question = {
      type: 'Warning',
      title: 'İş Emri',
      text: 'ure00014',
      choices: ['Evet', 'Hayır'],
    } as const;
    if ((await askUser(question)) === 'Evet')
      await c.sendRowChange(row, 'ure_is_emri_yeniden_fiyatlandir', { kart: { _key: row._key } });
  },
};

const delivery: ListAction<WorkOrderRow> = {
  key: 'teslimatTarihi',
  text: 'Teslimat Tarihi',
  right: 'change',
  async run(row, c) {
    const _key = row.teslimattarihi_baglanti_key;
    if (!hasKey(_key)) return infoPanel.updatePanel('Bu iş emrinin teslimat bağlantısı yok.', 'Warning');
    const teslimattarihi = await pickDay('Teslimat Tarihi', row.teslimattarihi);
    if (teslimattarihi)
      await c.sendRowChange(row, 'ure_teslimat_tarihi_degistir', { kart: { _key, teslimattarihi } });
  },
};

const atWork = ({ screenParams }: ListContext): AtWork => screenParams.props as unknown as AtWork;
/** On a device that goes from hand to hand everybody sees whose movements are recorded. */
const titled = (title: string, c: ListContext) =>
  [atWork(c).operatorAdi, translate._(title)].filter(Boolean).join(' · ');

const list = defineList<WorkOrderRow>({
  code: 'Ure3100',
  title: c => titled('İş Emirleri', c),
  toolbar: [
    {
      key: 'operator',
      text: 'Operatörü Değiştir',
      icon: 'people',
      run: (_, c) => atWork(c).changeOperator(),
    },
  ],
  method: 'ure_is_emri_listele',
  rights: { ...standardRights('ure.ure3100'), add: undefined, remove: undefined },
  searchFields: ['firmaadi', 'aciklama'],
  options: [stateOption, station],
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
    title: titled(recordForms.workOrder.title, c),
    parameters: () => ({ operatorKodu: atWork(c).operatorKodu }),
  }),
  rowMenu: [
    screenAction<WorkOrderRow>('Ure3110', 'Operatör Hareketleri', ofWork, { key: 'operatorHareketleri' }),
    screenAction<WorkOrderRow>(
      'Scf2700',
      'Bağlı Malzeme Fişleri',
      row => ({ ...ofWork(row), parameters: { sifTur: row.turu, sifType: 'MAL' } }),
      { key: 'bagliMalzemeFisi', right: 'scf.scf2700.00' },
    ),
    delivery,
    reprice,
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

export const Ure3100 = { ...gated(list), functional: gated(list.functional) };
