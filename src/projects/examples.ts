import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Prj1010: { row: 'prj_proje', props: project => ({ parameters: { dataScreen: project } }) },
};
