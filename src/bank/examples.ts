import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Bcs1010: { row: 'bcs_bankahesabi', props: account => ({ parameters: { dataScreen: account } }) },
};
