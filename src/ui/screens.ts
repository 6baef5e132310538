import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {
  NuvKit: () => import('./KitPage').then(m => m.KitPage),
  NuvSpinnerWithoutModal: () => import('./NuvSpinner').then(m => m.NuvSpinnerWithoutModal),
};
