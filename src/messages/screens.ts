import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Sis4800: () => import('./Sis4800').then(m => m.PhoneBookList),
  Sms1001: () => import('./Sms1001').then(m => m.SmsScreen),
};
