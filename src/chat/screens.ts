/*
 * Maps screen names to loaders, each of which imports its module only when called, and wraps them
 * all with `userRecord` as required data. Work after a login is separate from the screens.
 */
import { userRecord } from '@/core/backgroundData';
import { hasRight } from '@/core/rights';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = withRequiredData(userRecord, {
  Sis5500: () => import('./ConversationsScreen').then(m => m.ConversationsScreen),
  Sis5500Detay: () => import('./partnerScreens').then(m => m.PersonScreen),
  Sis5500GrupDetay: () => import('./partnerScreens').then(m => m.GroupScreen),
  Sis5501: () => import('./ConversationScreen').then(m => m.ConversationScreen),
  NuvSideMenu: () => import('./MyStatusScreen').then(m => m.MyStatusScreen),
});

/** Sends what earlier logins have left unsent, also if nobody opens the conversation. */
export const atLogin = async (): Promise<void> => {
  // The right is checked first, so without it the module isn't even loaded.
  if (hasRight('gen.sis.sis5500.01')) await (await import('./conversation')).sendAllUnsent();
};
