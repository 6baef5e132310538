/*
 * Maps screen codes to loaders, which import a screen's module when called.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Sis4800: () => import('./phoneBookList').then(m => m.PhoneBookList),
  Sms1001: () => import('./SmsScreen').then(m => m.SmsScreen),
};
