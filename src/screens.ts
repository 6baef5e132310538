import { screens as shell } from '@/shell/screens';
import { screens as accounts } from './accounts/screens';
import { screens as cash } from './cash/screens';
import { registerScreens } from './core/registry';
import { screens as documents } from './documents/screens';
import { screens as framework } from './framework/screens';
import { screens as reports } from './reports/screens';
import { screens as sales } from './sales/screens';
import { screens as stock } from './stock/screens';
import { screens as system } from './system/screens';
import { screens as ui } from './ui/screens';

/** Every screen's registered name stands in its area's table of contents. */
export const tables = [shell, ui, framework, accounts, cash, documents, reports, sales, stock, system];
registerScreens(...tables);
