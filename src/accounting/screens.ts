import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Muh1000: () => import('./accounts/ledgerAccountList').then(m => m.LedgerAccountList),
  Muh1000Functional: () => import('./accounts/ledgerAccountList').then(m => m.LedgerAccountList.functional),
  Muh1001: () => import('./accounts/ledgerAccountForm').then(m => m.LedgerAccountForm),
  Muh1010: () => import('./accounts/ledgerMovementList').then(m => m.LedgerMovementList),
  Muh1010Functional: () => import('./accounts/ledgerMovementList').then(m => m.LedgerMovementList.functional),
  Muh1100: () => import('./costCenters/costCenterList').then(m => m.CostCenterList),
  Muh1101: () => import('./costCenters/costCenterForm').then(m => m.CostCenterForm),
  Muh1110: () => import('./costCenters/costCenterMovementList').then(m => m.CostCenterMovementList),
  Muh1200: () => import('./vouchers/voucherList').then(m => m.VoucherList),
  Muh1200Functional: () => import('./vouchers/voucherList').then(m => m.VoucherList.functional),
  Muh1201: () => import('./vouchers/voucherForm').then(m => m.VoucherForm),
  Muh1201Kalemler: () => import('./vouchers/voucherForm').then(m => m.VoucherLineForm),
  Muh1201MasrafKalemleri: () => import('./vouchers/voucherForm').then(m => m.VoucherCostShareForm),
  Muh3000: () => import('./statements/statements').then(m => m.FinancialStatementList),
  Muh3010: () => import('./statements/statements').then(m => m.TaxDeclarationList),
};
