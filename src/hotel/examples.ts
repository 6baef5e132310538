import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Ote1200Transfer: {
    props: { _key: '1', odano: '101', hedefFolyo: [['2', '103']], programtarihi: '2026-01-01' },
    shows: 'Hedef Folyo',
  },
};
