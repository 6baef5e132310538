/*
 * Maps each screen's code to a function that imports its module only when called, and picks the
 * component from it.
 */
import type { ScreenTable } from '@/core/screenRegistry';

/**
 * The keys are the codes by which other code names a screen: `Bcs5000Hareketler` is what the
 * online banking screen pushes, and `Bcs1101Kalemler` is the line form that the tab of a bank slip
 * asks for.
 */
export const screens: ScreenTable = {
  Bcs1000: () => import('./accounts/bankAccountList').then(m => m.BankAccountList),
  Bcs1000Functional: () => import('./accounts/bankAccountList').then(m => m.BankAccountList.functional),
  Bcs1001: () => import('./accounts/bankAccountForm').then(m => m.BankAccountForm),
  Bcs1010: () => import('./movements/bankMovementList').then(m => m.BankMovementList),
  Bcs1100: () => import('./slips/bankSlipList').then(m => m.BankSlipList),
  Bcs1100Functional: () => import('./slips/bankSlipList').then(m => m.BankSlipList.functional),
  Bcs1101: () => import('./slips/bankSlipForm').then(m => m.BankSlipForm),
  Bcs1101Kalemler: () => import('./slips/bankSlipForm').then(m => m.BankSlipLineForm),
  Bcs1110: () => import('./slips/bankSlipLineList').then(m => m.BankSlipLineList),
  Bcs5000: () => import('./onlineBanking/OnlineBankingScreen').then(m => m.OnlineBankingScreen),
  Bcs5000Hareketler: () => import('./onlineBanking/onlineMovementList').then(m => m.OnlineMovementList),
  Bcs2130: () => import('./branches/bankBranchList').then(m => m.BankBranchList),
};
