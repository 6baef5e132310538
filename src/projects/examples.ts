import type { ScreenExamples } from '@/core/registry';

export const examples: ScreenExamples = {
  Prj1010: { row: 'prj_proje', props: project => ({ parameters: { dataScreen: project } }) },
};
