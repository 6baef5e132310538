/*
 * Maps screen codes to functions that import a list's module only when called, so building this
 * table loads none of them.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Efa1010: () => import('./receivedEInvoiceList').then(m => m.ReceivedEInvoiceList),
  Efa1030: () => import('./sentEInvoiceList').then(m => m.SentEInvoiceList),
  // Shares its module with `Efa3040`; the two entries pick different exports.
  Efa1040: () => import('./templateLists').then(m => m.EInvoiceTemplateList),
  Efa2000: () => import('./eArchiveInvoiceList').then(m => m.EArchiveInvoiceList),
  Efa3000: () => import('./sentEDispatchNoteList').then(m => m.SentEDispatchNoteList),
  Efa3010: () => import('./receivedEDispatchNoteList').then(m => m.ReceivedEDispatchNoteList),
  Efa3040: () => import('./templateLists').then(m => m.EDispatchNoteTemplateList),
};
