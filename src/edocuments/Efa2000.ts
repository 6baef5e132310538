/*
 * Sets up the outgoing list of e-archive invoices, split by state alone: B and X wait to be sent,
 * E and R have been. `send` is meant to take a row from the first tab to the second, where
 * `archive` is offered; `view` is in both and opens the commercial invoice behind the row. A row
 * in state 0 or A has a text but fits neither tab.
 */
import type { EArchiveInvoiceRow } from '@/core/records/edocuments';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import type { Condition } from '@/framework/list/types';
import { archivedFor, invoiceBehind, invoicePicture, opens, sentRow } from './boxes';
import { creditFor } from './credit';
import { operation } from './operations';

const METHOD = 'efa_earsiv_listele';
const VIEW = 'efa.efa2000.08';
const WAITING: Condition[] = [['durum', 'IN', 'B, X']];

const send = operation<EArchiveInvoiceRow>({
  key: 'gonder',
  text: 'E-Arşiv Gönder',
  right: 'efa.efa2000.01',
  number: 'faturano',
  ask: 'Fatura entegratöre gönderilsin mi?',
  method: 'efa_earsiv_gonder',
  params: row => ({ earsivkeys: [row._key] }),
  done: row => `E-arşiv faturası entegratöre iletilmiştir. (Fatura No:${row.faturano})`,
  place: { method: METHOD, filters: WAITING },
  // Either state of the second tab counts as sent. A row that went from B to X fails the test,
  // since X is still part of `WAITING`.
  became: ({ durum }) => ['E', 'R'].includes(durum),
  credit: true,
});
const archive = operation<EArchiveInvoiceRow>({
  key: 'arsivle',
  text: 'Faturayı Arşivle',
  right: 'efa.efa2000.09',
  number: 'faturano',
  ask: 'efa0199',
  method: 'efa_earsiv_arsivle',
  params: row => ({ earsivkeys: [row._key], extraInfo: row.faturano }),
  done: 'kodlu e-fatura arşivlendi.',
});
const view = opens('_key_scf_fatura', VIEW, 'efa0187');

const row = {
  ...sentRow('faturano', 'eposta'),
  valueTexts: {
    durum_txt: {
      0: '-',
      B: 'Bekliyor',
      E: 'Entegratöre İletildi',
      R: 'Raporlandı',
      X: 'HATALI',
      A: 'Dosyadan Aktarıldı',
    },
  },
  // Must come after the spread, because it replaces the `stateGround` that `sentRow` brings along.
  // Only X is coloured here, by its code and not by the words of `durum_txt`.
  backgroundColor: ({ durum }: EArchiveInvoiceRow) => (durum === 'X' ? '#FFE4E4' : undefined),
};

/** Invoices for everybody who isn't registered for e-invoices. */
export const Efa2000 = defineList<EArchiveInvoiceRow>({
  code: 'Efa2000',
  title: 'E-Arşiv Giden Kutusu',
  method: METHOD,
  rights: { list: 'efa.efa2000.00', view: VIEW },
  searchFields: ['faturano'],
  row,
  record: invoiceBehind(VIEW),
  tapAction: view,
  reports: [invoicePicture('E-Arşiv', VIEW, 'efa2000')],
  addMenu: [],
  headers: [creditFor('e-arşiv')],
  tabs: [
    { label: 'efa0179', baseRequest: { filters: WAITING }, rowMenu: [send, view, designAction] },
    {
      label: 'efa0181',
      baseRequest: { filters: [['durum', 'IN', 'E, R']] },
      options: [archivedFor('efa.efa2000.10')],
      rowMenu: [view, archive, designAction],
    },
  ],
});
