/*
 * Maps screen names to functions that import a screen's module only when called and resolve to its
 * component.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Sis2102: () => import('./login/LoginScreen').then(m => m.LoginScreen),
  Sis2101: () => import('./CompanyScreen').then(m => m.CompanyScreen),
  Sis2100: () => import('./menu/MainMenu').then(m => m.MainMenu),
  Sis4201: () => import('./PasswordScreen').then(m => m.PasswordScreen),
};
