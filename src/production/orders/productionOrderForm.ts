import type { ProductionOrder, ProductionOrderLine, ProductionOrderSource } from '@/core/records/production';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { rowDesign } from '@/framework/rows/rowDesign';
import { createStateRule, stateActions } from '@/production/orderStates';
import { CHANGE_STATE_RIGHT } from './productionOrderList';

const READ_METHOD = 'ure_uretim_emri_getir';
/** Kinds of documents that a production order can be made for, by `kalemturu`. All others are requests. */
const SOURCE_NAMES: Record<string, string> = { '1': 'Alınan Sipariş', '2': 'Verilen Sipariş' };

/**
 * Returns a copy of a linked document that has some values also under the names that the form's page reads: product
 * (`stokbilgi`), kind as text (`tur`: "Alınan Sipariş", "Verilen Sipariş" or "Talep") and line (`fis`).
 */
const withFormNames = (row: ProductionOrderSource) => ({
  ...row,
  stokbilgi: row.fisstokbilgi,
  tur: SOURCE_NAMES[String(row.kalemturu)] ?? 'Talep',
  fis: row._key_kalem,
});

/**
 * Shows a production order with its work orders and the documents that it was made for. Only its state can be changed.
 */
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
  // Only the office changes the order itself. Its state can also be changed in the app.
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

/** Shows one of the production order's work orders. */
export const ProductionOrderLineForm = defineLineForm<ProductionOrderLine, ProductionOrder>({
  code: 'Ure3001IsEmirleri',
});
/** Shows one of the documents that the production order was made for. */
export const ProductionOrderSourceForm = defineLineForm<ProductionOrderSource, ProductionOrder>({
  code: 'Ure3001BagliSiparisler',
});
