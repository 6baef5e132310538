import '../../src/index';
import { registerScreens } from '@/core/registry';
import { tables } from '@/screens';

/** The app with the screens that only the measurements open. */
export const measured = {
  BenchEmpty: () => import('./screens').then(m => m.BenchEmpty),
  BenchRows: () => import('./screens').then(m => m.BenchRows),
  BenchForm: () => import('./screens').then(m => m.BenchForm),
};

registerScreens(...tables, measured);
