import '../../src/index';
import { registerLater, registerScreens, type ScreenTable } from '@/core/registry';

/** The app with the screens that only the measurements open. */
const measured: ScreenTable = {
  BenchEmpty: () => import('./screens').then(m => m.BenchEmpty),
  BenchRows: () => import('./screens').then(m => m.BenchRows),
  BenchForm: () => import('./screens').then(m => m.BenchForm),
};

export const registerMore = (load: () => Promise<ScreenTable>): void =>
  registerLater(async () => {
    const [{ tables }, more] = await Promise.all([import('@/screens'), load()]);
    registerScreens(...tables, measured, more);
  });

registerMore(async () => ({}));
