import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Prj1010: { row: 'prj_proje', props: project => ({ parameters: { dataScreen: project } }) },
};
