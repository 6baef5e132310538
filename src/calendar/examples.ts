import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Sis4000: { shows: 'Takvim' },
  Sis4001: { props: { __mod: 'New', date: '2026-03-05' } },
};
