import type { ProductionOrder, ProductionOrderLine, ProductionOrderSource } from '@/core/records/production';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { rowDesign } from '@/framework/rows/rowDesign';
import { moveRule, stateActions } from '../states';
import { CHANGE } from './Ure3000';

const read = 'ure_uretim_emri_getir';
const DOCUMENTS: Record<string, string> = { '1': 'Alınan Sipariş', '2': 'Verilen Sipariş' };

/** The page of a linked order calls some of its columns otherwise than the record does. */
const linked = (row: ProductionOrderSource) => ({
  ...row,
  stokbilgi: row.fisstokbilgi,
  tur: DOCUMENTS[String(row.kalemturu)] ?? 'Talep',
  fis: row._key_kalem,
});

/** One order with the work it consists of and the sales that wait for it. */
export const Ure3001 = defineForm<ProductionOrder>({
  code: 'Ure3001',
  title: 'Üretim Emri',
  template: ['ure3001', ''],
  api: { read: read, add: read },
  viewOnly: true,
  convertRecord: (record: ProductionOrder) => ({
    ...record,
    m_satislar: (record.m_satislar ?? []).map(linked),
  }),
  // The order itself is changed in the office; how far it is, also here.
  menuActions: stateActions.map(({ isShown, ...action }) => ({
    ...action,
    worksInViewMode: true,
    isShown: form => form.hasRight(CHANGE) && isShown!(form),
  })),
  rules: [moveRule('ure_uretim_emri_durum_degistir', 'URETIMEMRI')],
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

export const Ure3001IsEmirleri = defineLineForm<ProductionOrderLine, ProductionOrder>({
  code: 'Ure3001IsEmirleri',
});
export const Ure3001BagliSiparisler = defineLineForm<ProductionOrderSource, ProductionOrder>({
  code: 'Ure3001BagliSiparisler',
});
