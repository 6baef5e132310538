import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf3000: () => import('./boxes/cashBoxList').then(m => m.CashBoxList),
  Scf3001: () => import('./boxes/cashBoxForm').then(m => m.CashBoxForm),
  Scf3010: () => import('./boxes/cashMovementList').then(m => m.CashMovementList),
  Scf3100: () => import('./slips/cashSlipList').then(m => m.CashSlipList),
  Scf3100Functional: () => import('./slips/cashSlipList').then(m => m.CashSlipList.functional),
  Scf3101: () => import('./slips/cashSlipForm').then(m => m.CashSlipForm),
  Scf3110: () => import('./slips/bulkCashSlipList').then(m => m.BulkCashSlipList),
  Scf3200: () => import('./exchange/exchangeList').then(m => m.ExchangeList),
  Scf3201: () => import('./exchange/exchangeForm').then(m => m.ExchangeForm),
  Scf4200: () => import('./payment/InvoicePaymentScreen').then(m => m.InvoicePaymentScreen),
  Scf4210: () => import('./payment/invoicePaymentList').then(m => m.InvoicePaymentList),
  Scf4300: () => import('./instalments/instalmentList').then(m => m.InstalmentList),
  Scf4310: () => import('./instalments/bulkInstalmentList').then(m => m.BulkInstalmentList),
};
