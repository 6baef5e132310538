import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Scf2810: { row: 'scf_hizmetkart', props: hizmet => ({ parameters: { hizmet } }) },
};
