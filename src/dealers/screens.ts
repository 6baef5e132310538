/*
 * Maps screen names to loaders that import a screen's module only when they are called, so that
 * the table itself stays light. It also holds the step that follows a login.
 */
import { userRecord } from '@/core/backgroundData';
import { hasRight } from '@/core/rights';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = {
  Nuv0100: () => import('./MemberScreen').then(m => m.MemberScreen),
  Nuv0100Log: () => import('./ServerScreens').then(m => m.ServerLogScreen),
  Nuv0100SunucuDurumu: () => import('./ServerScreens').then(m => m.ServerStatusScreen),
  Nuv1000: () => import('./dealerLists').then(m => m.MemberList),
  // Comes from the same module as Nuv1000, but takes the `functional` property of MemberList
  // instead of MemberList itself.
  Nuv1000Functional: () => import('./dealerLists').then(m => m.MemberList.functional),
  Nuv1500: () => import('./dealerLists').then(m => m.PackageList),
  Nuv2250: () => import('./dealerLists').then(m => m.MembershipOfferList),
  ...withRequiredData(userRecord, {
    Nuv1001: () => import('./NewMemberScreen').then(m => m.NewMemberScreen),
  }),
};

/** Runs after each login: asks about servers of members that were stopped and perhaps not started again. */
export const atLogin = async (): Promise<void> => {
  // The right is checked before the import, so without it the module isn't even requested from
  // here. Both awaits matter: the caller's promise ends only after the last question.
  if (hasRight('gen.nuv.nuv3100.05')) await (await import('./serverOperations')).askToStartServers();
};
