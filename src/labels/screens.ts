import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Etk1100: () => import('./Etk1100').then(m => m.LabelDesignList),
  Etk1100Functional: () => import('./Etk1100').then(m => m.LabelDesignList.functional),
  Etk1202: () => import('./Etk1202').then(m => m.PrintLabelsScreen),
};
