import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Bcs1010: { row: 'bcs_bankahesabi', props: account => ({ parameters: { dataScreen: account } }) },
};
