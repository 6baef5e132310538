import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Scf3010: { row: 'scf_kasakart', props: box => ({ parameters: { dataScreen: box } }) },
};
