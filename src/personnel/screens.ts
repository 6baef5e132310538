import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Per1000: () => import('./employees/employeeList').then(m => m.EmployeeList),
  Per1001: () => import('./employees/employeeForm').then(m => m.EmployeeForm),
  Per1001SabitOdemeKesintiler: () => import('./employees/employeeForm').then(m => m.EmployeeMonthlyItemForm),
  Per1030: () => import('./severance/severancePayList').then(m => m.SeverancePayList),
  Per1031: () => import('./severance/severancePayForm').then(m => m.SeverancePayForm),
  Per1040: () => import('./employees/employeeHistory').then(m => m.EmployeeHistoryList),
  Per1041: () => import('./employees/employeeHistory').then(m => m.EmployeeHistoryForm),
  Per1060: () => import('./leaves/leaveLists').then(m => m.LeaveList),
  Per1061: () => import('./leaves/leaveForm').then(m => m.LeaveForm),
  Per1070: () => import('./leaves/leaveLists').then(m => m.EarnedLeaveList),
  Per1070Hakedisler: () => import('./leaves/leaveLists').then(m => m.YearlyLeaveList),
  Per1090: () => import('./deductions/wageGarnishmentList').then(m => m.WageGarnishmentList),
  Per1091: () => import('./deductions/wageGarnishmentForm').then(m => m.WageGarnishmentForm),
  Per1100: () => import('./employees/relativeList').then(m => m.EmployeeRelativeList),
  Per1101: () => import('./employees/relativeForm').then(m => m.EmployeeRelativeForm),
  Per1300: () => import('./deductions/extraPaySlips').then(m => m.ExtraPaySlipList),
  Per1301: () => import('./deductions/extraPaySlips').then(m => m.ExtraPaySlipForm),
};
