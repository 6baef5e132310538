import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = withRequiredData(userRecord, {
  Sis4000: () => import('./CalendarScreen').then(m => m.CalendarScreen),
  Sis4001: () => import('./CalendarEntryScreen').then(m => m.CalendarEntryScreen),
  Sis4001Takvim: () => import('./CalendarEntryScreen').then(m => m.NewCalendarForm),
});
