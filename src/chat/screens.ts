import { ownUser } from '@/core/behind';
import type { ScreenTable } from '@/core/registry';
import { waitingFor } from '@/ui/page/waitingFor';

export const screens: ScreenTable = waitingFor(ownUser, {
  Sis5500: () => import('./Sis5500').then(m => m.Sis5500),
  Sis5500Detay: () => import('./details').then(m => m.Sis5500Detay),
  Sis5500GrupDetay: () => import('./details').then(m => m.Sis5500GrupDetay),
  Sis5501: () => import('./Sis5501').then(m => m.Sis5501),
  NuvSideMenu: () => import('./NuvSideMenu').then(m => m.NuvSideMenu),
});
