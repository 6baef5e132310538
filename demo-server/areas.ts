import { accounts } from './accounts/index.ts';
import type { Area } from './core.ts';
import { system } from './system/index.ts';

/** In the order of their rows: what an area refers to stands above it. */
export const areas: Area[] = [system, accounts];
