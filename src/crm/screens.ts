import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = {
  Crm1120: () => import('./definitions').then(m => m.Crm1120),
  Gts1001Belgeler: () => import('./tasks/Gts1001').then(m => m.Gts1001Belgeler),
  Gts1001Notlar: () => import('./tasks/Gts1001').then(m => m.Gts1001Notlar),
  Gts1900: () => import('./definitions').then(m => m.Gts1900),
  Gts2000: () => import('./notes/Gts2000').then(m => m.Gts2000),
  Gts2000Functional: () => import('./notes/Gts2000').then(m => m.Gts2000.functional),
  Gts2100: () => import('./notes/Gts2100').then(m => m.Gts2100),
  Miy1100: () => import('./prospects/opportunities').then(m => m.Miy1100),
  Miy1101: () => import('./prospects/opportunities').then(m => m.Miy1101),
  Miy1200: () => import('./definitions').then(m => m.Miy1200),
  ...withRequiredData(userRecord, {
    Gts1000: () => import('./tasks/Gts1000').then(m => m.Gts1000),
    Gts1001: () => import('./tasks/Gts1001').then(m => m.Gts1001),
    Gts1030: () => import('./tasks/movements').then(m => m.Gts1030),
    Gts1031: () => import('./tasks/movements').then(m => m.Gts1031),
    Gts2001: () => import('./notes/Gts2001').then(m => m.Gts2001),
    Miy1000: () => import('./prospects/Miy1000').then(m => m.Miy1000),
  }),
};
