import type { ScreenExamples } from '@/core/registry';

export const examples: ScreenExamples = {
  Sis2100: { shows: 'Favoriler' },
};
