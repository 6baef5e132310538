import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Per1070Hakedisler: {
    row: 'per_personel',
    props: person => ({ parameters: { dataScreen: person } }),
  },
};
