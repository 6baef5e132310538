import '../../src/index';
import { registerScreenLoader, registerScreens, type ScreenTable } from '@/core/screenRegistry';

/** The app with the screens that only the measurements open. */
const measured: ScreenTable = {
  BenchEmpty: () => import('./screens').then(m => m.BenchEmpty),
  BenchRows: () => import('./screens').then(m => m.BenchRows),
  BenchForm: () => import('./screens').then(m => m.BenchForm),
};

export const registerMore = (load: () => Promise<ScreenTable>): void =>
  registerScreenLoader(async () => {
    const [{ tables }, more] = await Promise.all([import('@/screens'), load()]);
    registerScreens(...tables, measured, more);
  });

registerMore(async () => ({}));
