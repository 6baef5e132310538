import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Efa1010: () => import('./Efa1010').then(m => m.ReceivedEInvoiceList),
  Efa1030: () => import('./Efa1030').then(m => m.SentEInvoiceList),
  Efa1040: () => import('./templates').then(m => m.EInvoiceTemplateList),
  Efa2000: () => import('./Efa2000').then(m => m.EArchiveInvoiceList),
  Efa3000: () => import('./Efa3000').then(m => m.SentEDispatchNoteList),
  Efa3010: () => import('./Efa3010').then(m => m.ReceivedEDispatchNoteList),
  Efa3040: () => import('./templates').then(m => m.EDispatchNoteTemplateList),
};
