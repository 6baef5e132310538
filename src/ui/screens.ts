import type { ScreenTable } from '@/core/registry';

export const screens: ScreenTable = {};
