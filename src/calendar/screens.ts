import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = withRequiredData(userRecord, {
  Sis4000: () => import('./Sis4000').then(m => m.CalendarScreen),
  Sis4001: () => import('./Sis4001').then(m => m.CalendarEntryScreen),
  Sis4001Takvim: () => import('./Sis4001').then(m => m.NewCalendarForm),
});
