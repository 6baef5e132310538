/** The company's money at its banks. */
import type { Area } from '../core.ts';
import { accountArea, seedAccounts } from './accounts.ts';

export const area: Area = {
  ...accountArea,
  after: ['stock'],
  seed: seedAccounts,
};
