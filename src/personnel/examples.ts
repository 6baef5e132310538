import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Per1031: { row: 'per_kidem_ihbar' },
  Per1070Hakedisler: {
    row: 'per_personel',
    props: person => ({ parameters: { dataScreen: person } }),
  },
};
