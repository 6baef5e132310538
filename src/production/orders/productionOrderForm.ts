import type { ProductionOrder, ProductionOrderLine, ProductionOrderSource } from '@/core/records/production';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { rowDesign } from '@/framework/rows/rowDesign';
import { createStateRule, stateActions } from '@/production/orderStates';
import { CHANGE_STATE_RIGHT } from './productionOrderList';

const READ_METHOD = 'ure_uretim_emri_getir';
const SOURCE_NAMES: Record<string, string> = { '1': 'Alınan Sipariş', '2': 'Verilen Sipariş' };

/** The page of a linked order calls some of its columns otherwise than the record does. */
const withFormNames = (row: ProductionOrderSource) => ({
  ...row,
  stokbilgi: row.fisstokbilgi,
  tur: SOURCE_NAMES[String(row.kalemturu)] ?? 'Talep',
  fis: row._key_kalem,
});

/** One order with the work it consists of and the sales that wait for it. */
export const ProductionOrderForm = defineForm<ProductionOrder>({
  code: 'Ure3001',
  title: 'Üretim Emri',
  template: ['ure3001', ''],
  api: { read: READ_METHOD, add: READ_METHOD },
  viewOnly: true,
  convertRecord: (record: ProductionOrder) => ({
    ...record,
    m_satislar: (record.m_satislar ?? []).map(withFormNames),
  }),
  // The order itself is changed in the office; how far it is, also here.
  menuActions: stateActions.map(({ isShown, ...action }) => ({
    ...action,
    worksInViewMode: true,
    isShown: form => form.hasRight(CHANGE_STATE_RIGHT) && isShown!(form),
  })),
  rules: [createStateRule('ure_uretim_emri_durum_degistir', 'URETIMEMRI')],
  tabs: [
    {
      linesField: 'm_kalemler',
      lineForm: 'Ure3001IsEmirleri',
      card: rowDesign(
        ['isemrikodu #FF6D00 16 left 1', 'durum #666666 14 right 1'],
        ['aciklama black 14 left 5', 'yok'],
      ),
    },
    {
      linesField: 'm_satislar',
      lineForm: 'Ure3001BagliSiparisler',
      card: rowDesign(
        ['fisbilgi #FF6D00 16 left 5', 'fisstokbilgi black 14 left 5'],
        ['siptarih #FF6D00 14 left 1', 'yok'],
      ),
    },
  ],
});

export const ProductionOrderLineForm = defineLineForm<ProductionOrderLine, ProductionOrder>({
  code: 'Ure3001IsEmirleri',
});
export const ProductionOrderSourceForm = defineLineForm<ProductionOrderSource, ProductionOrder>({
  code: 'Ure3001BagliSiparisler',
});
