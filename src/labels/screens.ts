/*
 * Loads screens on demand: each entry imports its module when called and picks the component from
 * it.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Etk1100: () => import('./labelDesignList').then(m => m.LabelDesignList),
  Etk1100Functional: () => import('./labelDesignList').then(m => m.LabelDesignList.functional),
  Etk1202: () => import('./printLabels').then(m => m.PrintLabelsScreen),
};
