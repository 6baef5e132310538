import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Sis2102: () => import('./login/Sis2102').then(m => m.LoginScreen),
  Sis2101: () => import('./CompanyScreen').then(m => m.CompanyScreen),
  Sis2100: () => import('./menu/Sis2100').then(m => m.MainMenu),
  Sis4201: () => import('./PasswordScreen').then(m => m.PasswordScreen),
};
