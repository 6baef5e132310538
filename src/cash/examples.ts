import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Scf3010: { row: 'scf_kasakart', props: box => ({ parameters: { dataScreen: box } }) },
  Scf4210: { row: 'scf_fatura', props: invoice => ({ defaultParam: { _key: invoice._key } }) },
};
