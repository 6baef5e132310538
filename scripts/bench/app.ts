import '../../src/index';
import { registerScreenLoader, registerScreens, type ScreenTable } from '@/core/screenRegistry';

/** The entry of the measured app: the whole app, and screens that are only for measuring. */
const measured: ScreenTable = {
  BenchEmpty: () => import('./screens').then(m => m.BenchEmpty),
  BenchRows: () => import('./screens').then(m => m.BenchRows),
  BenchForm: () => import('./screens').then(m => m.BenchForm),
};

/** Adds further screens, which are loaded together with the app's own. */
export const registerMore = (load: () => Promise<ScreenTable>): void =>
  registerScreenLoader(async () => {
    const [{ tables }, more] = await Promise.all([import('@/screens'), load()]);
    registerScreens(...tables, measured, more);
  });

registerMore(async () => ({}));
