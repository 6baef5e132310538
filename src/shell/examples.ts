import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Sis2100: { shows: 'Favoriler' },
};
